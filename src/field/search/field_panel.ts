import type { App } from '../../app.ts'

/** The panel for work on site: search, markups, issues and pictures. */
export function createFieldPanel({ ui, shell, selection, edit }: App) {
  function openFieldPanel() {
    shell.closeFloatingMenus()
    edit.setTransformPanelVisible(false)
    shell.closeSidePanels()
    shell.closeLayersAndFieldPanels()
    ui.fieldPanel.classList.add('open')
    selection.renderSelectionDetails()
  }

  return { openFieldPanel }
}
