import type { Object3D } from 'three'
import { isPlainMesh } from '../../base/model/object_data.ts'
import type { App } from '../app.ts'

/**
 * What goes along with every change of objects: that they come, go, or have other records. Only these and what is below them are
 * looked at anew: among 20,000 others, one copy must not keep the page busy.
 */
export function createStructureRefresh({ session, shell, loading, display, navigation, field }: App) {
  const drawnOf = (objects: readonly Object3D[]) => objects.flatMap(loading.collectDrawableObjects)

  /** The index takes what an object wears for its own: highlight and section must be gone by then. */
  function beginStructureEdit(objects: readonly Object3D[]) {
    const drawn = drawnOf(objects)
    const restore = () => display.runPassFor(drawn, display.restoreBaseMaterials)
    // A cut dresses all objects at once.
    if (display.isModelCut()) restore()
    else display.restyle(drawn, restore)
  }

  function replace(objects: readonly Object3D[], change: () => void) {
    if (display.isModelCut()) change()
    else display.replace(objects, change)
  }

  function registerStructureEdit(objects: readonly Object3D[]) {
    const present = shell.runRecordBuildPass(objects)
    replace(objects, () => display.runPassFor(present, shell.runDisplayModePass))
    loading.endIsolationOfNothing()
    navigation.updateSceneBounds()
    field.scheduleSearchIndexBuild()
    const left = objects.filter((object) => loading.isDescendantOf(object, session.loading.currentModel))
    replace(objects, () => shell.runVisibilityPass(left))
    if (present.some(isPlainMesh)) display.scheduleEdgeBatch()
    loading.scheduleAnnotationLodUpdate(true)
    field.scheduleMarkupRedraw()
  }

  return { beginStructureEdit, registerStructureEdit }
}

export type StructureRefresh = ReturnType<typeof createStructureRefresh>
