/*
 * Registers the listeners for the view menu, the panels of saved views, the quick settings and the
 * turntable. The exported function passes the app to four local ones that keep no state of their
 * own. Most on/off buttons read the current value from `session` at the click and ask for the
 * opposite, while the work is left to the app's other members. The listeners stay for the life of
 * the page, so one call is enough.
 */
import { normalizeDisplayMode } from '../../base/view/display_modes.ts'
import { focusOpener } from '../../page/elements/element_state.ts'
import { wireDialogKeys } from '../../shell/dialogs.ts'
import { onClick, onDataClick, onEscape, onKey } from '../../shell/wiring/listeners.ts'
import type { App } from '../app.ts'

/** Named views, view snapshots, the four views with their quick settings, and the turntable. */
export function wireViewControls(app: App) {
  wireViewMenu(app)
  wireNamedViews(app)
  wireQuickSettings(app)
  wireTurntable(app)
}

function wireViewMenu({ ui, session, shell, display, navigation, edit }: App) {
  ui.quadViewButton.addEventListener('click', () =>
    navigation.setQuadViewEnabled(!session.views.quadViewActive),
  )
  ui.quadViewLinkToggle.addEventListener('click', () => {
    // A setting that was never stored counts as off: `undefined !== true` holds, so the first
    // click links the views.
    navigation.setQuadViewsLinked(session.shell.displaySettings.quadViewsLinked !== true)
    shell.closeFloatingMenus()
  })
  ui.worldGridToggleButton.addEventListener('click', () => {
    // Here a setting that was never stored counts as on: `undefined === false` fails, so the first
    // click passes `false` and hides the grid.
    display.setWorldGridEnabled(session.shell.displaySettings.worldGridEnabled === false)
    shell.closeFloatingMenus()
  })
  ui.orthogonalRotationToggle.addEventListener('click', () => {
    edit.toggleOrthogonalRotationSnap()
    shell.closeFloatingMenus()
  })
}

function wireNamedViews({ ui, shell, savedViews }: App) {
  ui.namedViewsButton.addEventListener('click', () => savedViews.openNamedViewsPanel())
  ui.saveNamedView.addEventListener('click', () => savedViews.saveNamedView())
  onKey(ui.namedViewName, 'Enter', () => savedViews.saveNamedView())
  const closeNamedViews = () => savedViews.closeNamedViewsPanel({ restoreFocus: true })
  onClick([ui.closeNamedViews, ui.closeNamedViewsFooter], closeNamedViews)
  onEscape(ui.namedViewsPanel, closeNamedViews)

  ui.saveViewSessionButton.addEventListener('click', () => {
    shell.closeFloatingMenus()
    // Nobody waits for the promise. If it rejects, the window's `unhandledrejection` listener logs
    // the reason and shows a toast.
    void savedViews.saveViewSnapshot()
  })
  ui.restoreViewSessionButton.addEventListener('click', () => savedViews.openViewSessionHistoryPanel())
  const closeHistory = () => savedViews.closeViewSessionHistoryPanel({ restoreFocus: true })
  onClick([ui.closeViewSessionHistory, ui.closeViewSessionHistoryFooter], closeHistory)
  // `onEscape` doesn't fit here, because the target of the key decides: Escape on a button closes
  // the panel, in an input it doesn't.
  ui.viewSessionHistoryPanel.addEventListener('keydown', (event) => {
    // Escape in a name field gives up the renaming, not the panel.
    if (event.key !== 'Escape' || (event.target as Element).matches('input')) return
    event.preventDefault()
    closeHistory()
  })
}

function wireQuickSettings({ ui, pageControls }: App) {
  onDataClick(ui.quadViewModeOptions, 'quad-mode', (mode) =>
    pageControls.setPickerDisplayMode(normalizeDisplayMode(mode)),
  )
  onDataClick(ui.quadViewPrimaryActions, 'quad-action', (action) =>
    pageControls.runQuadViewPrimaryAction(action),
  )
  onDataClick(ui.quadViewQuickOptions, 'quad-toggle', (toggle) =>
    pageControls.toggleQuadViewQuickOption(toggle),
  )
  // The same container is wired twice, since its buttons carry either a toggle or an action. The
  // primary actions use the attribute `quad-action` too, but in another container and for another
  // method.
  onDataClick(ui.quadViewQuickOptions, 'quad-action', (action) => pageControls.runQuadViewQuickAction(action))
  ui.quadOpenDisplaySettings.addEventListener('click', () => pageControls.runQuadViewQuickAction('settings'))
  ui.quadHighResolutionCapture.addEventListener('click', () =>
    pageControls.runQuadViewQuickAction('hd-capture'),
  )
  const close = () => pageControls.closeQuadViewModePicker()
  onClick([ui.closeQuadViewModePicker, ui.cancelQuadViewModePicker, ui.quadViewModeBackdrop], close)
  wireDialogKeys(ui.quadViewModePicker, close)
}

function wireTurntable({ ui, session, navigation }: App) {
  ui.closeAutoOrbit.addEventListener('click', () => navigation.closeAutoOrbitPanel())
  ui.toggleAutoOrbit.addEventListener('click', () =>
    navigation.setAutoOrbitRunning(!session.views.autoOrbitRunning, { announce: true }),
  )
  // `input` fires while the control is still moving, so the speed follows at once. The value of a
  // control is a string, hence `Number`.
  ui.autoOrbitSpeed.addEventListener('input', () =>
    navigation.setAutoOrbitSpeed(Number(ui.autoOrbitSpeed.value)),
  )
  ui.orbitClockwise.addEventListener('click', () => navigation.setAutoOrbitDirection('clockwise'))
  ui.orbitCounterclockwise.addEventListener('click', () =>
    navigation.setAutoOrbitDirection('counterclockwise'),
  )
  // The panel closes first and the focus moves afterwards, so that it doesn't stay behind in a
  // closed panel.
  onEscape(ui.autoOrbitPanel, () => {
    navigation.closeAutoOrbitPanel()
    focusOpener(ui.orbitButton)
  })
}
