import { Box3, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import { outermostObjects } from './outermost_objects.ts'
import { computePreciseWorldBox, isFiniteMatrix, isValidBox, worldBoxResult } from './precise_bounds.ts'

/** The exact box around objects and all that is drawn below them. */
export function computeRootsWorldBounds(objects: Iterable<Object3D>) {
  const box = new Box3()
  for (const root of outermostObjects(objects)) box.union(computePreciseWorldBox(root))
  return worldBoxResult(box)
}

/** Distances from a pivot to the faces of a box, along the pivot's own axes. */
export interface PivotHalfExtents {
  readonly halfExtents: Vector3
  /** On the negative side of each axis. */
  readonly negativeHalfExtents: Vector3
}

/** No distance is smaller than this share of the box's diagonal: handles that lie there must not fall on the pivot. */
const SMALLEST_SHARE = 1e-7

/**
 * Measures objects in the frame of a pivot; `fallbackWorldBox` stands in for objects without a size. None when there is
 * nothing to measure, or when the pivot is no frame.
 */
export function computePivotHalfExtents(
  roots: readonly Object3D[],
  pivotMatrixWorld: Matrix4,
  fallbackWorldBox: Box3 | null = null,
): PivotHalfExtents | null {
  const position = new Vector3()
  const quaternion = new Quaternion()
  const scale = new Vector3()
  if (!isFiniteMatrix(pivotMatrixWorld) || pivotMatrixWorld.determinant() === 0) return null
  pivotMatrixWorld.decompose(position, quaternion, scale)
  const worldToTarget = new Matrix4().compose(position, quaternion, scale.setScalar(1)).invert()

  const visited = new Set<Object3D>()
  const box = new Box3()
  for (const root of roots) box.union(computePreciseWorldBox(root, { visited, worldToTarget }))
  if (!isValidBox(box) && fallbackWorldBox) box.copy(fallbackWorldBox).applyMatrix4(worldToTarget)
  if (!isValidBox(box)) return null

  const smallest = SMALLEST_SHARE * Math.max(1, box.min.distanceTo(box.max))
  const atLeastSmallest = (distances: Vector3) => distances.max(new Vector3(smallest, smallest, smallest))
  return {
    halfExtents: atLeastSmallest(box.max.clone()),
    negativeHalfExtents: atLeastSmallest(box.min.clone().negate()),
  }
}
