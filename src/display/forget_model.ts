/*
 * Drops in one call what the display keeps for the current model, from section plane and batches
 * to lights and object list, and hides the world grid.
 */
import type { App } from './app.ts'

/** What happens here when the model goes. */
export function createForgetModel({ session, display }: App) {
  function forgetModel() {
    display.resetSectionPlane()
    display.resetWorkplane()
    display.disposeStaticBatches()
    display.forgetNavigationBoxes()
    display.navigationActivity.clear()
    display.clearQuadModeCaches()
    display.restoreBaseMaterials()
    display.disposeModelEdges()
    display.clearFileLights()
    session.display.worldGridGroup.visible = false
    display.forgetObjectList()
  }

  return { forgetModel }
}
