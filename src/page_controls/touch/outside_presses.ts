import { eventTimestamp, swallow } from '../../base/interaction/pointer_samples.ts'
import {
  isGuardedClick,
  type SidePanelKind,
  shouldDismissSidePanel,
} from '../../shell/core/side_panel_presses.ts'
import type { App, Module } from '../app.ts'
import type { ViewTouches } from './view_touches.ts'

/**
 * A press on the model while a menu or a side panel is open only closes that. The rest of the pointer, and the click that
 * the browser sends after it, is swallowed, so that closing a menu never also selects or moves anything.
 */
export function createOutsidePresses(
  { ui, session, shell, display, selection, edit }: App,
  { hearTouches, isOnView }: ViewTouches,
) {
  /** Pointers whose press only closed a menu or a side panel; the rest of them is swallowed. */
  const dismissing = new Set<number>()

  /** Swallows the other fingers of a pinch whose first finger closed something: alone they would turn the view. */
  function joinsDismissal(event: PointerEvent): boolean {
    if (event.isPrimary) dismissing.clear()
    if (dismissing.size === 0) return false
    dismissing.add(event.pointerId)
    swallow(event)
    return true
  }

  /** True when the press was used up by closing a menu. */
  function dismissMenusOnCanvasPress(event: PointerEvent): boolean {
    if (!shell.anyFloatingMenuOpen()) return false
    dismissing.add(event.pointerId)
    shell.endPress()
    shell.endDoubleTap()
    shell.closeFloatingMenus()
    swallow(event)
    return true
  }

  /** Two taps on the view with a press on a control between them are no double tap. */
  function endDoubleTapOnControls({ target }: PointerEvent) {
    if (!isOnView(target as Element)) shell.endDoubleTap()
  }

  function openSidePanel(): { kind: SidePanelKind; element: HTMLElement } | null {
    const panels = [
      { kind: 'layers', element: ui.layersPanel },
      { kind: 'field', element: ui.fieldPanel },
      { kind: 'settings', element: ui.settingsPanel },
    ] as const
    return panels.find(({ element }) => element.classList.contains('open')) ?? null
  }

  function dismissSidePanelOnOutsideTap(event: PointerEvent) {
    // A new press has a click of its own.
    shell.dropClickGuard()
    if (joinsDismissal(event)) return
    const panel = openSidePanel()
    if (!panel) return
    const target = event.target as Element
    const { left, right, top, bottom } = ui.viewport.getBoundingClientRect()
    const { clientX: x, clientY: y } = event
    const dismisses = shouldDismissSidePanel({
      kind: panel.kind,
      button: event.button,
      isPrimary: event.isPrimary,
      isInsidePanel: panel.element.contains(target),
      // A question over the view, such as that of a file which arrives meanwhile, wants its answer at the first press.
      isInsideViewport: ui.viewport.contains(target) && !target.closest('.dialog, .loading'),
      isScrim: target === ui.scrim,
      isOverViewport: x >= left && x <= right && y >= top && y <= bottom,
    })
    if (!dismisses) return

    shell.endPress()
    shell.endDoubleTap()
    if (session.selection.rectangleGesture) selection.endRectangleGesture()
    dismissing.add(event.pointerId)
    shell.guardAgainstOwnClick(event)
    if (panel.kind === 'settings') shell.closeSidePanels()
    else shell.closeLayersAndFieldPanels()
    swallow(event)
  }

  function swallowGuardedPointerEvent(event: PointerEvent) {
    if (!dismissing.has(event.pointerId)) return
    if (event.type !== 'pointermove') dismissing.delete(event.pointerId)
    swallow(event)
  }

  /** Comes before the ghost click. In a dialog it would take the focus away or unfold a list. */
  function swallowGhostMouseDown(event: MouseEvent) {
    const guard = session.shell.ghostClickGuard
    const isInDialog = (event.target as Element).closest('.dialog, .panel') !== null
    if (guard && isInDialog && isGuardedClick(guard, event, eventTimestamp(event))) swallow(event)
  }

  function swallowGhostClick(event: MouseEvent) {
    const guard = session.shell.ghostClickGuard
    if (!guard) return
    const now = eventTimestamp(event)
    const isGhost = isGuardedClick(guard, event, now)
    if (isGhost || now > guard.expiresAt) shell.dropClickGuard()
    if (isGhost) swallow(event)
  }

  /** Whatever was being done with fingers has ended without a release. */
  function handleLostFocus() {
    shell.endGestures()
    edit.closeTransformPrecisionDialog({ restoreFocus: false })
    display.requestRedraw()
  }

  function installPressGuards() {
    window.addEventListener('pointerdown', dismissSidePanelOnOutsideTap, true)
    window.addEventListener('pointerdown', endDoubleTapOnControls, true)
    for (const type of ['pointermove', 'pointerup', 'pointercancel', 'lostpointercapture'] as const) {
      window.addEventListener(type, swallowGuardedPointerEvent, true)
    }
    window.addEventListener('mousedown', swallowGhostMouseDown, true)
    window.addEventListener('click', swallowGhostClick, true)
  }

  function install() {
    hearTouches({ usesUp: dismissMenusOnCanvasPress })
    ui.singleViewTitle.addEventListener('pointerdown', dismissMenusOnCanvasPress, true)
    window.addEventListener('blur', handleLostFocus)
  }

  return { installPressGuards, install, reset: () => dismissing.clear() } satisfies Module
}
