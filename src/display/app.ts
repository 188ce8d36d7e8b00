import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../views/app.ts'
import type { DisplayParts } from './parts.ts'
import type { DisplayServices } from './services.ts'
import type { DisplayState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly display: DisplayServices
}

export interface States extends BelowStates {
  readonly display: DisplayState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly display: DisplayParts }, States, 'display'>

/** What they return. */
export type Module = ModuleOf<DisplayParts>
