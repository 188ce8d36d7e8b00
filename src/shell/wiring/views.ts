/*
 * Ties the buttons, fields and keys of the view controls to calls on the navigation, shell and
 * display services. The handlers keep no state of their own: a toggle reads the session at the
 * moment of the click and asks a service for the opposite. Ways of closing the same panel mostly
 * share one function, so that they end alike. Wire an app only once, since a second call would add
 * every plain click listener again and a toggle would then flip twice.
 */
import { normalizeDisplayMode } from '../../base/view/display_modes.ts'
import { focusOpener } from '../../page/elements/element_state.ts'
import type { App } from '../app.ts'
import { wireDialogKeys } from '../dialogs.ts'
import { onClick, onDataClick, onEscape, onKey } from './listeners.ts'

/** Named views, view snapshots, the four views with their quick settings, and the turntable. */
export function wireViewControls(app: App) {
  wireViewMenu(app)
  wireNamedViews(app)
  wireQuickSettings(app)
  wireTurntable(app)
}

function wireViewMenu({ ui, session, shell, display, navigation }: App) {
  ui.quadViewButton.addEventListener('click', () =>
    navigation.setQuadViewEnabled(!session.navigation.quadViewActive),
  )
  ui.quadViewLinkToggle.addEventListener('click', () => {
    // A setting that was never stored counts as unlinked here: undefined !== true gives true, so
    // the first click links the views.
    navigation.setQuadViewsLinked(session.shell.displaySettings.quadViewsLinked !== true)
    shell.closeFloatingMenus()
  })
  ui.worldGridToggleButton.addEventListener('click', () => {
    // The other way round from the link toggle: an undefined setting counts as a visible grid, so
    // the first click passes false and hides it.
    display.setWorldGridEnabled(session.shell.displaySettings.worldGridEnabled === false)
    shell.closeFloatingMenus()
  })
  ui.orthogonalRotationToggle.addEventListener('click', () => {
    shell.setOrthogonalRotationSnap(!session.shell.displaySettings.orthogonalRotationSnapEnabled)
    shell.closeFloatingMenus()
  })
}

function wireNamedViews({ ui, shell, navigation }: App) {
  ui.namedViewsButton.addEventListener('click', () => navigation.openNamedViewsPanel())
  ui.saveNamedView.addEventListener('click', () => navigation.saveNamedView())
  onKey(ui.namedViewName, 'Enter', () => navigation.saveNamedView())
  // Both close buttons and Escape end here, so each of them asks for the focus to go back.
  const closeNamedViews = () => navigation.closeNamedViewsPanel({ restoreFocus: true })
  onClick([ui.closeNamedViews, ui.closeNamedViewsFooter], closeNamedViews)
  onEscape(ui.namedViewsPanel, closeNamedViews)

  ui.saveViewSessionButton.addEventListener('click', () => {
    shell.closeFloatingMenus()
    // The click does not wait for the snapshot; `void` marks the promise as dropped on purpose.
    void navigation.saveViewSnapshot()
  })
  ui.restoreViewSessionButton.addEventListener('click', () => navigation.openViewSessionHistoryPanel())
  const closeHistory = () => navigation.closeViewSessionHistoryPanel({ restoreFocus: true })
  onClick([ui.closeViewSessionHistory, ui.closeViewSessionHistoryFooter], closeHistory)
  // Keydown bubbles up from the fields inside the panel, so this one listener has to look at the
  // target before it closes.
  ui.viewSessionHistoryPanel.addEventListener('keydown', (event) => {
    // Escape in a name field gives up the renaming, not the panel.
    if (event.key !== 'Escape' || (event.target as Element).matches('input')) return
    // Comes after the check, so Escape in a name field keeps the browser's own action.
    event.preventDefault()
    closeHistory()
  })
}

function wireQuickSettings({ ui, navigation }: App) {
  onDataClick(ui.quadViewModeOptions, 'quad-mode', (mode) =>
    navigation.setPickerDisplayMode(normalizeDisplayMode(mode)),
  )
  onDataClick(ui.quadViewPrimaryActions, 'quad-action', (action) =>
    navigation.runQuadViewPrimaryAction(action),
  )
  onDataClick(ui.quadViewQuickOptions, 'quad-toggle', (toggle) =>
    navigation.toggleQuadViewQuickOption(toggle),
  )
  // The same container is wired a second time, because its buttons carry either a toggle or an
  // action.
  onDataClick(ui.quadViewQuickOptions, 'quad-action', (action) => navigation.runQuadViewQuickAction(action))
  ui.quadOpenDisplaySettings.addEventListener('click', () => navigation.runQuadViewQuickAction('settings'))
  ui.quadHighResolutionCapture.addEventListener('click', () =>
    navigation.runQuadViewQuickAction('hd-capture'),
  )
  const close = () => navigation.closeQuadViewModePicker()
  onClick([ui.closeQuadViewModePicker, ui.cancelQuadViewModePicker, ui.quadViewModeBackdrop], close)
  wireDialogKeys(ui.quadViewModePicker, close)
}

function wireTurntable({ ui, session, navigation }: App) {
  ui.closeAutoOrbit.addEventListener('click', () => navigation.closeAutoOrbitPanel())
  ui.toggleAutoOrbit.addEventListener('click', () =>
    navigation.setAutoOrbitRunning(!session.navigation.autoOrbitRunning, { announce: true }),
  )
  // The input event fires while the value is still changing, so the speed follows at once. The
  // field gives text, hence Number: "2" becomes 2.
  ui.autoOrbitSpeed.addEventListener('input', () =>
    navigation.setAutoOrbitSpeed(Number(ui.autoOrbitSpeed.value)),
  )
  ui.orbitClockwise.addEventListener('click', () => navigation.setAutoOrbitDirection('clockwise'))
  ui.orbitCounterclockwise.addEventListener('click', () =>
    navigation.setAutoOrbitDirection('counterclockwise'),
  )
  // Escape closes the panel first and then moves the focus to the orbit button.
  onEscape(ui.autoOrbitPanel, () => {
    navigation.closeAutoOrbitPanel()
    focusOpener(ui.orbitButton)
  })
}
