import { type PerspectiveCamera, Plane, Vector3 } from 'three'
import type { App } from '../app.ts'
import { isTooSmall, rectBetween } from './core/window_geometry.ts'
import type { PickRay } from './pick_ray.ts'
import type { RectangleGesture } from './records.ts'

/** The dragged rectangle fills the view, with a little air around it. */
const zoomMargin = 1.06

/** How far the middle of what is looked at follows the view. */
const boundsFollow = 0.75

export function createZoomWindow(
  { session, shell, display, navigation, selection }: App,
  { aimRay }: PickRay,
) {
  function finishZoomWindow() {
    const gesture = session.selection.zoomWindowGesture
    if (!gesture) return
    const rect = rectBetween(gesture.startX, gesture.startY, gesture.currentX, gesture.currentY)
    if (isTooSmall(rect)) {
      selection.endRectangleGesture()
      shell.showToast('框选范围太小，已取消')
      return
    }
    const share = Math.max(
      (rect.right - rect.left) / gesture.viewWidth,
      (rect.bottom - rect.top) / gesture.viewHeight,
    )
    const factor = Math.min(0.98, Math.max(0.02, share * zoomMargin))
    const aim = pointUnderMiddle(gesture)
    moveCamera(gesture, aim, factor)
    if (gesture.quadView) {
      if (session.shell.displaySettings.quadViewsLinked) navigation.syncLinkedQuadViews(gesture.quadView)
      display.requestRedraw({ views: gesture.quadView, markup: true })
    } else {
      shrinkWorkingBounds(aim, factor)
      shell.runClipRangePass()
    }
    selection.endRectangleGesture()
  }

  /** On the plane that the view turns about; its target when the ray misses that. */
  function pointUnderMiddle(gesture: RectangleGesture): Vector3 {
    const { interactionContext: context, pointerId } = gesture
    const middle = {
      clientX: context.rect.left + (gesture.startX + gesture.currentX) / 2,
      clientY: context.rect.top + (gesture.startY + gesture.currentY) / 2,
      pointerId,
    }
    const { camera, controls } = context
    const facing = camera.getWorldDirection(new Vector3())
    const plane = new Plane().setFromNormalAndCoplanarPoint(facing, controls.target)
    return aimRay(middle, context).ray.intersectPlane(plane, new Vector3()) ?? controls.target.clone()
  }

  function moveCamera({ interactionContext }: RectangleGesture, aim: Vector3, factor: number) {
    const { controls } = interactionContext
    const camera = controls.object as PerspectiveCamera
    const offset = camera.position.clone().sub(controls.target)
    if (camera.isPerspectiveCamera) {
      offset.setLength(Math.max(offset.length() * factor, controls.minDistance * 2))
    } else {
      camera.zoom = Math.min(controls.maxZoom, Math.max(controls.minZoom, camera.zoom / factor))
    }
    camera.position.copy(aim).add(offset)
    camera.updateProjectionMatrix()
    controls.target.copy(aim)
    controls.update()
  }

  function shrinkWorkingBounds(aim: Vector3, factor: number) {
    const { workingBounds } = session.navigation
    if (workingBounds.isEmpty()) return
    const center = workingBounds.getCenter(new Vector3()).lerp(aim, boundsFollow)
    const size = workingBounds.getSize(new Vector3()).multiplyScalar(factor)
    workingBounds.setFromCenterAndSize(center, size)
  }

  return { finishZoomWindow }
}
