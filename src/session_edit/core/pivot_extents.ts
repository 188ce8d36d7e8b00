import { type Matrix4, type Object3D, Vector3 } from 'three'
import { outermostObjects } from '../../base/model/outermost_objects.ts'
import { computePreciseBoxAround, worldBoxResult } from '../../base/model/precise_bounds.ts'

/** The exact box around objects and all that is drawn below them. */
export function computeRootsWorldBounds(objects: Iterable<Object3D>) {
  return worldBoxResult(computePreciseBoxAround(outermostObjects(objects)))
}

/** From a pivot to the faces of what is drawn, on the negative side of each of its axes; 0 for objects without a size. */
export function negativeFaceDistances(roots: readonly Object3D[], pivotMatrixWorld: Matrix4): Vector3 {
  const worldToTarget = pivotMatrixWorld.clone().invert()
  const box = computePreciseBoxAround(roots, { worldToTarget })
  return box.isEmpty() ? new Vector3() : box.min.negate()
}
