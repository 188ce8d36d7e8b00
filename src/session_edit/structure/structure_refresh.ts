import type { Object3D } from 'three'
import { isPlainMesh } from '../../base/model/object_data.ts'
import type { App } from '../app.ts'

/**
 * What goes along with every change of objects: that they come, go, or have other records. Only these and what is below them are
 * looked at anew: among 20,000 others, one copy must not keep the page busy.
 */
export function createStructureRefresh({
  session,
  display,
  opened,

  markupTools,
  notices,
}: App) {
  const drawnOf = (objects: readonly Object3D[]) => objects.flatMap(opened.collectDrawableObjects)

  /** The index takes what an object wears for its own: highlight and section must be gone by then. */
  function beginStructureEdit(objects: readonly Object3D[]) {
    const drawn = drawnOf(objects)
    restyle(drawn, () => display.runPassFor(drawn, display.restoreBaseMaterials))
  }

  /** A cut dresses all objects at once. */
  function restyle(objects: readonly Object3D[], change: () => void) {
    if (display.isModelCut()) change()
    else display.restyle(objects, change)
  }

  function replace(objects: readonly Object3D[], change: () => void) {
    if (display.isModelCut()) change()
    else display.replace(objects, change)
  }

  function registerStructureEdit(objects: readonly Object3D[], { onlyColors = false } = {}) {
    const left = objects.filter((object) => opened.isDescendantOf(object, session.opened.currentModel))
    const indexed = onlyColors ? [...new Set(drawnOf(left))] : []
    // The index knows no colours. Only annotations, whose parts have no record, are looked at as a whole.
    const staysIndexed = onlyColors && indexed.every(opened.objectRecordOf)
    const present = staysIndexed ? indexed : display.runRecordBuildPass(objects)
    const dress = () => display.runPassFor(present, display.runDisplayModePass)
    if (staysIndexed) restyle(present, dress)
    else {
      replace(objects, dress)
      display.updateSceneBounds()
      notices.tell('componentsChanged')
      replace(objects, () => display.runVisibilityPass(left))
    }
    if (present.some(isPlainMesh)) display.scheduleEdgeBatch()
    display.scheduleAnnotationLodUpdate(true)
    markupTools.scheduleMarkupRedraw()
  }

  return { beginStructureEdit, registerStructureEdit }
}

export type StructureRefresh = ReturnType<typeof createStructureRefresh>
