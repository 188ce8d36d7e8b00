import { type NurbsAxis, NurbsSurface } from '../core/nurbs_surface.ts'
import { using } from '../reading/core_adapter.ts'
import type { CoreList, CoreSurface, CoreSurfacePoints } from '../reading/core_types.ts'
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
 * A surface in the form that is quick to evaluate, with the same parameters. The core's form of arcs, and so of spheres,
 * cylinders and the like, has other parameters in the direction of the arc; these are tried as well. Null when no form
 * gives the surface's own points within the tolerance.
 */
export function nurbsForm(surface: CoreSurface, tolerance: number): NurbsSurface | null {
  const candidates = using(surface.toNurbsSurface(), (form) => {
    if (!form) return []
    const knots = [using(form.knotsU(), listValues), using(form.knotsV(), listValues)]
    const [u, v] = ([0, 1] as const).map((direction) => ({
      degree: form.degree(direction),
      knots: knots[direction]!,
    })) as [NurbsAxis, NurbsAxis]
    const points = using(form.points(), readPoints)
    const uArc = withArcs(u, points[3]!, points[(v.knots.length - v.degree + 1) * 4 + 3]!)
    const vArc = withArcs(v, points[3]!, points[7]!)
    return [u, uArc].flatMap((uAxis) =>
      [v, vArc].flatMap((vAxis) => (uAxis && vAxis ? new NurbsSurface(uAxis, vAxis, points) : [])),
    )
  })
  if (candidates.length === 0) return null
  const [uStart, uEnd] = surface.domain(0)
  const [vStart, vEnd] = surface.domain(1)
  const probes = PROBES.map(([uShare, vShare]) => {
    const u = uStart + (uEnd - uStart) * uShare
    const v = vStart + (vEnd - vStart) * vShare
    return { u, v, expected: surface.pointAt(u, v) }
  })
  const point: PointTuple = [0, 0, 0]
  const agrees = (candidate: NurbsSurface) =>
    probes.every(({ u, v, expected: [x, y, z] }) => {
      candidate.point(u, v, point)
      return Math.hypot(point[0] - x, point[1] - y, point[2] - z) <= tolerance
    })
  return candidates.find(agrees) ?? null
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
