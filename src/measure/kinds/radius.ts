import type { Line, Mesh, Object3D } from 'three'
import { type CircleFit, fitCircle } from '../../base/geometry/circle_fit.ts'
import { formatLength } from '../../base/geometry/formats.ts'
import { edgePrecision } from '../../base/geometry/stored_precision.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { App } from '../app.ts'
import { isDrawnStraight } from '../core/curve_length.ts'
import { type CurvePick, type EdgePick, nearerLine } from '../length_picks.ts'
import type { MeasurementKindRecord } from '../records.ts'
import type { MeasurementParts } from './index.ts'

interface FoundCircle {
  readonly object: Object3D
  readonly circle: Extract<CircleFit, { ok: true }>
  /** Between it and the finger. */
  readonly distancePx: number
}

/** The radius of a drawn circle or arc, or of a round edge. A mark keeps it when its object is scaled later. */
export function createRadius(
  { shell, measure }: App,
  { lengthPicks }: MeasurementParts,
): MeasurementKindRecord {
  const radiusText = (radius: number) => `R${formatLength(radius, measure.millimetersPerModelUnit())}`

  function circleThrough({ object, measured, point, distancePx }: CurvePick | EdgePick): FoundCircle | null {
    const storageTolerance = 2 * edgePrecision(object as Line | Mesh)
    const circle = fitCircle(measured.points, { pickedPoint: point, storageTolerance })
    return circle.ok ? { object, circle, distancePx } : null
  }

  function circleAt(tap: PointerRecord): FoundCircle | null {
    const [curve, edge] = [lengthPicks.measuredCurveAt(tap), lengthPicks.measuredEdgeAt(tap)]
    // The corners of a polygon lie on a circle too, but nobody drew one.
    const isRound = curve && !isDrawnStraight(curve.object)
    return nearerLine(isRound ? circleThrough(curve) : null, edge && circleThrough(edge))
  }

  return {
    title: '圆弧半径',
    figure: 'pointer',
    style: { title: '半径标记样式', sample: 'R937 mm', place: '圆弧箭头' },
    steps: [{ tip: '点击圆、圆弧曲线或明确的圆形边缘' }],

    takeTap(tap) {
      const found = circleAt(tap)
      if (!found) {
        shell.showToast('未识别为可靠的圆或圆弧；请放大后点击圆弧线或曲面的圆形边缘', 4800)
        return
      }
      const { radius, center, edgePoint, spanDegrees, residualRatio } = found.circle
      const result = measure.addMeasurementResult([center, edgePoint], radius, {
        text: radiusText(radius),
        approximate: true,
        details: { spanDegrees, residualRatio },
        pointObjects: found.object,
      })
      shell.showToast(`已按显示曲线拟合圆心与半径：${result}`, 4200)
    },

    labelAnchor: (points) => points.at(-1)!,
    labelLines: (_, { value, text }) => [value === null ? text : radiusText(value)],
  }
}
