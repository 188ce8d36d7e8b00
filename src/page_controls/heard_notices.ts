/*
 * Subscribes the page controls to the notices of the app. The methods are looked up when a notice
 * arrives, not when it is subscribed to, because createPageControls subscribes before the object
 * with these methods has been put together.
 */
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ notices, pageControls }: App) {
  notices.hear('toolChanged', () => pageControls.refreshToolPressedStates())
  notices.hear('settingsChanged', () => pageControls.syncSettingsControls())
  // The notice names what has to follow; a value other than these two needs nothing here.
  notices.hear('settingsTakeEffect', (followUp) => {
    if (followUp === 'resolution') pageControls.resizeViewport()
    if (followUp === 'viewTitle') pageControls.updateSingleViewTitle()
  })
  notices.hear('waitingCommandChanged', () => pageControls.refreshToolPressedStates())
  notices.hear('viewsChanged', () => {
    pageControls.closePickerOfOtherViews()
    pageControls.updateSingleViewTitle()
    pageControls.updateQuadViewTiles()
    pageControls.refreshToolPressedStates()
  })
  notices.hear('gesturesEnded', () => pageControls.resetGestures())
  notices.hear('modelLeaves', () => pageControls.closeQuadViewModePicker({ restoreFocus: false }))
  notices.hear('modelGone', () => pageControls.resetQuadPointerGestures())
}
