import { createDisplayState, type DisplayState } from './display/state.ts'
import { createFieldState, type FieldState } from './field/state.ts'
import { createMeasureState, type MeasureState } from './measure/state.ts'
import { createModelLoadingState, type ModelLoadingState } from './model_loading/state.ts'
import { createNavigationState, type NavigationState } from './navigation/state.ts'
import { createSelectionState, type SelectionState } from './selection/state.ts'
import { createSessionEditState, type SessionEditState } from './session_edit/state.ts'
import { createShellState, type ShellState } from './shell/state.ts'

/** The session state: one slice per subsystem, written by its own folder and read by all. */
export interface Session {
  readonly shell: ShellState
  readonly loading: ModelLoadingState
  readonly display: DisplayState
  readonly navigation: NavigationState
  readonly selection: SelectionState
  readonly measure: MeasureState
  readonly field: FieldState
  readonly edit: SessionEditState
}

export function createSession(): Session {
  return {
    shell: createShellState(),
    loading: createModelLoadingState(),
    display: createDisplayState(),
    navigation: createNavigationState(),
    selection: createSelectionState(),
    measure: createMeasureState(),
    field: createFieldState(),
    edit: createSessionEditState(),
  }
}
