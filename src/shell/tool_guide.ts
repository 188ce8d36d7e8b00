import { pickToolNavigationMode } from '../measure/core/tool_ids.ts'
import { setShown } from '../page/elements/element_state.ts'
import { element } from '../page/elements/make_element.ts'
import type { App } from './app.ts'
import type { ShellServices } from './services.ts'

/** The bar that leads through the steps of a tool, and what its three buttons do. */
export function createToolGuide(app: App) {
  const { ui, session, shell, loading, display, selection, measure, field, edit } = app

  const showToolGuide: ShellServices['showToolGuide'] = (title, text, options = {}) => {
    const { step = 1, total = 1, stepLabel = '', canUndo = false, canFinish = false } = options
    const { action = 'undo', actionLabel = '上一步', cancelLabel = '退出' } = options
    ui.drawingGuideTitle.replaceChildren(...titleParts(title))
    ui.drawingGuideText.textContent = text
    ui.drawingGuideStep.textContent = stepLabel || `${step}/${total}`
    ui.drawingGuide.classList.toggle('is-object-unlock', session.shell.toolMode === 'unlock-object')
    setShown(ui.drawingGuide, true)
    setShown(ui.undoDrawingStep, canUndo)
    setShown(ui.finishDrawingTool, canFinish)
    ui.undoDrawingStep.dataset.drawingAction = action
    ui.undoDrawingStep.textContent = actionLabel
    ui.cancelDrawingTool.textContent = cancelLabel
  }

  function hideToolGuide() {
    setShown(ui.drawingGuide, false)
    ui.drawingGuide.classList.remove('is-object-unlock')
    setShown(ui.undoDrawingStep, false)
    setShown(ui.finishDrawingTool, false)
  }

  function navigationHintText(): string {
    const { quadViewActive, activeQuadView, singleViewPreset } = session.navigation
    const view = quadViewActive ? activeQuadView : singleViewPreset
    return pickToolNavigationMode(session.shell.toolMode, view) === 'pan'
      ? '单指拖动平移视窗，双指缩放和平移'
      : '单指拖动旋转视窗，双指缩放和平移'
  }

  /** Each tool that does not run ignores the call. */
  function finishRunningTool() {
    shell.finishPendingCommand({ force: true })
    session.shell.runningTool?.finish?.()
    measure.endMeasurementSession('finish')
    measure.finishSegmentLengthTool('finish')
    edit.finishTrimSplit('finish')
    edit.finishSurfaceCommand()
  }

  function cancelRunningTool() {
    if (session.shell.runningTool) {
      session.shell.runningTool.cancel()
      return
    }
    const cancelled =
      cancelUnlocking() ||
      shell.cancelPendingCommand() ||
      edit.cancelPointToPoint() ||
      display.cancelSectionPlaneDrawing() ||
      edit.cancelRotateOrient() ||
      edit.finishTrimSplit('cancel') ||
      edit.cancelSurfaceCommand() ||
      measure.endMeasurementSession('cancel') ||
      measure.finishSegmentLengthTool('cancel')
    if (cancelled) return
    session.field.markupStrokeDraft = null
    session.measure.measurementDraft = null
    field.resetMarkupPlacement()
    shell.setToolMode('select')
    field.redrawMarkupLayer()
    shell.showToast('已退出当前标记或测量')
  }

  function cancelUnlocking(): boolean {
    if (session.shell.toolMode !== 'unlock-object') return false
    loading.exitUnlockPickMode()
    return true
  }

  /** Takes back the last point of whichever tool has taken one. */
  function undoLastToolStep() {
    const { runningTool } = session.shell
    if (runningTool) {
      runningTool.undoStep?.()
      selection.dropSnapPreview()
      runningTool.showGuide()
      field.redrawMarkupLayer()
      return
    }
    const { rotateSession, surfaceCommandSession } = session.edit
    const { sectionPlaneDraft } = session.display
    if (ui.undoDrawingStep.dataset.drawingAction === 'point-transform-base') edit.clearPointToPointBase()
    else if (dropLastPoint(sectionPlaneDraft)) display.showSectionDrawingPrompt()
    else if (dropLastPoint(rotateSession)) edit.showRotateOrientPrompt()
    else if (dropLastPoint(surfaceCommandSession)) edit.showSurfaceCommandPrompt()
    else if (!edit.clearTrimPosition()) measure.undoMeasurementStep()
  }

  function dropLastPoint(tool: { readonly points: object[] } | null): boolean {
    if (!tool?.points.pop()) return false
    selection.dropSnapPreview()
    field.redrawMarkupLayer()
    return true
  }

  function wireToolGuide() {
    ui.undoDrawingStep.addEventListener('click', undoLastToolStep)
    ui.finishDrawingTool.addEventListener('click', finishRunningTool)
    ui.cancelDrawingTool.addEventListener('click', cancelRunningTool)
  }

  return { showToolGuide, hideToolGuide, navigationHintText, wireToolGuide }
}

/** A title that takes two lines breaks after a dot, never before one. */
function titleParts(title: string): (string | HTMLElement)[] {
  const parts = title.split(/(?<= ·) /)
  return parts.flatMap((part, index) => {
    const whole = element('span', { textContent: part })
    return index === 0 ? [whole] : [' ', whole]
  })
}
