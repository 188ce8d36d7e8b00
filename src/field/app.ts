import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../saved_views/app.ts'
import type { FieldParts } from './parts.ts'
import type { FieldServices } from './services.ts'
import type { FieldState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly field: FieldServices
}

export interface States extends BelowStates {
  readonly field: FieldState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly field: FieldParts }, States, 'field'>

/** What they return. */
export type Module = ModuleOf<FieldParts>
