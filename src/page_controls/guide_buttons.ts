/*
 * Offers finish and cancel to the selection's waiting command first; the running tool gets them
 * only if that call returns nothing truthy. Undo goes straight to the tool.
 */
import type { App } from './app.ts'

/** The three buttons of the bar that leads through the steps of a tool. */
export function wireGuideButtons({ ui, session, shell, selection }: App) {
  function finish() {
    if (!selection.finishPendingCommand({ force: true })) session.shell.runningTool?.finish?.()
  }

  function cancel() {
    if (!selection.cancelPendingCommand()) session.shell.runningTool?.cancel()
  }

  function undoLastStep() {
    const tool = session.shell.runningTool
    // A tool without undoStep leaves the snap preview and the progress as they are.
    if (!tool?.undoStep) return
    tool.undoStep()
    selection.dropSnapPreview()
    shell.showToolProgress()
  }

  ui.undoDrawingStep.addEventListener('click', undoLastStep)
  ui.finishDrawingTool.addEventListener('click', finish)
  ui.cancelDrawingTool.addEventListener('click', cancel)
}
