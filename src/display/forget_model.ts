import type { App } from './app.ts'

/** What happens here when the model goes. */
export function createForgetModel({ session, display }: App) {
  const state = session.display

  function forgetModel() {
    display.resetSectionPlane()
    display.resetWorkplane()
    display.disposeStaticBatches()
    display.navigationBoundsProxies.reset()
    display.navigationActivity.clear()
    display.clearQuadModeCaches()
    display.restoreBaseMaterials()
    display.disposeModelEdges()
    display.clearFileLights()
    state.worldGridGroup.visible = false
    state.modelMeshListCache = null
  }

  return { forgetModel }
}
