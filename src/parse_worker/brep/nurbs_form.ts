import type { PointTuple } from '../../base/model/decoded_objects.ts'
import { type NurbsAxis, NurbsSurface } from '../core/nurbs_surface.ts'
import { using } from '../reading/core_adapter.ts'
import type { CoreList, CoreNurbsSurface, CoreSurface, CoreSurfacePoints } from '../reading/core_types.ts'

/**
 * A surface in the form that is quick to evaluate, over normalised parameters. The core's form of arcs, and so of spheres,
 * cylinders and the like, has other parameters in the direction of the arc; these are tried as well. Null when no form
 * gives the points that `evaluate` gives, within the tolerance.
 */
export function nurbsForm(
  surface: CoreSurface,
  evaluate: (u: number, v: number) => PointTuple,
  tolerance: number,
): NurbsSurface | null {
  return using(surface.toNurbsSurface(), (form) => {
    if (!form) return null
    const u = readAxis(form, 0, form.knotsU())
    const v = readAxis(form, 1, form.knotsV())
    const points = using(form.points(), readPoints)
    const uArc = withArcs(u, points[3]!, points[(v.knots.length - v.degree + 1) * 4 + 3]!)
    const vArc = withArcs(v, points[3]!, points[7]!)

    const probes = [
      ...probesBetween(u.knots).map((value) => ({ u: value, v: 0.43 })),
      ...probesBetween(v.knots).map((value) => ({ u: 0.61, v: value })),
    ].map((probe) => ({ ...probe, expected: evaluate(probe.u, probe.v) }))
    const found = new Float64Array(3)
    const agrees = (candidate: NurbsSurface) =>
      probes.every((probe) => {
        candidate.point(probe.u, probe.v, found, 0)
        return Math.hypot(...probe.expected.map((value, axis) => value - found[axis]!)) <= tolerance
      })
    for (const uAxis of [u, uArc]) {
      for (const vAxis of [v, vArc]) {
        const candidate = uAxis && vAxis && new NurbsSurface(uAxis, vAxis, points)
        if (candidate && agrees(candidate)) return candidate
      }
    }
    return null
  })
}

function readAxis(form: CoreNurbsSurface, direction: number, knots: CoreList<number>): NurbsAxis {
  const [start, end] = form.domain(direction)
  const normalised = using(knots, listValues).map((knot) => (knot - start) / (end - start))
  return { degree: form.degree(direction), knots: normalised }
}

/** A place in each piece, off its middle: there an arc's points depend on how its parameters run. */
function probesBetween(knots: number[]): number[] {
  return knots.flatMap((knot, index) => {
    const next = knots[index + 1] ?? knot
    return next > knot ? [knot + (next - knot) * 0.3] : []
  })
}

export function listValues(list: CoreList<number>): number[] {
  return Array.from({ length: list.count }, (_, index) => list.get(index)!)
}

function readPoints(points: CoreSurfacePoints): Float64Array {
  const { countU, countV } = points
  const values = new Float64Array(countU * countV * 4)
  for (let u = 0, at = 0; u < countU; u++)
    for (let v = 0; v < countV; v++, at += 4) values.set(points.get(u, v), at)
  return values
}

/** An arc's middle control point has the cosine of half its angle as weight, against that of its ends. */
function withArcs(axis: NurbsAxis, endWeight: number, middleWeight: number): NurbsAxis | null {
  const cosine = middleWeight / endWeight
  return axis.degree === 2 && cosine > 0 && cosine < 1 ? { ...axis, halfAngle: Math.acos(cosine) } : null
}
