import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../session_edit/app.ts'
import type { PlaneToolsParts } from './parts.ts'
import type { PlaneToolsServices } from './services.ts'
import type { PlaneToolsState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly planeTools: PlaneToolsServices
}

export interface States extends BelowStates {
  readonly planeTools: PlaneToolsState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly planeTools: PlaneToolsParts }, States, 'planeTools'>

/** What they return. */
export type Module = ModuleOf<PlaneToolsParts>
