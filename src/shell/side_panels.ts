import { isShown, setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'

/** The settings, tutorial, about and policy panels: at most one of them is open, and the shade lies behind it. */
export function createSidePanels({ ui, notices }: App) {
  const isSettingsOpen = () => ui.settingsPanel.classList.contains('open')

  /** The shade belongs to whichever panel is open: one that closes must not uncover the page under another. */
  function refreshScrim() {
    const modalPanels = [ui.privacyChoicePanel, ui.policyDocumentPanel, ui.aboutPanel, ui.tutorialPanel]
    ui.scrim.classList.toggle('side-panel-scrim', isSettingsOpen())
    setShown(ui.scrim, isSettingsOpen() || modalPanels.some(isShown))
  }

  function closeSidePanels() {
    ui.settingsPanel.classList.remove('open')
    for (const panel of [ui.tutorialPanel, ui.aboutPanel, ui.policyDocumentPanel]) setShown(panel, false)
    refreshScrim()
    notices.tell('panelsClosed', 'all')
  }

  function isSidePanelOpen(): boolean {
    return [ui.layersPanel, ui.fieldPanel].some((panel) => panel.classList.contains('open'))
  }

  return { refreshScrim, closeSidePanels, isSidePanelOpen } satisfies Module
}

export type SidePanels = ReturnType<typeof createSidePanels>
