import type { Camera, Object3D } from 'three'
import type { App } from './app.ts'
import type { BoundsProxies } from './bounds_proxies.ts'
import { describeView, isSameView, type ShownView } from './core/shown_view.ts'
import type { createLights } from './lights.ts'

/** So long after its last move a view counts as standing still, in milliseconds. */
const settleMs = 150

/** The one place that draws the model. */
export function createMainRender(
  { session, loading, display }: App,
  { aimCameraLights }: ReturnType<typeof createLights>,
  drawWithBatches: (draw: () => void) => void,
  { drawBoxes }: BoundsProxies,
) {
  const state = session.display
  let shadowRevision = -1
  let lastModel: Object3D | null = null
  let lastView: ShownView | null = null
  let movedAt = -Infinity

  function renderMainFrame(camera: Camera, dynamicBounds = false) {
    if (loading.isInitialDisplayHeld(camera, dynamicBounds)) return
    aimCameraLights(camera)
    const { renderer, scene } = session.shell
    // Shadows do not depend on the camera: they are drawn again only when the model changed.
    renderer.shadowMap.autoUpdate = false
    renderer.shadowMap.needsUpdate ||= state.renderRevision !== shadowRevision
    shadowRevision = state.renderRevision
    const draw = () => renderer.render(scene, camera)
    if (!dynamicBounds || !drawBoxes(draw)) drawWithBatches(draw)
  }

  /**
   * A phone that lies on a table must not draw sixty equal pictures a second: the one on the canvas stays for as long as
   * nothing moves and nobody asks for another. What a tool draws over the model costs no frame.
   */
  function renderMainView() {
    const { activeCamera: camera } = session.navigation
    if (loading.isInitialDisplayHeld(camera)) return
    const { currentModel } = session.loading
    const view = describeView(camera, session.shell.renderer.domElement)
    const hasMoved = currentModel === lastModel && !(lastView && isSameView(view, lastView))
    if (hasMoved) movedAt = performance.now()
    lastModel = currentModel
    lastView = view
    state.viewMoving = performance.now() - movedAt < settleMs

    const shown = state.lastPresentedFrame
    const holds = shown?.revision === state.renderRevision && isSameView(view, shown.view)
    if (holds && (shown.hasAllDetail || state.viewMoving)) return
    renderMainFrame(camera, display.isDynamicBoundsActive())
    state.lastPresentedFrame = { revision: state.renderRevision, view, hasAllDetail: !state.viewMoving }
    state.viewMoving = false
  }

  return { renderMainFrame, renderMainView }
}
