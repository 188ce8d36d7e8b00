import { createNotices, type Notices } from './base/interaction/notices.ts'
import { createDisplay } from './display/index.ts'
import type { DisplayParts } from './display/parts.ts'
import { createField } from './field/index.ts'
import type { FieldParts } from './field/parts.ts'
import { createLayerTools } from './layer_tools/index.ts'
import type { LayerToolsParts } from './layer_tools/parts.ts'
import { createMarkList } from './mark_list/index.ts'
import type { MarkListParts } from './mark_list/parts.ts'
import { createMarkupTools } from './markup_tools/index.ts'
import type { MarkupToolsParts } from './markup_tools/parts.ts'
import { createMeasure } from './measure/index.ts'
import type { MeasureParts } from './measure/parts.ts'
import { createNavigation } from './navigation/index.ts'
import type { NavigationParts } from './navigation/parts.ts'
import { createOpenModel } from './open_model/index.ts'
import type { OpenModelServices } from './open_model/services.ts'
import { createOpening } from './opening/index.ts'
import type { OpeningParts } from './opening/parts.ts'
import type { UiElements } from './page/ui_elements.ts'
import { createPageControls } from './page_controls/index.ts'
import type { PageControlsParts } from './page_controls/parts.ts'
import { createPlaneTools } from './plane_tools/index.ts'
import type { PlaneToolsParts } from './plane_tools/parts.ts'
import { createSavedViews } from './saved_views/index.ts'
import type { SavedViewsParts } from './saved_views/parts.ts'
import { createSelection } from './selection/index.ts'
import type { SelectionParts } from './selection/parts.ts'
import { createSession, type Session, type SessionOf } from './session.ts'
import { createSessionEdit } from './session_edit/index.ts'
import type { SessionEditParts } from './session_edit/parts.ts'
import { createShell } from './shell/index.ts'
import type { ShellParts } from './shell/parts.ts'
import { createViews } from './views/index.ts'
import type { ViewsServices } from './views/services.ts'

/** The page's elements and the services of every folder. */
interface Services {
  readonly ui: UiElements
  readonly notices: Notices
  readonly shell: ShellParts
  readonly opened: OpenModelServices
  readonly views: ViewsServices
  readonly display: DisplayParts
  readonly navigation: NavigationParts
  readonly markList: MarkListParts
  readonly selection: SelectionParts
  readonly measure: MeasureParts
  readonly markupTools: MarkupToolsParts
  readonly edit: SessionEditParts
  readonly planeTools: PlaneToolsParts
  readonly layerTools: LayerToolsParts
  readonly savedViews: SavedViewsParts
  readonly field: FieldParts
  readonly opening: OpeningParts
  readonly pageControls: PageControlsParts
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
    notices: createNotices(),
    session: createSession(),
    shell: {} as ShellParts,
    opened: {} as OpenModelServices,
    views: {} as ViewsServices,
    display: {} as DisplayParts,
    navigation: {} as NavigationParts,
    markList: {} as MarkListParts,
    selection: {} as SelectionParts,
    measure: {} as MeasureParts,
    markupTools: {} as MarkupToolsParts,
    edit: {} as SessionEditParts,
    planeTools: {} as PlaneToolsParts,
    layerTools: {} as LayerToolsParts,
    savedViews: {} as SavedViewsParts,
    field: {} as FieldParts,
    opening: {} as OpeningParts,
    pageControls: {} as PageControlsParts,
  }
  Object.assign(app.shell, createShell(app))
  Object.assign(app.opened, createOpenModel(app))
  Object.assign(app.views, createViews(app))
  Object.assign(app.display, createDisplay(app))
  Object.assign(app.navigation, createNavigation(app))
  Object.assign(app.markList, createMarkList(app))
  Object.assign(app.selection, createSelection(app))
  Object.assign(app.measure, createMeasure(app))
  Object.assign(app.markupTools, createMarkupTools(app))
  Object.assign(app.edit, createSessionEdit(app))
  Object.assign(app.planeTools, createPlaneTools(app))
  Object.assign(app.layerTools, createLayerTools(app))
  Object.assign(app.savedViews, createSavedViews(app))
  Object.assign(app.field, createField(app))
  Object.assign(app.opening, createOpening(app))
  Object.assign(app.pageControls, createPageControls(app))
  return app
}
