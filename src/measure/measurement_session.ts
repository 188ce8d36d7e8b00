/*
 * Runs a measuring tool that collects taps into a group, turns each finished group into a mark and
 * goes on until it is finished or cancelled. One measurement object holds the state: the kind's
 * tap handler receives it, results empty its group and raise its count, and the guide reads its
 * progress from it.
 */
import type { Point3 } from '../base/geometry/points.ts'
import { ownTool, type RunningTool } from '../base/interaction/running_tool.ts'
import type { App, Module } from './app.ts'
import type { MeasurementKinds } from './kinds/index.ts'
import type {
  MeasurementGroup,
  MeasurementKind,
  MeasurementKindRecord,
  MeasurementMarkOptions,
} from './records.ts'

/** Every result starts a new group. */
interface Measurement extends RunningTool, MeasurementGroup {
  readonly mode: MeasurementKind
  readonly points: Point3[]
  /** Marks made since the tool was started. */
  completedCount: number
}

/** The running measurement from its start over any number of results to its end. */
export function createMeasurementSession(
  { session, shell, selection, measure, views }: App,
  kinds: MeasurementKinds,
) {
  const kindOf = (mode: MeasurementKind): MeasurementKindRecord => kinds[mode]
  const runningMeasurement = () => ownTool<Measurement>(session.shell.runningTool, (mode) => mode in kinds)

  function startMeasurement(mode: MeasurementKind) {
    const { previewsSnap, measures, takeTap, measureSelection } = kindOf(mode)
    const measurement: Measurement = {
      mode,
      completedCount: 0,
      ...emptyGroup(),
      previewsSnap: previewsSnap === true,
      measures,
      takeTap: (tap) => takeTap(tap, measurement),
      showGuide: showMeasurementGuide,
      undoStep: () => undoStep(measurement),
      finish: () => finish(measurement),
      // Cancelling keeps the finished marks just as finishing does; only the message differs.
      cancel: () => finish(measurement, 'cancel'),
      drop: dropMeasurement,
    }
    // The tool has to be started before measureSelection, since adding a result relies on finding
    // a running measurement. Progress is shown last, so that it counts such a result.
    shell.startTool(measurement)
    measureSelection?.()
    shell.showToolProgress()
  }

  function addMeasurementResult(
    points: readonly Point3[],
    value: number | null,
    options: MeasurementMarkOptions,
  ): string {
    const measurement = runningMeasurement()!
    const { mode, pointObjects } = measurement
    // Objects named in the options come last in the spread and so replace those gathered from the
    // taps.
    measure.createMeasurementMark(mode, points, value, { pointObjects, ...options })
    // Puts new arrays into the same object, so the handlers that hold it see an empty group and
    // the arrays handed over keep their contents.
    Object.assign(measurement, emptyGroup())
    measurement.completedCount += 1
    selection.dropSnapPreview()
    return `${options.text}；已完成 ${measurement.completedCount} 个，可继续点击`
  }

  function showMeasurementGuide() {
    const measurement = runningMeasurement()
    if (!measurement) return
    const { mode, points, completedCount } = measurement
    const { title, steps, doneWord = '已完成' } = kindOf(mode)
    // The number of points taken is the index of the next step: after one of two, steps[1] is
    // shown as step 2 of 2. A full group must therefore be emptied before the guide is shown.
    const { tip } = steps[points.length]!
    const isFirstStep = completedCount === 0 && points.length === 0
    shell.showToolGuide(title, isFirstStep ? `${tip}；${views.navigationHintText()}` : tip, {
      made: { word: doneWord, count: completedCount, unit: '个' },
      step: points.length + 1,
      total: steps.length,
      stepLabel: steps.length === 1 ? String(completedCount) : '',
    })
  }

  function undoStep({ points, pointObjects, faces }: Measurement) {
    // Popping an empty list does nothing, so a kind that gathers no faces needs no case of its
    // own.
    for (const taken of [points, pointObjects, faces]) taken.pop()
  }

  function finish({ completedCount: count, points }: Measurement, outcome: 'finish' | 'cancel' = 'finish') {
    shell.setToolMode('select')
    const isUnfinished = points.length > 0
    shell.showToast(
      outcome === 'cancel'
        ? `已取消测量${isUnfinished ? '，当前未完成的一组已丢弃' : ''}；已完成的 ${count} 个结果已保留`
        : `测量完成，共保留 ${count} 个结果${isUnfinished ? '；未完成的一组未生成' : ''}`,
    )
  }

  function dropMeasurement() {
    // An empty style makes new marks fall back to annotation, so the style chosen for this tool
    // doesn't carry over.
    session.measure.measurementLabelStyle = ''
    measure.closeAreaBatchDialog()
  }

  return { startMeasurement, addMeasurementResult, showMeasurementGuide } satisfies Module
}

const emptyGroup = (): MeasurementGroup => ({ points: [], pointObjects: [], faces: [] })
