/*
 * Builds the state that the program's parts share, by calling one factory per slice and storing
 * each result under the factory's key. The type is derived from the same table, so a new entry
 * there extends both the object and `Session`.
 */
import { createDisplayState } from './display/state.ts'
import { createFieldState } from './field/state.ts'
import { createLayerToolsState } from './layer_tools/state.ts'
import { createMarkListState } from './mark_list/state.ts'
import { createMarkupToolsState } from './markup_tools/state.ts'
import { createMeasureState } from './measure/state.ts'
import { createNavigationState } from './navigation/state.ts'
import { createOpenModelState } from './open_model/state.ts'
import { createOpeningState } from './opening/state.ts'
import { createPageControlsState } from './page_controls/state.ts'
import { createPlaneToolsState } from './plane_tools/state.ts'
import { createSavedViewsState } from './saved_views/state.ts'
import { createSelectionState } from './selection/state.ts'
import { createSessionEditState } from './session_edit/state.ts'
import { createShellState } from './shell/state.ts'
import { createViewsState } from './views/state.ts'

/**
 * The keys are the property names on the session. No factory receives anything, so none can depend
 * on another slice or on the order here.
 */
const slices = {
  shell: createShellState,
  opened: createOpenModelState,
  views: createViewsState,
  display: createDisplayState,
  navigation: createNavigationState,
  markList: createMarkListState,
  selection: createSelectionState,
  measure: createMeasureState,
  markupTools: createMarkupToolsState,
  edit: createSessionEditState,
  planeTools: createPlaneToolsState,
  layerTools: createLayerToolsState,
  savedViews: createSavedViewsState,
  field: createFieldState,
  opening: createOpeningState,
  pageControls: createPageControlsState,
}

type Slices = typeof slices

/** The session state: one slice per folder, written by it and read by those above. */
export type Session = { readonly [Name in keyof Slices]: ReturnType<Slices[Name]> }

export function createSession(): Session {
  // Each call creates all slices afresh, so two sessions share only what a factory itself would
  // share. The cast is needed because `Object.fromEntries` loses which key has which type.
  return Object.fromEntries(Object.entries(slices).map(([name, create]) => [name, create()])) as Session
}
