import type { Line } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { polylineLength } from '../../base/geometry/polyline.ts'
import { curveSourceType, validateCurveSegmentGroups } from '../../base/model/curve_segments.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { straightCurves } from '../../base/model/object_types.ts'
import { bentLength } from './bent_curve.ts'

/** A curve is drawn as a chain of straight steps. Model units. */
export interface MeasuredCurve {
  readonly value: number
  /** The curve bends between the points that it is drawn with. */
  readonly approximate: boolean
  readonly method: 'render-curve-length' | 'hit-authored-curve-segment-length'
  readonly points: Point3[]
}

/** Longer polylines would freeze the page as a mark. */
const mostPoints = 2_000_000

/** The whole curve; null for one without a length. */
export function measureRenderCurveLength(curve: Line): MeasuredCurve | null {
  return measured(curve, 'render-curve-length', readPoints(curve))
}

/**
 * What taps on some steps of a curve mean: of a joined one the segments that they belong to, every other one as a whole. Each comes
 * with the first of its steps.
 */
export function measureTappedParts(
  curve: Line,
  steps: readonly number[],
): { readonly measured: MeasuredCurve; readonly step: number }[] {
  const groups = validateCurveSegmentGroups(curve)
  if (!groups) {
    const whole = measureRenderCurveLength(curve)
    return whole ? [{ measured: whole, step: steps[0]! }] : []
  }
  const points = readPoints(curve)
  return groups.flatMap(({ start, count }) => {
    const step = steps.find((step) => step >= start && step < start + count - 1)
    if (step === undefined) return []
    const part = measured(curve, 'hit-authored-curve-segment-length', points.slice(start, start + count))
    return part ? [{ measured: part, step }] : []
  })
}

export interface AuthoredSegment {
  /** Its number in the file. */
  readonly segmentIndex: number
  readonly points: Point3[]
}

/** The segments that a joined curve was drawn with, in their order; null for every other curve. */
export function authoredSegments(curve: Line): AuthoredSegment[] | null {
  const groups = validateCurveSegmentGroups(curve)
  if (!groups) return null
  const points = readPoints(curve)
  return groups.map(({ segmentIndex, start, count }) => ({
    segmentIndex,
    points: points.slice(start, start + count),
  }))
}

function readPoints(curve: Line): Point3[] {
  if (curve.geometry.getAttribute('position').count > mostPoints) return []
  return readLineWorldPoints(curve).map((point) => point.toArray())
}

/** The curve has no bends between the points that it is drawn with. */
export function isDrawnStraight(curve: Line): boolean {
  return straightCurves.includes(curveSourceType(curve)) || dataOf(curve).attributes?.geometry?.degree === 1
}

/** The length of a curve, or of a segment of it. */
export function lengthAlong(curve: Line, points: readonly Point3[]): number {
  return isDrawnStraight(curve) ? polylineLength(points) : bentLength(points)
}

function measured(curve: Line, method: MeasuredCurve['method'], points: Point3[]): MeasuredCurve | null {
  const value = lengthAlong(curve, points)
  if (!(value > 0 && value < Number.POSITIVE_INFINITY)) return null
  // The straight parts of a joined curve are drawn with their ends alone.
  const approximate = points.length > 2 && !straightCurves.includes(curveSourceType(curve))
  return { value, approximate, method, points }
}
