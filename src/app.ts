import { createNotices, type Notices } from './base/interaction/notices.ts'
import { createDisplay } from './display/index.ts'
import { createField } from './field/index.ts'
import { createLayerTools } from './layer_tools/index.ts'
import { createMarkList } from './mark_list/index.ts'
import { createMarkupTools } from './markup_tools/index.ts'
import { createMeasure } from './measure/index.ts'
import { createNavigation } from './navigation/index.ts'
import { createOpenModel } from './open_model/index.ts'
import { createOpening } from './opening/index.ts'
import type { UiElements } from './page/ui_elements.ts'
import { createPageControls } from './page_controls/index.ts'
import { createPlaneTools } from './plane_tools/index.ts'
import { createSavedViews } from './saved_views/index.ts'
import { createSelection } from './selection/index.ts'
import { createSession, type Session } from './session.ts'
import { createSessionEdit } from './session_edit/index.ts'
import { createShell } from './shell/index.ts'
import { createViews } from './views/index.ts'

/** What the folders give each other, from the ground up: each calls and hears only those before it. */
const folders = {
  shell: createShell,
  opened: createOpenModel,
  views: createViews,
  display: createDisplay,
  navigation: createNavigation,
  markList: createMarkList,
  selection: createSelection,
  measure: createMeasure,
  markupTools: createMarkupTools,
  edit: createSessionEdit,
  planeTools: createPlaneTools,
  layerTools: createLayerTools,
  savedViews: createSavedViews,
  field: createField,
  opening: createOpening,
  pageControls: createPageControls,
}

type Folders = typeof folders

/** The app as a whole, for those who put it together. Modules take `App` from the `app.ts` of their own folder. */
export type App = {
  readonly ui: UiElements
  readonly notices: Notices
  readonly session: Session
} & { readonly [Name in keyof Folders]: ReturnType<Folders[Name]> }

/**
 * The service objects exist, still empty, before any factory runs. A factory may therefore take them apart; while it is being made it
 * calls only those of the folders before it.
 */
export function createApp(ui: UiElements): App {
  const services = Object.fromEntries(Object.keys(folders).map((name) => [name, {}]))
  const app = { ui, notices: createNotices(), session: createSession(), ...services } as App
  for (const [name, create] of Object.entries(folders)) Object.assign(app[name as keyof Folders], create(app))
  return app
}
