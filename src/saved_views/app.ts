import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../layer_tools/app.ts'
import type { SavedViewsParts } from './parts.ts'
import type { SavedViewsServices } from './services.ts'
import type { SavedViewsState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly savedViews: SavedViewsServices
}

export interface States extends BelowStates {
  readonly savedViews: SavedViewsState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly savedViews: SavedViewsParts }, States, 'savedViews'>

/** What they return. */
export type Module = ModuleOf<SavedViewsParts>
