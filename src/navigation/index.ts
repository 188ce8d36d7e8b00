import type { App } from '../app.ts'
import { createFileView } from './file_view.ts'
import { createFraming } from './framing.ts'
import { createMainView } from './main_view.ts'
import { heldPointerIds, isOrbitIdle, resetOrbitPointerState } from './orbit_internals.ts'
import { createSceneBounds } from './scene_bounds.ts'
import type { NavigationServices } from './services.ts'

export function createNavigation(app: App): NavigationServices {
  const state = app.session.navigation
  const mainView = createMainView(app)
  const sceneBounds = createSceneBounds(app)
  return {
    ...notBuiltYet,
    ...mainView,
    ...sceneBounds,
    ...createFraming(app, mainView, sceneBounds),
    ...createFileView(app, mainView),
    isOrbitIdle: () => isOrbitIdle(state.orbitControls),
    resetOrbitPointerState,
    heldPointerIds,
    resizeQuadViewCamera: (view) => state.quadViewCameras[view],
  }
}

/** Stand-ins of what is still to come: they do nothing and answer "not handled". */
const notBuiltYet = {
  createQuadControls() {},

  handleDoubleTapFraming: () => false,
  framingSelectionKey: () => 'current-selection',
  selectedMeasurementMarkups: () => [],
  focusTargetBox: () => null,
  frameForDoubleTap: () => '',
  frameQuadView: () => '',

  setAxisGizmoActive() {},
  updateAxisGizmoVisibility() {},
  redrawAxisGizmo() {},
  applyAxisGizmoSettings() {},
  drawAxisGizmo: () => false,

  setAutoOrbitRunning: () => false,
  stopAutoOrbit() {},
  stepAutoOrbit() {},
  setAutoOrbitSpeed() {},
  setAutoOrbitDirection() {},
  updateAutoOrbitPanel() {},
  openAutoOrbitPanel() {},
  closeAutoOrbitPanel() {},

  openNamedViewsPanel() {},
  closeNamedViewsPanel() {},
  saveNamedView() {},
  applyNamedView: () => false,
  currentCameraAsNamedView: () => ({
    id: '',
    name: '当前视图',
    source: 'session',
    projection: 'perspective',
    position: [0, 0, 0],
    target: [0, 0, 0],
    up: [0, 0, 1],
    fov: 45,
    orthographicVisibleHeight: null,
    displayMode: '',
  }),
  saveViewSnapshot: () => false,
  openViewSessionHistoryPanel() {},
  closeViewSessionHistoryPanel() {},
  updateViewSessionButtons() {},
  captureViewSessionThumbnail: () => '',

  setQuadViewEnabled() {},
  activateQuadView() {},
  bindGizmosToActiveView: () => false,
  runQuadFrame() {},
  layoutQuadViewOverlay: () => false,
  quadViewInputElement: () => null,
  configureQuadViewControls() {},
  fitQuadViewToBounds: () => false,
  syncLinkedQuadViews() {},
  setQuadViewsLinked() {},
  updateQuadViewLinkToggle() {},
  resetQuadViews() {},
  drawQuadViewAxisGizmos() {},

  updateSingleViewTitle() {},
  updateQuadViewTiles() {},
  handleQuadTitleClick() {},
  cancelQuadTitleClick() {},
  maximizeQuadView() {},
  openQuadViewModePicker() {},
  closeQuadViewModePicker() {},
  setPickerDisplayMode() {},
  runQuadViewPrimaryAction() {},
  toggleQuadViewQuickOption() {},
  runQuadViewQuickAction() {},
} satisfies Partial<NavigationServices>
