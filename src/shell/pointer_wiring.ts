import { decideDoubleTapFraming } from '../base/interaction/double_tap.ts'
import { eventTimestamp, type PointerLike } from '../base/interaction/pointer_samples.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'
import type { App } from './app.ts'
import { createCanvasPointers } from './canvas_pointers.ts'
import { keepClicksAfterFlicks } from './flicks.ts'
import { createGesture, type GestureRecogniser } from './gesture.ts'
import { createMarkupLayerPointers } from './markup_layer_pointers.ts'
import { createOutsidePresses } from './outside_presses.ts'
import { createQuadPointers } from './quad_pointers.ts'
import { createTapRouting } from './tap_routing.ts'
import { createViewTitles } from './view_titles.ts'

/** Puts together everything that hears the pointers of page and window. */
export function createPointerWiring(app: App) {
  const { ui, session, navigation } = app
  const taps = createTapRouting(app)
  const outside = createOutsidePresses(app)
  const quad = createQuadPointers(app, taps, outside)
  const titles = createViewTitles(app)
  /**
   * Installed in this order, the only one that works: an earlier listener may hide an event from the later ones. The guards
   * of side panels come before them, then the transform gizmo's.
   */
  const recognisers: readonly GestureRecogniser[] = [
    quad,
    outside,
    titles,
    createCanvasPointers(app, taps),
    createMarkupLayerPointers(app, taps),
  ]

  function installPointerListeners() {
    const quadInputs = ui.quadViewOverlay.querySelectorAll('[data-quad-input]')
    for (const view of [ui.canvas, ui.markupLayer, ...quadInputs]) keepClicksAfterFlicks(view)
    // A view that still turns after a flick stands still under the next finger, which takes what it sees there.
    for (const view of [ui.canvas, ui.markupLayer])
      view.addEventListener('pointerdown', () => navigation.stopMainOrbitMotion(), true)
    for (const recogniser of recognisers) recogniser.install()
  }

  function registerViewTap(event: PointerLike, view: ViewportKey = 'single'): boolean {
    const { quadViewActive, activeQuadView } = session.navigation
    return decideDoubleTapFraming(session.shell.doubleTapState, {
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
    ...createGesture(app, recognisers),
    installPressGuards: outside.installPressGuards,
    installPointerListeners,
    registerViewTap,
    resetQuadPointerGestures: quad.resetQuadPointerGestures,
    cancelSingleTitleLongPress: titles.cancelSingleTitleLongPress,
    cancelQuadTitleLongPress: titles.cancelQuadTitleLongPress,
  }
}
