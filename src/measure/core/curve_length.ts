import type { Line } from 'three'
import { evenScaleOf } from '../../base/geometry/even_scale.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { polylineLength, sumOf } from '../../base/geometry/polyline.ts'
import {
  bendsOf,
  type CurveBend,
  type CurveSide,
  curveSidesOf,
  mostSides,
} from '../../base/model/curve_sides.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { bentLength } from './bent_curve.ts'

/** A curve is drawn as a chain of straight steps. Model units. */
export interface MeasuredCurve {
  readonly value: number
  /** The curve bends between the points that it is drawn with, and nobody knows how. */
  readonly approximate: boolean
  /** All of it. */
  readonly isBent: boolean
  /** Of an arc of the file. */
  readonly radius?: number
  readonly method: 'render-curve-length' | 'hit-authored-curve-segment-length'
  readonly points: Point3[]
}

/** Longer polylines would freeze the page as a mark. */
const mostPoints = 2_000_000

/** The whole curve; null for one without a length. */
export function measureRenderCurveLength(curve: Line): MeasuredCurve | null {
  const points = readPoints(curve)
  return measured('render-curve-length', points, bendsOf(curve), evenScaleOf(curve.matrixWorld))
}

/**
 * What taps on some steps of a curve mean: of a joined one the sides that they belong to, every other one as a whole. Each comes
 * with the first of its steps. Of a finely drawn curve, sides are meant only where they show: `isSeen`.
 */
export function measureTappedParts(
  curve: Line,
  steps: readonly number[],
  isSeen: (points: readonly Point3[]) => boolean,
): { readonly measured: MeasuredCurve; readonly step: number }[] {
  const sides = curveSidesOf(curve, Number.POSITIVE_INFINITY) ?? []
  const points = sides.length > 0 ? readPoints(curve) : []
  const parts = sides.flatMap((side) => {
    const step = steps.find((step) => step >= side.start && step < side.start + side.count - 1)
    const part = step === undefined ? null : measuredSide(curve, points, side)
    return part ? [{ measured: part, step: step! }] : []
  })
  const isOne =
    sides.length === 0 || (sides.length > mostSides && !parts.some(({ measured }) => isSeen(measured.points)))
  const whole = isOne ? measureRenderCurveLength(curve) : null
  return whole ? [{ measured: whole, step: steps[0]! }] : parts
}

export interface AuthoredSegment {
  /** Its number in the file. */
  readonly segmentIndex: number
  readonly measured: MeasuredCurve
}

/** The sides that a joined curve was drawn with, in their order; null for every other curve. */
export function authoredSegments(curve: Line): AuthoredSegment[] | null {
  const sides = curveSidesOf(curve, Number.POSITIVE_INFINITY)
  if (!sides) return null
  const points = readPoints(curve)
  return sides.flatMap((side) => {
    const part = measuredSide(curve, points, side)
    return part ? [{ segmentIndex: side.number, measured: part }] : []
  })
}

function readPoints(curve: Line): Point3[] {
  if (curve.geometry.getAttribute('position').count > mostPoints) return []
  return readLineWorldPoints(curve).map((point) => point.toArray())
}

function measuredSide({ matrixWorld }: Line, points: readonly Point3[], { start, count, bend }: CurveSide) {
  const bends = bend ? [{ ...bend, start: 0 }] : []
  const own = points.slice(start, start + count)
  return measured('hit-authored-curve-segment-length', own, bends, evenScaleOf(matrixWorld))
}

function measured(
  method: MeasuredCurve['method'],
  points: Point3[],
  bends: readonly CurveBend[],
  scale: number | null,
): MeasuredCurve | null {
  let straightFrom = 0
  const lengths: number[] = []
  let approximate = false
  for (const { start, steps, length } of bends) {
    const known = scale === null ? Number.NaN : length * scale
    const isKnown = known > 0 && known < Number.POSITIVE_INFINITY
    approximate ||= !isKnown
    lengths.push(polylineLength(points.slice(straightFrom, start + 1)))
    lengths.push(isKnown ? known : bentLength(points.slice(start, start + steps + 1)))
    straightFrom = start + steps
  }
  lengths.push(polylineLength(points.slice(straightFrom)))
  const value = sumOf(lengths)
  if (!(value > 0 && value < Number.POSITIVE_INFINITY)) return null
  const isBent = bends[0]?.steps === points.length - 1
  const radius = isBent && scale !== null ? bends[0]!.radius * scale : 0
  return {
    value,
    approximate: approximate && points.length > 2,
    isBent,
    method,
    points,
    ...(radius > 0 && { radius }),
  }
}
