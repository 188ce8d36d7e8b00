/*
 * Runs captures, pivot deltas and restores on small scenes built in memory, and checks places in
 * the world as well as local matrices. A snapshot is taken first, deltas are applied on top of it,
 * and the same snapshot leads back. The start pivot is the identity throughout, so each delta
 * equals the current pivot that is passed.
 */
import { Group, Matrix4, Mesh, type Object3D, Quaternion, Sprite, Vector3 } from 'three'
import { expect, test } from 'vitest'
import {
  applyPivotDelta,
  captureTransformSnapshot,
  restoreTransformSnapshot,
  transformSnapshotsDiffer,
} from './transform_snapshot.ts'

const identity = new Matrix4()
const placeOf = (object: Object3D) => object.getWorldPosition(new Vector3()).toArray()

/** A block of half size, turned by a quarter, with one member. */
function turnedBlock() {
  const [model, block, member] = [new Group(), new Group(), new Mesh()]
  block.position.set(10, 0, 0)
  block.rotation.z = Math.PI / 2
  block.scale.setScalar(0.5)
  // In the world the member stands at (10, 1, 0): its local x of 2 is halved to 1 and turned onto
  // y.
  member.position.set(2, 0, 0)
  model.add(block.add(member))
  return { model, block, member }
}

test('only the outermost objects are recorded, each once', () => {
  const { block, member } = turnedBlock()
  const alone = new Mesh()
  // The member hangs in the block and would move twice if it were recorded as well.
  expect(captureTransformSnapshot([member, alone, block, alone]).roots).toEqual([alone, block])
  expect(captureTransformSnapshot([]).ok).toBe(false)
})

test('an object moves with the pivot in the world, wherever it hangs, and comes back exactly', () => {
  const { member } = turnedBlock()
  const before = captureTransformSnapshot([member])
  const start = placeOf(member)
  const move = (x: number) => applyPivotDelta(before, identity, new Matrix4().makeTranslation(x, 0, 0))
  // Each step starts from the recorded place, so the object ends 3 further on, not 1 + 7 + 3 = 11.
  for (const x of [1, 7, 3]) expect(move(x).ok).toBe(true)
  expect(placeOf(member)[0]).toBeCloseTo(start[0]! + 3, 10)
  expect(transformSnapshotsDiffer(before, captureTransformSnapshot([member]))).toBe(true)

  restoreTransformSnapshot(before)
  expect(placeOf(member)).toEqual(start)
  // The move switched this off so that the written matrix holds; the recorded flag switches it on
  // again.
  expect(member.matrixAutoUpdate).toBe(true)
  expect(transformSnapshotsDiffer(before, captureTransformSnapshot([member]))).toBe(false)
})

test('a sheared object keeps its exact matrix through the next capture', () => {
  const mesh = new Mesh()
  mesh.rotation.z = Math.PI / 4
  new Group().add(mesh)
  // Stretching x by 3 after a turn of 45° leaves axes that are not at right angles.
  applyPivotDelta(captureTransformSnapshot([mesh]), identity, new Matrix4().makeScale(3, 1, 1))
  const sheared = mesh.matrix.clone()
  const corner = new Vector3(1, 1, 0).applyMatrix4(mesh.matrixWorld)
  expect(corner.x).toBeCloseTo(0, 10)
  expect(new Vector3(1, 0, 0).applyMatrix4(mesh.matrixWorld).x).toBeCloseTo(3 * Math.SQRT1_2, 10)
  // With automatic updates off, the capture records the sixteen matrix elements themselves, so the
  // shear survives the way back.
  const captured = captureTransformSnapshot([mesh])
  applyPivotDelta(captured, identity, new Matrix4().makeTranslation(5, 0, 0))
  restoreTransformSnapshot(captured)
  expect(mesh.matrix).toEqual(sheared)
})

test('a note that was moved still takes the size that it is given', () => {
  const note = new Sprite()
  applyPivotDelta(captureTransformSnapshot([note]), identity, new Matrix4().makeTranslation(5, 0, 0))
  // A sprite keeps its automatic updates, so a later scale still reaches its matrix; a mesh would
  // hold the written one.
  note.scale.setScalar(2)
  note.updateMatrixWorld()
  expect(note.getWorldScale(new Vector3()).x).toBe(2)
  expect(placeOf(note)).toEqual([5, 0, 0])
})

test('a note that is scaled with a panel keeps the size that the display gave it', () => {
  const [note, panel] = [new Sprite(), new Mesh()]
  note.position.x = 4
  const before = captureTransformSnapshot([note, panel])
  applyPivotDelta(before, identity, new Matrix4().makeScale(3, 3, 3))
  expect([note, panel].map((object) => object.matrixWorld.elements[0])).toEqual([1, 3])
  expect(placeOf(note)).toEqual([12, 0, 0])
})

test('a refused step moves none of the objects', () => {
  const [first, second] = [new Mesh(), new Mesh()]
  const parent = new Group().add(first, second)
  const before = captureTransformSnapshot([first, second])
  const moved = new Matrix4().makeTranslation(5, 0, 0)
  expect(applyPivotDelta(before, identity, new Matrix4().makeScale(0, 1, 1)).reason).toBe(
    'non-invertible-current-pivot',
  )
  new Group().add(second)
  expect(applyPivotDelta(before, identity, moved).reason).toBe('selection-reparented')
  // Back under its recorded parent, the object passes that check, and the flattened parent is
  // refused instead.
  parent.add(second)
  parent.scale.x = 0
  expect(applyPivotDelta(before, identity, moved).reason).toBe('non-invertible-parent')
  expect([first, second].map((object) => object.position.x)).toEqual([0, 0])

  first.quaternion.copy(new Quaternion(Number.NaN, 0, 0, 1))
  expect(captureTransformSnapshot([first]).reason).toBe('invalid-transform-matrix')
})

test('a step that would lead nowhere leaves all objects at the last one', () => {
  const [near, far] = [new Mesh(), new Mesh()]
  near.position.x = 1
  far.position.x = 1e100
  const before = captureTransformSnapshot([near, far])
  const growBy = (factor: number) => applyPivotDelta(before, identity, new Matrix4().makeScale(factor, 1, 1))
  expect(growBy(2).ok).toBe(true)
  // The far object would land at 1e200, which is finite, but its square overflows. The near one
  // passes the check and still stays at 2, because nothing is written until all have passed.
  expect(growBy(1e100).reason).toBe('invalid-result-matrix')
  expect([near, far].map((object) => object.position.x)).toEqual([2, 2e100])
})
