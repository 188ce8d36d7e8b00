import { createDisplay } from './display/index.ts'
import type { DisplayServices } from './display/services.ts'
import { createField } from './field/index.ts'
import type { FieldServices } from './field/services.ts'
import { createMeasure } from './measure/index.ts'
import type { MeasureServices } from './measure/services.ts'
import { createModelLoading } from './model_loading/index.ts'
import type { ModelLoadingServices } from './model_loading/services.ts'
import { createNavigation } from './navigation/index.ts'
import type { NavigationServices } from './navigation/services.ts'
import { createSelection } from './selection/index.ts'
import type { SelectionServices } from './selection/services.ts'
import { createSession, type Session, type SessionOf } from './session.ts'
import { createSessionEdit } from './session_edit/index.ts'
import type { SessionEditServices } from './session_edit/services.ts'
import type { UiElements } from './shell/elements.ts'
import { createShell } from './shell/index.ts'
import type { ShellServices } from './shell/services.ts'

/** The page's elements and the services of every folder. */
interface Services {
  readonly ui: UiElements
  readonly shell: ShellServices
  readonly loading: ModelLoadingServices
  readonly display: DisplayServices
  readonly navigation: NavigationServices
  readonly selection: SelectionServices
  readonly measure: MeasureServices
  readonly field: FieldServices
  readonly edit: SessionEditServices
}

/** The app as a whole, for those who put it together. Modules take `App` from the `app.ts` of their own folder. */
export interface App extends Services {
  readonly session: Session
}

/** What the modules of a folder are handed. */
export interface AppOf<Own extends keyof Session> extends Services {
  readonly session: SessionOf<Own>
}

/**
 * The service objects exist, still empty, before any factory runs. A factory may therefore take them apart, but calls
 * none of them while it is being made.
 */
export function createApp(ui: UiElements): App {
  const app: App = {
    ui,
    session: createSession(),
    shell: {} as ShellServices,
    loading: {} as ModelLoadingServices,
    display: {} as DisplayServices,
    navigation: {} as NavigationServices,
    selection: {} as SelectionServices,
    measure: {} as MeasureServices,
    field: {} as FieldServices,
    edit: {} as SessionEditServices,
  }
  Object.assign(app.shell, createShell(app))
  Object.assign(app.loading, createModelLoading(app))
  Object.assign(app.display, createDisplay(app))
  Object.assign(app.navigation, createNavigation(app))
  Object.assign(app.selection, createSelection(app))
  Object.assign(app.measure, createMeasure(app))
  Object.assign(app.field, createField(app))
  Object.assign(app.edit, createSessionEdit(app))
  return app
}
