/*
 * Takes surfaces and curves apart and puts them back, checking the scene tree, the shared buffers
 * and the user data on the way. Exploding hides the source and sets a group of parts beside it;
 * restoring needs the explosion record, which is looked up from a full set of unmoved parts. The
 * last tests cover which faces are merged for drawing and which face ranges are accepted.
 */
import { type BufferGeometry, Group, type Mesh, type Object3D } from 'three'
import { expect, test, vi } from 'vitest'
import { joinedCurve, polysurface } from '../../../tests/support/edited_model.ts'
import { computePreciseWorldBox } from '../../base/model/precise_bounds.ts'
import { type Drawable, mergedObjects } from '../../display/core/merged/merged_objects.ts'
import { brepFaces, validateBrepFaceRanges } from './brep_explosion.ts'
import { curveSides } from './curve_explosion.ts'
import { createExplosions } from './explosion_manager.ts'

const geometryOf = (object: Object3D) => (object as Mesh).geometry as BufferGeometry

test('faces stand where the surface stood, draw its own buffers, and go without a trace', () => {
  const source = polysurface(3)
  source.position.set(10, 0, 0)
  source.rotation.z = Math.PI / 2
  const after = new Group()
  const parent = new Group().add(source, after)
  const whole = computePreciseWorldBox(source)
  // A shallow copy taken before exploding, so the comparison at the end shows that the exploded
  // mark was removed.
  const data = { ...source.userData }
  const released = vi.fn()
  const explosions = createExplosions(brepFaces, released)

  const faces = explosions.explode(source)
  const [first] = faces
  expect(faces).toHaveLength(3)
  expect(source.visible).toBe(false)
  expect(explosions.canExplode(source) || faces.some(explosions.canExplode)).toBe(false)
  expect(parent.children.map((child) => child.userData.objectType)).toEqual([
    'Brep',
    'BrepExplosion',
    undefined,
  ])
  // The group takes over the position and quarter turn of the source while the parts keep an
  // identity transform, so the boxes agree only if neither is applied twice.
  expect(computePreciseWorldBox(parent.children[1]!)).toEqual(whole)
  expect(geometryOf(first!).attributes.position).toBe(source.geometry.attributes.position)
  expect(geometryOf(first!).boundingBox!.max.toArray()).toEqual([1, 1, 0])
  expect(first!.userData).toMatchObject({ objectType: 'Surface', brepFaceCount: 1, sourceBrepFaceIndex: 0 })

  let buffersFreed = false
  geometryOf(first!).addEventListener('dispose', ({ target }) => {
    // Attributes still attached when the geometry is disposed would take the shared buffers off
    // the graphics card, so they must be detached first.
    buffersFreed = Object.keys((target as BufferGeometry).attributes).length > 0
  })
  // Parts are compared as a set, so their reversed order makes no difference.
  explosions.restore(explosions.untouchedExplosionOf([...faces].reverse())!)
  expect(parent.children).toEqual([source, after])
  expect([source.visible, source.userData]).toEqual([true, data])
  expect(released).toHaveBeenCalledTimes(3)
  expect(buffersFreed).toBe(false)
})

test('only all the parts, none of them moved, are the whole again', () => {
  const explosions = createExplosions(curveSides, () => {})
  const curve = joinedCurve(3)
  const parts = explosions.explode(curve)
  expect(explosions.untouchedExplosionOf(parts.slice(1))).toBeNull()
  // Well above the tolerance of 1e-8 for a matrix element, so this part counts as moved until it
  // is set back.
  parts[1]!.position.x = 1e-3
  expect(explosions.untouchedExplosionOf(parts)).toBeNull()
  parts[1]!.position.x = 0
  expect(explosions.untouchedExplosionOf(parts)?.source).toBe(curve)
  explosions.restoreAll()
  expect(curve.visible).toBe(true)
  expect(explosions.canExplode(curve)).toBe(true)
})

test('the faces of a large surface are not merged for drawing: each would bring all vertices along', () => {
  const { explode } = createExplosions(brepFaces, () => {})
  const isMerged = (face: Object3D) => mergedObjects.traitsOf(face as Drawable) !== null
  expect(explode(polysurface(3)).map(isMerged)).not.toContain(false)
  expect(explode(polysurface(50)).map(isMerged)).not.toContain(true)
})

/**
 * The number defaults to the start, which keeps faces distinct unless a case gives the same number
 * on purpose.
 */
const face = (start: number, count: number, faceIndex = start) => ({ faceIndex, start, count })

test.each([
  ['faces in any order, one without triangles', [face(6, 6), face(0, 6), face(12, 0)], 2],
  ['a gap', [face(0, 3), face(6, 6)], null],
  ['an overlap', [face(0, 6), face(3, 9)], null],
  ['an end that is missing', [face(0, 3), face(3, 3)], null],
  ['half a triangle', [face(0, 4), face(4, 8)], null],
  ['the same face twice', [face(0, 6, 1), face(6, 6, 1)], null],
  // Its one part could never be joined again.
  ['a single face', [face(0, 12)], null],
  ['no faces', undefined, null],
])('a surface with %s', (_, brepFaceGroups, expected) => {
  // The ranges must cover 12 entries here: 0 to 6 and 6 to 12 do, and the empty face at 12 is left
  // out of the count, which gives 2. A rejected surface gives null.
  expect(validateBrepFaceRanges(polysurface(2, { brepFaceGroups }))?.length ?? null).toBe(expected)
})
