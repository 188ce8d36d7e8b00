import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../open_model/app.ts'
import type { ViewsServices } from './services.ts'
import type { ViewsState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly views: ViewsServices
}

export interface States extends BelowStates {
  readonly views: ViewsState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services, States, 'views'>

/** What they return. */
export type Module = ModuleOf<ViewsServices>
