import { Matrix4, Plane, Quaternion, type Ray, Vector3 } from 'three'
import type { ScreenPoint } from '../../base/geometry/points.ts'
import { arcRadius, type GizmoAxis, type GizmoHandle, mainVectorOf } from './gizmo_layout.ts'

/** How the pivot moves with a handle, by a typed amount or by a drag. The selection then moves as the pivot did. */

/** Below this cosine between an arc's axis and the view the finger moves along the arc's edge. */
const edgeOn = 0.2
const smallestFactor = 0.01
const quarterTurn = Math.PI / 2
/** So far to the upper right, in pixels, doubles the size. */
const doublingPx = 120

/** A handle that was taken hold of. */
export interface HandleGrip {
  readonly handle: GizmoHandle
  readonly startPivot: Matrix4
  readonly isLocal: boolean
  readonly ray: Ray
  readonly place: ScreenPoint
  /** World units of one unit of the gizmo. */
  readonly gizmoUnit: number
  /** How far from the pivot the scale handle stood, in world units. */
  readonly scaleBoxDistance: number
}

/** The pivot after a move by model units, a turn by radians or a scaling by a factor, along or about the handle's axis. */
export function movedPivot(
  startPivot: Matrix4,
  { mode, axis }: GizmoHandle,
  amount: number,
  isLocal: boolean,
): Matrix4 {
  if (mode === 'scale') {
    const factor = (letter: string) => (axis.includes(letter) ? amount : 1)
    return startPivot.clone().scale(new Vector3(factor('X'), factor('Y'), factor('Z')))
  }
  const direction = worldAxis(startPivot, axis, isLocal)
  if (mode === 'translate') return shifted(startPivot, direction.multiplyScalar(amount))
  const center = new Vector3().setFromMatrixPosition(startPivot)
  return shifted(startPivot, center.clone().negate())
    .premultiply(new Matrix4().makeRotationAxis(direction, amount))
    .premultiply(new Matrix4().makeTranslation(center))
}

/** The pivot while a handle is dragged; none while the finger is where the handle cannot follow. */
export function draggedPivot(
  grip: HandleGrip,
  ray: Ray,
  place: ScreenPoint,
  turnsInQuarters: boolean,
): Matrix4 | null {
  const { handle, startPivot, isLocal } = grip
  const center = new Vector3().setFromMatrixPosition(startPivot)
  const axis = worldAxis(startPivot, handle.axis, isLocal || handle.mode === 'scale')
  if (handle.axis.length === 2) {
    const plane = new Plane().setFromNormalAndCoplanarPoint(axis, center)
    const [from, to] = [grip.ray, ray].map((given) => given.intersectPlane(plane, new Vector3()))
    return from && to ? shifted(startPivot, to.sub(from)) : null
  }
  const amount =
    handle.axis === 'XYZ'
      ? 2 ** ((place.x - grip.place.x + grip.place.y - place.y) / Math.SQRT2 / doublingPx)
      : handle.mode === 'rotate'
        ? turnOf(grip, ray, center, axis, turnsInQuarters)
        : travelOf(grip, ray, center, axis)
  return amount === null ? null : movedPivot(startPivot, handle, amount, isLocal)
}

/** A distance for an arrow, a factor for a scale handle: it stands on the negative side, and outward is larger. */
function travelOf(grip: HandleGrip, ray: Ray, center: Vector3, axis: Vector3): number | null {
  const from = placeOnAxis(grip.ray, center, axis)
  const to = placeOnAxis(ray, center, axis)
  if (from === null || to === null) return null
  if (grip.handle.mode === 'translate') return to - from
  return Math.max(smallestFactor, 1 - (to - from) / grip.scaleBoxDistance)
}

/** How far along the axis the ray passes closest by; none when that lies behind the eye. */
function placeOnAxis({ origin, direction }: Ray, center: Vector3, axis: Vector3): number | null {
  const offset = center.clone().sub(origin)
  const along = direction.dot(axis)
  const square = 1 - along * along
  if (square < 1e-8) return null
  const place = (along * direction.dot(offset) - axis.dot(offset)) / square
  const depth = direction.dot(offset) + place * along
  return depth > 0 ? place : null
}

function turnOf(
  grip: HandleGrip,
  ray: Ray,
  center: Vector3,
  axis: Vector3,
  inQuarters: boolean,
): number | null {
  const eye = grip.ray.direction.clone().negate()
  const isEdgeOn = Math.abs(axis.dot(eye)) < edgeOn
  const plane = new Plane().setFromNormalAndCoplanarPoint(isEdgeOn ? eye : axis, center)
  const [from, to] = [grip.ray, ray].map((given) => given.intersectPlane(plane, new Vector3())?.sub(center))
  if (!from || !to) return null
  const angle = isEdgeOn
    ? to.sub(from).dot(axis.clone().cross(eye).normalize()) / (arcRadius * grip.gizmoUnit)
    : Math.atan2(from.clone().cross(to).dot(axis), from.dot(to))
  return inQuarters ? Math.round(angle / quarterTurn) * quarterTurn : angle
}

function worldAxis(startPivot: Matrix4, axis: GizmoAxis, isLocal: boolean): Vector3 {
  const direction = mainVectorOf(axis)
  if (!isLocal) return direction
  const rotation = new Quaternion()
  startPivot.decompose(new Vector3(), rotation, new Vector3())
  return direction.applyQuaternion(rotation)
}

function shifted(matrix: Matrix4, by: Vector3): Matrix4 {
  return matrix.clone().premultiply(new Matrix4().makeTranslation(by))
}
