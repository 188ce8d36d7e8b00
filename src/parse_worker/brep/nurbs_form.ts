import { type NurbsAxis, NurbsSurface } from '../core/nurbs_surface.ts'
import { using } from '../reading/core_adapter.ts'
import type { CoreList, CoreNurbsSurface, CoreSurface, CoreSurfacePoints } from '../reading/core_types.ts'
import type { PointTuple } from '../records.ts'

/** Uneven places in the domain, at which surfaces with other parameters have other points. */
const PROBES = [
  [0.07, 0.61],
  [0.23, 0.13],
  [0.43, 0.87],
  [0.71, 0.37],
  [0.93, 0.29],
] as const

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
  const candidates = using(surface.toNurbsSurface(), (form) => (form ? readCandidates(form) : []))
  if (candidates.length === 0) return null
  const expected = PROBES.map(([u, v]) => evaluate(u, v))
  const point = new Float64Array(3)
  const agrees = (candidate: NurbsSurface) =>
    PROBES.every(([u, v], probe) => {
      const [x, y, z] = expected[probe]!
      candidate.point(u, v, point, 0)
      return Math.hypot(point[0]! - x, point[1]! - y, point[2]! - z) <= tolerance
    })
  return candidates.find(agrees) ?? null
}

function readCandidates(form: CoreNurbsSurface): NurbsSurface[] {
  const axisOf = (direction: number, list: CoreList<number>): NurbsAxis => {
    const [start, end] = form.domain(direction)
    const knots = using(list, listValues).map((knot) => (knot - start) / (end - start))
    return { degree: form.degree(direction), knots }
  }
  const u = axisOf(0, form.knotsU())
  const v = axisOf(1, form.knotsV())
  const points = using(form.points(), readPoints)
  const uArc = withArcs(u, points[3]!, points[(v.knots.length - v.degree + 1) * 4 + 3]!)
  const vArc = withArcs(v, points[3]!, points[7]!)
  return [u, uArc].flatMap((uAxis) =>
    [v, vArc].flatMap((vAxis) => (uAxis && vAxis ? new NurbsSurface(uAxis, vAxis, points) : [])),
  )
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
