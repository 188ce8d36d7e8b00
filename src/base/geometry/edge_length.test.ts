/*
 * Checks the lengths reported for edges tapped on three.js meshes. Most tests build a geometry,
 * wrap it in a mesh, cast a ray straight down on it and hand the hit to a measuring function; one
 * passes a step of a drawn edge directly. The `objectType` in the mesh's user data matters: a bent
 * edge of a 'Mesh' is taken as drawn, while on other types it is fitted to a circle or carries a
 * warning.
 */
import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  Mesh,
  MeshBasicMaterial,
  Path,
  PlaneGeometry,
  Raycaster,
  Shape,
  SphereGeometry,
  Vector2,
  Vector3,
} from 'three'
import { expect, test } from 'vitest'
import {
  measureChainOf,
  measureEdgeChainLength,
  measureEdgeStretch,
  measureStretchOf,
} from './edge_length.ts'

function surface(geometry: BufferGeometry, objectType = 'Mesh', data: object = {}): Mesh {
  const mesh = new Mesh(geometry, new MeshBasicMaterial())
  mesh.userData = { objectType, ...data }
  return mesh
}

/** Taps on a surface from above, where one pixel covers one unit. */
function measureAt(mesh: Mesh, x: number, y: number, measure = measureEdgeChainLength) {
  // The ray and the projection both go by the world matrix, so a scale set just before must reach
  // it first.
  mesh.updateMatrixWorld()
  const [hit] = new Raycaster(new Vector3(x, y, 1000), new Vector3(0, 0, -1)).intersectObject(mesh)
  // Dropping z makes the place on the screen equal to x and y in the world, so distances to the
  // tap are in model units.
  const project = ([px, py]: readonly number[]) => ({ x: px!, y: py! })
  return measure(hit!, { place: { x, y }, project })
}

// The box reaches to x = ±150 and y = ±100. The first two taps are 10 units from an edge, the last
// one is 100 from the nearest and finds none.
test.each([
  ['the near edge', 0, 90, 300],
  ['the edge to the side', 140, 0, 200],
  ['no edge, from the middle', 0, 0, undefined],
])('of a box %s is measured', (_, x, y, value) => {
  const measured = measureAt(surface(new BoxGeometry(300, 200, 50)), x, y)
  expect(measured?.value).toBe(value)
  expect(measured?.warning ?? '').toBe('')
})

test('an edge has the length that it has in the model, and leaves the copies of its mesh alone', () => {
  const geometry = new BoxGeometry(300, 200, 50)
  const [small, large] = [surface(geometry), surface(geometry)]
  large.scale.setScalar(2)
  // The taps lie at y = 95 and 190, just inside the rims at 100 and 200. Both meshes share one
  // geometry, so the scale may only enter through each mesh's own matrix.
  expect([small, large].map((mesh) => measureAt(mesh, 0, 95 * mesh.scale.x)!.value)).toEqual([300, 600])
})

test('a rim is followed all the way round; where the true one is a circle it is measured as one', () => {
  const pipe = new CylinderGeometry(100, 100, 50, 64).rotateX(Math.PI / 2)
  expect(measureAt(surface(pipe, 'Brep'), 0, 90)!.value).toBeCloseTo(200 * Math.PI, 3)
  const rim = measureAt(surface(pipe), 0, 90)!
  // Sum of the 64 chords, about 628.07, against 628.32 for the true circle. The ring has 65 points
  // because the first is repeated at the end.
  expect(rim.value).toBeCloseTo(64 * 200 * Math.sin(Math.PI / 64), 3)
  expect(rim.points).toHaveLength(65)
  expect(rim.points.at(-1)).toEqual(rim.points[0])
})

test('a bent edge is as long as in the file; the line below a bowed panel is another one', () => {
  // 1,200 wide and bent by R 1,000, drawn with four steps; at its ends it goes down by 300.
  const span = 2 * Math.asin(0.6)
  const arc = Array.from({ length: 5 }, (_, step) => {
    const angle = (step / 4 - 0.5) * span
    return new Vector2(1000 * Math.sin(angle), 1000 * Math.cos(angle) - 800)
  })
  const panel = new ExtrudeGeometry(new Shape(arc), { depth: 10, bevelEnabled: false })
  // The file's four points divide the arc in thirds, the drawing in quarters, so only the ends
  // coincide.
  const thirds = [0, 1, 2, 3].flatMap((part) => {
    const angle = (part / 3 - 0.5) * span
    return [1000 * Math.sin(angle), 1000 * Math.cos(angle) - 800, 10]
  })
  // Each edge takes four values, beginning with its number of points, its length and its radius; a
  // radius of 0 is reported as none.
  panel.userData = {
    tavikFileEdges: {
      count: 0,
      positions: { array: Float32Array.from([...thirds, -600, 0, 10, 600, 0, 10]) },
      edges: [4, 1000 * span, 1000, 2, 2, 1200, 0, 2],
    },
  }
  const brep = surface(panel, 'Brep')
  const tapped = [measureAt(brep, 150, 170), measureAt(brep, 0, 20)]
  expect(tapped).toMatchObject([
    { value: 1000 * span, radius: 1000, warning: '' },
    { value: 1200, warning: '' },
  ])
  expect(tapped[1]).not.toHaveProperty('radius')
})

test('an edge of the file is measured where the surface goes on smoothly over it, and the mesh shows none', () => {
  const rim = [0, 1, 2, 3].flatMap((third) => {
    const angle = (third * 2 * Math.PI) / 3
    return [100 * Math.cos(angle), 0, 100 * Math.sin(angle)]
  })
  // With 36 segments there is a vertex every 10 degrees, so the step from 0 to 10 degrees below is
  // a side of the mesh.
  const lens = surface(new SphereGeometry(100, 36, 18).scale(1, 0.1, 1), 'Brep')
  lens.geometry.userData = {
    tavikFileEdges: { positions: { array: Float32Array.from(rim) }, edges: [4, 200 * Math.PI, 100, 2] },
  }
  lens.position.x = 50
  lens.updateMatrixWorld()
  const [start, end] = [0, 10].map((degrees) => {
    const angle = (degrees * Math.PI) / 180
    return new Vector3(50 + 100 * Math.cos(angle), 0, 100 * Math.sin(angle))
  })
  for (const measure of [measureStretchOf, measureChainOf])
    expect(measure(lens, [start!, end!])).toMatchObject({ value: 200 * Math.PI, radius: 100, warning: '' })
})

test('of a mesh too large for its edges only the tapped triangle is measured', () => {
  // Cells are 10 wide, and the tap is 0.5 from the upright side at x = 0, nearer than the diagonal
  // of 14.1.
  const measured = measureAt(surface(new PlaneGeometry(4000, 4000, 400, 400)), 0.5, 4)!
  expect([measured.method, Math.round(measured.value)]).toEqual(['render-triangle-edge-fallback', 10])
})

/** 300 × 200, with corners of radius 40 and a hole of radius 50. */
function roundedPlate(): BufferGeometry {
  // The path joins each arc to the next by a straight line, which gives sides of 220 and 120.
  const shape = new Shape()
  for (const [x, y, start] of [
    [110, -60, -0.5],
    [110, 60, 0],
    [-110, 60, 0.5],
    [-110, -60, 1],
  ] as const)
    shape.absarc(x, y, 40, start * Math.PI, (start + 0.5) * Math.PI)
  shape.holes.push(new Path().absarc(0, 0, 50, 0, 2 * Math.PI))
  const plate = new ExtrudeGeometry(shape, { depth: 10, bevelEnabled: false, curveSegments: 24 })
  // The loader knows the true surface, which bends between the triangles of the corners and of the hole.
  const [place, normal] = [new Vector3(), new Vector3()]
  const { position, normal: normals } = plate.attributes
  for (let vertex = 0; vertex < position!.count; vertex++) {
    if (Math.abs(normals!.getZ(vertex)) > 0.5) continue
    place.fromBufferAttribute(position!, vertex).setZ(0)
    // Clamping to the rectangle of the corner centres leaves the outward direction as the
    // difference: (150, 30) becomes (110, 30), so the normal points along x.
    normal.copy(place).clamp(new Vector3(-110, -60, 0), new Vector3(110, 60, 0))
    normal.subVectors(place, normal)
    // Points of the hole lie inside that rectangle and are not moved by the clamp; their normal
    // points to the centre instead.
    if (normal.length() < 1) normal.copy(place).negate()
    normals!.setXYZ(vertex, ...normal.normalize().toArray())
  }
  return plate
}

test.each([
  ['a side', -20, 90, 220, ''],
  ['the side to the right', 140, 5, 120, ''],
  ['a corner', 136, 86, 20 * Math.PI, '近似'],
  ['a hole, though the triangle below the finger reaches to a side', 0, 60, 100 * Math.PI, '近似'],
])('of a plate with rounded corners %s is measured by itself', (_, x, y, value, warning) => {
  const plate = surface(roundedPlate(), 'Extrusion')
  const measured = measureAt(plate, x, y, measureEdgeStretch)!
  expect([measured.value, measured.warning]).toEqual([
    expect.closeTo(value, 1),
    warning ? expect.stringContaining(warning) : '',
  ])
})

test('an edge ends at a slight corner between flat faces, and where the file has another face', () => {
  const [low, high] = [-60, 60]
  const shape = new Shape([
    new Vector2(-100, low),
    new Vector2(0, low),
    new Vector2(100, low + 20),
    new Vector2(100, high),
    new Vector2(-100, high),
  ])
  const plate = new ExtrudeGeometry(shape, { depth: 10, bevelEnabled: false })
  expect(measureAt(surface(plate, 'Extrusion'), -50, low + 3)!.value).toBeCloseTo(100, 4)
  // As a 'Mesh' the same edge runs on through the corner of about 11 degrees: 100 + 101.98.
  expect(measureAt(surface(plate.clone()), -50, low + 3)!.value).toBeGreaterThan(200)

  const drum = new CylinderGeometry(100, 100, 50, 64).rotateX(Math.PI / 2)
  // The side's 384 indices come first, so two groups halve it and the third is the upper cap. The
  // tap is beside the place where the halves meet, and either half of the rim measures 100π.
  const halves = [0, 64 * 3, 64 * 6].map((start, faceIndex) => ({ faceIndex, start, count: 64 * 3 }))
  expect(measureAt(surface(drum, 'Brep', { brepFaceGroups: halves }), 0, 90)!.value).toBeCloseTo(
    100 * Math.PI,
    3,
  )
})
