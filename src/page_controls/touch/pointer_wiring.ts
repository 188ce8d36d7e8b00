import type { App, Module } from '../app.ts'
import { createFingerGestures } from './finger_gestures.ts'
import type { GestureRecogniser } from './gesture.ts'
import { installMarkupLayerPointers } from './markup_layer_pointers.ts'
import { createOutsidePresses } from './outside_presses.ts'
import { createSecondTaps } from './second_taps.ts'
import { createTapRouting } from './tap_routing.ts'
import { createToolTouches } from './tool_touches.ts'
import { createTouchRing } from './touch_ring.ts'
import { createViewTitles } from './view_titles.ts'
import { createViewTouches } from './view_touches.ts'

/** Puts together everything that hears the pointers of page and window. */
export function createPointerWiring(app: App) {
  const { navigation } = app
  const touches = createViewTouches(app)
  const secondTaps = createSecondTaps(app, touches)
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

  function resetGestures() {
    for (const recogniser of recognisers) recogniser.reset()
  }

  /** Must come before every other pointer listener of the window. */
  function installPressGuards() {
    secondTaps.install()
    outside.installPressGuards()
  }

  function installPointerListeners() {
    // A view that still turns after a flick stands still under the next finger, which takes what it sees there.
    touches.hearTouches({ press: () => navigation.stopMainOrbitMotion() })
    for (const recogniser of recognisers) recogniser.install()
    installMarkupLayerPointers(app)
  }

  return {
    installPressGuards,
    installPointerListeners,
    resetGestures,
    resetQuadPointerGestures: fingers.reset,
    cancelSingleTitleLongPress: titles.cancelSingleTitleLongPress,
    cancelQuadTitleLongPress: titles.cancelQuadTitleLongPress,
  } satisfies Module
}
