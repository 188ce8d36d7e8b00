/*
 * Builds the modules for named views and snapshots and joins their methods into one object. The
 * snapshots come first, since the version offers read them and both panels show those offers.
 */
import type { App } from './app.ts'
import { hearNotices } from './heard_notices.ts'
import { createNamedViewsPanel } from './named_views_panel.ts'
import type { SavedViewsParts } from './parts.ts'
import { createVersionViews } from './version_views.ts'
import { createViewHistoryPanel } from './view_history_panel.ts'
import { createViewSession } from './view_session.ts'
import { createViewSnapshots } from './view_snapshots.ts'

/** Named views and snapshots of the view. */
export function createSavedViews(app: App): SavedViewsParts {
  const snapshots = createViewSnapshots(app, createViewSession(app))
  const versionViews = createVersionViews(app, snapshots)
  // This takes savedViews out of app before the parts are returned, so its methods may be called
  // only when a notice arrives.
  hearNotices(app)
  return {
    ...createNamedViewsPanel(app, app.navigation, versionViews),
    ...snapshots,
    offeredSnapshots: versionViews.offeredSnapshots,
    ...createViewHistoryPanel(app, snapshots, versionViews),
  }
}
