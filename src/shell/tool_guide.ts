import { setShown } from '../page/elements/element_state.ts'
import { element } from '../page/elements/make_element.ts'
import type { App, Module } from './app.ts'
import type { ShellServices } from './services.ts'

/** The bar that leads through the steps of a tool, and what its three buttons do. */
export function createToolGuide({ ui, session, notices }: App) {
  const showToolGuide: ShellServices['showToolGuide'] = (title, text, options = {}) => {
    const { runningTool } = session.shell
    const { step = 1, total = 1, stepLabel = '', made } = options
    const { canUndo = Boolean(runningTool?.undoStep && runningTool.points?.length) } = options
    const { canFinish = runningTool?.finish !== undefined } = options
    const { undoLabel = '上一步', cancelLabel = '取消' } = options
    const counted = made?.count ? `${title} · ${made.word} ${made.count} ${made.unit}` : title
    ui.drawingGuideTitle.replaceChildren(...titleParts(counted))
    ui.drawingGuideText.textContent = text
    ui.drawingGuideStep.textContent = stepLabel || `${step}/${total}`
    setShown(ui.drawingGuide, true)
    setShown(ui.undoDrawingStep, canUndo)
    setShown(ui.finishDrawingTool, canFinish)
    ui.undoDrawingStep.textContent = undoLabel
    ui.cancelDrawingTool.textContent = cancelLabel
  }

  function hideToolGuide() {
    setShown(ui.drawingGuide, false)
    setShown(ui.undoDrawingStep, false)
    setShown(ui.finishDrawingTool, false)
  }

  /** After a step of the tool that runs, or of the undo history: what the guide counts and the taken points are shown anew. */
  function showToolProgress() {
    session.shell.runningTool?.showGuide?.()
    notices.tell('toolProgressed')
  }

  return { showToolGuide, hideToolGuide, showToolProgress } satisfies Module
}

/** A title that takes two lines breaks after a dot, never before one. */
function titleParts(title: string): (string | HTMLElement)[] {
  const parts = title.split(/(?<= ·) /)
  return parts.flatMap((part, index) => {
    const whole = element('span', { textContent: part })
    return index === 0 ? [whole] : [' ', whole]
  })
}
