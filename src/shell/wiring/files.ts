import type { App } from '../../app.ts'
import type { IncomingModelFile } from '../../model_loading/records.ts'

/** Choosing a file, the recent files, and the questions that come up while a model is opened. */
export function wireFileControls({ ui, loading }: App) {
  ui.emptyOpenButton.addEventListener('click', () => ui.fileInput.click())
  ui.selectNewFileButton.addEventListener('click', () => loading.chooseModelFile())
  ui.fileInput.addEventListener('change', () => void loading.openPickedModel(ui.fileInput.files?.[0]))
  window.addEventListener('tavik-open-3dm', (event) =>
    loading.queueIncomingModel((event as CustomEvent<IncomingModelFile | null>).detail),
  )

  ui.emptyRecentButton.addEventListener('click', () => reopen(ui.emptyRecentButton))
  ui.recentList.addEventListener('click', ({ target }) =>
    reopen((target as Element).closest<HTMLElement>('[data-recent-id]')),
  )
  ui.clearRecentButton.addEventListener('click', () => loading.clearRecentFiles())

  ui.continueModelLoad.addEventListener('click', () => loading.continueModelLoad())
  ui.cancelModelLoad.addEventListener('click', () => loading.cancelModelLoad())

  const dialog = ui.largeModelReleaseDialog
  ui.keepCurrentModel.addEventListener('click', () => loading.resolveReleaseDialog(false))
  ui.releaseCurrentModel.addEventListener('click', () => loading.resolveReleaseDialog(true))
  dialog.addEventListener('pointerdown', ({ target }) => {
    if (target === dialog) loading.resolveReleaseDialog(false)
  })
  dialog.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    loading.resolveReleaseDialog(false)
  })

  function reopen(entry: HTMLElement | null) {
    const id = entry?.dataset.recentId
    if (id) loading.reopenRecentFile(id)
  }
}
