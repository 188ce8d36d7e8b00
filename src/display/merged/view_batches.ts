import type { App, Module } from '../app.ts'
import type { createStaticBatches } from './static_batches.ts'

type StaticBatches = ReturnType<typeof createStaticBatches>

/**
 * Merged copies of the model for every display mode that is on the screen. The four views show it in several modes at once;
 * with one set of copies, each of them would undo what the one before it had merged.
 */
export function createViewBatches({ session }: App, create: () => StaticBatches) {
  const ofSettings = create()
  /** By display mode and view of the file. */
  const ofOtherModes = new Map<string, StaticBatches>()

  function drawWithBatches(draw: () => void) {
    const { drawnDisplayMode, drawnViewportId } = session.display
    const view = `${drawnDisplayMode} ${drawnViewportId}`
    let batches = drawnDisplayMode ? ofOtherModes.get(view) : ofSettings
    if (!batches) {
      batches = create()
      ofOtherModes.set(view, batches)
    }
    batches.drawWithBatches(draw)
  }

  /** The four views are gone, or look different from now on. */
  function disposeOtherModes() {
    for (const batches of ofOtherModes.values()) batches.disposeStaticBatches()
    ofOtherModes.clear()
  }

  return {
    drawWithBatches,
    mergeAhead: ofSettings.mergeAhead,
    disposeOtherModes,
    disposeStaticBatches() {
      ofSettings.disposeStaticBatches()
      disposeOtherModes()
    },
  } satisfies Module
}
