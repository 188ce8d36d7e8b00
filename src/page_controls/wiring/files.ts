/*
 * Leads each way of getting a model, whether picked, recent or delivered by a window event, into
 * the opening module. The file input prepares the parser on its click, before a file is known, and
 * dismisses it if the choice is cancelled. The dialogs shown during loading return their answers
 * the same way.
 */
import type { IncomingModelFile } from '../../opening/records.ts'
import { onBackdropTap, onClick, onDataClick, onEscape } from '../../shell/wiring/listeners.ts'
import type { App } from '../app.ts'

/** Choosing a file, the recent files, and the questions that come up while a model is opened. */
export function wireFileControls({ ui, opening }: App) {
  onClick([ui.emptyOpenButton, ui.selectNewFileButton], () => opening.chooseModelFile())
  ui.fileInput.addEventListener('click', () => opening.prepareParser())
  ui.fileInput.addEventListener('cancel', () => opening.dismissParser())
  ui.fileInput.addEventListener('change', () => void opening.openPickedModel(ui.fileInput.files?.[0]))
  window.addEventListener('tavik-open-3dm', (event) =>
    opening.queueIncomingModel((event as CustomEvent<IncomingModelFile | null>).detail),
  )

  const reopen = (id: string) => opening.reopenRecentFile(id)
  onDataClick(ui.emptyState, 'recent-id', reopen)
  onDataClick(ui.recentList, 'recent-id', reopen)
  onClick([ui.clearRecentButton], () => opening.clearRecentFiles())

  onClick([ui.continueModelLoad], () => opening.continueModelLoad())
  onClick([ui.cancelModelLoad], () => opening.cancelModelLoad())

  // Backdrop and Escape count as keeping the model, so releasing it takes the explicit button.
  const keepModel = () => opening.resolveReleaseDialog(false)
  onClick([ui.keepCurrentModel], keepModel)
  onClick([ui.releaseCurrentModel], () => opening.resolveReleaseDialog(true))
  onBackdropTap(ui.largeModelReleaseDialog, keepModel)
  onEscape(ui.largeModelReleaseDialog, keepModel)
}
