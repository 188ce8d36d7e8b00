import { Matrix4, type Object3D, Quaternion, type Sprite, Vector3 } from 'three'
import { outermostObjects } from '../../base/model/outermost_objects.ts'
import { isFiniteMatrix } from '../../base/model/precise_bounds.ts'
import type { TransformSnapshot } from '../records.ts'

// Every transform of the session moves objects through these operations alone: a snapshot before, a delta of the pivot
// on top of it, and the snapshot again to go back. All check every object before they write to the first one.

/** A determinant below this means that the matrix has lost a dimension and cannot be undone. */
const SMALLEST_DETERMINANT = 1e-12

// The place of an object is its local matrix, or what that is made from: position, rotation and scale, at these numbers.
const QUATERNION = 3
const SCALE = 7
/** 1 for the latter. */
const AUTO_UPDATE = 16
const PLACE_SIZE = 17

export interface TransformOutcome {
  readonly ok: boolean
  readonly reason: string | null
  readonly count: number
}

/** Records where the outermost of these objects are; not ok when one of them cannot be moved. */
export function captureTransformSnapshot(objects: Iterable<Object3D>): TransformSnapshot {
  const roots = outermostObjects(objects)
  const parents = roots.map(({ parent }) => parent)
  const places = new Float64Array(roots.length * PLACE_SIZE)
  const snapshot = { ok: true, reason: null, roots, parents, places }
  if (roots.length === 0) return { ...snapshot, ok: false, reason: 'empty-selection' }
  for (const parent of new Set(parents)) parent?.updateWorldMatrix(true, false)
  const isInPlace = [...new Set(parents)].every((parent) => !parent || isFiniteMatrix(parent.matrixWorld))
  if (!isInPlace || !roots.every((object, index) => recordPlace(object, places, index * PLACE_SIZE))) {
    return { ok: false, reason: 'invalid-transform-matrix', roots, parents: [], places: new Float64Array() }
  }
  return snapshot
}

/** False when the object stands nowhere. */
function recordPlace(object: Object3D, places: Float64Array, at: number): boolean {
  if (object.matrixAutoUpdate) {
    object.updateMatrix()
    object.position.toArray(places, at)
    object.quaternion.toArray(places, at + QUATERNION)
    object.scale.toArray(places, at + SCALE)
    places[at + AUTO_UPDATE] = 1
  } else {
    object.matrix.toArray(places, at)
  }
  return isFiniteMatrix(object.matrix)
}

const [position, quaternion, scale] = [new Vector3(), new Quaternion(), new Vector3()]

function readMatrix(places: Float64Array, at: number, target: Matrix4): Matrix4 {
  if (places[at + AUTO_UPDATE] === 0) return target.fromArray(places, at)
  position.fromArray(places, at)
  quaternion.fromArray(places, at + QUATERNION)
  scale.fromArray(places, at + SCALE)
  return target.compose(position, quaternion, scale)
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
  if (!isInvertible(startPivot)) return refused('non-invertible-start-pivot')
  if (!isInvertible(currentPivot)) return refused('non-invertible-current-pivot')
  const delta = startPivot.clone().invert().premultiply(currentPivot)
  return applyDelta(snapshot, delta)
}

const localMatrix = new Matrix4()

/** Moves all objects by a delta in the world, or each by one of its own. */
export function applyDelta(
  snapshot: TransformSnapshot,
  delta: Matrix4 | ((object: Object3D) => Matrix4),
): TransformOutcome {
  const { ok, roots, parents, places } = snapshot
  if (!ok || roots.length === 0) return refused('empty-selection')
  if (roots.some((object, index) => object.parent !== parents[index])) return refused('selection-reparented')
  const intoParents = new Map<Object3D | null, Matrix4>([[null, new Matrix4()]])
  for (const parent of new Set(parents)) {
    if (!parent) continue
    parent.updateWorldMatrix(true, false)
    if (!isInvertible(parent.matrixWorld)) return refused('non-invertible-parent')
    intoParents.set(parent, parent.matrixWorld.clone().invert())
  }

  const localDelta = new Matrix4()
  let parent: Object3D | null | undefined
  const newPlaceOf = (object: Object3D, index: number): Matrix4 => {
    const isOwn = typeof delta === 'function'
    // Thousands of neighbours mostly hang in the same parent, which sees one delta for all of them.
    if (isOwn || parent !== parents[index]) {
      parent = parents[index]!
      localDelta.multiplyMatrices(intoParents.get(parent)!, isOwn ? delta(object) : delta)
      if (parent) localDelta.multiply(parent.matrixWorld)
    }
    return readMatrix(places, index * PLACE_SIZE, localMatrix).premultiply(localDelta)
  }
  // Worked out twice: keeping the places of thousands of objects for the writing would take longer.
  if (!roots.every((object, index) => isMeasurable(newPlaceOf(object, index))))
    return refused('invalid-result-matrix')
  roots.forEach((object, index) => {
    writeExactly(object, newPlaceOf(object, index))
  })
  return moved(roots)
}

/** All of it is finite, and so are the lengths of its axes. */
function isMeasurable({ elements }: Matrix4): boolean {
  let sum = 0
  for (let at = 0; at < elements.length; at++) sum += elements[at]! ** 2
  return Number.isFinite(sum)
}

/**
 * Scaling along an axis that is turned against the object shears it, which position, rotation and scale cannot say: the
 * matrix itself holds, and is not made from them again. Labels face the viewer and are sized by the display at all times,
 * so theirs must follow.
 */
function writeExactly(object: Object3D, matrix: Matrix4) {
  const sizedByDisplay = isSprite(object)
  object.matrixAutoUpdate = sizedByDisplay
  matrix.decompose(object.position, object.quaternion, sizedByDisplay ? scale : object.scale)
  if (sizedByDisplay) object.updateMatrix()
  else object.matrix.copy(matrix)
}

/** Puts every object of the snapshot, or those wanted, back to its recorded local transform, also under another parent. */
export function restoreTransformSnapshot(
  { ok, roots, places }: TransformSnapshot,
  isWanted: (object: Object3D, index: number) => boolean = () => true,
): TransformOutcome {
  if (!ok || roots.length === 0) return refused('empty-selection')
  const restored = roots.filter((object, index) => {
    if (!isWanted(object, index)) return false
    const at = index * PLACE_SIZE
    readMatrix(places, at, object.matrix)
    object.matrixAutoUpdate = places[at + AUTO_UPDATE] === 1
    if (object.matrixAutoUpdate) {
      object.position.copy(position)
      object.quaternion.copy(quaternion)
      object.scale.copy(scale)
    } else {
      object.matrix.decompose(object.position, object.quaternion, object.scale)
    }
    return true
  })
  return moved(restored)
}

/** Takes along what hangs below objects that have another local matrix now. */
function moved(objects: readonly Object3D[]): TransformOutcome {
  for (const parent of new Set(objects.map((object) => object.parent))) parent?.updateWorldMatrix(true, false)
  for (const object of objects) {
    object.matrixWorldNeedsUpdate = true
    object.updateWorldMatrix(false, true)
  }
  return { ok: true, reason: null, count: objects.length }
}

/** Gives an object a local matrix, sheared or not. */
export function placeExactly(object: Object3D, matrix: Matrix4) {
  writeExactly(object, matrix)
  moved([object])
}

/** Puts one object where another one stands under the same parent. */
export function copyLocalTransform(source: Object3D, target: Object3D) {
  if (source.matrixAutoUpdate) source.updateMatrix()
  target.matrixAutoUpdate = source.matrixAutoUpdate
  target.matrix.copy(source.matrix)
  target.position.copy(source.position)
  target.quaternion.copy(source.quaternion)
  target.scale.copy(source.scale)
  moved([target])
}

/** True when any object stands elsewhere; a difference of rounding does not count. */
export function transformSnapshotsDiffer(before: TransformSnapshot, after: TransformSnapshot): boolean {
  if (!before.ok || !after.ok || before.roots.length !== after.roots.length) return false
  return before.roots.some(
    (object, index) => object !== after.roots[index] || isMovedBetween(before, after, index),
  )
}

/** The same for one object of both. */
export function isMovedBetween(before: TransformSnapshot, after: TransformSnapshot, index: number): boolean {
  const from = readMatrix(before.places, index * PLACE_SIZE, localMatrix)
  return isMoved(before.roots[index]!, from, readMatrix(after.places, index * PLACE_SIZE, otherMatrix))
}

/** Whether an object stands elsewhere now than the snapshot has it. */
export function isMovedSince({ roots, places }: TransformSnapshot, index: number): boolean {
  const object = roots[index]!
  if (object.matrixAutoUpdate) object.updateMatrix()
  return isMoved(object, readMatrix(places, index * PLACE_SIZE, localMatrix), object.matrix)
}

const otherMatrix = new Matrix4()

/** Labels are sized by the display at all times: that is no move. */
function isMoved(object: Object3D, from: Matrix4, to: Matrix4): boolean {
  for (let element = isSprite(object) ? 12 : 0; element < 16; element++) {
    if (Math.abs(from.elements[element]! - to.elements[element]!) > 1e-10) return true
  }
  return false
}

const isSprite = (object: Object3D) => (object as Sprite).isSprite === true

export function matricesDiffer(a: Matrix4, b: Matrix4, tolerance: number): boolean {
  return a.elements.some((element, index) => Math.abs(element - b.elements[index]!) > tolerance)
}

function refused(reason: string): TransformOutcome {
  return { ok: false, reason, count: 0 }
}

function isInvertible(matrix: Matrix4): boolean {
  const determinant = matrix.determinant()
  return isFiniteMatrix(matrix) && Math.abs(determinant) > SMALLEST_DETERMINANT
}
