/*
 * Builds the navigation modules for one app and merges their methods into one object. Modules that
 * others need are created first and passed on as arguments, while the remaining ones are created
 * as the result is put together. Other calls between modules go through app.navigation, so they
 * work only once the result has been copied there.
 */
import type { App } from './app.ts'
import { createAxisGizmo } from './axis_gizmo.ts'
import { createFileView } from './file_view.ts'
import { createFocusFraming } from './focus_framing.ts'
import { createFramedViews } from './framed_views.ts'
import { createFraming } from './framing.ts'
import { createFreeView } from './free_view.ts'
import { hearNotices } from './heard_notices.ts'
import { createMainView } from './main_view.ts'
import { createNamedViews } from './named_views.ts'
import type { NavigationParts } from './parts.ts'
import { createPointing } from './pointing.ts'
import { createQuadCameras } from './quad_cameras.ts'
import { createQuadFrame } from './quad_frame.ts'
import { createQuadLinking } from './quad_linking.ts'
import { createQuadView } from './quad_view.ts'
import { createSightKeeping } from './sight_keeping.ts'
import { createTurntable } from './turntable.ts'
import { createUncovering } from './uncovering.ts'
import { createViewSliding } from './view_sliding.ts'
import { createZoomHold } from './zoom_hold.ts'

export function createNavigation(app: App): NavigationParts {
  const mainView = createMainView(app)
  const freeView = createFreeView(app)
  const uncovering = createUncovering(app)
  // One instance serves all framing modules, because it holds the noted framings privately; a
  // second one would know nothing of them.
  const framedViews = createFramedViews(app, uncovering)
  const quadCameras = createQuadCameras(app, mainView, freeView, uncovering, framedViews)
  const turntable = createTurntable(app, mainView, quadCameras)
  const namedViews = createNamedViews(app, mainView, uncovering)
  // The handlers look up navigation's methods when a notice arrives, so they can be registered
  // before the result is in place. A second call for the same app would register them twice.
  hearNotices(app)
  return {
    ...mainView,
    ...createZoomHold(app),
    ...uncovering,
    awaitRoom: framedViews.awaitRoom,
    leaveWhileDrawnOver: framedViews.leaveWhileDrawnOver,
    ...freeView,
    ...createFraming(app, mainView, freeView, uncovering, framedViews),
    ...createSightKeeping(app),
    ...createViewSliding(app, mainView, freeView, framedViews),
    ...createFileView(app, mainView, freeView, framedViews),

    ...createFocusFraming(app, mainView, quadCameras, freeView, uncovering, framedViews),
    ...createAxisGizmo(app),
    ...turntable,
    ...namedViews,
    ...createPointing(app),

    ...quadCameras,
    ...createQuadLinking(app, quadCameras),
    ...createQuadFrame(app),
    ...createQuadView(app, quadCameras, turntable),
  }
}
