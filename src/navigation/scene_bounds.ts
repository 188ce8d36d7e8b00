import { Box3, Vector3 } from 'three'
import type { App } from '../app.ts'
import type { LogicalAnnotation, ObjectSearchRecord } from '../model_loading/records.ts'

/** Objects that make up the building, as against curves, points and texts. */
const solidTypes: ReadonlySet<string> = new Set(['Brep', 'Extrusion', 'SubD', 'Mesh'])

/** The boxes of what the model holds and of what is shown of it. Each stays one object and is changed in place. */
export function createSceneBounds({ session, loading, display, edit }: App) {
  const state = session.navigation

  function updateSceneBounds() {
    const model = session.loading.currentModel
    display.bumpRenderRevision()
    state.modelBounds.makeEmpty()
    state.primaryBounds.makeEmpty()
    for (const record of session.loading.objectRecords) {
      if (record.box.isEmpty()) continue
      state.modelBounds.union(record.box)
      if (record.object.visible && solidTypes.has(record.type)) state.primaryBounds.union(record.box)
    }
    if (state.modelBounds.isEmpty() && model) state.modelBounds.setFromObject(model)
    if (state.modelBounds.isEmpty()) state.modelBounds.set(new Vector3(-1, -1, -1), new Vector3(1, 1, 1))
    state.workingBounds.copy(state.modelBounds)
    invalidateVisibleBounds()
    display.rebuildWorldGrid()
  }

  function invalidateVisibleBounds() {
    state.visibleBoundsStale = true
    display.navigationBoundsProxies.invalidate()
  }

  function currentVisibleBounds({ primaryOnly = false }: { primaryOnly?: boolean } = {}): Box3 {
    return visibleBoxes()[primaryOnly ? 'visibleSolidBounds' : 'visibleBounds'].clone()
  }

  /** The boxes themselves, for reading on every frame. */
  function visibleBoxes() {
    if (state.visibleBoundsStale) recomputeVisibleBounds()
    return state
  }

  function recomputeVisibleBounds() {
    const { objectRecords, logicalAnnotations } = session.loading
    state.visibleBounds.makeEmpty()
    state.visibleSolidBounds.makeEmpty()
    for (const record of objectRecords) {
      if (record.box.isEmpty() || !isShown(record.object)) continue
      state.visibleBounds.union(record.box)
      if (solidTypes.has(record.type)) state.visibleSolidBounds.union(record.box)
    }
    // A drawing of texts and dimensions alone has no object records, and would never be framed.
    if (objectRecords.length === 0) uniteAnnotations(logicalAnnotations)
    state.visibleBoundsStale = false
  }

  function isShown(object: ObjectSearchRecord['object']): boolean {
    return loading.isVisibleInModel(object) && !edit.isSessionRemoved(object)
  }

  function uniteAnnotations(annotations: readonly LogicalAnnotation[]) {
    const cube = new Box3()
    const size = new Vector3()
    for (const { members, bounds, anchor, worldSpan } of annotations) {
      if (!members.some(isShown)) continue
      if (!bounds.isEmpty()) state.visibleBounds.union(bounds)
      state.visibleBounds.union(cube.setFromCenterAndSize(anchor, size.setScalar(worldSpan)))
    }
    const { visibleBounds } = state
    if (!visibleBounds.isEmpty() && visibleBounds.getSize(size).length() === 0)
      visibleBounds.expandByScalar(1)
  }

  return { updateSceneBounds, invalidateVisibleBounds, currentVisibleBounds, visibleBoxes }
}
