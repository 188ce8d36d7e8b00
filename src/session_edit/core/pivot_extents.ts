import { Box3, type Matrix4, type Object3D, Vector3 } from 'three'
import { outermostObjects } from '../../base/model/outermost_objects.ts'
import { computePreciseWorldBox, worldBoxResult } from '../../base/model/precise_bounds.ts'

/** The exact box around objects and all that is drawn below them. */
export function computeRootsWorldBounds(objects: Iterable<Object3D>) {
  const box = new Box3()
  for (const root of outermostObjects(objects)) box.union(computePreciseWorldBox(root))
  return worldBoxResult(box)
}

/** From a pivot to the faces of what is drawn, on the negative side of each of its axes; 0 for objects without a size. */
export function negativeFaceDistances(roots: readonly Object3D[], pivotMatrixWorld: Matrix4): Vector3 {
  const worldToTarget = pivotMatrixWorld.clone().invert()
  const box = new Box3()
  for (const root of roots) box.union(computePreciseWorldBox(root, { worldToTarget }))
  return box.isEmpty() ? new Vector3() : box.min.negate()
}
