import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../opening/app.ts'
import type { PageControlsParts } from './parts.ts'
import type { PageControlsServices } from './services.ts'
import type { PageControlsState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly pageControls: PageControlsServices
}

export interface States extends BelowStates {
  readonly pageControls: PageControlsState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly pageControls: PageControlsParts }, States, 'pageControls'>

/** What they return. */
export type Module = ModuleOf<PageControlsParts>
