import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Services as Below, States as BelowStates } from '../selection/app.ts'
import type { MeasureParts } from './parts.ts'
import type { MeasureServices } from './services.ts'
import type { MeasureState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services extends Below {
  readonly measure: MeasureServices
}

export interface States extends BelowStates {
  readonly measure: MeasureState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly measure: MeasureParts }, States, 'measure'>

/** What they return. */
export type Module = ModuleOf<MeasureParts>
