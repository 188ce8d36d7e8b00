/*
 * Lays the four views out between the bars of the page and decides in each pass of the main loop
 * whether they are drawn. The layout turns measured edges into CSS properties and asks for a
 * redraw only when it writes them. The frame step first moves the cameras, then gathers what is
 * going on and what is dirty, and draws if a frame is due. What it remembers from one pass to the
 * next is kept in the session, where other modules can reset it.
 */
import { isShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { shouldRenderQuadFrame } from './core/quad_frame_pace.ts'
import { computeQuadOverlayInsets } from './core/quad_overlay_insets.ts'

/** Milliseconds between two frames: while an object is dragged in all four views, and while one view moves. */
const dragInterval = 1000 / 30
const navigationInterval = 1000 / 60

const gapPx = 4

/** The place of the four views on the page, and their part of the main loop. */
export function createQuadFrame({ ui, session, display, navigation, shell }: App) {
  const state = session.navigation

  function layoutQuadViewOverlay({ force = false }: { force?: boolean } = {}): boolean {
    const controls = document.querySelectorAll('.topbar > *')
    const insets = computeQuadOverlayInsets({
      viewport: ui.viewport.getBoundingClientRect(),
      // The top bar itself may reach farther down than its controls.
      barsBottom: lowestEdge([...controls, ui.drawingGuide]),
      toolbar: isShown(ui.toolbar) ? ui.toolbar.getBoundingClientRect() : null,
      gap: gapPx,
      leftGap: gapPx + shell.safeAreaInsetPx('left'),
      rightGap: gapPx + shell.safeAreaInsetPx('right'),
    })
    if (!insets) return false
    // All insets in one string, to compare with those written last. Unchanged ones cost no style
    // change and no redraw, unless the caller forces it.
    const key = Object.values(insets).join('|')
    if (key === state.quadOverlayLayoutKey && !force) return false
    state.quadOverlayLayoutKey = key
    for (const [side, pixels] of Object.entries(insets))
      ui.quadViewOverlay.style.setProperty(`--quad-overlay-${side}`, `${pixels}px`)
    display.requestRedraw()
    return true
  }

  function runQuadFrame(time: number) {
    navigation.stepAutoOrbit(time)
    // After the turntable's step, so that the controls take it in before anything is drawn. The
    // other three views need no update, as their controls are switched off.
    session.views.quadViewControls[session.views.activeQuadView].update()

    // Boxes came or went in place of the model: every view looks different now.
    const dynamicBounds = display.isDynamicBoundsActive()
    if (dynamicBounds !== state.dynamicBoundsWasActive) display.requestRedraw()
    state.dynamicBoundsWasActive = dynamicBounds

    const interactionActive =
      display.quadInteractionActive() || session.views.autoOrbitRunning || dynamicBounds
    const sceneInteractionActive = display.quadSceneInteractionActive()
    const { quadFrameInitialized, dirtyQuadViews, quadMarkupDirty } = session.display
    // Dirty markup waits while something moves and is counted again once that is over. A drag in
    // the scene takes precedence over navigation for the interval: about 33 ms against 17, and 0
    // at rest.
    const isDue = shouldRenderQuadFrame({
      time,
      lastRenderTime: state.lastQuadRenderTime,
      interactionActive,
      interactionJustEnded: state.quadInteractionWasActive && !interactionActive,
      frameInitialized: quadFrameInitialized,
      viewsDirty: dirtyQuadViews.size > 0,
      markupDirty: quadMarkupDirty && !interactionActive,
      minimumInterval: sceneInteractionActive ? dragInterval : interactionActive ? navigationInterval : 0,
    })
    if (isDue) {
      display.renderQuadViews({ interactionActive, sceneInteractionActive })
      navigation.drawQuadViewAxisGizmos()
      state.lastQuadRenderTime = time
    }
    // Written last: the next pass compares with it to notice that an interaction has just ended.
    state.quadInteractionWasActive = interactionActive
  }

  return { layoutQuadViewOverlay, runQuadFrame } satisfies Module
}

function lowestEdge(elements: readonly Element[]): number | null {
  // Elements that are not displayed measure 0 by 0 and drop out. Bottoms of 48 and 56 give 56;
  // with none left the result is null, where Math.max would give -Infinity.
  const edges = elements
    .map((element) => element.getBoundingClientRect())
    .filter(({ width, height }) => width > 0 && height > 0)
    .map(({ bottom }) => bottom)
  return edges.length > 0 ? Math.max(...edges) : null
}
