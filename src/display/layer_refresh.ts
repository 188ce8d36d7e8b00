/*
 * Collects the layers whose colour changed and, once in the next animation frame, puts the display
 * materials back on the objects of all of them together.
 */
import type { App, Module } from './app.ts'

/** Brings a layer's new session colour to its objects; a colour picker sends many in one frame. */
export function createLayerRefresh({ session, display, opened }: App) {
  const waitingLayers = new Set<number>()

  function scheduleLayerDisplayRefresh(layerIndex: number) {
    if (waitingLayers.size === 0) requestAnimationFrame(refreshWaitingLayers)
    waitingLayers.add(layerIndex)
  }

  function refreshWaitingLayers() {
    // The set is copied and emptied before the early return: only an empty set makes the next call
    // ask for a frame.
    const layers = new Set(waitingLayers)
    waitingLayers.clear()
    if (!session.opened.currentModel) return
    opened.withPassCache(() => {
      display.restoreBaseMaterials()
      display.applyDisplayMaterials(
        session.opened.renderableObjects.filter((object) => layers.has(opened.colorLayerOf(object))),
      )
      display.disposeEdgeMaterialCaches()
      display.runMaterialPass()
    })
  }

  return { scheduleLayerDisplayRefresh } satisfies Module
}
