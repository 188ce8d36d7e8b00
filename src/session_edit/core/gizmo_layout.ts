import { Vector3 } from 'three'
import { distanceToSegment } from '../../base/geometry/nearest_edge.ts'
import type { ScreenPoint } from '../../base/geometry/points.ts'

/**
 * The handles of the transform gizmo and where they stand. Arrows point along the three axes and the squares between two
 * of them lie beside; arcs and scale boxes have the other side, so that a thick finger finds room between them.
 *
 * One unit of length is `unitPx` on the screen at full size, whatever the distance of the camera.
 */

export type GizmoMode = 'translate' | 'rotate' | 'scale'
export type GizmoAxis = 'X' | 'Y' | 'Z' | 'XY' | 'YZ' | 'XZ' | 'XYZ'

export interface GizmoHandle {
  readonly mode: GizmoMode
  readonly axis: GizmoAxis
}

export const modeWords: Readonly<Record<GizmoMode, string>> = {
  translate: '移动',
  rotate: '旋转',
  scale: '缩放',
}

export const gizmoAxes = ['X', 'Y', 'Z'] as const
export const gizmoPlanes = ['XY', 'YZ', 'XZ'] as const

/** Of the view's height; never so little on a low screen that the handles lie on top of each other. */
export function unitPx(viewHeight: number): number {
  return Math.max(160, viewHeight * 0.2375)
}

export const arrow = { grip: 0.48, end: 0.7 }
export const square = { from: 0.16, to: 0.32 }
export const arcRadius = 0.45
/** Scale boxes stand on the faces of what is selected, but a thin panel's would all stand in the middle. */
export const nearestScaleBox = 0.3

const unitVectors = { X: new Vector3(1, 0, 0), Y: new Vector3(0, 1, 0), Z: new Vector3(0, 0, 1) }

/** The axes that a handle works along: one, two for a square, three for the box in the middle. */
export function vectorsOf(axis: GizmoAxis): Vector3[] {
  return [...axis].map((letter) => unitVectors[letter as 'X'].clone())
}

/** The axis that an arrow, arc or box works along, and the one that a square faces. */
export function mainVectorOf(axis: GizmoAxis): Vector3 {
  const [first, second] = vectorsOf(axis)
  return second ? first!.cross(second) : first!
}

/** The two axes of an arc's plane. */
function arcVectorsOf(axis: GizmoAxis): [Vector3, Vector3] {
  const others = gizmoAxes.filter((other) => other !== axis).map((other) => unitVectors[other].clone())
  return others as [Vector3, Vector3]
}

/** The part of a handle that answers to a press: a point, or a row of them. `scaleBoxes`: their distances. */
export function gripOf({ mode, axis }: GizmoHandle, scaleBoxes: Vector3): Vector3[] {
  if (axis === 'XYZ') return [new Vector3()]
  if (mode === 'rotate') return arcPoints(axis, 8)
  const [first, second] = vectorsOf(axis)
  if (second) return [first!.add(second).multiplyScalar((square.from + square.to) / 2)]
  if (mode === 'scale') return [first!.multiply(scaleBoxes).negate()]
  return [first!.clone().multiplyScalar(arrow.grip), first!.multiplyScalar(arrow.end)]
}

/** A quarter of the circle around an axis, between the negative halves of the two others. */
export function arcPoints(axis: GizmoAxis, steps: number): Vector3[] {
  const [first, second] = arcVectorsOf(axis)
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = (step / steps) * (Math.PI / 2)
    return new Vector3()
      .addScaledVector(first, -arcRadius * Math.cos(angle))
      .addScaledVector(second, -arcRadius * Math.sin(angle))
  })
}

/** Half the width of a handle's drawing, in pixels: so near the finger lies on it. */
const onHandlePx = 10
/** Who wears gloves hits beside it. */
const reachPx: Readonly<Record<string, number>> = { mouse: 10, pen: 14, touch: 26 }
const priority: readonly GizmoMode[] = ['scale', 'translate', 'rotate']

export interface GripOnScreen {
  readonly handle: GizmoHandle
  readonly points: readonly ScreenPoint[]
}

/** The handle that a press means: the nearest within reach; of several under the finger scale, then move, then turn. */
export function pickHandle(
  grips: readonly GripOnScreen[],
  press: ScreenPoint,
  pointerType: string,
): GizmoHandle | null {
  const near = grips
    .map(({ handle, points }) => ({ handle, distance: distanceTo(points, press) }))
    .filter(({ distance }) => distance <= (reachPx[pointerType] ?? reachPx['touch']!))
    .map(({ handle, distance }) => ({ handle, distance: Math.max(onHandlePx, distance) }))
  near.sort(
    (one, other) =>
      one.distance - other.distance ||
      priority.indexOf(one.handle.mode) - priority.indexOf(other.handle.mode),
  )
  return near[0]?.handle ?? null
}

function distanceTo(points: readonly ScreenPoint[], place: ScreenPoint): number {
  const steps = points.map((point, index) => distanceToSegment(place, points[Math.max(0, index - 1)]!, point))
  return Math.min(...steps)
}
