import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../field/app.ts'
import type { OpeningParts } from './parts.ts'
import type { OpeningServices } from './services.ts'
import type { OpeningState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly opening: OpeningServices
}

export interface States extends BelowStates {
  readonly opening: OpeningState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly opening: OpeningParts }, States, 'opening'>

/** What they return. */
export type Module = ModuleOf<OpeningParts>
