import { type Box3, type Camera, type PerspectiveCamera, Vector3 } from 'three'
import { boxCorner } from '../../base/geometry/box_corners.ts'

/** Rectangles on the screen, in pixels from the view's top left corner; y grows downwards. */
export interface ScreenRect {
  left: number
  right: number
  top: number
  bottom: number
}

/** Drawn to the right the window takes what lies inside it, drawn to the left whatever it touches. */
export type WindowMode = 'contain' | 'cross'

export function windowModeOf(startX: number, endX: number): WindowMode {
  return endX >= startX ? 'contain' : 'cross'
}

export function rectBetween(x1: number, y1: number, x2: number, y2: number): ScreenRect {
  return { left: Math.min(x1, x2), right: Math.max(x1, x2), top: Math.min(y1, y2), bottom: Math.max(y1, y2) }
}

/** A rectangle thinner than this, in pixels, was a slip of the finger. */
const smallestSidePx = 12

export function isTooSmall({ left, right, top, bottom }: ScreenRect): boolean {
  return right - left < smallestSidePx || bottom - top < smallestSidePx
}

export function rectPassesWindow(window: ScreenRect, rect: ScreenRect, mode: WindowMode): boolean {
  return mode === 'contain'
    ? rect.left >= window.left &&
        rect.right <= window.right &&
        rect.top >= window.top &&
        rect.bottom <= window.bottom
    : rect.right >= window.left &&
        rect.left <= window.right &&
        rect.bottom >= window.top &&
        rect.top <= window.bottom
}

/** Grows a rectangle by world points and boxes as a camera sees them. */
export function createScreenOutline(camera: Camera, width: number, height: number) {
  const rect: ScreenRect = {
    left: Number.POSITIVE_INFINITY,
    right: Number.NEGATIVE_INFINITY,
    top: Number.POSITIVE_INFINITY,
    bottom: Number.NEGATIVE_INFINITY,
  }
  const place = new Vector3()
  camera.updateMatrixWorld()

  function addPoint(point: Readonly<Vector3>, marginPx = 0) {
    place.copy(point).applyMatrix4(camera.matrixWorldInverse)
    // Projected from behind the eye, a point would come out mirrored in the middle of the picture.
    if ((camera as PerspectiveCamera).isPerspectiveCamera && place.z >= 0) return
    place.applyMatrix4(camera.projectionMatrix)
    if (!Number.isFinite(place.x) || !Number.isFinite(place.y) || !(Math.abs(place.z) <= 1.2)) return
    const x = ((place.x + 1) / 2) * width
    const y = ((1 - place.y) / 2) * height
    rect.left = Math.min(rect.left, x - marginPx)
    rect.right = Math.max(rect.right, x + marginPx)
    rect.top = Math.min(rect.top, y - marginPx)
    rect.bottom = Math.max(rect.bottom, y + marginPx)
  }

  function addBox(box: Box3) {
    for (let number = 0; number < 8; number++) addPoint(boxCorner(box, number, corner))
  }

  /** Null while nothing of it lies in front of the camera. */
  const result = () => (rect.left <= rect.right ? rect : null)

  return { addPoint, addBox, result }
}

const corner = new Vector3()
