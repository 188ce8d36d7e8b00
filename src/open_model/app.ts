import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../shell/app.ts'
import type { OpenModelServices } from './services.ts'
import type { OpenModelState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly opened: OpenModelServices
}

export interface States extends BelowStates {
  readonly opened: OpenModelState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services, States, 'opened'>

/** What they return. */
export type Module = ModuleOf<OpenModelServices>
