import { type Box3, type Camera, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { halfExtentAlong } from '../../base/view/camera_math.ts'

export type AlignmentKey =
  'align-left' | 'align-right' | 'align-top' | 'align-bottom' | 'distribute-x' | 'distribute-y'

type Axes = Readonly<Record<'xAxis' | 'yAxis' | 'zAxis', Point3>>

const sidewaysKeys: ReadonlySet<AlignmentKey> = new Set(['align-left', 'align-right', 'distribute-x'])

/** A plane that is seen at a smaller slope looks like a line. */
const smallestSlope = 0.1

export function isSeenFromEdge({ zAxis }: Axes, camera: Camera): boolean {
  return Math.abs(camera.getWorldDirection(new Vector3()).dot(new Vector3(...zAxis))) < smallestSlope
}

/**
 * The workplane's X or Y. Who sees the plane from its edge, as in front of a façade, means right or up in the view: that is the
 * axis which comes closest.
 */
export function alignmentAxis(key: AlignmentKey, workplane: Axes, camera: Camera): Vector3 {
  const isSideways = sidewaysKeys.has(key)
  const axes = [workplane.xAxis, workplane.yAxis, workplane.zAxis].map((axis) => new Vector3(...axis))
  if (!isSeenFromEdge(workplane, camera)) return axes[isSideways ? 0 : 1]!
  const meant = new Vector3().setFromMatrixColumn(camera.matrixWorld, isSideways ? 0 : 1)
  const shareOf = (axis: Vector3) => Math.abs(axis.dot(meant))
  const closest = axes.reduce((best, axis) => (shareOf(axis) > shareOf(best) ? axis : best))
  return closest.dot(meant) < 0 ? closest.negate() : closest
}

interface Extent {
  readonly min: number
  readonly max: number
}

/** How far a box reaches along a direction of length 1. */
export function extentAlong(box: Box3, axis: Vector3): Extent {
  const middle = box.getCenter(new Vector3()).dot(axis)
  const half = halfExtentAlong(box, axis)
  return { min: middle - half, max: middle + half }
}

/** How far each object moves along the axis of the command. */
export function alignmentMoves(key: AlignmentKey, extents: readonly Extent[]): number[] {
  switch (key) {
    case 'align-left':
    case 'align-bottom': {
      const target = Math.min(...extents.map(({ min }) => min))
      return extents.map(({ min }) => target - min)
    }
    case 'align-right':
    case 'align-top': {
      const target = Math.max(...extents.map(({ max }) => max))
      return extents.map(({ max }) => target - max)
    }
    default:
      return distributionMoves(extents.map(({ min, max }) => (min + max) / 2))
  }
}

/** The outermost two stay; the middles of the others come to stand at equal distances between them. */
function distributionMoves(middles: readonly number[]): number[] {
  const order = middles.map((_, index) => index).sort((a, b) => middles[a]! - middles[b]!)
  const first = middles[order[0]!]!
  const step = (middles[order.at(-1)!]! - first) / (middles.length - 1)
  const moves = middles.map(() => 0)
  order.forEach((index, place) => {
    moves[index] = first + step * place - middles[index]!
  })
  return moves
}
