/*
 * Measures small hand-made three.js scenes and compares the boxes mostly with coordinates worked
 * out by hand. Many cases go through `boundsOf`, which flattens a precise box into six numbers;
 * the others call the rough, several-root and selection measurements directly. The meshes start
 * without a stored bounding box, so their points are read unless a test computes that box first.
 */
import {
  Box3,
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  Group,
  InstancedMesh,
  Matrix4,
  Mesh,
  type Object3D,
  Vector3,
} from 'three'
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js'
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js'
import { expect, test } from 'vitest'
import {
  computePreciseBoxAround,
  computePreciseWorldBox,
  computeRoughWorldBox,
  computeSelectionWorldBounds,
} from './precise_bounds.ts'

/** Bounds as six rounded numbers; empty for an empty box. */
function boundsOf(object: Object3D, options = {}): number[] {
  const box = computePreciseWorldBox(object, options)
  // Rounding a tiny negative gives -0, which `toEqual` tells apart from 0; adding 0 removes the
  // sign.
  return box.isEmpty() ? [] : [...box.min, ...box.max].map((value) => Math.round(value * 1e6) / 1e6 + 0)
}

/**
 * Centred on the origin: size 2 spans -1 to 1 on each axis.
 */
function cube(size = 2): Mesh {
  return new Mesh(new BoxGeometry(size, size, size))
}

function triangles(points: number[], index?: number[]): Mesh {
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(points), 3))
  if (index) geometry.setIndex(index)
  return new Mesh(geometry)
}

test('a turned object is measured by its points, not by its turned box', () => {
  const mesh = triangles([0, 0, 0, 2, 0, 0, 0, 2, 0])
  mesh.rotation.z = Math.PI / 4
  const parent = new Group()
  parent.position.x = 10
  parent.add(mesh)
  // Turned by 45°, (2, 0) lands on (√2, √2) and (0, 2) on (-√2, √2). The turned local box would
  // reach up to 2√2 in y.
  const half = Number(Math.SQRT2.toFixed(6))
  expect(boundsOf(parent)).toEqual([10 - half, 0, 0, 10 + half, half, 0])
})

test('the rough box is around the corners of the turned one', () => {
  const mesh = new Mesh(new BoxGeometry(1, 2, 3))
  mesh.rotation.set(0.3, 2, 1)
  mesh.position.set(4, 5, 6)
  const [rough, expected] = [computeRoughWorldBox(mesh), new Box3().setFromObject(mesh)]
  expect(rough.min.distanceTo(expected.min) + rough.max.distanceTo(expected.max)).toBeLessThan(1e-9)
  expect(computeRoughWorldBox(new Mesh(new BufferGeometry())).isEmpty()).toBe(true)
})

test('only what the draw range shows counts', () => {
  const mesh = triangles([0, 0, 0, 1, 0, 0, 0, 1, 0, 9, 9, 9], [0, 1, 2, 1, 2, 3])
  expect(boundsOf(mesh)).toEqual([0, 0, 0, 9, 9, 9])
  // The range counts index entries: the first three name vertices 0 to 2, so the point at 9 drops
  // out. A start of 60 lies past all six entries.
  mesh.geometry.setDrawRange(0, 3)
  expect(boundsOf(mesh)).toEqual([0, 0, 0, 1, 1, 0])
  mesh.geometry.setDrawRange(60, 3)
  expect(boundsOf(mesh)).toEqual([])
})

test('of objects inside the box around others no point counts, of those that reach out only what is drawn', () => {
  const [inside, reaching] = [cube(), triangles([0, 0, 0, 7, 0, 0, 0, 1, 0, 90, 90, 90], [0, 1, 2])]
  // Only a stored box lets an object be skipped unread. The one of `reaching` includes the undrawn
  // point at 90, so its vertices are read and just x = 7 widens the result.
  for (const { geometry } of [inside, reaching]) geometry.computeBoundingBox()
  const { min, max } = computePreciseBoxAround([cube(10), inside, reaching])
  expect([...min, ...max]).toEqual([-5, -5, -5, 7, 5, 5])
})

test('overlays below an object and objects that are refused do not count', () => {
  const mesh = cube()
  const overlay = cube(50)
  overlay.userData.tavikEdgeOverlay = true
  overlay.add(cube(90))
  const refused = cube(70)
  mesh.add(overlay, refused)
  const isUsableObject = (object: Object3D) => {
    // A test that throws counts as a refusal and doesn't stop the measuring.
    if (object === refused) throw new Error('cannot tell')
    return true
  }
  expect(boundsOf(mesh, { isUsableObject })).toEqual([-1, -1, -1, 1, 1, 1])
})

test('instances and wide lines count where they are drawn', () => {
  const instances = new InstancedMesh(new BoxGeometry(2, 2, 2), undefined, 3)
  for (const index of [0, 1, 2]) instances.setMatrixAt(index, new Matrix4().makeTranslation(index * 10, 0, 0))
  // The third instance, at x = 20, is not drawn; the second spans 9 to 11.
  instances.count = 2
  expect(boundsOf(instances)).toEqual([-1, -1, -1, 11, 1, 1])

  const line = new LineSegments2(
    new LineSegmentsGeometry().setPositions([0, 0, 0, 1, 2, 3, 1, 2, 3, 50, 50, 50]),
  )
  ;(line.geometry as LineSegmentsGeometry).instanceCount = 1
  expect(boundsOf(line)).toEqual([0, 0, 0, 1, 2, 3])
})

test('a box in another frame', () => {
  const worldToTarget = new Matrix4().makeTranslation(0, 0, 5)
  expect(boundsOf(cube(), { worldToTarget })).toEqual([-1, -1, 4, 1, 1, 6])
  // A frame that isn't finite gives an empty box before any object is looked at.
  expect(boundsOf(cube(), { worldToTarget: new Matrix4().makeScale(Number.NaN, 1, 1) })).toEqual([])
})

test('a selection is as large as its objects; an annotation as its label, or by itself when that covers nothing', () => {
  const [mesh, text, note] = [cube(), cube(), cube(8)]
  const items = [
    { annotation: false, members: [mesh] },
    { annotation: true, members: [text] },
    { annotation: true, members: [note] },
  ]
  const label = new Box3(new Vector3(20, 0, 0), new Vector3(21, 1, 1))
  const annotationBoundsOf = ({ members }: (typeof items)[number]) =>
    members[0] === text ? label : new Box3()
  // The label stands in for `text`, up to x = 21; the empty box of `note` is passed over, so its
  // own cube gives -4.
  expect(computeSelectionWorldBounds(items, { annotationBoundsOf })).toMatchObject({
    ok: true,
    box: { min: { x: -4 }, max: { x: 21 } },
  })
  // Without `note`, x runs from -1 to 21, hence the centre at 10.
  const isUsableObject = (object: Object3D) => object !== note
  expect(computeSelectionWorldBounds(items, { annotationBoundsOf, isUsableObject })).toMatchObject({
    center: { x: 10, y: 0, z: 0 },
  })
  expect(computeSelectionWorldBounds([]).reason).toBe('empty-selection')
  expect(computeSelectionWorldBounds([{ annotation: false, members: [new Group()] }]).reason).toBe(
    'empty-world-bounds',
  )
})
