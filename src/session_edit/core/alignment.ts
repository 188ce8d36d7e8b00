import { type Box3, Vector3 } from 'three'
import { halfExtentAlong } from '../../base/view/camera_math.ts'

export type AlignmentKey =
  'align-left' | 'align-right' | 'align-top' | 'align-bottom' | 'distribute-x' | 'distribute-y'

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
