import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { windowModeOf } from './core/window_geometry.ts'
import type { RectangleGesture } from './records.ts'

/**
 * A long press on an object toggles it in the selection; on empty space it begins a window. The zoom tool begins its
 * rectangle at once. Either way the page's pointer handlers move the rectangle's corner and say when it is finished.
 */
export function createRectangleGestures({ ui, session, shell, navigation, views, selection }: App) {
  const state = session.selection

  function startSelectionLongPress(pointer: PointerRecord) {
    shell.dropLongPress()
    // Whoever picks a workplane holds the finger down to see where the point will snap to.
    const isSelecting = session.shell.toolMode === 'select' && !session.selection.workplanePickMode
    // A mouse has no long press.
    if (!session.opened.currentModel || !isSelecting || pointer.pointerType === 'mouse') return
    const { clientX, clientY, pointerId, pointerType } = pointer
    const press = { clientX, clientY, pointerId, pointerType, quadView: views.quadViewOfEvent(pointer) }
    shell.startLongPress(() => takeLongPress(press))
  }

  function takeLongPress(press: PointerRecord) {
    const object = selection.pickObjectAt(press)
    if (object) selection.toggleInSelection(object)
    else startWindowSelection(press)
  }

  function startWindowSelection(pointer: PointerRecord) {
    state.rectangleGesture = beginGesture(pointer, 'select')
    if (!state.rectangleGesture) return
    showBand()
    shell.vibrate(18)
  }

  function startZoomWindow(pointer: PointerRecord): boolean {
    state.rectangleGesture = beginGesture(pointer, 'zoom')
    if (!state.rectangleGesture) return false
    ui.zoomWindowRect.dataset['label'] = '框放区域'
    showBand()
    return true
  }

  /** The view under the pointer stands still until the gesture ends. */
  function beginGesture(
    pointer: PointerRecord,
    purpose: RectangleGesture['purpose'],
  ): RectangleGesture | null {
    const context = views.interactionContextOf(pointer)
    if (!context) return null
    const { rect, view, quad, controls } = context
    const viewport = ui.viewport.getBoundingClientRect()
    const captureElement = (quad && views.quadViewInputElement(view)) || ui.canvas
    const startX = pointer.clientX - rect.left
    const startY = pointer.clientY - rect.top
    controls.enabled = false
    navigation.stopAutoOrbit()
    try {
      captureElement.setPointerCapture(pointer.pointerId)
    } catch {
      // The finger was lifted in this moment; its release ends the gesture all the same.
    }
    return {
      purpose,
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
    drawBand()
  }

  function updateRectangleGestureBox({ clientX, clientY }: PointerRecord) {
    if (!state.rectangleGesture) return
    const { left, top } = state.rectangleGesture.interactionContext.rect
    state.rectangleGesture.currentX = clientX - left
    state.rectangleGesture.currentY = clientY - top
    drawBand()
  }

  function drawBand() {
    if (!state.rectangleGesture) return
    const { purpose, offsetX, offsetY, startX, startY, currentX, currentY } = state.rectangleGesture
    const { style, dataset } = ui.zoomWindowRect
    style.left = `${offsetX + Math.min(startX, currentX)}px`
    style.top = `${offsetY + Math.min(startY, currentY)}px`
    style.width = `${Math.abs(currentX - startX)}px`
    style.height = `${Math.abs(currentY - startY)}px`
    if (purpose !== 'select') return
    const mode = windowModeOf(startX, currentX)
    dataset['windowMode'] = mode
    dataset['label'] = mode === 'contain' ? '左→右：完整包含' : '右→左：碰到即选'
  }

  function endRectangleGesture({ restoreInteraction = true }: { restoreInteraction?: boolean } = {}) {
    const gesture = state.rectangleGesture
    state.rectangleGesture = null
    if (gesture?.captureElement.hasPointerCapture(gesture.pointerId))
      gesture.captureElement.releasePointerCapture(gesture.pointerId)
    hideBand()
    // Also without a rectangle: a cancelled press leaves the zoom tools.
    if (restoreInteraction) shell.setToolMode('select')
    navigation.refreshViewControls()
  }

  function hideBand() {
    const band = ui.zoomWindowRect
    setShown(band, false)
    band.removeAttribute('style')
    delete band.dataset['windowMode']
    delete band.dataset['label']
  }

  return {
    startSelectionLongPress,
    startZoomWindow,
    updateRectangleGestureBox,
    endRectangleGesture,
  } satisfies Module
}
