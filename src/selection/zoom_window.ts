import { Box3, type Object3D, type PerspectiveCamera, Plane, Vector3 } from 'three'
import { kindFlags } from '../base/model/object_kinds.ts'
import { slideOfCamera } from '../base/view/camera_math.ts'
import { type PicturePart, wayIntoParts } from '../base/view/picture_parts.ts'
import type { PickRay } from '../navigation/pick_ray.ts'
import type { App, Module } from './app.ts'
import { isTooSmall, rectBetween } from './core/window_geometry.ts'
import type { RectangleGesture } from './records.ts'

/** The dragged rectangle fills what is free of the view, with a little air around it. */
const zoomMargin = 1.06

/** How far the middle of what is looked at follows the view. */
const boundsFollow = 0.75

/** Shares of the rectangle's width and height. */
const surfaceProbes = [0.1, 0.5, 0.9]

const isMesh = (object: Object3D) => kindFlags(object).isMesh === true

export function createZoomWindow(
  { session, shell, display, navigation, selection }: App,
  { aimRay, modelHits }: PickRay,
) {
  function finishZoomWindow() {
    const gesture = session.selection.rectangleGesture
    if (gesture?.purpose !== 'zoom') return
    const rect = rectBetween(gesture.startX, gesture.startY, gesture.currentX, gesture.currentY)
    if (isTooSmall(rect)) {
      selection.endRectangleGesture()
      shell.showToast('框选范围太小，已取消')
      return
    }
    const parts = navigation.freeViewParts(gesture.quadView || 'single')
    const size = {
      width: (2 * zoomMargin * (rect.right - rect.left)) / gesture.viewWidth,
      height: (2 * zoomMargin * (rect.bottom - rect.top)) / gesture.viewHeight,
    }
    const factor = Math.min(0.98, Math.max(0.02, shareOfParts(size, parts)))
    const aim = pointUnderMiddle(gesture)
    moveCamera(gesture, aim, factor)
    const [right, top] = [size.width / factor / 2, size.height / factor / 2]
    slideCamera(gesture, aim, wayIntoParts({ left: -right, right, bottom: -top, top }, parts))
    if (gesture.quadView) {
      if (session.shell.displaySettings.quadViewsLinked) navigation.syncLinkedQuadViews(gesture.quadView)
      display.cameraMoved()
    } else {
      shrinkWorkingBounds(aim, factor)
      navigation.updateCameraClipRange()
    }
    selection.endRectangleGesture()
  }

  /**
   * On the ray through the middle of the rectangle, as deep as the nearest surface in it; on the plane that the view turns
   * about when there is none. On that plane alone the camera would go through a wall that it looks at from the side.
   */
  function pointUnderMiddle(gesture: RectangleGesture): Vector3 {
    const { camera, controls } = gesture.interactionContext
    const facing = camera.getWorldDirection(new Vector3())
    const plane = new Plane().setFromNormalAndCoplanarPoint(
      facing,
      nearestSurfacePoint(gesture) ?? controls.target,
    )
    const { ray } = aimRay(pointerInside(gesture, 0.5, 0.5), gesture.interactionContext)
    return ray.intersectPlane(plane, new Vector3()) ?? controls.target.clone()
  }

  /** Looked for at nine places, because the middle may lie in a joint. */
  function nearestSurfacePoint(gesture: RectangleGesture): Vector3 | null {
    const { interactionContext: context } = gesture
    const facing = context.camera.getWorldDirection(new Vector3())
    const depthOf = (point: Vector3) => facing.dot(point)
    let nearest: Vector3 | null = null
    for (const across of surfaceProbes) {
      for (const down of surfaceProbes) {
        const [hit] = modelHits(pointerInside(gesture, across, down), context, 0, isMesh)
        if (hit && (!nearest || depthOf(hit.point) < depthOf(nearest))) nearest = hit.point
      }
    }
    return nearest
  }

  function pointerInside(
    { interactionContext: { rect }, pointerId, ...gesture }: RectangleGesture,
    across: number,
    down: number,
  ) {
    return {
      clientX: rect.left + gesture.startX + (gesture.currentX - gesture.startX) * across,
      clientY: rect.top + gesture.startY + (gesture.currentY - gesture.startY) * down,
      pointerId,
    }
  }

  function moveCamera({ interactionContext }: RectangleGesture, aim: Vector3, factor: number) {
    const { controls } = interactionContext
    const camera = controls.object as PerspectiveCamera
    const offset = camera.position.clone().sub(controls.target)
    if (camera.isPerspectiveCamera) {
      const depth = aim.clone().sub(camera.position).dot(camera.getWorldDirection(new Vector3()))
      offset.setLength(Math.max(depth * factor, controls.minDistance * 2))
    } else {
      camera.zoom = Math.min(controls.maxZoom, Math.max(controls.minZoom, camera.zoom / factor))
    }
    camera.position.copy(aim).add(offset)
    camera.updateProjectionMatrix()
    controls.target.copy(aim)
    controls.update()
  }

  /** Out from under bars and panels. */
  function slideCamera(
    { interactionContext: { camera, controls } }: RectangleGesture,
    aim: Vector3,
    way: { x: number; y: number } | null,
  ) {
    if (!way) return
    camera.updateMatrixWorld()
    const slide = slideOfCamera(camera, aim, way)
    camera.position.add(slide)
    controls.target.add(slide)
    controls.update()
  }

  function shrinkWorkingBounds(aim: Vector3, factor: number) {
    const { workingBounds } = session.display
    if (workingBounds.isEmpty()) return
    const center = workingBounds.getCenter(new Vector3()).lerp(aim, boundsFollow)
    const size = workingBounds.getSize(new Vector3()).multiplyScalar(factor)
    display.setWorkingBounds(new Box3().setFromCenterAndSize(center, size))
  }

  return { finishZoomWindow } satisfies Module
}

/** What is dragged fills the part that shows it largest. */
function shareOfParts(
  { width, height }: { width: number; height: number },
  parts: readonly PicturePart[],
): number {
  const shares = parts.map(({ left, right, bottom, top }) =>
    Math.max(width / (right - left), height / (top - bottom)),
  )
  // A hair more, or rounding would leave no part with room.
  return Math.min(...shares) * (1 + 1e-9)
}
