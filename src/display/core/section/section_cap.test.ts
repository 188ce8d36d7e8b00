/*
 * Cuts small meshes of known shape by a plane and checks the cap that comes back: filled area,
 * counts, origin, sides and faces. Helpers build the meshes, refresh their world matrices and
 * change some of them before the cut. Since the cap is built in steps, a wrapper runs these to the
 * end before anything is compared. A table covers how contours nest; the tests after it cover
 * large coordinates, the order of triangles, corners and a plane that misses.
 */
import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  Mesh,
  Path,
  Plane,
  PlaneGeometry,
  Shape,
  Triangle,
  Vector2,
  Vector3,
} from 'three'
import { expect, test } from 'vitest'
import { buildSectionCap as sectionCapSteps } from './section_cap.ts'

/** Keeps what is above; the cut lies at an odd height, so that no corner is in it. */
const level = new Plane(new Vector3(0, 0, 1), -1.23)
const tolerance = 1e-5

/**
 * Steps by hand because the cap is the generator's return value, which a for...of loop would drop.
 */
function buildSectionCap(...cut: Parameters<typeof sectionCapSteps>) {
  const steps = sectionCapSteps(...cut)
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}

function box(width: number, length: number, x = 0, y = 0, height = 10): Mesh {
  return placed(new BoxGeometry(width, length, height), x, y)
}

function placed(geometry: BufferGeometry, x = 0, y = 0): Mesh {
  const mesh = new Mesh(geometry)
  mesh.position.set(x, y, 0)
  mesh.updateMatrixWorld()
  return mesh
}

/**
 * 10 × 10 less a hole of 4 × 4 leaves an area of 84; the plate spans z from 0 to 4, so the cut at
 * 1.23 goes through it.
 */
function plateWithHole(): Mesh {
  const shape = new Shape(
    [
      [-5, -5],
      [5, -5],
      [5, 5],
      [-5, 5],
    ].map(([x, y]) => new Vector3(x, y, 0) as never),
  )
  shape.holes.push(
    new Path(
      [
        [-2, -2],
        [-2, 2],
        [2, 2],
        [2, -2],
      ].map(([x, y]) => new Vector3(x, y, 0) as never),
    ),
  )
  return placed(new ExtrudeGeometry(shape, { depth: 4, bevelEnabled: false }))
}

/** Every other triangle stands a little aside. */
function loosened(mesh: Mesh): Mesh {
  // Without an index each triangle owns its corners, so one can move without pulling its neighbour
  // along. Six vertices are two triangles: the first shifts by 5e-5 in x and in y, five times the
  // tolerance, and keeps its height.
  const geometry = mesh.geometry.toNonIndexed()
  const position = geometry.getAttribute('position')
  for (let vertex = 0; vertex < position.count; vertex += 6)
    for (let corner = vertex; corner < vertex + 3; corner++)
      position.setXYZ(
        corner,
        position.getX(corner) + 5e-5,
        position.getY(corner) + 5e-5,
        position.getZ(corner),
      )
  return placed(geometry)
}

/** 10 long and 4 wide; from half of its length on it reaches up to `z` only. */
function stepAt(z: number): Mesh {
  const profile = [
    [0, -5],
    [10, -5],
    [10, z],
    [5, z],
    [5, 5],
    [0, 5],
  ].map(([x, y]) => new Vector2(x, y))
  // The turn makes the profile's y the height and lays the depth along y. With z a hair below
  // 1.23, only the half from x = 0 to 5 is cut: 5 × 4 = 20.
  return placed(
    new ExtrudeGeometry(new Shape(profile), { depth: 4, bevelEnabled: false }).rotateX(Math.PI / 2),
  )
}

/**
 * Nested boxes that both have this flag add up, 100 + 4 = 104, whereas open ones of 10 and 6
 * enclose a wall between them, 100 - 36 = 64.
 */
function solid(mesh: Mesh): Mesh {
  mesh.userData.attributes = { geometry: { isSolid: true } }
  return mesh
}

function inverted(mesh: Mesh): Mesh {
  const { index } = mesh.geometry
  const corners = [...index!.array]
  mesh.geometry.setIndex(corners.reverse())
  return mesh
}

/** An upright sheet from its lower end at y = 5 on, which is where the box of 10 × 10 ends. */
function sheet(): Mesh {
  // Set upright first, then turned about z: the sheet stands in x = 0, and with its centre at y =
  // 10 it runs from 5 to 15.
  const geometry = new PlaneGeometry(10, 10).rotateX(Math.PI / 2).rotateZ(Math.PI / 2)
  return placed(geometry, 0, 10)
}

/** An upright open surface over a line in the cut. */
function surfaceOver([fromX, fromY]: [number, number], [toX, toY]: [number, number]): Mesh {
  const geometry = new PlaneGeometry(Math.hypot(toX - fromX, toY - fromY), 10)
    .rotateX(Math.PI / 2)
    .rotateZ(Math.atan2(toY - fromY, toX - fromX))
  return placed(geometry, (fromX + toX) / 2, (fromY + toY) / 2)
}

/**
 * Overlapping fills count twice, which the table relies on: boxes of 10 × 10 and 8 × 8 that run
 * through each other give 164.
 */
function areaOf(surface: BufferGeometry | null): number {
  if (!surface) return 0
  const { array } = surface.index!
  const position = surface.getAttribute('position')
  let area = 0
  for (let i = 0; i < array.length; i += 3) {
    const [a, b, c] = [0, 1, 2].map((corner) =>
      new Vector3().fromBufferAttribute(position, array[i + corner]!),
    )
    area += new Triangle(a, b, c).getArea()
  }
  return area
}

/**
 * A regular polygon with 24 corners on a radius of 0.05, about 0.00776, as the cylinder is not a
 * true circle.
 */
const pipeArea = 0.5 * 24 * 0.05 ** 2 * Math.sin((2 * Math.PI) / 24)

// Polygons are the filled areas; contours also count holes and repeated loops. Three nested open
// boxes give 100 - 36 + 4 = 68 in two polygons from three contours. A house of 9 × 9 with nine
// rooms of 3 × 3 gives 81 + 81 = 162, as the rooms take nothing from it.
test.each<[string, Mesh[], expected: { area: number; polygons: number; contours: number }]>([
  ['a cube', [box(10, 10)], { area: 100, polygons: 1, contours: 1 }],
  ['a plate with a hole', [plateWithHole()], { area: 84, polygons: 1, contours: 2 }],
  ['a wall of two open surfaces', [box(10, 10), inverted(box(6, 6))], { area: 64, polygons: 1, contours: 2 }],
  ['a box between such walls', [box(10, 10), box(6, 6), box(2, 2)], { area: 68, polygons: 2, contours: 3 }],
  ['an anchor in concrete', [solid(box(10, 10)), solid(box(2, 2))], { area: 104, polygons: 2, contours: 2 }],
  ['an open sleeve in concrete', [solid(box(10, 10)), box(2, 2)], { area: 104, polygons: 2, contours: 2 }],
  ['two boxes on one spot', [box(10, 10), box(10, 10)], { area: 100, polygons: 1, contours: 2 }],
  ['two plates on one spot', [plateWithHole(), plateWithHole()], { area: 84, polygons: 1, contours: 4 }],
  ['a window in a wall', [plateWithHole(), box(4, 4)], { area: 100, polygons: 2, contours: 3 }],
  ['the same, the window first', [box(4, 4), plateWithHole()], { area: 100, polygons: 2, contours: 3 }],
  [
    'a house that rooms fill',
    [box(9, 9), ...[-3, 0, 3].flatMap((x) => [-3, 0, 3].map((y) => box(3, 3, x, y)))],
    { area: 162, polygons: 10, contours: 10 },
  ],
  [
    'a house below a roof without thickness',
    [surfaceOver([-5, 5], [0, 8]), surfaceOver([0, 8], [5, 5]), box(10, 10)],
    { area: 100, polygons: 1, contours: 1 },
  ],
  [
    'two boxes that run through each other',
    [box(10, 10), box(8, 8, 4, 3)],
    { area: 164, polygons: 2, contours: 2 },
  ],
  ['a stub at a wall', [box(20, 2), box(2, 6, 4, 4)], { area: 52, polygons: 2, contours: 2 }],
  [
    'a mirrored box beside another',
    [box(4, 4), mirrored(box(4, 4, 4))],
    { area: 32, polygons: 2, contours: 2 },
  ],
  [
    'a bolt that fills its hole',
    [plateWithHole(), placed(new CylinderGeometry(2.02, 2.02, 10, 16).rotateX(Math.PI / 2))],
    { area: 84 + 0.5 * 16 * 2.02 ** 2 * Math.sin(Math.PI / 8), polygons: 2, contours: 3 },
  ],
  [
    'a box whose faces end a hair beside each other',
    [loosened(box(10, 10))],
    { area: 100, polygons: 1, contours: 1 },
  ],
  ['a step right below the plane', [stepAt(1.23 - tolerance)], { area: 20, polygons: 1, contours: 1 }],
  ['an open sheet', [sheet()], { area: 0, polygons: 0, contours: 0 }],
  ['a sheet that ends at a box', [box(10, 10), sheet()], { area: 100, polygons: 1, contours: 1 }],
])('the cut through %s', (_, meshes, { area, polygons, contours }) => {
  const cap = buildSectionCap(meshes, level, tolerance)
  expect(areaOf(cap.surface)).toBeCloseTo(area, 3)
  expect([cap.polygonCount, cap.contourCount]).toEqual([polygons, contours])
  expect(cap.outline.length).toBeGreaterThan(0)
  expect(cap.reason).toBe(area > 0 ? '' : 'open-contours')
})

function mirrored(mesh: Mesh): Mesh {
  mesh.scale.x = -1
  mesh.updateMatrixWorld()
  return mesh
}

test('a thin pipe in a large site drawn in metres stays round', () => {
  const pipe = placed(new CylinderGeometry(0.05, 0.05, 10, 24).rotateX(Math.PI / 2), 400_000, 3_000_000)
  // 32-bit floats near 3,000,000 are 0.25 apart, more than the pipe's width of 0.1, so its shape
  // survives only if positions count from an origin close to it.
  const { surface, origin } = buildSectionCap([pipe], level, 1e-4)
  expect(areaOf(surface)).toBeCloseTo(pipeArea, 5)
  expect(origin.distanceTo(new Vector3(400_000, 3_000_000, 1.23))).toBeLessThan(0.1)
})

test('the fill of a cut lies in its solids, also far from a box that was left at the origin', () => {
  const away = 3e9 + 0.3
  const { origin, surface } = buildSectionCap(
    [box(4, 4), ...[0, 6, 12].map((x) => box(4, 4, away + x))],
    level,
    tolerance,
  )
  const { array } = surface!.getAttribute('position')
  // Every third number is an x. Adding the origin and taking off the distance gives places
  // relative to the first far box; the box left at the origin lands near -3e9 and sorts first, so
  // the last six values are the sides of the far three.
  const places = [...array].flatMap((x, at) => (at % 3 === 0 ? x + origin.x - away : []))
  const sides = [...new Set(places.map((place) => Math.round(place * 1000) / 1000))].sort((a, b) => a - b)
  expect(sides.slice(-6)).toEqual([-2, 2, 4, 8, 10, 14])
})

test('a cut through two halves of a model that lie far apart keeps the sides of thin plates in both', () => {
  const row = (x: number, y: number, length: number) =>
    Array.from({ length }, (_, index) => box(1200, 10, x + index * 1300.4, y))
  const { sides } = buildSectionCap([...row(0, 0, 60), ...row(5e8, 3.4e9, 20)], level, 0.3)
  const lengths = sides.map(({ from, to }) => Math.round(from.distanceTo(to)))
  expect(lengths.sort((a, b) => a - b)).toEqual([...Array(160).fill(10), ...Array(160).fill(1200)])
})

test('positions count from what is cut, also where most of a model stands elsewhere', () => {
  // The two boxes of height 1 end at z = 0.5, below the cut, so the one box that is cut has to set
  // the origin.
  const { origin } = buildSectionCap(
    [box(4, 4, 0, 0, 1), box(4, 4, 9, 0, 1), box(4, 4, 3e8)],
    level,
    tolerance,
  )
  expect(origin.x).toBe(3e8)
})

test('panels in a row that share their sides are closed in whatever order their triangles come', () => {
  let seed = 1
  // A fixed start draws the same orders in each run, so a failing round can be repeated.
  const random = () => {
    seed = (seed * 48271) % 2147483647
    return seed / 2147483647
  }
  for (let round = 0; round < 30; round++) {
    const panels = [0, 1, 2, 3, 4].map((place) => shuffled(box(3, 1, place * 3), random))
    panels.sort(() => random() - 0.5)
    const cap = buildSectionCap(panels, level, tolerance)
    expect(areaOf(cap.surface)).toBeCloseTo(15, 3)
  }
})

function shuffled(mesh: Mesh, random: () => number): Mesh {
  const triangles: number[][] = []
  const corners = [...mesh.geometry.index!.array]
  // Taking corners out in threes keeps each triangle and its winding whole; only the order of the
  // triangles changes.
  while (corners.length > 0) triangles.push(corners.splice(0, 3))
  mesh.geometry.setIndex(triangles.sort(() => random() - 0.5).flat())
  return mesh
}

test('a plane beside the model cuts nothing', () => {
  const above = buildSectionCap([box(10, 10)], new Plane(new Vector3(0, 0, 1), -50), tolerance)
  expect(above).toMatchObject({ surface: null, reason: 'no-intersections', polygonCount: 0 })
})

test('a cut has the corners of its solids, and none where triangles meet or a round one bends', () => {
  const solid = box(10, 10)
  // With 128 corners each one bends by 360 / 128 = 2.8 degrees, which must not count as a corner
  // of the solid.
  const column = placed(new CylinderGeometry(2, 2, 10, 128).rotateX(Math.PI / 2), 20)
  const { sides, faces } = buildSectionCap([column, solid], level, tolerance)
  const ofSolid = sides.filter((side) => side.solid === solid)
  expect(ofSolid.map(({ from, to, corners }) => [from.distanceTo(to).toFixed(4), corners.length])).toEqual(
    Array(4).fill(['10.0000', 2]),
  )
  expect(sides.filter((side) => side.solid === column && side.corners.length > 0)).toEqual([])
  const ofBox = faces.filter((face) => face.solid === solid)
  // Two triangles fill the square and each has an entry in faces; both lead to the same single
  // loop of four corners.
  expect(ofBox).toHaveLength(2)
  expect(ofBox[0]!.loops().map((loop) => loop.length)).toEqual([4])
})
