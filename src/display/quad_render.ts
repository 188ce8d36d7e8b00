/*
 * Renders a frame of four views into one canvas, and draws the model in a display mode other than
 * that of the single view. A plan picks the views that are due, each cell of the layout becomes a
 * rectangle of the canvas, and the display's pass draws it with the view's camera. What is still
 * to be done is kept in `session.display`: dirty views, stale markup and whether the whole canvas
 * was cleared. These marks fall only when the drawing has succeeded, so a later frame finishes
 * what this one left.
 */
import { type Camera, type Object3D, Vector2 } from 'three'
import { type DisplayMode, normalizeDisplayMode } from '../base/view/display_modes.ts'
import { layoutQuadViews, type QuadViewCell } from '../base/view/quad_layout.ts'
import { VIEW_KEYS } from '../base/view/view_keys.ts'
import type { App, Module } from './app.ts'
import { planQuadViewFrame } from './core/quad_frame_plan.ts'
import type { createViewBatches } from './merged/view_batches.ts'
import type { QuadMaterials } from './quad_materials.ts'
import type { Redraw } from './redraw.ts'
import type { ViewModes } from './view_modes.ts'

/** Draws the four views into their parts of the one canvas, each with its own camera and display mode. */
export function createQuadRender(
  { ui, session, notices, display }: App,
  { drawInMode, clearQuadMaterials }: QuadMaterials,
  { disposeOtherModes }: ReturnType<typeof createViewBatches>,
  { currentViewportId, overridingViewportOf }: ViewModes,
  { drawWithoutTrace }: Redraw,
) {
  const state = session.display
  const views = session.views
  /** While a finger moves the active view, the linked ones take turns. */
  let followerTurn = 0

  function quadInteractionActive(): boolean {
    return views.quadViewActive && (session.shell.fingers.size > 0 || session.display.gizmoIsDragged)
  }

  // Narrower than the check above: fingers on the screen do not count here, only a dragged gizmo
  // does. `renderQuadViews` takes the view itself to be moving when the first check holds and this
  // one does not.
  function quadSceneInteractionActive(): boolean {
    return views.quadViewActive && session.display.gizmoIsDragged
  }

  function renderQuadViews({
    interactionActive = quadInteractionActive(),
    sceneInteractionActive = quadSceneInteractionActive(),
  }: {
    interactionActive?: boolean
    sceneInteractionActive?: boolean
  } = {}) {
    // Markup settles only after a frame that drew all four views, so once the interaction is over
    // even views that are up to date are drawn again.
    const everyView = state.quadMarkupDirty && !interactionActive
    const plan = planQuadViewFrame({
      interactionActive,
      sceneInteractionActive,
      activeView: views.activeQuadView,
      viewsLinked: session.shell.displaySettings.quadViewsLinked,
      followerTurn,
      dirtyViews: everyView ? new Set(VIEW_KEYS) : state.dirtyQuadViews,
      frameInitialized: state.quadFrameInitialized,
    })
    if (interactionActive && !sceneInteractionActive && plan.views.length > 1) followerTurn += 1

    const { clientWidth, clientHeight } = ui.quadViewOverlay
    const cells = layoutQuadViews(clientWidth, clientHeight).filter(({ view }) => plan.views.includes(view))
    const dynamicBounds = interactionActive && !sceneInteractionActive && display.isDynamicBoundsActive()
    // Set before the draws, because `drawCell` reads it to decide whether a view stays dirty;
    // `drawCells` resets it.
    state.viewMoving = interactionActive && !sceneInteractionActive
    // Changes to the grid and the gizmos during the draws would otherwise mark all views dirty
    // again, and the view would never come to rest.
    const drawn = drawWithoutTrace(() => drawCells(cells, plan.clearWholeCanvas, dynamicBounds))

    // Cells without any area on the canvas are missing from `drawn`. With three of four drawn both
    // marks below stay as they are, and a later frame tries again.
    const isComplete = drawn.length === VIEW_KEYS.length
    if (plan.clearWholeCanvas && isComplete) state.quadFrameInitialized = true
    if (state.quadMarkupDirty && !plan.deferMarkupProjection && isComplete) {
      notices.tell('quadViewsSettled', drawn)
      state.quadMarkupDirty = false
    }
  }

  /** Leaves canvas, grid and gizmos as the single view wants them, also when a view cannot be drawn. */
  function drawCells(cells: readonly QuadViewCell[], clearWholeCanvas: boolean, dynamicBounds: boolean) {
    const { renderer } = session.shell
    const { width, height } = renderer.getSize(new Vector2())
    // Remembered before the loop overwrites it: a handle that was hidden stays hidden in the
    // active view too.
    const handles = session.display.gizmoHandles.map((handle) => ({ handle, visible: handle.visible }))
    const drawn: { camera: Camera; cell: QuadViewCell }[] = []
    try {
      // Clearing is confined to the scissor rectangle while the test is on, so it must be off for
      // the whole canvas to be cleared.
      renderer.setScissorTest(false)
      renderer.setViewport(0, 0, width, height)
      if (clearWholeCanvas) renderer.clear()
      renderer.setScissorTest(true)
      for (const cell of cells) {
        const isActive = cell.view === views.activeQuadView
        for (const { handle, visible } of handles) handle.visible = visible && isActive
        const camera = drawCell(cell, dynamicBounds)
        if (camera) drawn.push({ camera, cell })
      }
    } finally {
      state.viewMoving = false
      restoreVisibility(handles)
      renderer.setScissorTest(false)
      renderer.setViewport(0, 0, width, height)
      display.showWorldGridPlaneForView(views.singleViewPreset)
    }
    return drawn
  }

  function drawCell(cell: QuadViewCell, dynamicBounds: boolean): Camera | null {
    // A view without a rectangle stays dirty and does not count as drawn.
    const rectangle = canvasRectangle(cell)
    if (!rectangle) return null
    const { view } = cell
    const { renderer } = session.shell
    notices.tell('quadViewSized', view, cell.width, cell.height)
    const camera = views.quadViewCameras[view]
    display.showWorldGridPlaneForView(view)
    renderer.setViewport(...rectangle)
    renderer.setScissor(...rectangle)
    display.runQuadDisplayModePass(normalizeDisplayMode(views.quadViewDisplayModes[view]), camera, {
      dynamicBounds,
    })
    // A view on the move was drawn without its finest lines, and is not done yet.
    if (!state.viewMoving) state.dirtyQuadViews.delete(view)
    return camera
  }

  /** In the renderer's units, which count from below; on whole pixels, so that neighbours leave no gap. */
  function canvasRectangle(cell: QuadViewCell): [x: number, y: number, width: number, height: number] | null {
    // Example: a canvas of 400 × 300 with a buffer of 800 × 600, the overlay exactly over it. The
    // upper right cell, at 200, 0 and 200 × 150 large, spans 400 to 800 across and 0 to 300 down.
    // With ratio 2 the result is [200, 150, 200, 150].
    const { renderer } = session.shell
    const ratio = renderer.getPixelRatio()
    const buffer = renderer.getDrawingBufferSize(new Vector2())
    const canvas = ui.canvas.getBoundingClientRect()
    const overlay = ui.quadViewOverlay.getBoundingClientRect()
    const [scaleX, scaleY] = [buffer.x / canvas.width, buffer.y / canvas.height]
    const x = overlay.left + ui.quadViewOverlay.clientLeft - canvas.left + cell.x
    const y = overlay.top + ui.quadViewOverlay.clientTop - canvas.top + cell.y
    // Rounded outwards: where two cells meet at pixel 100.5, one ends at 101 and the next begins
    // at 100.
    const left = Math.max(0, Math.floor(x * scaleX))
    const top = Math.max(0, Math.floor(y * scaleY))
    const right = Math.min(buffer.x, Math.ceil((x + cell.width) * scaleX))
    const bottom = Math.min(buffer.y, Math.ceil((y + cell.height) * scaleY))
    // Written as a negation so that NaN, which a canvas of no width can produce, also gives null.
    if (!(right > left && bottom > top)) return null
    // The renderer multiplies viewport and scissor by the pixel ratio again, hence the division.
    return [left / ratio, (buffer.y - bottom) / ratio, (right - left) / ratio, (bottom - top) / ratio]
  }

  function renderInDisplayMode(
    mode: DisplayMode,
    camera: Camera,
    { dynamicBounds = false }: { dynamicBounds?: boolean } = {},
  ) {
    const ownMode = normalizeDisplayMode(session.shell.displaySettings.displayMode)
    const draw = () => display.renderMainFrame(camera, dynamicBounds)
    const viewportId = overridingViewportOf(camera)
    // The meshes already wear the right materials then, and changing them would be wasted work.
    const looksLikeSingleView = mode === ownMode && (!viewportId || viewportId === currentViewportId())
    if (!session.opened.currentModel || looksLikeSingleView) {
      draw()
      return
    }
    state.drawnDisplayMode = mode
    state.drawnViewportId = viewportId
    try {
      // Lights go around materials, and each layer restores its own in a `finally`, so a failed
      // draw leaves neither changed.
      withLightsOf(mode, ownMode, () => drawInMode(mode, viewportId, draw))
    } finally {
      state.drawnDisplayMode = null
    }
  }

  /** Only rendered views have lights of their own. */
  function withLightsOf(mode: DisplayMode, ownMode: DisplayMode, draw: () => void) {
    // From wireframe to transparent neither side is rendered, and the lights stay; from wireframe
    // to rendered they are switched and put back.
    if ((mode === 'rendered') === (ownMode === 'rendered')) {
      draw()
      return
    }
    try {
      display.applyDisplayModeLights(mode)
      draw()
    } finally {
      display.applyDisplayModeLights(ownMode)
    }
  }

  // Also gives back the display materials that the views had taken; the next draw in another mode
  // makes its materials anew.
  function clearQuadModeCaches() {
    disposeOtherModes()
    clearQuadMaterials()
  }

  return {
    quadInteractionActive,
    quadSceneInteractionActive,
    renderQuadViews,
    renderInDisplayMode,
    clearQuadModeCaches,
  } satisfies Module
}

function restoreVisibility(handles: readonly { handle: Object3D; visible: boolean }[]) {
  for (const { handle, visible } of handles) handle.visible = visible
}
