/*
 * Checks the triangulation of single faces and of whole solids against sizes known from formulas.
 * The first half calls `createBrepFaceRenderMesh` on faces made of plain functions, trimmed by
 * outlines from `circles` or by hand, and goes through its error messages. The second half writes
 * Breps without meshes into files, decodes them and measures the geometry that comes out.
 */
import { describe, expect, test } from 'vitest'
import { decodeFile } from '../../../tests/support/decode.ts'
import { freeFormFile, modelFile } from '../../../tests/support/fixtures.ts'
import { measureMesh, trianglesOf } from '../../../tests/support/mesh_measures.ts'
import type { PointTuple, SourceObjectRecord } from '../../base/model/decoded_objects.ts'
import type { CoreBrepFace, CoreCurve } from '../reading/core_types.ts'
import { createBrepFaceRenderMesh } from './face_mesh.ts'
import type { BrepMeshOptions, BrepTrimTables } from './face_tools.ts'

const options: BrepMeshOptions = { displayTolerance: 0.5, relativeTolerance: 0.002, tolerance: 1e-6 }

/** A face over the parameters −1000 to 1000, of which only its shape is known. */
function faceOf(
  pointAt: (u: number, v: number) => PointTuple,
  more: Partial<CoreBrepFace> = {},
): CoreBrepFace {
  // Holds only the members listed here; calling another one throws, unless a test passes it in
  // `more`.
  const face: Partial<CoreBrepFace> = {
    domain: () => [-1000, 1000],
    getSpanVector: () => [-1000, 1000],
    pointAt,
    normalAt: () => [0, 0, 1],
    getBoundingBox: () => ({ min: [-1000, -1000, 0], max: [1000, 1000, 0], delete() {} }),
    isPlanar: () => false,
    toNurbsSurface: () => null,
    orientationIsReversed: false,
    ...more,
  }
  return face as CoreBrepFace
}

/**
 * Maps parameters to the same x and y, so that sizes in the parameter plane are sizes in space.
 */
const plane = (more: Partial<CoreBrepFace> = {}) =>
  faceOf((u, v) => [u, v, 0], { isPlanar: () => true, ...more })

type Outline = { type: 1 | 2 | 3; center?: [number, number]; radius: number }

/** Circles around a point of the parameter plane: outer loops are 1, inner ones 2. */
function circles(...outlines: Outline[]): BrepTrimTables {
  const curveOf = ({ center: [x, y] = [0, 0], radius }: Outline): Partial<CoreCurve> => ({
    spanCount: 4,
    pointAt: (angle) => [x + radius * Math.cos(angle), y + radius * Math.sin(angle), 0],
    delete() {},
  })
  const loops = outlines.map(({ type }, curve) => {
    // The curve's parameter is the angle, so one trim makes the full turn. Inner loops run the
    // other way round than outer ones.
    const trim = { curve, from: 0, to: 2 * Math.PI, reversed: type === 2 }
    return { type, trims: [trim] }
  })
  // The loops belong to face 0, which is why the tests pass 0 as the face index. A trim's `curve`
  // is the position of its outline in the arguments.
  return { faces: new Map([[0, loops]]), curve: (index) => curveOf(outlines[index]!) as CoreCurve }
}

describe('a face', () => {
  test('that is curved follows its surface around an open hole', () => {
    const height = (x: number, y: number) => 500 - (x * x + y * y) / 2000
    const dome = faceOf((u, v) => [u, v, height(u, v)])
    const mesh = createBrepFaceRenderMesh(
      dome,
      0,
      circles({ type: 1, radius: 900 }, { type: 2, radius: 300 }),
      options,
    )
    // Area of the dome within a radius, but for a constant that cancels in the difference: the
    // slope at distance r is r / 1000, and 2πr · √(1 + (r / 1000)²) integrates to this.
    const exact = (radius: number) => ((1 + (radius / 1000) ** 2) ** 1.5 * 2 * Math.PI * 1e6) / 3
    const { area, direction } = measureMesh(mesh)
    expect(area / (exact(900) - exact(300))).toBeCloseTo(1, 2.5)
    expect(direction[2]).toBeGreaterThan(0)
    // Flat triangles leave a curved surface most towards their middles, so the distance is taken
    // there, not at the vertices, which lie on it.
    const middles = trianglesOf(mesh).map((corners) =>
      [0, 1, 2].map((axis) => corners.reduce((sum, corner) => sum + corner[axis]! / 3, 0)),
    )
    const off = middles.map(([x, y, z]) => Math.abs(height(x!, y!) - z!))
    // Half as much again as the display tolerance is let through.
    expect(Math.max(...off)).toBeLessThan(0.5 * 1.5)
    // The hole has radius 300, but its border is drawn with chords, which cut slightly into the
    // circle.
    expect(Math.min(...middles.map(([x, y]) => Math.hypot(x!, y!)))).toBeGreaterThan(299)
    // This face has no `isSphere` to ask, so `canUseBrepTrimDisplayEdges` can't prove it smooth
    // and its outline is not offered as its display edges.
    expect(mesh.renderEdges).toBeNull()
  })

  test.each([0, 1, 2, 3])('that is a cone reaches its tip when its outline begins at corner %d', (first) => {
    // u makes one full turn and v climbs from the base to the tip, so the whole side v = 1000
    // falls together in one point.
    const cone = faceOf((u, v) => {
      const [x, y] = [Math.cos((u * Math.PI) / 1000), Math.sin((u * Math.PI) / 1000)]
      const height = (v + 1000) / 2000
      // As in files, the tip has the same height all around but for rounding.
      return [300 * x * (1 - height), 300 * y * (1 - height), 1000 * height * (x * x + y * y)]
    })
    // Gives (1000, −1000), (−1000, −1000), (−1000, 1000), (1000, 1000): a closed round in which
    // corners 2 and 3 lie at the tip.
    const corners = [-1000, 1000].flatMap((v) => [-v, v].map((u) => [u, v] as const))
    const curveOf = (index: number): Partial<CoreCurve> => ({
      spanCount: 1,
      pointAt: (share) => {
        const [from, to] = [corners[index]!, corners[(index + 1) % 4]!]
        return [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share, 0]
      },
      delete() {},
    })
    // Turns the order of the sides without changing the outline: `first` = 2 gives the curves 2,
    // 3, 0, 1.
    const trims = [0, 1, 2, 3].map((step) => ({ curve: (first + step) % 4, from: 0, to: 1, reversed: false }))
    const outline = {
      faces: new Map([[0, [{ type: 1, trims }]]]),
      curve: (i: number) => curveOf(i) as CoreCurve,
    }
    const { area } = measureMesh(createBrepFaceRenderMesh(cone, 0, outline, options))
    // The side of a cone measures π · radius · slant height; the base is not part of the face.
    expect(area / (Math.PI * 300 * Math.hypot(300, 1000))).toBeCloseTo(1, 2)
  })

  test('that is flat has vertices on its border only, and turns with its normal', () => {
    const ring = circles({ type: 1, radius: 900 }, { type: 2, center: [200, 0], radius: 300 })
    const up = createBrepFaceRenderMesh(plane(), 0, ring, options)
    const { array } = up.data.attributes['position']!
    const onBorder = Array.from({ length: up.vertexCount }, (_, vertex) => {
      const [x, y] = [(array as Float64Array)[vertex * 3]!, (array as Float64Array)[vertex * 3 + 1]!]
      // Distance to the nearer of the two circles, which is about zero for a vertex on either
      // border.
      return Math.min(Math.abs(Math.hypot(x, y) - 900), Math.abs(Math.hypot(x - 200, y) - 300))
    })
    expect(Math.max(...onBorder)).toBeLessThan(1e-6)
    expect(measureMesh(up).direction[2] / (Math.PI * (900 ** 2 - 300 ** 2))).toBeCloseTo(1, 2)
    // On closed loops there are as many segments as vertices, and each segment has two ends of
    // three coordinates.
    expect(up.renderEdges!.length).toBe(up.vertexCount * 6)

    const down = createBrepFaceRenderMesh(plane({ normalAt: () => [0, 0, -1] }), 0, ring, options)
    expect(measureMesh(down).direction[2]).toBeCloseTo(-measureMesh(up).direction[2])
    // Reversing the face must turn both the triangles and the stored normals, although `normalAt`
    // still points up.
    const reversed = createBrepFaceRenderMesh(plane({ orientationIsReversed: true }), 0, ring, options)
    expect(measureMesh(reversed).direction[2]).toBeCloseTo(-measureMesh(up).direction[2])
    expect((reversed.data.attributes['normal']!.array as Float32Array)[2]).toBe(-1)
  })

  test('of two separate parts becomes one mesh', () => {
    // Two outer loops are allowed as long as there is no inner loop; the table of failures below
    // has the case with one.
    const parts = circles(
      { type: 1, center: [-500, 0], radius: 300 },
      { type: 1, center: [500, 0], radius: 300 },
    )
    const mesh = createBrepFaceRenderMesh(plane(), 0, parts, options)
    expect(measureMesh(mesh).area / (2 * Math.PI * 300 ** 2)).toBeCloseTo(1, 2)
    expect(mesh.renderEdges!.length).toBe(mesh.vertexCount * 6)
  })

  const disc = circles({ type: 1, radius: 900 })
  const trim = disc.faces.get(0)![0]!.trims[0]!
  // Keeps the curves of the disc, so that a changed trim still refers to a circle that exists.
  const withTrims = (trims: (typeof trim | undefined)[]): BrepTrimTables => ({
    ...disc,
    faces: new Map([[0, [{ type: 1, trims }]]]),
  })
  // Each row spoils one thing on an otherwise good flat disc. In the last one, ten points around a
  // radius of 900 would leave the circle by 900 · (1 − cos 18°) ≈ 44, far more than the tolerance
  // of 0.5.
  test.each<[string, BrepTrimTables, Partial<CoreBrepFace>, Partial<BrepMeshOptions>]>([
    ['Missing outer loop', circles({ type: 2, radius: 1 }), {}, {}],
    [
      'Missing outer loop',
      circles({ type: 1, radius: 3 }, { type: 1, radius: 2 }, { type: 2, radius: 1 }),
      {},
      {},
    ],
    ['Invalid surface domain', disc, { domain: () => [1, 1] }, {}],
    ['Invalid trim domain', withTrims([undefined]), {}, {}],
    ['Invalid trim domain', withTrims([{ ...trim, to: Number.NaN }]), {}, {}],
    ['Invalid surface loop', withTrims([]), {}, {}],
    ['Invalid surface evaluation', disc, { pointAt: () => [0, Number.NaN, 0] }, {}],
    ['Invalid planar surface normal', disc, { normalAt: () => [0, 0, 0] }, {}],
    ['Surface mesh vertex limit', disc, {}, { maximumVertices: 10 }],
  ])('fails with "%s"', (message, trims, face, limits) => {
    const build = () => createBrepFaceRenderMesh(plane(face), 0, trims, { ...options, ...limits })
    expect(build).toThrow(message)
  })
})

const solids = () =>
  modelFile('solids-without-meshes', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    const circle = (radius: number) => new core.Circle([0, 0, 0], radius)
    const cylinder = (radius: number, height: number) =>
      core.Brep.createFromCylinder(new core.Cylinder(circle(radius), height), true, true)
    const sphere = (radius: number) => core.Brep.createFromSphere(new core.Sphere([0, 0, 0], radius))

    // The first corner is repeated at the end, because the profile has to be closed.
    const outline = new core.Point3dList()
    for (const corner of [
      [0, 0, 0],
      [1000, 0, 0],
      [1000, 500, 0],
      [0, 500, 0],
      [0, 0, 0],
    ])
      outline.add(...corner)
    const plate = core.Extrusion.create(new core.PolylineCurve(outline), 20, true)
    plate.addInnerProfile(core.ArcCurve.createFromCircle(new core.Circle([500, 250, 0], 100)))

    const breps = {
      box: core.Brep.createFromBox(new core.Box(new core.BoundingBox([0, 0, 0], [1000, 2000, 3000]))),
      column: cylinder(500, 2000),
      pipe: cylinder(10, 3000),
      plate: plate.toBrep(true),
      ball: sphere(50),
      dome: sphere(5000),
    }
    for (const [name, brep] of Object.entries(breps)) {
      const attributes = new core.ObjectAttributes()
      // The name is how the measured object finds its exact size again after decoding.
      attributes.name = name
      document.objects().addBrep(brep, attributes)
    }
  })

test.each(['performance', 'balanced', 'high', 'ultra'])(
  'solids saved without meshes keep their size and stay closed at quality "%s"',
  async (displayQuality) => {
    const { objects, warnings } = await decodeFile((await solids()).bytes, { displayQuality })
    expect(warnings).toEqual([])
    // Area with both caps, 2πr · h + 2 · πr², and volume.
    const cylinder = (radius: number, height: number): [number, number] => [
      2 * Math.PI * radius * (radius + height),
      Math.PI * radius ** 2 * height,
    ]
    const sphere = (radius: number): [number, number] => [
      4 * Math.PI * radius ** 2,
      (4 / 3) * Math.PI * radius ** 3,
    ]
    // The 1000 × 500 rectangle less the round hole of radius 100.
    const plateFace = 1000 * 500 - Math.PI * 100 ** 2
    // The plate's rim is 20 high and runs along the outline, 2 · (1000 + 500) = 3000, and around
    // the hole. The names must stand in the order in which the Breps are added, since the results
    // are compared as a list.
    const sizes: Record<string, [area: number, volume: number]> = {
      box: [22e6, 6e9],
      column: cylinder(500, 2000),
      pipe: cylinder(10, 3000),
      plate: [2 * plateFace + 20 * (3000 + 2 * Math.PI * 100), 20 * plateFace],
      ball: sphere(50),
      dome: sphere(5000),
    }
    const measured = (objects as SourceObjectRecord<'Brep'>[]).map((object) => {
      // A face without triangles has a count of 0, so the smallest count shows whether one is
      // lacking.
      expect(Math.min(...object.brepFaceGroups!.map(({ count }) => count))).toBeGreaterThan(0)
      const { area, volume, openness } = measureMesh(object.geometry)
      expect(openness).toBeLessThan(1e-3)
      const [exactArea, exactVolume] = sizes[object.attributes.name]!
      // Name and two answers instead of bare numbers: a failure then tells which solid is off, and
      // whether by area or by volume.
      return [
        object.attributes.name,
        Math.abs(area / exactArea - 1) < 0.01,
        Math.abs(volume / exactVolume - 1) < 0.01,
      ]
    })
    expect(measured).toEqual(Object.keys(sizes).map((name) => [name, true, true]))
  },
)

test('a roof of 60 × 40 m is there at every quality', async () => {
  const { bytes } = await freeFormFile({ width: 60000, length: 40000, height: 5000 })
  for (const displayQuality of ['performance', 'balanced', 'high', 'ultra']) {
    const { objects, warnings } = await decodeFile(bytes, { displayQuality })
    expect(warnings).toEqual([])
    // An arched roof has more area than the ground it covers, so a mesh with less than 60000 ·
    // 40000 must have lost a part.
    expect(measureMesh((objects[0] as SourceObjectRecord<'Brep'>).geometry).area).toBeGreaterThan(
      60000 * 40000,
    )
  }
})

test.each([0, 1e8])(
  'a ball %d mm from the origin has its own normals everywhere, at its poles too',
  async (x) => {
    const { bytes } = await modelFile(
      `ball-${x}`,
      (core, document) => {
        document.objects().addBrep(core.Brep.createFromSphere(new core.Sphere([x, 0, 0], 100)), null)
      },
      x,
    )
    const { data } = ((await decodeFile(bytes)).objects[0] as SourceObjectRecord<'Brep'>).geometry
    const positions = data.attributes['position']!.array
    const normals = data.attributes['normal']!.array
    // Positions are relative to the middle of the Brep, here the centre of the ball, so a position
    // divided by the radius is the exact normal. At 100,000,000 absolute 32-bit positions would be
    // 8 apart, too coarse for this.
    expect(Math.max(...normals.map((value, at) => Math.abs(value - positions[at]! / 100)))).toBeLessThan(0.01)
  },
)

test('a twisted panel keeps its area', async () => {
  const [width, length] = [200, 3000]
  const { bytes } = await modelFile('twisted-panel', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    // Order 2 with two points each way: straight lines between four corners. The edge at z = 0
    // runs along x, the one at z = 3000 along y, a quarter turn between them.
    const surface = core.NurbsSurface.create(3, false, 2, 2, 2, 2)
    surface.knotsU().createUniformKnots(1)
    surface.knotsV().createUniformKnots(1)
    surface.points().set(0, 0, [0, 0, 0, 1])
    surface.points().set(0, 1, [200, 0, 0, 1])
    surface.points().set(1, 0, [0, 0, 3000, 1])
    surface.points().set(1, 1, [0, 200, 3000, 1])
    document.objects().addBrep(core.Brep.createFromSurface(surface), null)
  })
  const { objects } = await decodeFile(bytes)
  const shares = Array.from({ length: 100 }, (_, index) => (index + 0.5) / 100)
  // Length of the cross product of the two partial derivatives, the area per unit of the
  // parameters at this place.
  const strips = shares.flatMap((along) =>
    shares.map((across) => width * Math.hypot(length * along, length * (1 - along), width * across)),
  )
  // The parameters cover a unit square, so the mean over the middles of 100 × 100 cells is the
  // area itself.
  const exact = strips.reduce((sum, strip) => sum + strip, 0) / strips.length
  expect(measureMesh((objects[0] as SourceObjectRecord<'Brep'>).geometry).area / exact).toBeCloseTo(1, 2.5)
})
