import { type Camera, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'
import { doubleStep, largestCoordinate } from './camera_math.ts'

/** Where a camera must stand so that all of some points are in the picture, as large as possible. */
export interface CameraFit {
  readonly position: Vector3
  readonly target: Vector3
  /** World height that the camera shows at the target. */
  readonly visibleHeight: number
  readonly distance: number
}

export interface FitOptions {
  /** Width by height. */
  readonly aspect: number
  /** From the target to the camera. */
  readonly direction: Readonly<Vector3>
  readonly up: Readonly<Vector3>
  /** Size of the picture by size of what is in it. */
  readonly margin?: number
}

const isUsable = (...numbers: number[]) => numbers.every((number) => Number.isFinite(number) && number > 0)

/** Null when the points, the direction or the camera's lens leave nothing to fit. */
export function fitCameraToPoints(
  points: readonly Readonly<Vector3>[],
  camera: Camera,
  { aspect, direction, up, margin = 1.15 }: FitOptions,
): CameraFit | null {
  const backward = direction.clone().normalize()
  const right = new Vector3().crossVectors(up, backward)
  const placed = points.filter((point) => point.toArray().every(Number.isFinite))
  const origin = placed[0]
  if (!origin || isShifted(camera) || !isUsable(aspect) || !(margin >= 1) || !(right.lengthSq() > 1e-24))
    return null
  right.normalize()
  const upward = new Vector3().crossVectors(backward, right)

  // Relative to the first point: models stand far from the origin, and marks on them are small.
  const inView = placed.map((point) => {
    const offset = point.clone().sub(origin)
    return new Vector3(offset.dot(right), offset.dot(upward), offset.dot(backward))
  })
  const low = inView.reduce((least, point) => least.min(point), inView[0]!.clone())
  const high = inView.reduce((most, point) => most.max(point), inView[0]!.clone())
  const extent = high.clone().sub(low)
  const center = low.add(high).divideScalar(2)
  const target = origin
    .clone()
    .addScaledVector(right, center.x)
    .addScaledVector(upward, center.y)
    .addScaledVector(backward, center.z)
  const smallest = Math.max(
    1e-6,
    largestCoordinate(extent) * 1e-9,
    8 * doubleStep * largestCoordinate(target),
  )

  let visibleHeight = Math.max(extent.y, extent.x / aspect, 2 * smallest) * margin
  let distance = extent.z / 2 + visibleHeight + smallest
  if (camera instanceof PerspectiveCamera) {
    const slope = Math.tan((camera.fov * Math.PI) / 360) / camera.zoom
    const farEnough = ({ x, y, z }: Vector3) =>
      z + (margin * Math.max(Math.abs(x) / aspect, Math.abs(y))) / slope
    const distances = inView.map((point) => farEnough(point.sub(center)))
    distance = distances.reduce((most, one) => Math.max(most, one), extent.z / 2 + smallest) + smallest
    visibleHeight = 2 * distance * slope
  }
  const position = target.clone().addScaledVector(backward, distance)
  const found = isUsable(distance, visibleHeight) && position.toArray().every(Number.isFinite)
  return found ? { position, target, visibleHeight, distance } : null
}

/** The middle of such a camera's picture is not what it looks at. */
function isShifted(camera: Camera): boolean {
  if (camera instanceof PerspectiveCamera) return camera.view?.enabled === true || camera.filmOffset !== 0
  return !(camera instanceof OrthographicCamera) || camera.view?.enabled === true
}
