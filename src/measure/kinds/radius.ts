/*
 * Finds the radius of the circle or arc under a tap by fitting a circle to the points of the lines
 * nearby. Candidates are first narrowed to bent lines about as near as the nearest one, then
 * fitted, and only the successful fits reach `meantAmong`. The result is stored as centre and edge
 * point, in that order, which the label's anchor relies on.
 */
import type { Object3D } from 'three'
import { type CircleFit, fitCircle } from '../../base/geometry/circle_fit.ts'
import { formatLength } from '../../base/geometry/formats.ts'
import { edgePrecision } from '../../base/geometry/stored_precision.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { App } from '../app.ts'
import { reachBeside } from '../core/finger.ts'
import type { CurvePick, EdgePick, NearLine } from '../length_picks.ts'
import type { MeasurementKindRecord } from '../records.ts'
import type { MeasurementParts } from './index.ts'

/**
 * For these candidates `value` is the radius and no longer a length, so a rival's `value` can be
 * shown as a radius in the toast.
 */
interface FoundCircle extends NearLine {
  readonly object: Object3D
  readonly circle: Extract<CircleFit, { ok: true }>
}

/** The radius of a drawn circle or arc, or of a round edge. */
export function createRadius(
  { shell, measure, opened }: App,
  { lengthPicks }: MeasurementParts,
): MeasurementKindRecord {
  const lengthText = (radius: number, isUnsure = false) =>
    formatLength(radius, opened.millimetersPerModelUnit(), isUnsure)

  /** Nobody means a straight line, however near it is; but who taps another curve doesn't ask for the hole beside it. */
  function bentLinesNear(tap: PointerRecord): (CurvePick | EdgePick)[] {
    const lines = [...lengthPicks.curvesNear(tap), ...lengthPicks.edgesNear(tap)]
    // Two points make a straight line, which has no radius; a circle needs at least three.
    const bent = lines.filter(({ measured }) => measured.points.length > 2)
    // The limit is taken from the nearest bent line, so a straight line that is nearer can't push
    // it out. With no bent line `Math.min` gives Infinity, which does no harm as there is nothing
    // left to filter.
    const farthest = reachBeside(Math.min(...bent.map(({ distancePx }) => distancePx)))
    return bent.filter(({ distancePx }) => distancePx < farthest)
  }

  function circleThrough(line: CurvePick | EdgePick): CircleFit | null {
    const { object, measured, point } = line
    // The corners of a polygon lie on a circle too, but nobody drew one.
    if (!line.isEdge && !line.measured.isBent) return null
    const storageTolerance = 2 * edgePrecision(object)
    const { points, radius } = measured
    return fitCircle(points, { pickedPoint: point, storageTolerance, radius })
  }

  return {
    title: '圆弧半径',
    figure: 'pointer',
    style: { title: '半径标记样式', sample: 'R937 mm', place: '圆弧箭头' },
    steps: [{ tip: '点击圆、圆弧曲线或明确的圆形边缘' }],

    takeTap(tap) {
      // Failed fits stay in `lines`, because their reason decides below which message is shown.
      const lines = bentLinesNear(tap).map((line) => ({ ...line, circle: circleThrough(line) }))
      const circles = lines.flatMap(({ circle, ...line }): FoundCircle[] =>
        circle?.ok ? [{ ...line, circle, value: circle.radius }] : [],
      )
      const found = lengthPicks.meantAmong(circles)
      if (!found) {
        // One arc that is too short is enough for this message; lines that were never fitted have
        // null here and don't count.
        const isTooShort = lines.some(
          ({ circle }) => circle?.ok === false && circle.reason === 'insufficient_arc_span',
        )
        shell.showToast(
          isTooShort
            ? '这段弧太短，算不出可靠的半径'
            : '未识别为可靠的圆或圆弧；请放大后点击圆弧线或曲面的圆形边缘',
          4800,
        )
        return
      }
      const { meant, other } = found
      const { radius, center, edgePoint, spanDegrees, residualRatio, isRough } = meant.circle
      // `approximate` is true for every radius, so this separate flag goes into `details`:
      // `labelLines` reads it there to format the number just as it was at first.
      const isUnsure = other !== null || isRough
      const result = measure.addMeasurementResult([center, edgePoint], radius, {
        text: `R${lengthText(radius, isUnsure)}`,
        approximate: true,
        details: { spanDegrees, residualRatio, isUnsure },
        pointObjects: meant.object,
        sourceObjects: [meant.object],
      })
      const message = other
        ? `附近还有半径 ${lengthText(other.value)} 的圆弧，请放大确认`
        : '已按显示曲线拟合圆心与半径'
      shell.showToast(`${message}：${result}`, isUnsure ? 5200 : 4200)
    },

    // The last point is the one on the arc; the first is the centre.
    labelAnchor: (points) => points.at(-1)!,
    labelLines: (_, { value, text, details }) => [
      value === null ? text : `R${lengthText(value, details?.['isUnsure'] === true)}`,
    ],
  }
}
