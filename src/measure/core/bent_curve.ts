import { Vector3 } from 'three'
import { areStepsOfArc } from '../../base/geometry/bends.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { sumOf } from '../../base/geometry/polyline.ts'
import type { CurveBend } from '../../base/model/curve_sides.ts'

/** In radians. Where a polyline turns by more from one step to the next, the curve may have a corner. */
const mostBend = 0.07

interface BentStep {
  readonly way: Vector3
  /** The axis around which the curve turns on its way, as long as the angle in radians. */
  readonly turn: Vector3
}

/**
 * The straight steps between points of a bent curve cut its arcs short: of a circle of 2 m by several tenths of a millimetre.
 * Each step is taken for an arc that turns as the steps around it do.
 */
function bentSteps(points: readonly Point3[]): BentStep[] {
  const ways = points
    .slice(1)
    .map((point, step) => new Vector3(...point).sub(new Vector3(...points[step]!)))
    .filter((way) => way.lengthSq() > 0)
  const turns = ways.slice(1).map((way, index) => {
    const before = ways[index]!
    const angle = before.angleTo(way)
    const isBend = angle <= mostBend && areStepsOfArc(before.length(), way.length())
    return isBend ? before.clone().cross(way).setLength(angle) : null
  })
  return ways.map((way, index) => {
    const around = [turns[index - 1], turns[index]].filter((turn) => turn instanceof Vector3)
    const turn = around.reduce((sum, one) => sum.add(one), new Vector3())
    return { way, turn: turn.divideScalar(Math.max(1, around.length)) }
  })
}

/** The length of a bent curve of which these points are known. */
export function bentLength(points: readonly Point3[]): number {
  return sumOf(
    bentSteps(points).map(({ way, turn }) => {
      const half = turn.length() / 2
      return way.length() * (half > 0 ? half / Math.sin(half) : 1)
    }),
  )
}

/** After a part of a bent step the curve lies beside it by `part * (1 - part)` times this. */
export function bulgeOfStep(points: readonly Vector3[], { start, steps }: CurveBend, step: number): Vector3 {
  const first = Math.max(start, step - 1)
  const last = Math.min(start + steps, step + 2)
  const around = bentSteps(points.slice(first, last + 1).map((point) => point.toArray()))
  // A point that is there twice leaves one step less; its neighbour bends alike.
  const { way, turn } = around[Math.min(step - first, around.length - 1)]!
  return way.clone().cross(turn).divideScalar(2)
}

/** The area between a bent part of a flat outline and the steps between its points; below 0 when it lies inside of them. */
export function areaBesideSteps(points: readonly Point3[], normal: Vector3): number {
  return sumOf(bentSteps(points).map(({ way, turn }) => (turn.dot(normal) * way.lengthSq()) / 12))
}
