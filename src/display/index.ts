import { LineSegments } from 'three'
import type { App } from '../app.ts'
import { createEdgeTaskTracker } from './core/edge_tasks.ts'
import { defaultBackgroundColor } from './core/file_appearance.ts'
import type { DisplayServices } from './services.ts'

export function createDisplay({ session }: App): DisplayServices {
  const state = session.display
  const edgeTaskTracker = createEdgeTaskTracker()
  return {
    createSceneObjects() {},
    createViewerLights() {},

    requestRedraw() {},
    bumpRenderRevision: () => ++state.renderRevision,
    invalidateIdleFrame() {},
    markIdleFrameStale() {},
    renderMainView() {},
    renderMainFrame() {},
    renderQuadViews() {},
    renderInDisplayMode() {},
    isPlainLargeModelView: () => false,

    navigationActivity: { bind() {}, clear() {} },
    navigationBoundsProxies: { invalidate() {}, reset() {} },
    isDynamicBoundsActive: () => false,
    quadInteractionActive: () => false,
    quadSceneInteractionActive: () => false,

    disposeStaticBatches() {},
    invalidateStaticBatches() {},

    applyDisplayModeMaterial() {},
    rebuildDisplayMaterials() {},
    restoreBaseMaterials() {},
    disposeSessionObjectMaterials() {},
    disposeOwnedMaterials() {},
    applyHighlightMaterials() {},
    fastHighlightPass() {},
    fastVisibilityPass() {},
    restrictMaterialPass: (_objects, pass) => pass(),
    refreshDisplayModeOverrides() {},
    clearQuadModeCaches() {},

    mergeViewDisplayModes: () => false,
    followFileDisplayModes() {},
    fileBackgroundColor: () => defaultBackgroundColor,

    loadFileLights() {},
    clearFileLights() {},
    applyDisplayModeLights() {},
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

    edgeTaskTracker,
    bindModelEdgeTaskOwner: (root) => edgeTaskTracker.bindOwner(root),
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
    resetWorkplane() {},

    rebuildWorldGrid() {},
    setWorldGridEnabled() {},
    showWorldGridPlaneForView() {},
    syncWorldGridControls() {},
    createGridLine: () => new LineSegments(),
  }
}
