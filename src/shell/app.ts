import type { AppOf, ModuleOf } from '../base/app_of.ts'
import type { Notices } from '../base/interaction/notices.ts'
import type { UiElements } from '../page/ui_elements.ts'
import type { ShellParts } from './parts.ts'
import type { ShellServices } from './services.ts'
import type { ShellState } from './state.ts'

/** The services of this folder and of those below it. */
export interface Services {
  readonly ui: UiElements
  readonly notices: Notices
  readonly shell: ShellServices
}

export interface States {
  readonly shell: ShellState
}

/** What the modules of this folder are handed. */
export type App = AppOf<Services & { readonly shell: ShellParts }, States, 'shell'>

/** What they return. */
export type Module = ModuleOf<ShellParts>
