/*
 * Measures the length of a curve or of a face's edge, from a tap or for a whole selection, and
 * adds it as a marked result. A tap gathers the lines near it, lets `meantAmong` choose one and
 * goes on to the edge or the curve branch; a selection has no picking and measures curve after
 * curve. Doubt about which line was meant travels as a text: when it isn't empty, the result
 * becomes approximate and the text opens the toast.
 */
import type { Line } from 'three'
import { formatLength } from '../../base/geometry/formats.ts'
import { polylineMidpoint } from '../../base/geometry/polyline.ts'
import { curveSourceType } from '../../base/model/curve_sides.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'
import { type MeasuredCurve, measureRenderCurveLength } from '../core/curve_length.ts'
import type { CurvePick, EdgePick } from '../length_picks.ts'
import type { MeasurementKindRecord } from '../records.ts'
import type { MeasurementParts } from './index.ts'

/** The length of a curve or of an edge. */
export function createLength(
  { shell, opened, measure }: App,
  { lengthPicks, selectionMarking }: MeasurementParts,
): MeasurementKindRecord {
  const lengthText = (value: number, approximate: boolean) =>
    formatLength(value, opened.millimetersPerModelUnit(), approximate)

  // Two things make the number approximate: the measurement itself, or doubt that another curve
  // was meant. A selection leaves `isUnsure` false, because no line had to be guessed from a tap.
  function addCurveMark(curve: Line, measured: MeasuredCurve, details: object, isUnsure = false): string {
    const { value, points } = measured
    const approximate = measured.approximate || isUnsure
    return measure.addMeasurementResult(points, value, {
      prefix: '曲线长度 ',
      text: lengthText(value, approximate),
      approximate,
      pointObjects: curve,
      paths: [points],
      pathObjects: curve,
      details: { ...details, sourceType: curveSourceType(curve) },
    })
  }

  function markSelectedCurves() {
    selectionMarking.markSelection({
      noun: '曲线长度',
      missing: '长度',
      // The cast to `Line` rests on the `isLine` test before it; null keeps hidden objects and
      // everything that isn't a line from being measured.
      targetOf: (root) =>
        opened.isCurveObject(root) && kindFlags(root).isLine && opened.isVisibleInModel(root)
          ? (root as Line)
          : null,
      mark(curve) {
        const measured = measureRenderCurveLength(curve)
        if (measured) addCurveMark(curve, measured, { batch: true })
        return measured
      },
      done(curves, skipped) {
        // One approximate curve makes the sum approximate: 1200 exact and 800 approximate give
        // 2000, formatted as approximate.
        const total = curves.reduce((sum, { value }) => sum + value, 0)
        const isApproximate = curves.some(({ approximate }) => approximate)
        return `已逐个标注 ${curves.length} 条曲线${skipped}；合计 ${lengthText(total, isApproximate)}；可继续点击`
      },
    })
  }

  /** `doubt`: why it may be the length of something else; empty when there is nothing else. */
  function markCurve({ object, measured }: CurvePick, doubt: string) {
    const result = addCurveMark(object, measured, { method: measured.method }, doubt !== '')
    shell.showToast(`${doubt || describeSource(measured)}：${result}`, doubt ? 5200 : undefined)
  }

  function markEdge({ object, measured, isOutline, isPost }: EdgePick, doubt: string) {
    const { value, points, method, warning } = measured
    // Doubt about the line comes before the measurement's own warning, so the toast gives one
    // reason even when both exist; `details` keeps the warning either way.
    const reason = doubt || warning
    const approximate = reason !== ''
    const result = measure.addMeasurementResult(points, value, {
      prefix: '边缘长度 ',
      text: lengthText(value, approximate),
      approximate,
      pointObjects: object,
      paths: [points],
      pathObjects: object,
      details: { method, warning },
    })
    const ofEdge = isPost ? '已测量圆柱、圆管的长度' : '已测量所点边缘的唯一连续链长度'
    const source = isOutline ? '已测量板块外边，量内边请放大' : ofEdge
    // An outline keeps its toast for 5200 ms even without doubt, since the message also says how
    // to reach the inner edge.
    shell.showToast(`${reason || source}：${result}`, reason || isOutline ? 5200 : 3000)
  }

  return {
    title: '曲线长度',
    style: { title: '曲线长度标记样式', sample: '1,300 mm', place: '曲线或边缘中点' },
    steps: [{ tip: '点击整条曲线，或放大后点击面的边缘' }],
    measureSelection: markSelectedCurves,

    takeTap(tap) {
      // All three sorts compete in one call, so a curve can be weighed against a post or an
      // outline beside it.
      const found = lengthPicks.meantAmong([
        ...lengthPicks.curvesNear(tap),
        ...lengthPicks.roundPostsNear(tap),
        ...lengthPicks.outlinesNear(tap),
      ])
      if (!found) {
        shell.showToast('这里不是可确认的曲线或面边缘；请放大后点线，或改用“距离”')
        return
      }
      const { meant, other } = found
      const doubt = other ? `附近还有 ${lengthText(other.value, false)} 的线，请放大确认` : ''
      if (meant.isEdge) markEdge(meant, doubt)
      else markCurve(meant, doubt)
    },

    labelAnchor: (points) => polylineMidpoint(points),
    // The length is formatted anew from `value` with the present model unit; the stored text
    // serves only marks without a value.
    labelLines: (_, { value, approximate, text }) => [
      value === null ? text : `长度 ${lengthText(value, approximate)}`,
    ],
  }
}

function describeSource({ method, approximate }: MeasuredCurve): string {
  const source =
    method === 'hit-authored-curve-segment-length'
      ? '已读取所点 Rhino 原始曲线分段长度'
      : '已读取整条简单曲线长度'
  return approximate ? `已按模型显示线计算近似长度（${source}）` : source
}
