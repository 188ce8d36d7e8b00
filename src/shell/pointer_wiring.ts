import { decideDoubleTapFraming } from '../navigation/core/pointer_tracking.ts'
import type { ViewportKey } from '../navigation/records.ts'
import type { App } from './app.ts'
import { createCanvasPointers } from './canvas_pointers.ts'
import { eventTimestamp, type PointerLike } from './core/pointer_samples.ts'
import { keepClicksAfterFlicks } from './flicks.ts'
import { createMarkupLayerPointers } from './markup_layer_pointers.ts'
import { createOutsidePresses } from './outside_presses.ts'
import { createQuadPointers } from './quad_pointers.ts'
import { createTapRouting } from './tap_routing.ts'
import { createViewTitles } from './view_titles.ts'

/**
 * Installs every pointer listener of page and window, in the one order that works: an earlier listener may hide an event
 * from the later ones. The guards of side panels come first, then the transform gizmo's, then these.
 */
export function createPointerWiring(app: App) {
  const { ui, session, navigation } = app
  const taps = createTapRouting(app)
  const outside = createOutsidePresses(app)
  const quad = createQuadPointers(app, taps, outside)
  const canvas = createCanvasPointers(app, taps)
  const markupLayer = createMarkupLayerPointers(app, taps)
  const titles = createViewTitles(app)

  function installPointerListeners() {
    const quadInputs = ui.quadViewOverlay.querySelectorAll('[data-quad-input]')
    for (const view of [ui.canvas, ui.markupLayer, ...quadInputs]) keepClicksAfterFlicks(view)
    // A view that still turns after a flick stands still under the next finger, which takes what it sees there.
    for (const view of [ui.canvas, ui.markupLayer])
      view.addEventListener('pointerdown', () => navigation.stopMainOrbitMotion(), true)
    quad.installQuadPointers()
    outside.installMenuDismissal()
    titles.installViewTitles()
    canvas.installCanvasPointers()
    markupLayer.installMarkupLayerPointers()
  }

  function registerViewTap(event: PointerLike, view: ViewportKey = 'single'): boolean {
    const { doubleTapState, quadViewActive, activeQuadView } = session.navigation
    return decideDoubleTapFraming(doubleTapState, {
      time: eventTimestamp(event),
      x: event.clientX,
      y: event.clientY,
      viewportKey: view,
      activeViewportKey: quadViewActive ? activeQuadView : 'single',
      interactionMode: session.shell.toolMode,
      modelAvailable: session.loading.currentModel !== null,
    }).shouldFrame
  }

  return {
    installPressGuards: outside.installPressGuards,
    installPointerListeners,
    registerViewTap,
    guardAgainstOwnClick: taps.guardAgainstOwnClick,
    cancelDeferredSelectionClear: taps.cancelDeferredSelectionClear,
    resetQuadPointerGestures: quad.resetQuadPointerGestures,
    cancelSingleTitleLongPress: titles.cancelSingleTitleLongPress,
    cancelQuadTitleLongPress: titles.cancelQuadTitleLongPress,
  }
}
