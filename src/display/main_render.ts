import type { Camera, Object3D } from 'three'
import type { App } from '../app.ts'
import type { BoundsProxies } from './bounds_proxies.ts'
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
  let lastView: readonly number[] = []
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
   * nothing moves and nobody asks for another.
   */
  function renderMainView() {
    if (loading.isInitialDisplayHeld(session.navigation.activeCamera)) return
    const { currentModel } = session.loading
    const view = describeView()
    const hasMoved = currentModel === lastModel && !isSameView(view, lastView)
    if (hasMoved) movedAt = performance.now()
    lastModel = currentModel
    lastView = view
    state.viewMoving = performance.now() - movedAt < settleMs

    const shown = state.lastPresentedFrame
    const holds = shown?.revision === state.renderRevision && isSameView(shown.view, view)
    if (holds && (shown.fullPresented || state.viewMoving) && canKeepFrame()) return
    renderMainFrame(session.navigation.activeCamera, display.isDynamicBoundsActive())
    state.lastPresentedFrame = { revision: state.renderRevision, view, fullPresented: !state.viewMoving }
    state.viewMoving = false
  }

  function describeView(): readonly number[] {
    const { activeCamera: camera } = session.navigation
    const { width, height } = session.shell.renderer.domElement
    camera.updateMatrixWorld()
    return [width, height, ...camera.matrixWorld.elements, ...camera.projectionMatrix.elements]
  }

  /** Tools and gizmos change the scene with every move of the pointer. */
  function canKeepFrame(): boolean {
    return (
      session.shell.toolMode === 'select' &&
      !session.edit.transformGizmoEnabled &&
      !session.measure.edgeAnalysisActive &&
      !state.sectionPlaneSelected &&
      session.field.planarMarkupGroup.children.length === 0
    )
  }

  return { renderMainFrame, renderMainView }
}

function isSameView(one: readonly number[], other: readonly number[]): boolean {
  return one.length === other.length && one.every((value, index) => value === other[index])
}
