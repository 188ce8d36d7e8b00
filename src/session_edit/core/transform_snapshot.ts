import { type Matrix4, type Object3D, Quaternion, type Sprite, Vector3 } from 'three'
import { outermostObjects } from '../../base/model/outermost_objects.ts'
import { isFiniteMatrix } from '../../base/model/precise_bounds.ts'
import type { TransformSnapshot, TransformSnapshotEntry } from '../records.ts'

// Every transform of the session moves objects through these operations alone: a snapshot before, a delta of the pivot
// on top of it, and the snapshot again to go back. All check every object before they write to the first one.

/** A determinant below this means that the matrix has lost a dimension and cannot be undone. */
const SMALLEST_DETERMINANT = 1e-12

export interface TransformOutcome {
  readonly ok: boolean
  readonly reason: string | null
  readonly count: number
}

/** Records where the outermost of these objects are; not ok when one of them cannot be moved. */
export function captureTransformSnapshot(objects: Iterable<Object3D>): TransformSnapshot {
  const roots = outermostObjects(objects)
  if (roots.length === 0) return { ok: false, reason: 'empty-selection', roots, entries: [] }
  const entries: TransformSnapshotEntry[] = []
  for (const object of roots) {
    if (object.matrixAutoUpdate) object.updateMatrix()
    object.updateWorldMatrix(true, false)
    const { parent, matrixAutoUpdate, matrix, matrixWorld } = object
    const isInPlace = !parent || isFiniteMatrix(parent.matrixWorld)
    if (!isInPlace || !isFiniteMatrix(matrix) || !isFiniteMatrix(matrixWorld)) {
      return { ok: false, reason: 'invalid-transform-matrix', roots, entries: [] }
    }
    const localMatrix = matrix.clone()
    entries.push({
      object,
      parent,
      matrixAutoUpdate,
      localMatrix,
      position: object.position.clone(),
      quaternion: object.quaternion.clone(),
      scale: object.scale.clone(),
      worldMatrix: matrixWorld.equals(localMatrix) ? localMatrix : matrixWorld.clone(),
    })
  }
  return { ok: true, reason: null, roots, entries }
}

/**
 * Moves the objects of a snapshot as the pivot moved. The delta always starts from the recorded places and never from
 * the last step, so that a drag which returns to its start leaves no rounding behind.
 */
export function applyPivotDelta(
  snapshot: TransformSnapshot,
  startPivot: Matrix4,
  currentPivot: Matrix4,
): TransformOutcome {
  if (!snapshot.ok || snapshot.entries.length === 0) return refused('empty-selection')
  if (!isInvertible(startPivot)) return refused('non-invertible-start-pivot')
  if (!isInvertible(currentPivot)) return refused('non-invertible-current-pivot')
  const deltaWorld = startPivot.clone().invert().premultiply(currentPivot)

  const moves: LocalTransform[] = []
  /** What takes a place in the world into each parent: thousands of objects may hang in the same one. */
  const intoParents = new Map<Object3D, Matrix4>()
  for (const { object, parent, worldMatrix } of snapshot.entries) {
    if (object.parent !== parent) return refused('selection-reparented')
    const localMatrix = deltaWorld.clone().multiply(worldMatrix)
    if (parent) {
      let intoParent = intoParents.get(parent)
      if (!intoParent) {
        parent.updateWorldMatrix(true, false)
        if (!isInvertible(parent.matrixWorld)) return refused('non-invertible-parent')
        intoParent = parent.matrixWorld.clone().invert()
        intoParents.set(parent, intoParent)
      }
      localMatrix.premultiply(intoParent)
    }
    const move = exactTransform(object, localMatrix)
    const parts = [move.position, move.quaternion, move.scale]
    if (!isFiniteMatrix(localMatrix) || !parts.every((part) => Number.isFinite(part.lengthSq())))
      return refused('invalid-result-matrix')
    moves.push(move)
  }
  return writeLocalTransforms(moves)
}

/**
 * Scaling along an axis that is turned against the object shears it, which position, rotation and scale cannot say: the
 * matrix itself holds, and is not made from them again. Labels face the viewer and are sized by the display at all times,
 * so theirs must follow.
 */
function exactTransform(object: Object3D, localMatrix: Matrix4): LocalTransform {
  const [position, quaternion, scale] = [new Vector3(), new Quaternion(), new Vector3()]
  localMatrix.decompose(position, quaternion, scale)
  const matrixAutoUpdate = (object as Sprite).isSprite === true
  return { object, matrixAutoUpdate, localMatrix, position, quaternion, scale }
}

/** Puts every object of the snapshot back to its recorded local transform, also under another parent. */
export function restoreTransformSnapshot(snapshot: TransformSnapshot): TransformOutcome {
  if (!snapshot.ok || snapshot.entries.length === 0) return refused('empty-selection')
  return writeLocalTransforms(snapshot.entries)
}

export type LocalTransform = Omit<TransformSnapshotEntry, 'parent' | 'worldMatrix'>

function writeLocalTransforms(transforms: readonly LocalTransform[]): TransformOutcome {
  for (const { object, matrixAutoUpdate, localMatrix, position, quaternion, scale } of transforms) {
    object.matrixAutoUpdate = matrixAutoUpdate
    object.position.copy(position)
    object.quaternion.copy(quaternion)
    object.scale.copy(scale)
    object.matrix.copy(localMatrix)
    object.matrixWorldNeedsUpdate = true
  }
  for (const parent of new Set(transforms.map(({ object }) => object.parent))) {
    parent?.updateWorldMatrix(true, false)
  }
  for (const { object } of transforms) object.updateWorldMatrix(false, true)
  return { ok: true, reason: null, count: transforms.length }
}

/** Puts objects back to where they were recorded. */
export function placeAgain(entries: readonly TransformSnapshotEntry[]) {
  writeLocalTransforms(entries)
}

/** Gives an object a local matrix, sheared or not. */
export function placeExactly(object: Object3D, localMatrix: Matrix4) {
  writeLocalTransforms([exactTransform(object, localMatrix)])
}

/** Puts one object where another one stands under the same parent. */
export function copyLocalTransform(source: Object3D, target: Object3D) {
  if (source.matrixAutoUpdate) source.updateMatrix()
  const { matrixAutoUpdate, matrix: localMatrix, position, quaternion, scale } = source
  writeLocalTransforms([{ object: target, matrixAutoUpdate, localMatrix, position, quaternion, scale }])
}

/** True when any object stands elsewhere; a difference of rounding does not count. */
export function transformSnapshotsDiffer(
  before: TransformSnapshot,
  after: TransformSnapshot,
  tolerance = 1e-10,
): boolean {
  if (!before.ok || !after.ok || before.entries.length !== after.entries.length) return false
  return before.entries.some(({ object, localMatrix }, index) => {
    const other = after.entries[index]!
    return object !== other.object || isMoved(object, localMatrix, other.localMatrix, tolerance)
  })
}

/** Whether two places of an object differ. Labels are sized by the display at all times: that is no move. */
export function isMoved(object: Object3D, from: Matrix4, to: Matrix4, tolerance?: number): boolean {
  if (!(object as Sprite).isSprite) return matricesDiffer(from, to, tolerance)
  return matricesDiffer(from.clone().copyPosition(to), from, tolerance)
}

export function matricesDiffer(a: Matrix4, b: Matrix4, tolerance = 1e-10): boolean {
  return a.elements.some((element, index) => Math.abs(element - b.elements[index]!) > tolerance)
}

function refused(reason: string): TransformOutcome {
  return { ok: false, reason, count: 0 }
}

function isInvertible(matrix: Matrix4): boolean {
  const determinant = matrix.determinant()
  return isFiniteMatrix(matrix) && Math.abs(determinant) > SMALLEST_DETERMINANT
}
