/*
 * Checks `nurbsForm` against the core's own evaluation of a face. Surfaces for which a form should
 * exist are compared with it point by point and normal by normal on a grid, and a profile of mixed
 * pieces must give null. The core and the free-form surface load once, before the tests, which
 * share them.
 */
import { expect, test } from 'vitest'
import { freeFormFile, readingCore } from '../../../tests/support/fixtures.ts'
import type { CoreBrepFace } from '../reading/core_types.ts'
import { nurbsForm } from './nurbs_form.ts'

const core = await readingCore()
const { bytes } = await freeFormFile({ width: 4000, length: 6000, height: 500 })
const freeForm = core.File3dm.fromByteArray(bytes).objects().get(0).geometry()
const circle = new core.Circle([100, 200, 300], 50)

/** The face's quick form, and its parameters at normalised ones. */
function quickFormOf(face: CoreBrepFace) {
  const [uDomain, vDomain] = [face.domain(0), face.domain(1)]
  const parameters = (u: number, v: number) =>
    [uDomain[0] + (uDomain[1] - uDomain[0]) * u, vDomain[0] + (vDomain[1] - vDomain[0]) * v] as const
  // The tolerance of 1e-6 only decides at a few probes which form is taken; the grid below asks
  // for more, a difference under 5e-9.
  return { parameters, form: nurbsForm(face, (u, v) => face.pointAt(...parameters(u, v)), 1e-6) }
}

test.each<[string, { faces(): { get(index: number): CoreBrepFace } }]>([
  ['a free-form surface', freeForm],
  ['a cylinder', core.Brep.createFromCylinder(new core.Cylinder(circle, 80), false, false)],
  ['a sphere', core.Brep.createFromSphere(new core.Sphere([100, 200, 300], 50))],
])('the quick form of %s has the same points and normals', (_, brep) => {
  const face = brep.faces().get(0)
  const { parameters, form } = quickFormOf(face)
  const point = new Float64Array(3)
  for (let u = 0; u <= 1; u += 1 / 16) {
    // Leaves out both ends of v, where a sphere shrinks to a pole; steps of 1/16 are exact in
    // binary, so u does reach 1.
    for (let v = 1 / 16; v < 1; v += 1 / 16) {
      form!.point(u, v, point, 0)
      face.pointAt(...parameters(u, v)).forEach((value, axis) => {
        expect(point[axis]).toBeCloseTo(value, 8)
      })
      const normal: [number, number, number] = [0, 0, 0]
      expect(form!.normal(u, v, normal)).toBe(true)
      face.normalAt(...parameters(u, v)).forEach((value, axis) => {
        expect(normal[axis]).toBeCloseTo(value, 8)
      })
    }
  }
})

test('a turned profile of a line and an arc has none: only one of them has the parameters of its form', () => {
  const profile = new core.PolyCurve()
  profile.appendSegment(new core.LineCurve([100, 0, 0], [100, 0, 200]))
  // A quarter circle of radius 50 about (50, 0, 200): its middle lies at 50 + 50 · cos 45° =
  // 85.3553.
  const corner = core.Arc.createFromPoints([100, 0, 200], [85.3553, 0, 235.3553], [50, 0, 250])
  profile.appendSegment(core.ArcCurve.createFromArc(corner))
  const axis = new core.LineCurve([0, 0, 0], [0, 0, 1]).line
  const vase = core.Brep.createFromRevSurface(
    core.RevSurface.create(profile, axis, 0, 2 * Math.PI),
    true,
    true,
  )
  expect(quickFormOf(vase.faces().get(0)).form).toBeNull()
})
