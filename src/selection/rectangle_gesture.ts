import { setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'
import { windowModeOf } from './core/window_geometry.ts'
import type { PointerRecord, RectangleGesture } from './records.ts'

/** How long a finger or pen rests on the view before it selects. A mouse has no long press. */
const longPressMs = 520

/**
 * A long press on an object toggles it in the selection; on empty space it begins a window. The zoom tool begins its
 * rectangle at once. Either way the shell's pointer handlers move the rectangle's corner and say when it is finished.
 */
export function createRectangleGestures({ ui, session, shell, navigation, selection }: App) {
  const state = session.selection

  function clearLongPressTimer() {
    window.clearTimeout(state.longPressTimer)
    state.longPressTimer = 0
  }

  function startSelectionLongPress(pointer: PointerRecord) {
    clearLongPressTimer()
    // Whoever picks a workplane holds the finger down to see where the point will snap to.
    const isSelecting = session.shell.toolMode === 'select' && !session.display.workplanePickMode
    if (!session.loading.currentModel || !isSelecting || pointer.pointerType === 'mouse') return
    state.longPressFired = false
    const { clientX, clientY, pointerId, pointerType } = pointer
    const press = { clientX, clientY, pointerId, pointerType, quadView: selection.quadViewOfEvent(pointer) }
    state.longPressTimer = window.setTimeout(() => fireLongPress(press), longPressMs)
  }

  function fireLongPress(press: PointerRecord) {
    state.longPressTimer = 0
    // Released, cancelled, or turned into navigation.
    if (!session.shell.canvasPointerDown) return
    const object = selection.pickObjectAt(press)
    state.longPressFired = true
    if (object) selection.toggleInSelection(object)
    else startWindowSelection(press)
  }

  function startWindowSelection(pointer: PointerRecord): boolean {
    state.windowSelectionRect = beginGesture(pointer)
    if (!state.windowSelectionRect) return false
    showBand()
    shell.vibrate(18)
    return true
  }

  function startZoomWindow(pointer: PointerRecord): boolean {
    state.zoomWindowGesture = beginGesture(pointer)
    if (!state.zoomWindowGesture) return false
    ui.zoomWindowRect.dataset['label'] = '框放区域'
    showBand()
    return true
  }

  /** The view under the pointer stands still until the gesture ends. */
  function beginGesture(pointer: PointerRecord): RectangleGesture | null {
    const context = selection.interactionContextOf(pointer)
    if (!context) return null
    const { rect, view, quad, controls } = context
    const viewport = ui.viewport.getBoundingClientRect()
    const captureElement = (quad && navigation.quadViewInputElement(view)) || ui.canvas
    const startX = pointer.clientX - rect.left
    const startY = pointer.clientY - rect.top
    controls.enabled = false
    try {
      captureElement.setPointerCapture(pointer.pointerId)
    } catch {
      // The finger was lifted in this moment; its release ends the gesture all the same.
    }
    return {
      interactionContext: context,
      quadView: quad ? view : '',
      captureElement,
      offsetX: rect.left - viewport.left,
      offsetY: rect.top - viewport.top,
      viewWidth: Math.max(1, rect.width),
      viewHeight: Math.max(1, rect.height),
      pointerId: pointer.pointerId,
      startX,
      startY,
      currentX: startX,
      currentY: startY,
    }
  }

  function showBand() {
    setShown(ui.zoomWindowRect, true)
    updateRectangleGestureBox()
  }

  function updateRectangleGestureBox() {
    const gesture = state.windowSelectionRect ?? state.zoomWindowGesture
    if (!gesture) return
    const { offsetX, offsetY, startX, startY, currentX, currentY } = gesture
    const { style, dataset } = ui.zoomWindowRect
    style.left = `${offsetX + Math.min(startX, currentX)}px`
    style.top = `${offsetY + Math.min(startY, currentY)}px`
    style.width = `${Math.abs(currentX - startX)}px`
    style.height = `${Math.abs(currentY - startY)}px`
    if (gesture !== state.windowSelectionRect) return
    const mode = windowModeOf(startX, currentX)
    dataset['windowMode'] = mode
    dataset['label'] = mode === 'contain' ? '左→右：完整包含' : '右→左：碰到即选'
  }

  function endRectangleGesture({ restoreInteraction = true }: { restoreInteraction?: boolean } = {}) {
    const gestures = [state.windowSelectionRect, state.zoomWindowGesture]
    state.windowSelectionRect = null
    state.zoomWindowGesture = null
    for (const gesture of gestures) {
      if (gesture?.captureElement.hasPointerCapture(gesture.pointerId))
        gesture.captureElement.releasePointerCapture(gesture.pointerId)
    }
    hideBand()
    // Also without a rectangle: a cancelled press leaves the zoom tools.
    if (restoreInteraction) shell.setToolMode('select')
    const { quadViewActive, activeQuadView, orbitControls } = session.navigation
    if (quadViewActive) navigation.activateQuadView(activeQuadView, { announce: false })
    else if (!restoreInteraction) orbitControls.enabled = true
  }

  function hideBand() {
    const band = ui.zoomWindowRect
    setShown(band, false)
    band.removeAttribute('style')
    delete band.dataset['windowMode']
    delete band.dataset['label']
  }

  return {
    clearLongPressTimer,
    startSelectionLongPress,
    startZoomWindow,
    updateRectangleGestureBox,
    endRectangleGesture,
  }
}
