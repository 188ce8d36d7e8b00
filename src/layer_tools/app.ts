import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../plane_tools/app.ts'
import type { LayerToolsParts } from './parts.ts'
import type { LayerToolsServices } from './services.ts'
import type { LayerToolsState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly layerTools: LayerToolsServices
}

export interface States extends BelowStates {
  readonly layerTools: LayerToolsState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly layerTools: LayerToolsParts }, States, 'layerTools'>

/** What they return. */
export type Module = ModuleOf<LayerToolsParts>
