import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../markup_tools/app.ts'
import type { SessionEditParts } from './parts.ts'
import type { SessionEditServices } from './services.ts'
import type { SessionEditState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly edit: SessionEditServices
}

export interface States extends BelowStates {
  readonly edit: SessionEditState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly edit: SessionEditParts }, States, 'edit'>

/** What they return. */
export type Module = ModuleOf<SessionEditParts>
