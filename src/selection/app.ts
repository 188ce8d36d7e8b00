import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../mark_list/app.ts'
import type { SelectionParts } from './parts.ts'
import type { SelectionServices } from './services.ts'
import type { SelectionState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly selection: SelectionServices
}

export interface States extends BelowStates {
  readonly selection: SelectionState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly selection: SelectionParts }, States, 'selection'>

/** What they return. */
export type Module = ModuleOf<SelectionParts>
