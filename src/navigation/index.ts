import type { App } from './app.ts'
import { createAxisGizmo } from './axis_gizmo.ts'
import { createDoubleTap } from './double_tap.ts'
import { createFileView } from './file_view.ts'
import { createFocusFraming } from './focus_framing.ts'
import { createForgetModel } from './forget_model.ts'
import { createFramedViews } from './framed_views.ts'
import { createFraming } from './framing.ts'
import { createFreeView } from './free_view.ts'
import { createMainView } from './main_view.ts'
import { createMarkExtents } from './mark_extents.ts'
import { createNamedViews } from './named_views.ts'
import { createNamedViewsPanel } from './named_views_panel.ts'
import { heldPointerIds, isOrbitIdle, resetOrbitPointerState } from './orbit_internals.ts'
import { createQuadCameras } from './quad_cameras.ts'
import { createQuadFrame } from './quad_frame.ts'
import { createQuadLinking } from './quad_linking.ts'
import { createQuadView } from './quad_view.ts'
import { createSceneBounds } from './scene_bounds.ts'
import type { NavigationServices } from './services.ts'
import { createSightKeeping } from './sight_keeping.ts'
import { createTurntable } from './turntable.ts'
import { createUncovering } from './uncovering.ts'
import { createVersionViews } from './version_views.ts'
import { createViewHistoryPanel } from './view_history_panel.ts'
import { createViewPicker } from './view_picker.ts'
import { createViewSession } from './view_session.ts'
import { createViewSliding } from './view_sliding.ts'
import { createViewSnapshots } from './view_snapshots.ts'
import { createViewTitleChips } from './view_title_chips.ts'
import { createZoomHold } from './zoom_hold.ts'

export function createNavigation(app: App): NavigationServices {
  const state = app.session.navigation
  const mainView = createMainView(app)
  const sceneBounds = createSceneBounds(app)
  const freeView = createFreeView(app)
  const uncovering = createUncovering(app, sceneBounds)
  const framedViews = createFramedViews(app, uncovering)
  const quadCameras = createQuadCameras(app, mainView, sceneBounds, freeView, uncovering, framedViews)
  const marks = createMarkExtents(app)
  const turntable = createTurntable(app, mainView, quadCameras)
  const namedViews = createNamedViews(app, mainView, uncovering)
  const titleChips = createViewTitleChips(app)
  const snapshots = createViewSnapshots(app, createViewSession(app))
  const versionViews = createVersionViews(app, snapshots)
  return {
    ...createForgetModel(app, quadCameras.resetQuadViews),
    ...mainView,
    ...createZoomHold(app),
    ...sceneBounds,
    ...uncovering,
    awaitRoom: framedViews.awaitRoom,
    ...freeView,
    ...createFraming(app, mainView, sceneBounds, freeView, uncovering, framedViews),
    ...createSightKeeping(app, sceneBounds),
    ...createViewSliding(app, mainView, freeView, sceneBounds, framedViews),
    ...createFileView(app, mainView, freeView, framedViews),
    isOrbitIdle: () => isOrbitIdle(state.orbitControls),
    resetOrbitPointerState,
    heldPointerIds,

    ...createFocusFraming(app, mainView, quadCameras, marks, freeView, uncovering, framedViews),
    ...createDoubleTap(app, marks),
    ...createAxisGizmo(app),
    ...turntable,
    ...namedViews,
    ...createNamedViewsPanel(app, namedViews, versionViews),
    ...snapshots,
    offeredSnapshots: versionViews.offeredSnapshots,
    ...createViewHistoryPanel(app, snapshots, versionViews),

    ...quadCameras,
    ...createQuadLinking(app, quadCameras),
    ...createQuadFrame(app),
    ...createQuadView(app, quadCameras, turntable, titleChips),
    ...titleChips,
    ...createViewPicker(app, titleChips),
  }
}
