import type { Line, Material, Mesh, Object3D } from 'three'
import type { App } from '../app.ts'
import { dataOf, isEdgeOverlay, isPlainMesh } from '../display/core/user_data_keys.ts'

/**
 * Labels change size and place while the view moves. On a large model that must not make the display rebuild its static
 * batches, so the render revision moves only when something changed that the batches draw.
 */
export function createAnnotationRefresh({ session, loading, display }: App) {
  const runAnnotationLabelPass = () => refreshLabels(() => display.updateAnnotationDisplay())
  const runAnnotationScalePass = () => refreshLabels(() => loading.updateAnnotationLabelLod())

  function refreshLabels(refresh: () => void) {
    const before = display.isPlainLargeModelView() ? tryTakeSnapshot() : null
    if (before === null) {
      display.bumpRenderRevision()
      refresh()
      return
    }
    const revision = session.display.renderRevision
    session.display.visualOnlyRefreshDepth++
    try {
      refresh()
    } catch (error) {
      display.invalidateIdleFrame()
      throw error
    } finally {
      session.display.visualOnlyRefreshDepth--
    }
    const after = tryTakeSnapshot()
    const changed = after === null || !isSameSnapshot(before, after)
    if (changed && session.display.renderRevision === revision) display.bumpRenderRevision()
  }

  function tryTakeSnapshot(): Snapshot | null {
    try {
      return takeSnapshot()
    } catch {
      return null
    }
  }

  function takeSnapshot(): Snapshot {
    const model = session.loading.currentModel
    const objects = annotationObjects()
    const placements: unknown[][] = []
    const materials = new Set<Material>()
    for (const object of objects) {
      if (affectsStaticBatches(object, model)) {
        const { x, y, z } = object.scale
        placements.push([object, object.visible, object.renderOrder, x, y, z])
      }
      const shown = (object as Mesh).material
      for (const material of [shown, dataOf(object).tavikBaseMaterial].flat())
        if (material) materials.add(material)
    }
    return [placements, [...materials].map((material) => [material, material.depthTest, material.depthWrite])]
  }

  /** Everything that draws a text, dot, leader or dimension, flat stand-ins of labels included. */
  function annotationObjects(): Set<Object3D> {
    const { logicalAnnotations, annotationLabelRecords } = session.loading
    const objects = new Set(logicalAnnotations.flatMap((annotation) => annotation.members))
    for (const { object } of annotationLabelRecords) {
      objects.add(object)
      const proxy = dataOf(object).tavikPlanarLabelProxy
      if (proxy && typeof proxy === 'object') objects.add(proxy as Object3D)
    }
    return objects
  }

  return { runAnnotationLabelPass, runAnnotationScalePass }
}

/** Placements of objects, then depth rules of materials; compared value by value. */
type Snapshot = readonly [readonly unknown[][], readonly unknown[][]]

function isSameSnapshot(before: Snapshot, after: Snapshot): boolean {
  return before.every((rows, part) => {
    const others = after[part]!
    return (
      rows.length === others.length &&
      rows.every((row, index) => row.every((value, column) => Object.is(value, others[index]![column])))
    )
  })
}

/** When in doubt the batches are rebuilt: outside the open model nothing is known about an object. */
export function affectsStaticBatches(object: Object3D, model: Object3D | null): boolean {
  if (!model || object === model) return true
  let node: Object3D | null = object
  for (; node && node !== model; node = node.parent) if (isBatchRelevant(node)) return true
  if (!node) return true
  let found = false
  object.traverse((descendant) => {
    found ||= isBatchRelevant(descendant)
  })
  return found
}

/** What the static batches draw: Brep faces, their edge lines, and plain curves. */
function isBatchRelevant(object: Object3D): boolean {
  const { objectType, tavikSourceMesh } = dataOf(object)
  if (isEdgeOverlay(object)) return (tavikSourceMesh as Object3D | undefined)?.userData.objectType === 'Brep'
  if (isPlainMesh(object)) return objectType === 'Brep'
  return (object as Line).isLine === true && objectType === 'Curve'
}
