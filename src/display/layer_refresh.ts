import type { App } from './app.ts'

/** Brings a layer's new session colour to its objects; a colour picker sends many in one frame. */
export function createLayerRefresh({ session, shell, loading, display }: App) {
  const waitingLayers = new Set<number>()

  function scheduleLayerDisplayRefresh(layerIndex: number) {
    if (waitingLayers.size === 0) requestAnimationFrame(refreshWaitingLayers)
    waitingLayers.add(layerIndex)
  }

  function refreshWaitingLayers() {
    const layers = new Set(waitingLayers)
    waitingLayers.clear()
    if (!session.loading.currentModel) return
    shell.withPassCache(() => {
      display.restoreBaseMaterials()
      display.applyDisplayMaterials(
        session.loading.renderableObjects.filter((object) => layers.has(loading.colorLayerOf(object))),
      )
      display.disposeEdgeMaterialCaches()
      shell.runMaterialPass()
    })
  }

  return { scheduleLayerDisplayRefresh }
}
