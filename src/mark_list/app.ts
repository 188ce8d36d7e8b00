import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../navigation/app.ts'
import type { MarkListParts } from './parts.ts'
import type { MarkListServices } from './services.ts'
import type { MarkListState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly markList: MarkListServices
}

export interface States extends BelowStates {
  readonly markList: MarkListState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly markList: MarkListParts }, States, 'markList'>

/** What they return. */
export type Module = ModuleOf<MarkListParts>
