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

/** The session state as one folder may use it: its own slice is there to be written, the others to be read. */
export type SessionOf<Own extends keyof Session> = {
  readonly [Slice in keyof Session]: Slice extends Own ? Session[Slice] : ReadOnlyState<Session[Slice]>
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
    loading: createModelLoadingState(),
    display: createDisplayState(),
    navigation: createNavigationState(),
    selection: createSelectionState(),
    measure: createMeasureState(),
    field: createFieldState(),
    edit: createSessionEditState(),
  }
}
