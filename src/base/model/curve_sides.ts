import type { Line, Object3D } from 'three'
import type { CurveType } from './decoded_objects.ts'
import { drawnRange } from './drawn_geometry.ts'
import { dataOf, geometryDataOf } from './object_data.ts'
import { straightCurves } from './object_types.ts'

/*
 * A curve is drawn as a chain of straight steps. Each of them is a side by itself, but for those that were drawn instead of an arc or
 * a free curve: of these the geometry says where they begin, and how long the curve truly is. So a rectangle needs nothing, however
 * many there are.
 */

/** A part of a curve that is drawn with several steps. */
export interface CurveBend {
  /** The number of the drawn point that it begins at. */
  readonly start: number
  readonly steps: number
  /** Of the true curve, in the geometry's own units; NaN when it isn't known. */
  readonly length: number
  /** 0 for what is no arc. */
  readonly radius: number
}

/** One edge of a curve. */
export interface CurveSide {
  /** Its number in the file. */
  readonly number: number
  /** The range of drawn points; neighbours share one. */
  readonly start: number
  readonly count: number
  /** Null for a straight one. */
  readonly bend: CurveBend | null
}

/** The class of the curve in the file; curves drawn in the session have one too. */
export function curveSourceType(curve: Line): CurveType {
  return dataOf(curve).attributes?.geometry?.curveType ?? 'NurbsCurve'
}

export function bendsOf(curve: Line): CurveBend[] {
  const bends = geometryDataOf(curve.geometry).tavikCurveBends
  if (bends)
    return Array.from({ length: bends.length / 4 }, (_, index) => ({
      start: bends[index * 4]!,
      steps: bends[index * 4 + 1]!,
      length: bends[index * 4 + 2]!,
      radius: bends[index * 4 + 3]!,
    }))
  const isStraight =
    straightCurves.includes(curveSourceType(curve)) || dataOf(curve).attributes?.geometry?.degree === 1
  return isStraight ? [] : [{ start: 0, steps: stepCount(curve), length: Number.NaN, radius: 0 }]
}

function stepCount({ geometry }: Line): number {
  const { start, end } = drawnRange(geometry)
  return end - start - 1
}

/** What has more was mostly drawn so finely that nobody means a single one. */
export const mostSides = 2048

/** The sides of a joined curve or a polyline in their order; null for everything else, and where there are more than `most`. */
export function curveSidesOf(object: Object3D, most = mostSides): CurveSide[] | null {
  const { isLine, isLineSegments } = object as Line & { isLineSegments?: boolean }
  if (!isLine || isLineSegments) return null
  const curve = object as Line
  const bends = bendsOf(curve)
  const steps = stepCount(curve)
  const count = steps - bends.reduce((sum, bend) => sum + bend.steps - 1, 0)
  if (count < 2 || count > most) return null
  const runsBack = geometryDataOf(curve.geometry).tavikRunsBack === true
  const sides: CurveSide[] = []
  let next = 0
  for (let start = 0; start < steps; ) {
    const bend = bends[next]?.start === start ? bends[next++]! : null
    const length = bend?.steps ?? 1
    const number = runsBack ? count - 1 - sides.length : sides.length
    sides.push({ number, start, count: length + 1, bend })
    start += length
  }
  return sides
}

/** As the geometry keeps them. */
export const packedBends = (bends: readonly CurveBend[]): number[] =>
  bends.flatMap(({ start, steps, length, radius }) => [start, steps, length, radius])
