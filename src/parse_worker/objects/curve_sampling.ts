import type { CurveSegmentGroup, PointTuple } from '../../base/model/decoded_objects.ts'
import { listValues } from '../brep/nurbs_form.ts'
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

/** Where to note the point ranges of a curve's authored segments: for all of them, or for none beyond `limit`. */
export interface SegmentCollector {
  groups: CurveSegmentGroup[]
  limit: number
}

/** The points of the polyline that a curve is drawn as, in the curve's direction. */
export function curveToPoints(
  curve: CoreCurve,
  profile: CurveSamplingProfile,
  segments?: SegmentCollector,
): PointTuple[] {
  const basePoints = Math.max(2, profile.baseCurvePoints)
  switch (coreClassName(curve)) {
    case 'LineCurve':
      return [curve.pointAtStart, curve.pointAtEnd]
    case 'PolylineCurve':
      return polylinePoints(curve as CorePolylineCurve, segments)
    case 'PolyCurve':
      return polyCurvePoints(curve as CorePolyCurve, profile, segments)
    case 'ArcCurve': {
      const steps = Math.ceil(Math.abs((curve as CoreArcCurve).angleDegrees) / profile.arcDegrees)
      return uniformPoints(curve, Math.min(profile.arcMaxPoints, Math.max(3, steps + 1)))
    }
    case 'NurbsCurve': {
      if (curve.degree === 1) return nurbsPolylinePoints(curve as CoreNurbsCurve)
      const spanPoints = Math.max(2, curve.spanCount || 1) * profile.nurbsPointsPerSpan
      const count = Math.min(profile.nurbsMaxPoints, Math.max(basePoints, spanPoints))
      return uniformPoints(curve, count, cornersOf(curve as CoreNurbsCurve))
    }
    default:
      return uniformPoints(curve, basePoints)
  }
}

/** Between two corners of a curve. Its parameters may be crowded there, and far apart elsewhere. */
const fewestStepsBetweenCorners = 8

/** Even steps from corner to corner: without a point on it, a corner would be cut off, and could not be measured from. */
function uniformPoints(curve: CoreCurve, count: number, corners: readonly number[] = []): PointTuple[] {
  const [start, end] = curve.domain
  const fewestSteps = corners.length > 0 ? fewestStepsBetweenCorners : 1
  const points = [curve.pointAt(start)]
  let from = start
  for (const to of [...corners, end]) {
    const steps = Math.max(fewestSteps, Math.round(((count - 1) * (to - from)) / (end - start)))
    for (let step = 1; step <= steps; step++) points.push(curve.pointAt(from + (step / steps) * (to - from)))
    from = to
  }
  return points
}

/** Parameters at which a free curve may turn sharply: as many knots as its degree lie on each. */
export function cornersOf(curve: CoreNurbsCurve): number[] {
  const { degree, domain } = curve
  const [start, end] = domain
  const knots = using(curve.knots(), listValues)
  return knots.filter(
    (knot, at) =>
      knot > start && knot < end && knot === knots[at + degree - 1] && knot !== knots[at + degree],
  )
}

function polylinePoints(curve: CorePolylineCurve, segments?: SegmentCollector): PointTuple[] {
  const count = curve.pointCount
  if (segments && count - 1 >= 2 && count - 1 <= segments.limit) {
    for (let edge = 0; edge < count - 1; edge++) {
      segments.groups.push({ segmentIndex: edge, start: edge, count: 2 })
    }
  }
  return Array.from({ length: count }, (_, index) => curve.point(index))
}

export function nurbsPolylinePoints(curve: CoreNurbsCurve): PointTuple[] {
  return using(curve.tryGetPolyline(), (polyline) =>
    Array.from({ length: polyline?.count ?? 0 }, (_, index) => polyline!.get(index)),
  )
}

function polyCurvePoints(
  curve: CorePolyCurve,
  profile: CurveSamplingProfile,
  segments?: SegmentCollector,
): PointTuple[] {
  const points: PointTuple[] = []
  const groups: CurveSegmentGroup[] = []
  for (let segmentIndex = 0; segmentIndex < curve.segmentCount; segmentIndex++) {
    const samples = using(curve.segmentCurve(segmentIndex), (segment) => curveToPoints(segment, profile))
    groups.push({ segmentIndex, start: Math.max(0, points.length - 1), count: samples.length })
    // Neighbours share their joint point.
    for (let index = segmentIndex === 0 ? 0 : 1; index < samples.length; index++) points.push(samples[index]!)
  }
  const wanted = segments && groups.length >= 2 && groups.length <= segments.limit
  if (wanted && groups.every((group) => group.count >= 2)) segments.groups.push(...groups)
  return points
}
