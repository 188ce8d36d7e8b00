/*
 * Builds the views service by spreading the results of several factories into one object and
 * adding a few small lookups. The parts share the state in `session.views`, so what one of them
 * changes, the others see at their next call.
 */
import { pixelsPerWorldUnit } from '../base/view/camera_math.ts'
import { defaultQuadViewDisplayModes } from '../base/view/display_modes.ts'
import type { App } from './app.ts'
import { createFingerHint } from './finger_hint.ts'
import { createInteractionContexts } from './interaction_context.ts'
import { heldPointerIds, isOrbitIdle, resetOrbitPointerState } from './orbit_internals.ts'
import type { ViewsServices } from './services.ts'
import { createShownView } from './shown_view.ts'

/** The cameras, and which view a finger is in. */
export function createViews(app: App): ViewsServices {
  const { ui, session } = app
  return {
    quadViewInputElement: (view) =>
      ui.quadViewOverlay.querySelector<HTMLElement>(`[data-quad-input="${view}"]`),
    // The default height is read at each call, so it follows a resized canvas. An unknown scale
    // becomes 0, which callers must not divide by.
    mainPixelsPerWorldUnit: (distance, pixelHeight = ui.canvas.clientHeight) =>
      pixelsPerWorldUnit(session.views.activeCamera, pixelHeight, distance) ?? 0,
    // Later sources win: the defaults are written first, then the given modes over them. With only
    // `top` given, the other three views return to their defaults. The record is changed in place,
    // so references to it stay valid.
    takeQuadDisplayModes: (modes) =>
      Object.assign(session.views.quadViewDisplayModes, defaultQuadViewDisplayModes, modes),
    ...createInteractionContexts(app),
    ...createFingerHint(app),
    ...createShownView(app),
    isOrbitIdle: () => isOrbitIdle(app.session.views.orbitControls),
    resetOrbitPointerState,
    heldPointerIds,
  }
}
