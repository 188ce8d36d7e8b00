/*
 * Ties the display to notices from below: it drops what it made from a model that is taken apart,
 * and brings batches, labels and edges up to date when other objects are shown.
 */
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ session, notices, display }: App) {
  notices.hear('modelIsTakenApart', () => {
    display.disposeStaticBatches()
    display.forgetNavigationBoxes()
    display.navigationActivity.clear()
    display.clearQuadModeCaches()
    display.restoreBaseMaterials()
    display.disposeModelEdges()
    display.clearFileLights()
    session.display.worldGridGroup.visible = false
    display.forgetObjectList()
    session.display.displayModeSwitchRecord = null
  })
  notices.hear('modelGone', () => display.resetAnnotationLod())
  // Without `changed` only the batches are invalidated; labels, edges and visible bounds are
  // refreshed either way.
  notices.hear('shownChanged', ({ changed }) => {
    if (changed) display.modelChanged()
    else display.invalidateStaticBatches()
    display.runAnnotationLabelPass()
    display.refreshEdgeOverlays({ restyle: false })
    display.scheduleAnnotationLodUpdate(true)
    display.invalidateVisibleBounds()
  })
  notices.hear('gesturesEnded', () => display.navigationActivity.clear())
}
