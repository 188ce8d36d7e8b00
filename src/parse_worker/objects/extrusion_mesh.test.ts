import { expect, test } from 'vitest'
import { decodeFile } from '../../../tests/support/decode.ts'
import { modelFile } from '../../../tests/support/fixtures.ts'
import { measureMesh } from '../../../tests/support/mesh_measures.ts'
import type { SourceObjectRecord } from '../../base/model/decoded_objects.ts'

/** A place that 32-bit floats can't hold. */
const east = 5_000_000.3

/** Extrusions as façades have them, all 1 m long, far from the origin and without a saved mesh. */
const profiles = () =>
  modelFile('extrusion-profiles', (core, document) => {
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
    tube.addInnerProfile(square(10, 90, 0))
    const slanted = core.Extrusion.create(square(0, 100), 1000, true)
    slanted.miterPlaneNormalAtEnd = [Math.SQRT1_2, 0, Math.SQRT1_2]
    const besidePath = new core.Extrusion()
    besidePath.setPathAndUp([0, 0, 0], [0, 0, 1000], [0, 1, 0])
    besidePath.setOuterProfile(square(0, 100), true)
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
  const open = bodies.pop()!
  expect(open.area).toBeCloseTo(700_000)
  for (const { openness } of bodies) expect(openness).toBeLessThan(1e-9)
  const liters = bodies.map(({ volume }) => volume / 1e6)
  const round = Math.PI * 2.5
  for (const [index, wanted] of [10, 10, 3.6, round, round, 9.5].entries()) {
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
    const middle = [x, y, 500].map((value, axis) => value - userData!.tavikBrepRenderOrigin[axis]!)
    const valuesOf = (name: string) => data.attributes[name]!.array
    const [positions, normals] = [valuesOf('position'), valuesOf('normal')]
    for (let at = 0; at < positions.length; at += 3) {
      const outwards = middle.map((value, axis) => (positions[at + axis]! - value) * normals[at + axis]!)
      // A box is as far away on every side, and a cylinder's middle lies straight behind every point of its wall.
      expect(outwards[0]! + outwards[1]! + outwards[2]!).toBeCloseTo(normals[at + 2] === 0 ? 50 : 500, 3)
    }
  }
})
