/*
 * Checks the meshes built for extrusions that have no saved one: whether they are closed, hold the
 * right volume, face outwards and stay precise far from the origin. The first tests send whole
 * models through the decoder, while the last calls `extrusionMesh` directly to set its tolerance.
 * Positions are stored relative to `tavikBrepRenderOrigin`, so a test that needs true places adds
 * that origin back or moves its reference point.
 */
import { expect, test } from 'vitest'
import { decodeFile } from '../../../tests/support/decode.ts'
import { modelFile, readingCore } from '../../../tests/support/fixtures.ts'
import { measureMesh } from '../../../tests/support/mesh_measures.ts'
import type { SourceObjectRecord } from '../../base/model/decoded_objects.ts'
import { distanceToSegment } from '../brep/flatness.ts'
import type { CoreCurve, CoreExtrusion } from '../reading/core_types.ts'
import { extrusionMesh } from './extrusion_mesh.ts'

/** A place that 32-bit floats can't hold. */
const east = 5_000_000.3

/** Extrusions as façades have them, all 1 m long, far from the origin and without a saved mesh. */
const profiles = () =>
  modelFile('extrusion-profiles', (core, document) => {
    // The outline closes only if the first corner is repeated at the end.
    const outline = (corners: [number, number][], x = east) => {
      const polyline = new core.Polyline(corners.length)
      for (const corner of corners) polyline.add(corner[0] + x, corner[1], 0)
      return polyline.toPolylineCurve()
    }
    const square = (low: number, high: number, x?: number) =>
      outline(
        [
          [low, low],
          [high, low],
          [high, high],
          [low, high],
          [low, low],
        ],
        x,
      )
    const circle = new core.Circle(50)
    circle.center = [east, 0, 0]
    const tube = core.Extrusion.create(square(0, 100), 1000, true)
    // Takes 80 × 80 out of 100 × 100, which leaves the 3.6 litres expected below. Unlike the outer
    // square it is given from x 0, not from `east`.
    tube.addInnerProfile(square(10, 90, 0))
    const slanted = core.Extrusion.create(square(0, 100), 1000, true)
    // Cuts the end at 45 degrees, so the height falls from 1000 to 900 across the square. The mean
    // of 950 gives 9.5 litres.
    slanted.miterPlaneNormalAtEnd = [Math.SQRT1_2, 0, Math.SQRT1_2]
    const besidePath = new core.Extrusion()
    besidePath.setPathAndUp([0, 0, 0], [0, 0, 1000], [0, 1, 0])
    besidePath.setOuterProfile(square(0, 100), true)
    // The order matters: the tests below pick bodies by index, and take the last one for the open
    // sheet.
    const extrusions = [
      besidePath,
      core.Extrusion.create(square(0, 100), -1000, true),
      tube,
      core.Extrusion.create(core.ArcCurve.createFromCircle(circle), 1000, true),
      core.Extrusion.create(circle.toNurbsCurve(), 1000, true),
      slanted,
      core.Extrusion.create(
        outline([
          [0, 0],
          [300, 0],
          [300, 400],
        ]),
        1000,
        false,
      ),
    ]
    for (const extrusion of extrusions) document.objects().addExtrusion(extrusion, null)
  })

test.each([{}, { slices: true }])('extrusions without a saved mesh are whole bodies (%j)', async (run) => {
  const { objects, warnings } = await decodeFile((await profiles()).bytes, run)
  expect(warnings).toEqual([])
  expect(objects.map(({ objectType }) => objectType)).toEqual(Array(7).fill('Extrusion'))
  const bodies = objects.map((record) => measureMesh((record as SourceObjectRecord<'Extrusion'>).geometry!))
  // The open sheet encloses nothing, so it is taken out before the volumes are compared. Its two
  // walls measure (300 + 400) × 1000.
  const open = bodies.pop()!
  expect(open.area).toBeCloseTo(700_000)
  for (const { openness } of bodies) expect(openness).toBeLessThan(1e-9)
  const liters = bodies.map(({ volume }) => volume / 1e6)
  // π × 50² × 1000 cubic millimetres, in litres.
  const round = Math.PI * 2.5
  for (const [index, wanted] of [10, 10, 3.6, round, round, 9.5].entries()) {
    // A precision of 1.5 digits allows a deviation of about 1.6 percent, which leaves room for
    // round bodies being made of flat walls.
    expect(liters[index]! / wanted).toBeCloseTo(1, 1.5)
  }
})

test('all sides look outwards, and only round ones are smooth', async () => {
  const { objects } = await decodeFile((await profiles()).bytes)
  for (const [index, x, y] of [
    [0, east + 50, 50],
    [3, east, 0],
  ] as const) {
    const { data, userData } = (objects[index] as SourceObjectRecord<'Extrusion'>).geometry!
    // The middle of the body, moved into the mesh's own coordinates; at `east` the two differ by
    // millions.
    const middle = [x, y, 500].map((value, axis) => value - userData!.tavikBrepRenderOrigin[axis]!)
    const valuesOf = (name: string) => data.attributes[name]!.array
    const [positions, normals] = [valuesOf('position'), valuesOf('normal')]
    for (let at = 0; at < positions.length; at += 3) {
      // The distance from the middle along the normal; a normal that points inwards makes it
      // negative. Normals averaged over a box's corner would give about 71 instead of 50, and flat
      // ones on the cylinder a little less than 50.
      const outwards = middle.map((value, axis) => (positions[at + axis]! - value) * normals[at + axis]!)
      // A box is as far away on every side, and a cylinder's middle lies straight behind every point of its wall.
      expect(outwards[0]! + outwards[1]! + outwards[2]!).toBeCloseTo(normals[at + 2] === 0 ? 50 : 500, 3)
    }
  }
})

test.each(['performance', 'balanced', 'high', 'ultra'])(
  'a pipe is as wide 100 km away from its path as beside it, at quality "%s"',
  async (displayQuality) => {
    const { bytes } = await modelFile('pipes-beside-path', (core, document) => {
      // Near 1e8, neighbouring 32-bit floats lie 8 apart, so a pipe 100 wide would be visibly
      // deformed if its positions were stored without an origin of their own.
      for (const away of [0, 1e8]) {
        const circle = new core.Circle(50)
        circle.center = [away, away, 0]
        const pipe = new core.Extrusion()
        pipe.setPathAndUp([0, 0, 0], [0, 0, 1000], [0, 1, 0])
        pipe.setOuterProfile(core.ArcCurve.createFromCircle(circle), true)
        document.objects().addExtrusion(pipe, null)
      }
    })
    const { objects } = await decodeFile(bytes, { displayQuality })
    const pipes = objects.map((record) => (record as SourceObjectRecord<'Extrusion'>).geometry!)
    for (const { data } of pipes) {
      // Every third value is an x. The render origin can stay out of it, since it cancels in the
      // difference.
      const xs = data.attributes['position']!.array.filter((_, at) => at % 3 === 0)
      expect(Math.max(...xs) - Math.min(...xs)).toBeCloseTo(100, 3)
    }
    const [near, far] = pipes.map(measureMesh)
    expect(far!.volume / near!.volume).toBeCloseTo(1, 5)
  },
)

type Corner = [x: number, y: number]
const row = (count: number, place: (index: number) => Corner) =>
  Array.from({ length: count }, (_, index) => place(index))

// `most` limits the walls from above, and the distance check at the end of the test keeps them
// from being too few. In the case with the bead, control points 5 and 6 both lie at x 2500: a long
// flat stretch is followed by a bump within the last 50 units, so even steps along the curve would
// waste walls on the flat part.
test.each([
  {
    profile: 'traced through many points',
    corners: row(1000, (at) => [at * 3, 400 * Math.sin(at / 150)]),
    most: 60,
  },
  { profile: 'straight', corners: row(500, (at) => [at * 3, at]), most: 1 },
  {
    profile: 'corrugated',
    corners: row(1200, (at) => [at * 25, 40 * Math.sin((at * Math.PI) / 2)]),
    most: 9000,
  },
  {
    profile: 'flat beside a bead',
    corners: row(12, (at) => [at < 6 ? at * 500 : 2440 + at * 10, at === 7 ? 20 : 0]),
    most: 40,
  },
  {
    profile: 'of one high degree',
    degree: 9,
    corners: row(10, (at) => [at * 50, 300 * Math.sin((at * Math.PI) / 2)]),
    most: 60,
  },
])('a free curve that is $profile has as many walls as it needs', async ({ corners, degree = 3, most }) => {
  const core = await readingCore()
  const points = new core.Point3dList(corners.length)
  for (const [x, y] of corners) points.add(x, y, 0)
  const sheet = new core.Extrusion()
  // The path rises from the origin, so x and y of the mesh can be compared directly with those of
  // the profile.
  sheet.setPathAndUp([0, 0, 0], [0, 0, 1000], [0, 1, 0])
  sheet.setOuterProfile(core.NurbsCurve.create(false, degree, points), false)

  const tolerance = 1
  const { data, userData } = extrusionMesh(sheet as unknown as CoreExtrusion, tolerance)!
  const [left, front] = userData!.tavikBrepRenderOrigin
  const { array } = data.attributes['position']!
  // Each corner of the profile takes two vertices, one for each end of the path, hence six
  // numbers. Reading the first of each pair gives the row of corners, which has one more entry
  // than there are walls.
  const walls = row(array.length / 6, (at) => [array[at * 6]! + left, array[at * 6 + 1]! + front])
  expect(walls.length - 1).toBeLessThanOrEqual(most)
  expect(farthestFrom(walls, sheet.profile3d(0, 0) as unknown as CoreCurve)).toBeLessThan(tolerance)
})

/** How far a curve leaves a row of corners that follows it. */
function farthestFrom(corners: readonly Corner[], curve: Pick<CoreCurve, 'domain' | 'pointAt'>): number {
  const [start, end] = curve.domain
  let farthest = 0
  let wall = 0
  for (let step = 0; step <= 20_000; step++) {
    const [x, y] = curve.pointAt(start + ((end - start) * step) / 20_000)
    const distanceTo = (at: number) => {
      const [from, to] = [corners[at]!, corners[at + 1]!]
      return distanceToSegment(
        Float64Array.of(x, y, 0),
        Float64Array.of(...from, 0),
        Float64Array.of(...to, 0),
      )
    }
    // Curve and corners run in the same direction, so the nearest wall is sought only forwards
    // from the last one. The bound keeps `wall + 1` a wall with both its corners.
    while (wall + 2 < corners.length && distanceTo(wall + 1) < distanceTo(wall)) wall++
    farthest = Math.max(farthest, distanceTo(wall))
  }
  return farthest
}
