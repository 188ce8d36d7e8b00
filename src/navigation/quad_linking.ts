/*
 * Carries the target and scale of one view over to the other fitted ones. The source is only read;
 * the others are moved under the shared guard, so their change events start no further round, and
 * the display is told once at the end.
 */
import { VIEW_KEYS, type ViewKey } from '../base/view/view_keys.ts'
import { setPressed } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import type { QuadCameras } from './quad_cameras.ts'

/** Linked views look at the same place at the same scale: who moves one moves all four. */
export function createQuadLinking(
  { ui, session, display, shell }: App,
  { withSyncGuard, keepOnAxis, ...quadCameras }: QuadCameras,
) {
  const state = session.navigation
  const { quadViewCameras: cameras, quadViewControls: controls } = session.views,
    { quadViewStates: states } = state
  const settings = () => session.shell.displaySettings

  function syncLinkedQuadViews(source: ViewKey) {
    if (state.quadViewSyncGuard || !settings().quadViewsLinked || !states[source].initialized) return
    const worldHeight = quadCameras.quadViewWorldHeight(source)
    if (!worldHeight) return
    // Scale is compared per pixel because the views may differ in height. 10 units over 500 pixels
    // are 0.02 each, so a view of 250 pixels gets a height of 5.
    const worldPerPixel = worldHeight / Math.max(1, states[source].height)
    const { target } = controls[source]
    withSyncGuard(() => {
      for (const view of VIEW_KEYS) {
        if (view === source || !states[view].initialized) continue
        // Shifts the camera by as much as its target is about to move, which keeps side and
        // distance. It must come before the copy below, which overwrites the old target.
        cameras[view].position.add(target).sub(controls[view].target)
        controls[view].target.copy(target)
        quadCameras.setQuadViewWorldHeight(view, worldPerPixel * Math.max(1, states[view].height))
        keepOnAxis(view)
        quadCameras.updateQuadViewClipRange(view)
      }
    })
    display.cameraMoved()
  }

  // Stores the setting only; the views are not brought together here.
  function setQuadViewsLinked(on: boolean, { announce = true }: { announce?: boolean } = {}) {
    display.changeSettings({ quadViewsLinked: on })
    if (announce) shell.showToast(on ? '联动视窗已开启' : '联动视窗已关闭，各视窗可独立查看')
  }

  function updateQuadViewLinkToggle() {
    const linked = settings().quadViewsLinked
    setPressed(ui.quadViewLinkToggle, linked)
    ui.quadViewLinkToggle.setAttribute(
      'aria-label',
      linked
        ? '联动视窗已开启；拖动平移和缩放实时联动，双击对焦仅作用于当前视窗'
        : '联动视窗已关闭；点击同步四窗平移和缩放，双击对焦保持独立',
    )
  }

  return { syncLinkedQuadViews, setQuadViewsLinked, updateQuadViewLinkToggle } satisfies Module
}
