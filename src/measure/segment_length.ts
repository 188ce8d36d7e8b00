/*
 * Measures the length of curves and puts marks on them, either one for each authored segment or
 * one for a whole curve, depending on the tool's mode. A start first measures the curves that are
 * already selected; after that, a tap picks a curve near the pointer. Both ways end in markCurves,
 * which turns curves into parts, creates the marks and tells the user the total. The tool object
 * made at the start is shared by these steps and carries the mode and the running count that the
 * guide and the closing message show.
 */
import type { Line } from 'three'
import { formatLength } from '../base/geometry/formats.ts'
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../base/interaction/running_tool.ts'
import { kindFlags } from '../base/model/object_kinds.ts'
import type { App } from './app.ts'
import { authoredSegments, measureRenderCurveLength } from './core/curve_length.ts'
import type { LengthPicks } from './length_picks.ts'
import type { SegmentLengthTool, StyleTexts } from './records.ts'
import { mostMarksAtOnce } from './selection_marking.ts'

interface SegmentLengthTexts {
  readonly style: StyleTexts
  readonly title: string
  readonly shortTitle: string
  readonly nothingHere: string
}

export const segmentLengthTexts: Readonly<Record<SegmentLengthTool, SegmentLengthTexts>> = {
  'segment-length': {
    style: { title: '组合曲线逐段标记样式', sample: '第 2 段 380 mm', place: '每一条原始分段中点' },
    title: '组合曲线逐段长度',
    shortTitle: '逐段长度',
    nothingHere: '该曲线没有可验证的原始分段，请选择组合后的多段线、圆弧或自由曲线',
  },
  'joined-total-length': {
    style: { title: '组合曲线总长标记样式', sample: '组合总长 1,300 mm', place: '整条组合曲线中点' },
    title: '组合曲线总长',
    shortTitle: '组合总长',
    nothingHere: '未识别可求总长的曲线，请点击组合曲线',
  },
}

interface SegmentMeasurement extends RunningTool {
  readonly mode: SegmentLengthTool
  /**
   * Counts the marks made since the tool was started. Above zero, the guide changes to its shorter
   * wording.
   */
  completedCount: number
}

/** One length that a curve is marked with. */
interface CurvePart {
  readonly prefix: string
  readonly value: number
  readonly approximate: boolean
  readonly paths: readonly Point3[][]
  readonly details: Record<string, unknown>
}

/** Marks the lengths of the segments that a joined curve was drawn with, or their sum. */
export function createSegmentLength(
  { session, shell, opened, selection, measure, views }: App,
  { meantAmong }: LengthPicks,
) {
  const lengthText = (value: number, approximate: boolean) =>
    formatLength(value, opened.millimetersPerModelUnit(), approximate)

  // The shell gets the tool before the selection is marked. If nothing selected can be measured,
  // the tool simply waits for taps: unlike a failed tap, this shows no message.
  function startSegmentLengthTool(mode: SegmentLengthTool) {
    const tool: SegmentMeasurement = {
      mode,
      completedCount: 0,
      takeTap: (tap) => takeTap(tool, tap),
      showGuide: () => showGuide(tool),
      finish: () => finish(tool),
      cancel: () => finish(tool, 'cancel'),
      drop: forgetLabelStyle,
    }
    shell.startTool(tool)
    if (markCurves(tool, selectedCurves())) shell.showToolProgress()
  }

  function forgetLabelStyle() {
    session.measure.measurementLabelStyle = ''
  }

  /** Also those in a selected block. */
  function selectedCurves(): Line[] {
    // The Set keeps an object that is reached through two selected roots from being marked twice.
    const objects = new Set(selection.transformableRoots().flatMap(opened.collectDrawableObjects))
    return [...objects].filter(
      (object): object is Line =>
        kindFlags(object).isLine === true && opened.isCurveObject(object) && opened.isVisibleInModel(object),
    )
  }

  function takeTap(tool: SegmentMeasurement, tap: PointerRecord) {
    // Each nearby curve is measured before the choice is made. One without a measurable length
    // takes part with 0.
    const curves = selection.seenCurvesNear(tap).map((curve) => ({
      ...curve,
      value: measureRenderCurveLength(curve.object)?.value ?? 0,
      isEdge: false,
      // However short its segments are.
      shownPx: Number.POSITIVE_INFINITY,
    }))
    const found = meantAmong(curves)
    // A second candidate does not stop the marking. The marks are made on the likelier curve, but
    // as approximate ones and with a request to zoom in.
    const isMarked = found !== null && markCurves(tool, [found.meant.object], found.other !== null)
    if (!isMarked) shell.showToast(segmentLengthTexts[tool.mode].nothingHere)
  }

  /** False when none of the curves could be measured. `isUnsure`: the tap may have meant another one. */
  function markCurves(tool: SegmentMeasurement, curves: readonly Line[], isUnsure = false): boolean {
    const partsOf = tool.mode === 'segment-length' ? segmentsOf : totalOf
    const partsByCurve = curves
      .map((curve) => ({ curve, parts: partsOf(curve) }))
      .filter(({ parts }) => parts.length > 0)
    // Counts the marks that will really be made. Curves with 60 and 3 segments give 50 + 3 = 53.
    const count = partsByCurve.reduce((sum, { parts }) => sum + Math.min(parts.length, mostMarksAtOnce), 0)
    if (count === 0) return false
    const allParts = partsByCurve.flatMap(({ parts }) => parts)
    // The total also covers segments beyond the limit: of 60 segments, 50 are marked but all 60
    // are summed.
    const total = allParts.reduce((sum, { value }) => sum + value, 0)
    const isApproximate = isUnsure || allParts.some(({ approximate }) => approximate)
    const totalText = `合计 ${lengthText(total, isApproximate)}`
    // With too many curves no mark is made and completedCount stays as it is. The answer is still
    // true, because the lengths could be measured and their total has been told.
    if (partsByCurve.length > mostMarksAtOnce) {
      const reason = `一次最多标注 ${mostMarksAtOnce} 条，未生成标注，可分批选择`
      shell.showToast(`所选 ${partsByCurve.length} 条曲线${totalText}；${reason}`, 5200)
      return true
    }
    for (const { curve, parts } of partsByCurve)
      for (const part of parts.slice(0, mostMarksAtOnce)) addMark(curve, part, isUnsure)

    tool.completedCount += count
    const isCut = partsByCurve.some(({ parts }) => parts.length > mostMarksAtOnce)
    const made = tool.mode === 'joined-total-length' ? '已生成组合总长' : `已生成 ${count} 个逐段长度标注`
    const doubt = isUnsure ? '附近还有别的曲线，请放大确认；' : ''
    const message = `${doubt}${made}；${totalText}`
    shell.showToast(isCut ? `${message}；每条曲线最多 ${mostMarksAtOnce} 段` : message)
    return true
  }

  function addMark(curve: Line, part: CurvePart, isUnsure: boolean) {
    // One uncertain tap makes every mark of that curve approximate, even where the part itself was
    // measured exactly.
    const { prefix, value, paths, details } = part
    const approximate = isUnsure || part.approximate
    // The first path must exist. Both segmentsOf and totalOf give a part exactly one path, and a
    // new source of parts has to keep to that.
    measure.createMeasurementMark('length', paths[0]!, value, {
      prefix,
      text: lengthText(value, approximate),
      approximate,
      details,
      paths,
      pointObjects: curve,
      pathObjects: curve,
    })
  }

  function showGuide({ mode, completedCount: count }: SegmentMeasurement) {
    const { title, shortTitle } = segmentLengthTexts[mode]
    shell.showToolGuide(
      count > 0 ? shortTitle : title,
      count > 0 ? '继续点击组合曲线' : `点击组合后的多段线、圆弧或自由曲线；${views.navigationHintText()}`,
      { made: { word: '已标', count, unit: '项' }, stepLabel: String(count) },
    )
  }

  // Finishing and cancelling differ in the wording only: marks that were made stay in both cases.
  function finish({ completedCount }: SegmentMeasurement, outcome: 'finish' | 'cancel' = 'finish') {
    shell.setToolMode('select')
    const word = outcome === 'cancel' ? '已退出' : '标注完成'
    shell.showToast(`${word}；已保留 ${completedCount} 个长度标注`)
  }

  return { startSegmentLengthTool }
}

function segmentsOf(curve: Line): CurvePart[] {
  // The label counts places in the list from 1, so the first entry reads 第 1 段, while the details
  // keep the segment's own index. A curve without authored segments gives an empty list, which
  // markCurves drops.
  return (authoredSegments(curve) ?? []).map(
    ({ segmentIndex, measured: { value, approximate, points } }, index) => ({
      prefix: `第 ${index + 1} 段 `,
      value,
      approximate,
      paths: [points],
      details: { authoredSegmentIndex: segmentIndex, segmented: true },
    }),
  )
}

/** A curve that was not joined is measured as a whole, too. */
function totalOf(curve: Line): CurvePart[] {
  // An empty list instead of null lets markCurves treat an unmeasurable curve the same way in both
  // modes.
  const whole = measureRenderCurveLength(curve)
  if (!whole) return []
  const { value, approximate, points, method } = whole
  const details = { method, joinedTotal: true }
  return [{ prefix: '组合总长 ', value, approximate, paths: [points], details }]
}
