import type { App, Module } from './app.ts'

/** What happens once per animation frame, and what follows the size of the viewport. No tool draws the view itself. */
export function createFrameLoop({
  ui,
  session,
  display,

  navigation,
  field,
  markList,
  markupTools,
  edit,
}: App) {
  let lastRevision = 0
  let changedBefore = false

  function runFrame(time: number) {
    if (session.edit.transformGizmoEnabled) edit.syncScaleHandleBounds()
    if (session.views.quadViewActive) navigation.runQuadFrame(time)
    else runSingleViewFrame(time)
    // Whatever moved the view.
    field.followView()
  }

  function runAnimationFrame(time: number) {
    const isModelReady = !session.opened.isInstalling && !display.isFrameHeld(session.views.activeCamera)
    // A model that was just opened is all there is to see.
    if (!isModelReady) changedBefore = true
    else if (!letsPageGoFirst()) runFrame(time)
  }

  /**
   * A large model that changed takes a slow phone a second to draw. What the page itself says to a tap, such as a menu that closes
   * or a lamp that goes out, is shown a frame before. While the model changes all the time, as under a slider, no frame is left out.
   */
  function letsPageGoFirst(): boolean {
    const { renderRevision } = session.display
    const changes = renderRevision !== lastRevision
    const isFirstChange = changes && !changedBefore
    lastRevision = renderRevision
    changedBefore = changes
    return isFirstChange
  }

  /** Near and far planes must follow every camera change of the frame, so they come after all of them. */
  function runSingleViewFrame(time: number) {
    navigation.stepOrbit(time)
    navigation.stepAutoOrbit(time)
    navigation.keepFixedViewAligned()
    navigation.updateCameraClipRange()
    display.showWorldGridPlaneForView(session.views.singleViewPreset)
    navigation.redrawAxisGizmo()
    display.renderMainView()
  }

  function resizeViewport() {
    display.requestRedraw()
    // The canvas may be blank now, and is not to be seen like that.
    changedBefore = true
    const width = Math.max(1, ui.viewport.clientWidth)
    const height = Math.max(1, ui.viewport.clientHeight)
    display.fitCanvas()
    if (session.views.quadViewActive) navigation.layoutQuadViewOverlay({ force: true })
    markList.moveMarkupsWithView(session.views.perspectiveCamera.aspect, width / height)
    navigation.followViewport(width, height)
    navigation.redrawAxisGizmo(true)
    markupTools.redrawMarkupLayer()
    display.scheduleAnnotationLodUpdate()
  }

  /** A frame kept from before is not to be trusted after the page was hidden or its graphics context was lost. */
  function installIdleFrameInvalidations() {
    document.addEventListener('visibilitychange', display.requestRedraw)
    ui.canvas.addEventListener('webglcontextlost', display.requestRedraw)
    ui.canvas.addEventListener('webglcontextrestored', display.requestRedraw)
  }

  return { runAnimationFrame, runFrame, resizeViewport, installIdleFrameInvalidations } satisfies Module
}
