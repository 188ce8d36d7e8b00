import { type Box3, type Camera, OrthographicCamera, PerspectiveCamera, type Plane, Vector3 } from 'three'

/** Sizes on screen and places of cameras. World positions stay in doubles: boxes reach 1e6 units, views go down to 1e-5. */

/** Vertical angle of the lens with which a model opens, in degrees. */
export const standardFov = 45

/** Double-precision numbers around 1 lie about this far apart. */
export const doubleStep = 2 ** -52

/** The largest distance from 0 among the coordinates. */
export function largestCoordinate({ x, y, z }: Readonly<Vector3>): number {
  return Math.max(Math.abs(x), Math.abs(y), Math.abs(z))
}

const isPositive = (value: number) => Number.isFinite(value) && value > 0

/** World height that a perspective camera shows at a distance. */
export function visibleHeightAtDistance(distance: number, fov: number, zoom = 1): number | null {
  if (!isPositive(distance) || !isPositive(fov) || fov >= 180) return null
  return (2 * distance * Math.tan((fov * Math.PI) / 360)) / (isPositive(zoom) ? zoom : 1)
}

/** Where a perspective camera shows this world height. */
export function distanceForHeight(height: number, { fov, zoom }: PerspectiveCamera): number {
  return (height * zoom) / (2 * Math.tan((fov * Math.PI) / 360))
}

/** World height that a parallel camera shows; null for other cameras. */
export function orthographicVisibleHeight(camera: Camera): number | null {
  if (!(camera instanceof OrthographicCamera)) return null
  const height = Math.abs(camera.top - camera.bottom) / (isPositive(camera.zoom) ? camera.zoom : 1)
  return isPositive(height) ? height : null
}

export function setOrthographicVisibleHeight(camera: Camera, height: number, aspect = 1): boolean {
  if (!(camera instanceof OrthographicCamera) || !isPositive(height) || !isPositive(aspect)) return false
  const half = height / 2
  camera.left = -half * aspect
  camera.right = half * aspect
  camera.top = half
  camera.bottom = -half
  camera.zoom = 1
  camera.updateProjectionMatrix()
  return true
}

/**
 * How much more world height a picture shows in another shape, so that its shorter side goes on showing the same. Turning the
 * phone then leaves the model as large as it was, and a keyboard that takes half the height cuts off instead of shrinking.
 */
export function heightAfterReshape(aspectBefore: number, aspect: number): number {
  return Math.min(1, aspectBefore) / Math.min(1, aspect)
}

/** Gives a parallel camera a new width for the height it shows. */
export function updateOrthographicAspect(camera: Camera, aspect = 1): boolean {
  if (!(camera instanceof OrthographicCamera) || !isPositive(aspect)) return false
  const half = Math.abs(camera.top - camera.bottom) / 2
  if (!isPositive(half)) return false
  camera.left = -half * aspect
  camera.right = half * aspect
  camera.updateProjectionMatrix()
  return true
}

/** Screen pixels that one model unit covers at a distance from the camera. */
export function pixelsPerWorldUnit(camera: Camera, pixelHeight: number, distance: number): number | null {
  const height =
    camera instanceof PerspectiveCamera
      ? visibleHeightAtDistance(distance, camera.fov, camera.zoom)
      : orthographicVisibleHeight(camera)
  return isPositive(pixelHeight) && height ? pixelHeight / height : null
}

/** Puts a camera onto a line through the target and makes it look there, as far away as it is now. */
export function aimCameraAlongDirection(
  camera: Camera,
  target: Readonly<Vector3>,
  direction: Readonly<Vector3>,
  up: Readonly<Vector3>,
  minimumDistance = 0,
) {
  const current = camera.position.distanceTo(target)
  const distance = Math.max(Number.isFinite(current) ? current : 0, minimumDistance, 1e-9)
  camera.up.copy(up)
  camera.position.copy(target).addScaledVector(direction, distance)
  camera.lookAt(target)
  camera.updateMatrixWorld()
}

/** How far a camera must move, without turning, so that a point goes this way on its picture of 2 by 2. */
export function slideOfCamera(
  camera: Camera,
  point: Readonly<Vector3>,
  way: { readonly x: number; readonly y: number },
): Vector3 {
  const depth =
    camera instanceof PerspectiveCamera ? -point.clone().applyMatrix4(camera.matrixWorldInverse).z : 1
  const [perUnitAcross, , , , , perUnitUpward] = camera.projectionMatrix.elements
  const slide = new Vector3(-way.x / perUnitAcross!, -way.y / perUnitUpward!, 0)
  return slide.multiplyScalar(depth).applyQuaternion(camera.quaternion)
}

/** How far the nearest and the farthest corner of a box lie in front of a camera; negative behind it. */
export function boxDepthRange(box: Box3, camera: Camera): { nearest: number; farthest: number } {
  const view = camera.getWorldDirection(new Vector3())
  const center = box.getCenter(new Vector3()).sub(camera.position).dot(view)
  const half = halfExtentAlong(box, view)
  return { nearest: center - half, farthest: center + half }
}

/** Half the length that a box covers along a unit vector. */
export function halfExtentAlong(box: Box3, axis: Readonly<Vector3>): number {
  return (
    (Math.abs(axis.x) * (box.max.x - box.min.x) +
      Math.abs(axis.y) * (box.max.y - box.min.y) +
      Math.abs(axis.z) * (box.max.z - box.min.z)) /
    2
  )
}

/** Position, rotation and zoom: unequal when the camera shows something else. */
export function cameraPose(camera: PerspectiveCamera | OrthographicCamera): number[] {
  return [...camera.position.toArray(), ...camera.quaternion.toArray(), camera.zoom] as number[]
}

const eye = new Vector3()

/** Whether a view shows the back of a plane: its normal points away from the eye. */
export function looksAtBack(plane: Plane, camera: Camera): boolean {
  if (camera instanceof OrthographicCamera) return camera.getWorldDirection(eye).dot(plane.normal) > 0
  return plane.distanceToPoint(eye.setFromMatrixPosition(camera.matrixWorld)) < 0
}
