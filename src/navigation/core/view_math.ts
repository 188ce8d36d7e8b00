import { type PerspectiveCamera, Vector3 } from 'three'
import { viewDirections, worldUp } from '../../base/view/view_directions.ts'
import { axisAlignedViews, VIEW_KEYS, type ViewKey } from '../../base/view/view_keys.ts'

/** Makes a camera that may turn freely look at the target, from this distance on the side of a point. */
export function placeFreeCamera(
  camera: PerspectiveCamera,
  target: Readonly<Vector3>,
  sidePoint: Readonly<Vector3>,
  distance: number,
) {
  const toCamera = sidePoint.clone().sub(target)
  if (toCamera.lengthSq() < 1e-16) toCamera.copy(viewDirections.iso.direction)
  camera.up.copy(worldUp)
  camera.position.copy(target).addScaledVector(toCamera.normalize(), distance)
  camera.lookAt(target)
}

type Triple = readonly (number | null | undefined)[]
type Coordinates = Triple | { readonly x?: number; readonly y?: number; readonly z?: number }

function components(value: Coordinates | null | undefined): (number | null | undefined)[] {
  if (!value) return []
  if ('x' in value || 'y' in value || 'z' in value) return [value.x, value.y, value.z]
  return Array.from(value as Triple)
}

/** A unit vector; directions without a length become the one of the iso preset. */
export function normalizeViewDirection(value: Coordinates | null | undefined): Vector3 {
  const [x, y, z] = components(value).map((part) => (Number.isFinite(part) ? (part as number) : 0))
  const direction = new Vector3(x ?? 0, y ?? 0, z ?? 0)
  const length = direction.length()
  return length < 1e-12 ? viewDirections.iso.direction.clone() : direction.divideScalar(length)
}

/** The reading core's number for a coordinate that the file leaves unset. It is finite and would pass for a place. */
const unsetCoordinate = -1.23432101234321e308

/** Where a camera of the file looks from; null when its points are missing or on one spot. */
export function viewFromTwoPoints(
  location: Coordinates | null | undefined,
  target: Coordinates | null | undefined,
): { location: Vector3; target: Vector3; direction: Vector3 } | null {
  const [from, to] = [toPoint(location), toPoint(target)]
  if (!from || !to) return null
  const direction = from.clone().sub(to)
  const length = direction.length()
  if (length < 1e-9) return null
  return { location: from, target: to, direction: direction.divideScalar(length) }
}

/** A point of the file; null unless all of it is set. */
export function toPoint(value: Coordinates | null | undefined): Vector3 | null {
  const [x, y, z] = components(value)
  const usable = [x, y, z].every(
    (part) => typeof part === 'number' && Number.isFinite(part) && part > unsetCoordinate / 2,
  )
  return usable ? new Vector3(x!, y!, z!) : null
}

/** Nearer to the vertical than this, in radians, a view shows the model from straight above or below. */
const steepestLean = 1e-4

/**
 * The up vector of a camera leans back as the camera looks down, and a drag about it would tip the building over. Where the
 * horizon is level the world's up shows the same picture, and the view turns about that. From straight above it would leave
 * open which way the picture is turned, so the camera moves a hair to the side. `up` is a unit vector.
 */
export function standUpright(
  position: Readonly<Vector3>,
  target: Readonly<Vector3>,
  up: Readonly<Vector3>,
): { position: Vector3; up: Vector3 } {
  const toCamera = position.clone().sub(target)
  const distance = toCamera.length()
  const isSteep = Math.hypot(toCamera.x, toCamera.y) < steepestLean * distance
  const slope = up.clone().cross(toCamera).z / distance
  if (!isSteep && (Math.abs(slope) > 1e-3 || up.z < 0)) return { position: position.clone(), up: up.clone() }
  const aside = isSteep ? -Math.sign(toCamera.z) * steepestLean * distance : 0
  return {
    position: position.clone().add(new Vector3(up.x, up.y, 0).multiplyScalar(aside)),
    up: worldUp.clone(),
  }
}

/** A view that leans less than this from an axis, as a cosine, was meant to look along it. */
const alongAxis = 1 - 1e-6

/** The preset along which a parallel view looks, and what is up on its picture; null when it looks from any other side. */
export function planOf(view: {
  readonly projection: 'orthographic' | 'perspective'
  readonly position: Triple
  readonly target: Triple
  readonly up: Triple
}): { preset: ViewKey; up: Vector3 } | null {
  const line = viewFromTwoPoints(view.position, view.target)
  if (view.projection !== 'orthographic' || !line) return null
  const preset = VIEW_KEYS.find(
    (key) => axisAlignedViews.has(key) && viewDirections[key].direction.dot(line.direction) > alongAxis,
  )
  if (!preset) return null
  const up = (toPoint(view.up) ?? new Vector3()).projectOnPlane(line.direction)
  // Records without an up vector of their own hold the world's, which lies along a view from above.
  if (up.length() < 1e-6) return { preset, up: viewDirections[preset].up.clone() }
  return { preset, up: up.projectOnPlane(viewDirections[preset].direction).normalize() }
}

export type OneFingerAction = 'rotate' | 'pan' | 'none'

/** What fingers and mouse buttons do in a view. Two fingers always zoom and move, so do the other mouse buttons. */
export interface ViewControlMapping {
  readonly view: ViewKey
  readonly fixed: boolean
  readonly enableDamping: boolean
  readonly enableRotate: boolean
  /** Of one finger and of the left mouse button. */
  readonly oneFingerAction: OneFingerAction
}

export function viewControlMapping(
  view: string | null | undefined,
  { drawing = false } = {},
): ViewControlMapping {
  const fixed = axisAlignedViews.has(view ?? '')
  return {
    view: fixed ? (view as ViewKey) : 'iso',
    fixed,
    enableDamping: !fixed,
    enableRotate: !fixed,
    oneFingerAction: drawing ? 'none' : fixed ? 'pan' : 'rotate',
  }
}

const degrees = (radians: number) => (radians * 180) / Math.PI
const asFieldOfView = (angle: number) => Math.min(100, Math.max(10, angle))

/**
 * The vertical field of view for a camera of the file, which states half the angle of its lens. On an upright screen the
 * angle belongs to the width, or the sides of the picture would be cut off.
 */
export function fileLensAngleToFov(halfAngle: number, aspect: number, zoom = 1): number {
  const upright = aspect > 0 && aspect < 1 && halfAngle < Math.PI / 2 && zoom === 1
  return asFieldOfView(degrees(2 * (upright ? Math.atan(Math.tan(halfAngle) / aspect) : halfAngle)))
}
