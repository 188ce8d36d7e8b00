import type { App } from '../app.ts'

/** What is peculiar to the layer over the canvas, on which markups are drawn and tools take their points. */
export function installMarkupLayerPointers({ ui, session, selection, markupTools }: App) {
  /** A mouse shows where it would snap to before its button is pressed. */
  function previewUnderMouse(event: PointerEvent) {
    if (event.buttons === 0 && session.shell.runningTool?.previewsSnap) selection.onSnapPointerMove(event)
  }

  /** Two fingers move the view, also where one of them lies on a markup: the canvas takes over the one that it did not hear. */
  function giveFingersToView(event: PointerEvent) {
    if (event.isPrimary || session.shell.toolMode !== 'select') return
    const isOnMarkup = (event.target as Element).closest('[data-markup-id]') !== null
    if (!isOnMarkup && event.target !== ui.canvas) return
    const first = markupTools.giveUpMarkupDrag()
    if (first) passToCanvas(first)
    if (!isOnMarkup) return
    event.stopPropagation()
    passToCanvas(event)
  }

  function passToCanvas({ pointerId, pointerType, isPrimary, clientX, clientY }: PointerEvent) {
    const press = { pointerId, pointerType, isPrimary, clientX, clientY, bubbles: true, cancelable: true }
    ui.canvas.dispatchEvent(new PointerEvent('pointerdown', press))
    ui.canvas.setPointerCapture(pointerId)
  }

  window.addEventListener('pointerdown', giveFingersToView, true)
  ui.markupLayer.addEventListener('pointermove', previewUnderMouse)
}
