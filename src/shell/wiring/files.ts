/*
 * Connects the controls for opening a model to the `loading` services, which do the work. A file
 * arrives by the file input, by a window event or from the recent list; the rest passes on the
 * user's answers while a model is opened.
 */
import type { IncomingModelFile } from '../../model_loading/records.ts'
import type { App } from '../app.ts'
import { onBackdropTap, onClick, onDataClick, onEscape } from './listeners.ts'

/** Choosing a file, the recent files, and the questions that come up while a model is opened. */
export function wireFileControls({ ui, loading }: App) {
  onClick([ui.emptyOpenButton, ui.selectNewFileButton], () => loading.chooseModelFile())
  // The click comes before the file chooser opens, so the parser can get ready while the user
  // still chooses; `cancel` takes that back.
  ui.fileInput.addEventListener('click', () => loading.prepareParser())
  ui.fileInput.addEventListener('cancel', () => loading.dismissParser())
  ui.fileInput.addEventListener('change', () => void loading.openPickedModel(ui.fileInput.files?.[0]))
  window.addEventListener('tavik-open-3dm', (event) =>
    loading.queueIncomingModel((event as CustomEvent<IncomingModelFile | null>).detail),
  )

  const reopen = (id: string) => loading.reopenRecentFile(id)
  onDataClick(ui.emptyState, 'recent-id', reopen)
  onDataClick(ui.recentList, 'recent-id', reopen)
  onClick([ui.clearRecentButton], () => loading.clearRecentFiles())

  onClick([ui.continueModelLoad], () => loading.continueModelLoad())
  onClick([ui.cancelModelLoad], () => loading.cancelModelLoad())

  // Backdrop and Escape share the answer of the keep button, so dismissing the question never
  // releases the model.
  const keepModel = () => loading.resolveReleaseDialog(false)
  onClick([ui.keepCurrentModel], keepModel)
  onClick([ui.releaseCurrentModel], () => loading.resolveReleaseDialog(true))
  onBackdropTap(ui.largeModelReleaseDialog, keepModel)
  onEscape(ui.largeModelReleaseDialog, keepModel)
}
