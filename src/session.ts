import { createDisplayState, type DisplayState } from './display/state.ts'
import { createFieldState, type FieldState } from './field/state.ts'
import { createLayerToolsState, type LayerToolsState } from './layer_tools/state.ts'
import { createMarkListState, type MarkListState } from './mark_list/state.ts'
import { createMarkupToolsState, type MarkupToolsState } from './markup_tools/state.ts'
import { createMeasureState, type MeasureState } from './measure/state.ts'
import { createNavigationState, type NavigationState } from './navigation/state.ts'
import { createOpenModelState, type OpenModelState } from './open_model/state.ts'
import { createOpeningState, type OpeningState } from './opening/state.ts'
import { createPageControlsState, type PageControlsState } from './page_controls/state.ts'
import { createSelectionState, type SelectionState } from './selection/state.ts'
import { createSessionEditState, type SessionEditState } from './session_edit/state.ts'
import { createShellState, type ShellState } from './shell/state.ts'
import { createViewsState, type ViewsState } from './views/state.ts'

/** The session state: one slice per folder, written by it and read by those above. */
export interface Session {
  readonly shell: ShellState
  readonly opened: OpenModelState
  readonly views: ViewsState
  readonly display: DisplayState
  readonly navigation: NavigationState
  readonly markList: MarkListState
  readonly selection: SelectionState
  readonly measure: MeasureState
  readonly markupTools: MarkupToolsState
  readonly edit: SessionEditState
  readonly layerTools: LayerToolsState
  readonly field: FieldState
  readonly opening: OpeningState
  readonly pageControls: PageControlsState
}

/** The session state as one folder may use it: its own slice is there to be written, the others to be read. */
export type SessionOf<Own extends keyof Session> = { readonly [Slice in Own]: Session[Slice] } & {
  readonly [Slice in Exclude<keyof Session, Own>]: ReadOnlyState<Session[Slice]>
}

/**
 * Read-only all the way down: fields, lists, sets, maps and plain records. What has a life of its own stays as it is: an object
 * of the scene, an element of the page.
 */
type ReadOnlyState<T> = unknown extends T
  ? T
  : T extends Living | ((...given: never[]) => unknown)
    ? T
    : T extends ReadonlyMap<infer Key, infer Value>
      ? ReadonlyMap<Key, ReadOnlyState<Value>>
      : T extends ReadonlySet<infer Item>
        ? ReadonlySet<ReadOnlyState<Item>>
        : T extends WeakMap<infer Key, infer Value>
          ? Pick<WeakMap<Key, ReadOnlyState<Value>>, 'get' | 'has'>
          : { readonly [Field in keyof T]: ReadOnlyState<T[Field]> }

type Living = EventTarget | { clone(): unknown } | { dispose(): void }

export function createSession(): Session {
  return {
    shell: createShellState(),
    opened: createOpenModelState(),
    views: createViewsState(),
    display: createDisplayState(),
    navigation: createNavigationState(),
    markList: createMarkListState(),
    selection: createSelectionState(),
    measure: createMeasureState(),
    markupTools: createMarkupToolsState(),
    edit: createSessionEditState(),
    layerTools: createLayerToolsState(),
    field: createFieldState(),
    opening: createOpeningState(),
    pageControls: createPageControlsState(),
  }
}
