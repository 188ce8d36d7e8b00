import type { PointTuple } from '../../base/model/decoded_objects.ts'
import { listValues } from '../brep/nurbs_form.ts'
import { FreeCurve, type NurbsForm } from '../core/free_curve.ts'
import { coreClassName, using } from '../reading/core_adapter.ts'
import type {
  CoreArcCurve,
  CoreCurve,
  CoreNurbsCurve,
  CorePolyCurve,
  CorePolylineCurve,
} from '../reading/core_types.ts'

export interface CurveSamplingProfile {
  /** Points of a curve of no special kind. */
  baseCurvePoints: number
  /** Degrees of arc per step. */
  arcDegrees: number
  arcMaxPoints: number
  nurbsPointsPerSpan: number
  nurbsMaxPoints: number
}

const profile = (
  baseCurvePoints: number,
  arcDegrees: number,
  arcMaxPoints: number,
  nurbsPointsPerSpan: number,
  nurbsMaxPoints: number,
): CurveSamplingProfile => ({ baseCurvePoints, arcDegrees, arcMaxPoints, nurbsPointsPerSpan, nurbsMaxPoints })

const qualityProfiles: Record<string, CurveSamplingProfile> = {
  performance: profile(96, 2, 181, 12, 256),
  balanced: profile(256, 0.5, 721, 24, 512),
  high: profile(384, 0.35, 1031, 36, 1024),
  ultra: profile(512, 0.2, 1801, 64, 2048),
}

export function curveProfile(displayQuality: string): CurveSamplingProfile {
  return qualityProfiles[displayQuality] ?? qualityProfiles['balanced']!
}

/**
 * The points of the polyline that a curve is drawn as, in the curve's direction. `bends` takes what `tavikCurveBends` says of it.
 */
export function curveToPoints(
  curve: CoreCurve,
  profile: CurveSamplingProfile,
  bends?: number[],
): PointTuple[] {
  const basePoints = Math.max(2, profile.baseCurvePoints)
  const bent = (points: PointTuple[], lengthOf: () => number, radius = 0) => {
    bends?.push(0, points.length - 1, lengthOf(), radius)
    return points
  }
  switch (coreClassName(curve)) {
    case 'LineCurve':
      return [curve.pointAtStart, curve.pointAtEnd]
    case 'PolylineCurve':
      return polylinePoints(curve as CorePolylineCurve)
    case 'PolyCurve':
      return polyCurvePoints(curve as CorePolyCurve, profile, bends)
    case 'ArcCurve': {
      const { angleDegrees, radius } = curve as CoreArcCurve
      const angle = Math.abs(angleDegrees)
      const count = Math.min(profile.arcMaxPoints, Math.max(3, Math.ceil(angle / profile.arcDegrees) + 1))
      const length = (radius * angle * Math.PI) / 180
      return bent(arcPoints(curve, length / radius, count), () => length, radius)
    }
    case 'NurbsCurve': {
      if (curve.degree === 1) return cornersOfPolyline(curve)
      const spans = Math.max(2, curve.spanCount || 1)
      const finest = Math.min(profile.nurbsMaxPoints, spans * profile.nurbsPointsPerSpan)
      const count = Math.max(basePoints, finest, spans * fewestPointsPerSpan)
      const form = readForm(curve as CoreNurbsCurve)
      const free = new FreeCurve(form)
      return bent(freePoints(free, form, count, profile.nurbsPointsPerSpan), () => free.length())
    }
    default:
      return bent(uniformPoints(curve, basePoints), () => Number.NaN)
  }
}

/** With fewer, a wavy curve would be drawn as a straight one. */
const fewestPointsPerSpan = 2

/** The same as `uniformPoints`, without a call into the reading core for each of them: drawings have thousands of arcs. */
function arcPoints(arc: CoreCurve, angle: number, count: number): PointTuple[] {
  const { pointAtStart: start, pointAtEnd: end, domain } = arc
  const center = using(arc.tryGetArc(), (circle) => circle?.center)
  if (!center) return uniformPoints(arc, count)
  const [x, y, z] = start.map((value, axis) => value - center[axis]!) as PointTuple
  const radius = Math.hypot(x, y, z)
  const [alongX, alongY, alongZ] = arc.tangentAt(domain[0])
  const points = [start]
  for (let step = 1; step < count - 1; step++) {
    const turn = (step / (count - 1)) * angle
    const cos = Math.cos(turn)
    const sin = radius * Math.sin(turn)
    points.push([
      center[0] + cos * x + sin * alongX,
      center[1] + cos * y + sin * alongY,
      center[2] + cos * z + sin * alongZ,
    ])
  }
  points.push(end)
  return points
}

function uniformPoints(curve: CoreCurve, count: number): PointTuple[] {
  const points = [curve.pointAt(curve.domain[0])]
  addSteps(points, curve, curve.domain, count - 1)
  return points
}

function addSteps(
  points: PointTuple[],
  curve: Pick<CoreCurve, 'pointAt'>,
  [from, to]: readonly [from: number, to: number],
  steps: number,
) {
  for (let step = 1; step <= steps; step++) points.push(curve.pointAt(from + (step / steps) * (to - from)))
}

/**
 * Even steps from corner to corner: without a point on it, a corner would be cut off, and could not be measured from. Parameters may be
 * crowded between two corners and far apart elsewhere, so each piece has its `fewest`; a straight one needs no more than its ends.
 */
function freePoints(curve: FreeCurve, form: NurbsForm, count: number, fewest: number): PointTuple[] {
  const { degree, knots } = form
  const last = knots.length - degree
  const [start, end] = [knots[degree - 1]!, knots[last]!]
  const points = [curve.pointAt(start)]
  let from = { parameter: start, control: 0 }
  for (const control of [...cornerControls(form), last]) {
    const parameter = control === last ? end : knots[control]!
    const even = Math.round(((count - 1) * (parameter - from.parameter)) / (end - start))
    const steps = isStraight(form, from.control, control) ? 1 : Math.max(fewest, even)
    addSteps(points, curve, [from.parameter, parameter], steps)
    from = { parameter, control }
  }
  return points
}

/** The control points at which a free curve may turn sharply: as many knots as its degree lie on each. */
function cornerControls({ degree, knots }: Pick<NurbsForm, 'degree' | 'knots'>): number[] {
  const [start, end] = [knots[degree - 1]!, knots[knots.length - degree]!]
  return [...knots.keys()].filter((at) => {
    const knot = knots[at]!
    return knot > start && knot < end && knot === knots[at + degree - 1] && knot !== knots[at + degree]
  })
}

/** Parameters at which a free curve may turn sharply. */
export function cornersOf(curve: CoreNurbsCurve): number[] {
  const knots = using(curve.knots(), listValues)
  return cornerControls({ degree: curve.degree, knots }).map((control) => knots[control]!)
}

/** As a part of the length. */
const leastBend = 1e-9

/** Whether a curve runs straight ahead from one control point that it passes through to another. */
function isStraight({ controlPoints }: NurbsForm, first: number, last: number): boolean {
  const place = (control: number): PointTuple => {
    const weight = controlPoints[control * 4 + 3]!
    return [0, 1, 2].map((axis) => controlPoints[control * 4 + axis]! / weight) as PointTuple
  }
  const start = place(first)
  const way = place(last).map((value, axis) => value - start[axis]!)
  const length = Math.hypot(...way)
  let before = 0
  for (let control = first + 1; control <= last; control++) {
    const own = place(control).map((value, axis) => value - start[axis]!)
    const along = own.reduce((sum, value, axis) => sum + value * way[axis]!, 0) / length
    const aside = Math.hypot(...own.map((value, axis) => value - (along / length) * way[axis]!))
    if (!(along >= before && aside <= leastBend * length)) return false
    before = along
  }
  return true
}

function readForm(curve: CoreNurbsCurve): NurbsForm {
  const knots = using(curve.knots(), listValues)
  const controlPoints = using(curve.points(), (list) => {
    const values = new Float64Array(list.count * 4)
    for (let index = 0; index < list.count; index++) values.set(list.get(index)!, index * 4)
    return values
  })
  return { degree: curve.degree, knots, controlPoints }
}

function polylinePoints(curve: CorePolylineCurve): PointTuple[] {
  return Array.from({ length: curve.pointCount }, (_, index) => curve.point(index))
}

export function cornersOfPolyline(curve: CoreCurve): PointTuple[] {
  return using(curve.tryGetPolyline(), (polyline) =>
    Array.from({ length: polyline?.count ?? 0 }, (_, index) => polyline!.get(index)),
  )
}

function polyCurvePoints(
  curve: CorePolyCurve,
  profile: CurveSamplingProfile,
  bends?: number[],
): PointTuple[] {
  const points: PointTuple[] = []
  for (let index = 0; index < curve.segmentCount; index++) {
    const own: number[] = []
    const samples = using(curve.segmentCurve(index), (segment) => curveToPoints(segment, profile, own))
    const joint = Math.max(0, points.length - 1)
    for (let at = 0; at < own.length; at += 4)
      bends?.push(own[at]! + joint, own[at + 1]!, own[at + 2]!, own[at + 3]!)
    // Neighbours share their joint point.
    for (let at = index === 0 ? 0 : 1; at < samples.length; at++) points.push(samples[at]!)
  }
  return points
}
