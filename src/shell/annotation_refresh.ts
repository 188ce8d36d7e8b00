import type { App } from './app.ts'

/**
 * Labels change size and place while the view moves. They are drawn as they stand in the scene, so nothing that is kept of
 * the rest of the model has to be looked through: a new frame is enough.
 */
export function createAnnotationRefresh({ loading, display }: App) {
  return {
    runAnnotationLabelPass() {
      display.updateAnnotationDisplay()
      display.markIdleFrameStale()
    },
    runAnnotationScalePass() {
      loading.updateAnnotationLabelLod()
      display.markIdleFrameStale()
    },
  }
}
