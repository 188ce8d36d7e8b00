import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../measure/app.ts'
import type { MarkupToolsParts } from './parts.ts'
import type { MarkupToolsServices } from './services.ts'
import type { MarkupToolsState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly markupTools: MarkupToolsServices
}

export interface States extends BelowStates {
  readonly markupTools: MarkupToolsState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly markupTools: MarkupToolsParts }, States, 'markupTools'>

/** What they return. */
export type Module = ModuleOf<MarkupToolsParts>
