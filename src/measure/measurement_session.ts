import type { PointerRecord } from '../selection/records.ts'
import type { App } from './app.ts'
import type { MeasurementKinds } from './kinds/index.ts'
import type { MeasurementKind, MeasurementMarkOptions, MeasurementSession, Point3 } from './records.ts'

/** The running measurement from its start over any number of results to its end. */
export function createMeasurementSession(
  { session, shell, selection, measure, field }: App,
  kinds: MeasurementKinds,
) {
  const state = session.measure

  function startMeasurement(kind: MeasurementKind) {
    shell.setToolMode(kind)
    state.measurementDraft = emptyGroup(kind, 0)
    kinds[kind].measureSelection?.()
    showProgress()
  }

  function handleMeasurementTap(tap: PointerRecord): boolean {
    if (!state.measurementDraft) return false
    kinds[state.measurementDraft.kind].takeTap(tap)
    showProgress()
    return true
  }

  function showProgress() {
    showMeasurementGuide()
    field.redrawMarkupLayer()
  }

  function addMeasurementResult(
    points: readonly Point3[],
    value: number | null,
    options: MeasurementMarkOptions,
  ): number {
    const { kind, completedCount, pointObjects } = state.measurementDraft!
    measure.createMeasurementMark(kind, points, value, { pointObjects, ...options })
    state.measurementDraft = emptyGroup(kind, completedCount + 1)
    selection.dropSnapPreview()
    return completedCount + 1
  }

  function showMeasurementGuide() {
    if (!state.measurementDraft) return
    const { kind, points, completedCount } = state.measurementDraft
    const { title, steps, doneWord = '已完成' } = kinds[kind]
    const { tip } = steps[points.length]!
    const isFirstStep = completedCount === 0 && points.length === 0
    shell.showToolGuide(
      completedCount > 0 ? `${title} · ${doneWord} ${completedCount} 个` : title,
      isFirstStep ? `${tip}；${shell.navigationHintText()}` : tip,
      {
        step: points.length + 1,
        total: steps.length,
        stepLabel: steps.length === 1 ? String(completedCount) : '',
        canUndo: points.length > 0,
        canFinish: true,
        cancelLabel: '取消',
      },
    )
  }

  function undoMeasurementStep() {
    const draft = state.measurementDraft
    if (!draft) return
    draft.points.pop()
    draft.pointObjects.pop()
    draft.faces.pop()
    selection.dropSnapPreview()
    showProgress()
  }

  function endMeasurementSession(outcome: 'finish' | 'cancel' = 'finish'): boolean {
    const draft = state.measurementDraft
    if (!draft) return false
    measure.closeAreaBatchDialog()
    shell.setToolMode('select')
    field.redrawMarkupLayer()
    const { completedCount: count, points } = draft
    const isUnfinished = points.length > 0
    shell.showToast(
      outcome === 'cancel'
        ? `已取消测量${isUnfinished ? '，当前未完成的一组已丢弃' : ''}；已完成的 ${count} 个结果已保留`
        : `测量完成，共保留 ${count} 个结果${isUnfinished ? '；未完成的一组未生成' : ''}`,
    )
    return true
  }

  return {
    startMeasurement,
    handleMeasurementTap,
    addMeasurementResult,
    showMeasurementGuide,
    undoMeasurementStep,
    endMeasurementSession,
  }
}

function emptyGroup(kind: MeasurementKind, completedCount: number): MeasurementSession {
  return { kind, completedCount, points: [], pointObjects: [], faces: [] }
}
