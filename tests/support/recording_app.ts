/*
 * Builds an app whose services are proxies that log calls, then lays real modules over some of
 * them. A name that has been assigned is answered by what was assigned, any other by a recorder.
 * The app object must exist first, because most of the real modules are created from it and reach
 * the other services through it. All services share one log, so it also shows the order of calls
 * between them.
 */
import type { App } from '../../src/app.ts'
import { createNotices } from '../../src/base/interaction/notices.ts'
import { createBindings } from '../../src/mark_list/bindings.ts'
import { createMarkupList } from '../../src/mark_list/markup_list.ts'
import { createMarkupPlaces } from '../../src/mark_list/markup_places.ts'
import { bindingObjectKey } from '../../src/mark_list/object_keys.ts'
import { createMarkedViews } from '../../src/markup_tools/marked_views.ts'
import { createGroupRegistry } from '../../src/open_model/core/group_registry.ts'
import { createSurfaceGroups } from '../../src/open_model/core/surface_groups.ts'
import { createModelUnit } from '../../src/open_model/model_unit.ts'
import { createPassCache } from '../../src/open_model/pass_cache.ts'
import { createRequireModel } from '../../src/open_model/require_model.ts'
import { createSelected } from '../../src/open_model/selected.ts'
import { createSession } from '../../src/session.ts'
import { createSettingsStore } from '../../src/shell/settings/store.ts'
import { createTypedNumbers } from '../../src/shell/typed_numbers.ts'
import { createUnsavedWork } from '../../src/shell/unsaved_work.ts'
import { createShownView } from '../../src/views/shown_view.ts'

/**
 * An app without a page, for tests of single modules: the session state is real, every service writes its name and
 * arguments into `calls` and answers nothing, except that the markup list, the shown views, the settings and the account of unsaved
 * work are kept, and that work handed to a cache or to the history is done. Give a service an answer by assigning it:
 * `app.edit.x = () => …`.
 */
export function createRecordingApp(): { app: App; calls: [name: string, ...args: unknown[]][] } {
  const calls: [string, ...unknown[]][] = []
  const services = (folder: string) =>
    new Proxy<Record<string, unknown>>(
      {},
      {
        // Assignments land on the proxy's target, as there is no set trap, and from then on calls
        // to that name leave no entry of their own. An unassigned name reads as a new function
        // each time, so it is truthy even where a flag is expected; only calling it is logged.
        get: (assigned, name) =>
          name in assigned
            ? assigned[String(name)]
            : (...args: unknown[]) => {
                // `app.edit.x(3)` adds `['edit.x', 3]`. Arguments are kept by reference, so an
                // object changed later shows its later state here.
                calls.push([`${folder}.${String(name)}`, ...args])
                // Work in steps has to answer something that can be iterated; an empty iterator is
                // finished at once.
                return String(name).endsWith('InSteps') ? [].values() : undefined
              },
      },
    ) as never
  // `ui` has no elements at all: a test whose code touches them must put its own there first.
  const app: App = {
    ui: {} as App['ui'],
    session: createSession(),
    notices: createNotices(),
    shell: services('shell'),
    opened: services('opened'),
    views: services('views'),
    display: services('display'),
    navigation: services('navigation'),
    markList: services('markList'),
    selection: services('selection'),
    measure: services('measure'),
    markupTools: services('markupTools'),
    edit: services('edit'),
    planeTools: services('planeTools'),
    layerTools: services('layerTools'),
    savedViews: services('savedViews'),
    field: services('field'),
    opening: services('opening'),
    pageControls: services('pageControls'),
  }
  Object.assign(app.shell, createUnsavedWork(app), createTypedNumbers(app), {
    keepSettings: createSettingsStore(app).keepSettings,
  })
  // The same functions are reachable directly on `markList` and under `bindings`. Replacing one of
  // the two leaves the other as it was.
  const bindings = createBindings(app)
  Object.assign(app.markList, createMarkupList(app), bindings, {
    bindings,
    bindingObjectKey,
    places: createMarkupPlaces(app),
  })
  Object.assign(app.markupTools, { markedViews: createMarkedViews(app) })
  Object.assign(app.views, createShownView(app))
  Object.assign(
    app.opened,
    createRequireModel(app),
    createPassCache(app),
    createModelUnit(app),
    createSelected(app),
    {
      groups: createGroupRegistry(),
      surfaceGroups: createSurfaceGroups(),
    },
  )
  // A mere recorder would log the change but never run it, so the selection would stay as it was.
  app.display.runSelectionTransition = (change) => change()
  app.edit.performEdit = app.session.edit.sessionHistory.perform as App['edit']['performEdit']
  return { app, calls }
}
