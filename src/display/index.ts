import { LineSegments } from 'three'
import type { App } from '../app.ts'
import { createEdgeTaskTracker } from './core/edge_tasks.ts'
import { defaultBackgroundColor } from './core/file_appearance.ts'
import { createMaterialPool } from './core/material_pool.ts'
import { bumpRenderRevision, invalidateIdleFrame, markIdleFrameStale, requestRedraw } from './core/redraw.ts'
import { createDisplayModeMaterials } from './display_mode_materials.ts'
import { createHighlight } from './highlight.ts'
import { createLights } from './lights.ts'
import { createMainRender } from './main_render.ts'
import { createSelectionPasses } from './selection_passes.ts'
import type { DisplayServices } from './services.ts'
import { createViewportColorMaterials } from './viewport_color_materials.ts'

export function createDisplay(app: App): DisplayServices {
  const state = app.session.display
  const edgeTaskTracker = createEdgeTaskTracker()
  const materialPool = createMaterialPool()
  const viewportColors = createViewportColorMaterials(app, materialPool)
  const lights = createLights(app)
  return {
    ...notBuiltYet,
    ...createMainRender(app, lights),
    ...createDisplayModeMaterials(app, materialPool, viewportColors),
    ...createHighlight(app),
    ...createSelectionPasses(app),
    ...lights,
    requestRedraw: (options) => requestRedraw(state, options),
    bumpRenderRevision: (fromEdgeStep) =>
      bumpRenderRevision(state, edgeTaskTracker, app.session.loading.currentModel, fromEdgeStep),
    invalidateIdleFrame: () => invalidateIdleFrame(state),
    markIdleFrameStale: () => markIdleFrameStale(state),
    edgeTaskTracker,
    bindModelEdgeTaskOwner: (root) => edgeTaskTracker.bindOwner(root),
  }
}

/** Stand-ins of what is still to come: they do nothing and answer "not handled". */
const notBuiltYet = {
  createSceneObjects() {},

  renderQuadViews() {},
  renderInDisplayMode() {},

  navigationActivity: { bind() {}, clear() {} },
  navigationBoundsProxies: { invalidate() {}, reset() {} },
  isDynamicBoundsActive: () => false,
  quadInteractionActive: () => false,
  quadSceneInteractionActive: () => false,

  disposeStaticBatches() {},
  invalidateStaticBatches() {},

  refreshDisplayModeOverrides() {},
  clearQuadModeCaches() {},

  mergeViewDisplayModes: () => false,
  followFileDisplayModes() {},
  fileBackgroundColor: () => defaultBackgroundColor,

  loadFileLights() {},
  clearFileLights() {},
  captureLightState: () => ({
    defaultLightsVisible: true,
    shadedDefaultLightsVisible: true,
    renderFallbackLightsVisible: false,
    ambientVisible: false,
    skyVisible: false,
    shadowMapEnabled: false,
    environment: null,
    groundVisible: false,
    lights: [],
    meshes: [],
  }),
  restoreLightState() {},

  buildPlanarLabelProxies() {},
  updateAnnotationDisplay() {},
  refreshPlanarLabelProxy() {},

  setModelEdgesEnabled() {},
  modelEdgesRequired: () => false,
  globalEdgesRequired: () => false,
  scheduleEdgeBatch() {},
  cancelModelEdgeBuild() {},
  refreshEdgeOverlays() {},
  refreshEdgeMaterials() {},
  disposeEdgeMaterialCaches() {},
  disposeModelEdges() {},
  scheduleLayerDisplayRefresh() {},
  effectiveEdgeColor: () => '#000000',
  effectiveEdgeWidth: () => 0.75,

  openSectionPlaneFeature() {},
  openSectionPlaneCreateDialog() {},
  closeSectionPlaneCreateDialog() {},
  startSectionPlaneDrawing() {},
  handleSectionDrawTap: () => false,
  showSectionDrawingPrompt() {},
  cancelSectionPlaneDrawing: () => false,
  openSectionPanel() {},
  closeSectionPanel() {},
  syncSectionPanel() {},
  applySectionPanelInputs() {},
  toggleSectionPlane() {},
  recenterSectionPlane() {},
  previewSectionDepth() {},
  resetSectionPlane() {},
  deleteSectionPlane: () => false,
  resetSectionPlaneHandle() {},
  applySectionClipping() {},
  restoreSectionMaterials() {},
  scheduleSectionRefresh() {},
  scheduleSectionCapRebuild() {},
  updateSectionPlaneMarker() {},
  isKeptBySection: () => true,

  startWorkplanePick() {},
  handleWorkplanePickTap: () => false,
  closeWorkplanePanel() {},
  applyWorkplane: () => false,
  restoreWorldWorkplane() {},
  resetWorkplane() {},

  rebuildWorldGrid() {},
  setWorldGridEnabled() {},
  showWorldGridPlaneForView() {},
  syncWorldGridControls() {},
  createGridLine: () => new LineSegments(),
} satisfies Partial<DisplayServices>
