import { decideDoubleTapFraming } from '../../base/interaction/double_tap.ts'
import { eventTimestamp, type PointerLike } from '../../base/interaction/pointer_samples.ts'
import type { ViewportKey } from '../../base/view/view_keys.ts'
import type { App } from '../app.ts'
import { createFingerGestures } from './finger_gestures.ts'
import { createGesture, type GestureRecogniser } from './gesture.ts'
import { installMarkupLayerPointers } from './markup_layer_pointers.ts'
import { createOutsidePresses } from './outside_presses.ts'
import { createTapRouting } from './tap_routing.ts'
import { createToolTouches } from './tool_touches.ts'
import { createTouchRing } from './touch_ring.ts'
import { createViewTitles } from './view_titles.ts'
import { createViewTouches } from './view_touches.ts'

/** Puts together everything that hears the pointers of page and window. */
export function createPointerWiring(app: App) {
  const { session, navigation } = app
  const touches = createViewTouches(app)
  const outside = createOutsidePresses(app, touches)
  const fingers = createFingerGestures(app, touches, createTapRouting(app))
  const titles = createViewTitles(app)
  /**
   * The earlier one hears a finger first, and may keep it to itself. The guards of side panels come before them all, then the
   * transform gizmo's.
   */
  const recognisers: readonly GestureRecogniser[] = [
    touches,
    outside,
    fingers,
    createToolTouches(app, touches),
    createTouchRing(app, touches),
    titles,
  ]

  function installPointerListeners() {
    // A view that still turns after a flick stands still under the next finger, which takes what it sees there.
    touches.hearTouches({ press: () => navigation.stopMainOrbitMotion() })
    for (const recogniser of recognisers) recogniser.install()
    installMarkupLayerPointers(app)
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
    resetQuadPointerGestures: fingers.reset,
    cancelSingleTitleLongPress: titles.cancelSingleTitleLongPress,
    cancelQuadTitleLongPress: titles.cancelQuadTitleLongPress,
  }
}
