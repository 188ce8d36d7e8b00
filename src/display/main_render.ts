import type { Camera } from 'three'
import type { App } from '../app.ts'
import type { createLights } from './lights.ts'

/** The one place that draws the model. */
export function createMainRender(
  { session, loading, display }: App,
  { aimCameraLights }: ReturnType<typeof createLights>,
  drawWithBatches: (draw: () => void) => void,
) {
  const state = session.display

  function renderMainFrame(camera: Camera, dynamicBounds = false) {
    if (loading.isInitialDisplayHeld(camera, dynamicBounds)) return
    aimCameraLights(camera)
    const { renderer, scene } = session.shell
    drawWithBatches(() => renderer.render(scene, camera))
  }

  function renderMainView() {
    renderMainFrame(session.navigation.activeCamera, display.isDynamicBoundsActive())
  }

  /** Large models have ways of drawing less that only hold while nothing special is shown. */
  function isPlainLargeModelView(): boolean {
    return (
      session.loading.currentModel !== null &&
      session.loading.modelPerformancePolicy.tier !== 'normal' &&
      session.loading.isolationMode === 'normal' &&
      !session.measure.edgeAnalysisActive &&
      !session.navigation.quadViewActive &&
      !state.sectionPlaneState.enabled &&
      !state.sectionPlaneSelected &&
      state.displayModePassDepth === 0
    )
  }

  return { renderMainFrame, renderMainView, isPlainLargeModelView }
}
