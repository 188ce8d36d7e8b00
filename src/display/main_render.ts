import { type Camera, type Object3D, OrthographicCamera } from 'three'
import { boxDepthRange } from '../base/view/camera_math.ts'
import { isCutOpen } from '../base/view/shader_patches.ts'
import type { App, Module } from './app.ts'
import type { BoundsProxies } from './bounds_proxies.ts'
import { describeView, isSameView, type ShownView } from './core/shown_view.ts'
import type { createLights } from './lights.ts'
import type { createViewBatches } from './merged/view_batches.ts'

/** So long after its last move a view counts as standing still, in milliseconds. */
const settleMs = 150

/** The one place that draws the model. */
export function createMainRender(
  { session, display }: App,
  { aimCameraLights }: ReturnType<typeof createLights>,
  { drawWithBatches, mergeAhead }: ReturnType<typeof createViewBatches>,
  { drawBoxes }: BoundsProxies,
) {
  const state = session.display
  let shadowedModel = ''
  let lastModel: Object3D | null = null
  let lastView: ShownView | null = null
  let movedAt = -Infinity
  /** The one on the canvas. `hasAllDetail`: also what is left out while the view moves. */
  let picture: { readonly view: ShownView; readonly hasAllDetail: boolean } | null = null

  function renderMainFrame(camera: Camera, dynamicBounds = false) {
    if (display.isFrameHeld(camera, dynamicBounds)) return
    aimCameraLights(camera)
    isCutOpen.value = standsInModel(camera) ? 1 : 0
    const { renderer, scene } = session.shell
    // Shadows do not depend on the camera: they are drawn again only when the model changed.
    const model = `${state.renderRevision} ${state.dragStep}`
    renderer.shadowMap.autoUpdate = false
    renderer.shadowMap.needsUpdate ||= model !== shadowedModel
    shadowedModel = model
    const draw = () => renderer.render(scene, camera)
    const shadowsAreDue = renderer.shadowMap.needsUpdate
    // Boxes throw no shadows: those of the model still have to be drawn after them.
    if (dynamicBounds && drawBoxes(draw)) renderer.shadowMap.needsUpdate = shadowsAreDue
    else drawWithBatches(draw)
  }

  function* prepareFrameInSteps() {
    const { activeCamera: camera } = session.views
    aimCameraLights(camera)
    yield* mergeAhead(() => drawUnseen(camera))
  }

  /** The picture on the canvas stays as it is, and so do the shadows. */
  function drawUnseen(camera: Camera) {
    const { renderer, scene } = session.shell
    const { shadowMap } = renderer
    const shadowsAreDue = shadowMap.needsUpdate
    shadowMap.autoUpdate = false
    shadowMap.needsUpdate = false
    renderer.setScissor(0, 0, 0, 0)
    renderer.setScissorTest(true)
    try {
      renderer.render(scene, camera)
    } finally {
      renderer.setScissorTest(false)
      shadowMap.needsUpdate = shadowsAreDue
    }
  }

  /** A parallel view does so only where what stood before a focused object is left out. */
  function standsInModel(camera: Camera): boolean {
    const { visibleBounds } = session.display
    return camera instanceof OrthographicCamera && boxDepthRange(visibleBounds, camera).nearest < 0
  }

  /**
   * A phone that lies on a table must not draw sixty equal pictures a second: the one on the canvas stays for as long as
   * nothing moves and nobody asks for another. What a tool draws over the model costs no frame.
   */
  function renderMainView() {
    const { activeCamera: camera } = session.views
    const { currentModel } = session.opened
    const view = describeView(camera, session.shell.renderer.domElement)
    const hasMoved = currentModel === lastModel && !(lastView && isSameView(view, lastView))
    if (hasMoved) movedAt = performance.now()
    lastModel = currentModel
    lastView = view
    state.viewMoving = performance.now() - movedAt < settleMs

    const kept = state.pictureIsStale ? null : picture
    if (kept && isSameView(view, kept.view) && (kept.hasAllDetail || state.viewMoving)) return
    renderMainFrame(camera, display.isDynamicBoundsActive())
    picture = { view, hasAllDetail: !state.viewMoving }
    state.pictureIsStale = false
    state.viewMoving = false
  }

  return { renderMainFrame, renderMainView, prepareFrameInSteps } satisfies Module
}
