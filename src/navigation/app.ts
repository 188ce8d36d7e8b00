import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../display/app.ts'
import type { NavigationParts } from './parts.ts'
import type { NavigationServices } from './services.ts'
import type { NavigationState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly navigation: NavigationServices
}

export interface States extends BelowStates {
  readonly navigation: NavigationState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly navigation: NavigationParts }, States, 'navigation'>

/** What they return. */
export type Module = ModuleOf<NavigationParts>
