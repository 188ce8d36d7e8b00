import { type Box3, type Camera, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'
import { doubleStep, halfExtentAlong, largestCoordinate } from '../../base/view/camera_math.ts'
import { type PicturePart, wholePicture } from '../../base/view/picture_parts.ts'

/** Where a camera must stand so that something is in the free part of its picture, as large as possible. */
export interface CameraFit {
  readonly position: Vector3
  /** In the middle of the picture, as deep as the middle of what is framed. */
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
  /** Size of the free part by size of what is in it. */
  readonly margin?: number
  /** The parts of the picture that nothing lies over. One of them is filled. */
  readonly parts?: readonly PicturePart[]
}

const isUsable = (...numbers: number[]) => numbers.every((number) => Number.isFinite(number) && number > 0)

/** A parallel camera stands so many times the box's diagonal away. */
const parallelDistance = 2.25

/** In perspective the sphere around the box is fitted, so that the view can be turned without losing any of it. */
export function fitCameraToBox(
  box: Box3,
  camera: Camera,
  { aspect, direction, up, margin = 1.12, parts = wholePicture }: FitOptions,
): CameraFit {
  const frame = viewFrame(direction, up)
  const middle = box.getCenter(new Vector3())
  const radius = Math.max(box.min.distanceTo(box.max) / 2, 0.001)
  if (camera instanceof PerspectiveCamera) {
    const slope = lensSlope(camera)
    const reach = (_axis: Axis, _side: Side, edge: number) => margin * radius * Math.hypot(1, edge)
    const { size: distance, ...shift } = placeInParts(parts, slope, aspect, reach)
    return fitAt(middle, frame, shift, distance, 2 * distance * slope)
  }
  const halves = { x: halfExtentAlong(box, frame.right), y: halfExtentAlong(box, frame.upward) }
  const reach = (axis: Axis) => margin * Math.max(halves[axis], radius * 1e-4)
  const { size: visibleHeight, ...shift } = placeInParts(parts, 0.5, aspect, reach)
  return fitAt(middle, frame, shift, 2 * radius * parallelDistance, visibleHeight)
}

/** Null when the points, the direction or the camera's lens leave nothing to fit. */
export function fitCameraToPoints(
  points: readonly Readonly<Vector3>[],
  camera: Camera,
  { aspect, direction, up, margin = 1.15, parts = wholePicture }: FitOptions,
): CameraFit | null {
  const frame = viewFrame(direction, up)
  const placed = points.filter((point) => point.toArray().every(Number.isFinite))
  const origin = placed[0]
  if (!origin || isShifted(camera) || !isUsable(aspect) || !(margin >= 1) || !(frame.right.lengthSq() > 0.5))
    return null

  // Relative to the first point: models stand far from the origin, and marks on them are small.
  const inView = placed.map((point) => {
    const offset = point.clone().sub(origin)
    return new Vector3(offset.dot(frame.right), offset.dot(frame.upward), offset.dot(frame.backward))
  })
  const low = inView.reduce((least, point) => least.min(point), inView[0]!.clone())
  const high = inView.reduce((most, point) => most.max(point), inView[0]!.clone())
  const extent = high.clone().sub(low)
  const center = low.add(high).divideScalar(2)
  const middle = along(frame, origin, center)
  const smallest = Math.max(
    1e-6,
    largestCoordinate(extent) * 1e-9,
    8 * doubleStep * largestCoordinate(middle),
  )
  for (const point of inView) point.sub(center)

  const isPerspective = camera instanceof PerspectiveCamera
  const reach = (axis: Axis, side: Side, edge: number) =>
    inView.reduce(
      (most, point) => Math.max(most, side * (point[axis] + (isPerspective ? edge * point.z : 0))),
      smallest,
    )
  const slope = isPerspective ? lensSlope(camera) : 0.5
  const { size, ...shift } = placeInParts(
    parts.map((part) => withAir(part, margin)),
    slope,
    aspect,
    reach,
  )
  const distance = isPerspective ? Math.max(size, extent.z / 2 + smallest) + smallest : extent.z / 2 + size
  const fit = fitAt(middle, frame, shift, distance, isPerspective ? 2 * distance * slope : size)
  const isFound = isUsable(fit.distance, fit.visibleHeight) && fit.position.toArray().every(Number.isFinite)
  return isFound ? fit : null
}

interface ViewFrame {
  readonly right: Vector3
  readonly upward: Vector3
  /** From the target to the camera. */
  readonly backward: Vector3
}

function viewFrame(direction: Readonly<Vector3>, up: Readonly<Vector3>): ViewFrame {
  const backward = direction.clone().normalize()
  const right = new Vector3().crossVectors(up, backward).normalize()
  return { right, upward: new Vector3().crossVectors(backward, right), backward }
}

function along({ right, upward, backward }: ViewFrame, start: Readonly<Vector3>, way: Readonly<Vector3>) {
  return start
    .clone()
    .addScaledVector(right, way.x)
    .addScaledVector(upward, way.y)
    .addScaledVector(backward, way.z)
}

/** How far a perspective camera sees upward at a distance of 1. */
function lensSlope({ fov, zoom }: PerspectiveCamera): number {
  return Math.tan((fov * Math.PI) / 360) / Math.max(zoom || 1, 1e-6)
}

type Axis = 'x' | 'y'
type Side = -1 | 1

/**
 * How far something reaches from its middle toward a side of the picture. In perspective that side leans outward by `edge`
 * for each unit of depth, and what stands nearer to the camera reaches farther.
 */
type Reach = (axis: Axis, side: Side, edge: number) => number

interface Place {
  /** Distance of a perspective camera, visible height of a parallel one. */
  readonly size: number
  /** From the middle of the picture to the middle of what is in it, in model units. */
  readonly x: number
  readonly y: number
}

function withAir({ left, right, bottom, top }: PicturePart, margin: number): PicturePart {
  const [x, y] = [(left + right) / 2, (bottom + top) / 2]
  const [halfWidth, halfHeight] = [(right - left) / 2 / margin, (top - bottom) / 2 / margin]
  return { left: x - halfWidth, right: x + halfWidth, bottom: y - halfHeight, top: y + halfHeight }
}

/** A larger picture is worth a small step aside: the view turns about its middle, and what stands there stays in sight. */
const cost = ({ size, x, y }: Place) => size + Math.hypot(x, y)

function placeInParts(parts: readonly PicturePart[], slope: number, aspect: number, reach: Reach): Place {
  const places = parts.map(({ left, right, bottom, top }) => {
    const across = placeBetween(left * slope * aspect, right * slope * aspect, 'x', reach)
    const upward = placeBetween(bottom * slope, top * slope, 'y', reach)
    const size = Math.max(across.smallest, upward.smallest)
    return { size, x: across.shiftAt(size), y: upward.shiftAt(size) }
  })
  return places.reduce((best, place) => (cost(place) < cost(best) ? place : best))
}

function placeBetween(from: number, to: number, axis: Axis, reach: Reach) {
  const [back, ahead] = [reach(axis, -1, from), reach(axis, 1, to)]
  return {
    smallest: (back + ahead) / (to - from),
    /** Only as far from the middle as it must be. */
    shiftAt(size: number): number {
      const shift = Math.min(Math.max(0, from * size + back), to * size - ahead)
      return Math.abs(shift) > 1e-9 * size ? shift : 0
    },
  }
}

function fitAt(
  middle: Readonly<Vector3>,
  frame: ViewFrame,
  { x, y }: { x: number; y: number },
  distance: number,
  visibleHeight: number,
): CameraFit {
  const target = along(frame, middle, new Vector3(-x, -y, 0))
  const position = target.clone().addScaledVector(frame.backward, distance)
  return { position, target, visibleHeight, distance }
}

/** The middle of such a camera's picture is not what it looks at. */
function isShifted(camera: Camera): boolean {
  if (camera instanceof PerspectiveCamera) return camera.view?.enabled === true || camera.filmOffset !== 0
  return !(camera instanceof OrthographicCamera) || camera.view?.enabled === true
}
