import { type Intersection, type Mesh, Vector3 } from 'three'
import { type EdgeGraph, edgeGraphOf, walkEdgeChain } from '../../base/geometry/edge_graph.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { distanceBetween } from '../../base/geometry/polyline.ts'

/** The wall of a round post, rod or pipe, between its two rims. In the mesh's own coordinates. */
export interface RoundWall {
  readonly rims: readonly [Rim, Rim]
}

interface Rim {
  readonly center: Vector3
  readonly radius: number
  /** Square to its plane. */
  readonly normal: Vector3
  readonly points: readonly Point3[]
}

/** As a part of its radius, so far a rim may be out of round. */
const mostUneven = 5e-3

/** As far as posts are cut square. */
const parallelCosine = 1 - 1e-4

/** By the sides around a face, which are listed once. */
const walls = new WeakMap<EdgeGraph['edges'], RoundWall | null>()

/** The round wall that a ray hit; null for any other face. */
export function roundWallAt({ object, faceIndex }: Intersection): RoundWall | null {
  const graph = edgeGraphOf(object as Mesh)
  const sides = graph?.edgesAround(faceIndex ?? -1)
  if (!sides) return null
  const known = walls.get(sides)
  if (known !== undefined) return known
  const wall = wallBetween(rimsAmong(graph!, sides))
  walls.set(sides, wall)
  return wall
}

function rimsAmong(graph: EdgeGraph, sides: EdgeGraph['edges']): Rim[] {
  const rims: Rim[] = []
  const left = new Set(sides)
  for (const side of left) {
    const { points, sides: own } = walkEdgeChain(graph, side)
    for (const walked of own) left.delete(walked)
    const rim = rimThrough(points)
    if (rim) rims.push(rim)
  }
  return rims
}

/** Of a closed way on a circle. However few its steps are, it is round: the face along it has no crease. */
function rimThrough(points: readonly Point3[]): Rim | null {
  const count = points.length - 1
  if (count < 6 || distanceBetween(points[0]!, points[count]!) > 0) return null
  const [start, toNext, toLast] = [0, count / 3, (2 * count) / 3].map(
    (at) => new Vector3(...points[Math.round(at)]!),
  ) as [Vector3, Vector3, Vector3]
  toNext.sub(start)
  toLast.sub(start)
  const normal = toNext.clone().cross(toLast)
  const toCenter = normal
    .clone()
    .cross(toNext)
    .multiplyScalar(toLast.lengthSq())
    .add(toLast.clone().cross(normal).multiplyScalar(toNext.lengthSq()))
    .divideScalar(2 * normal.lengthSq())
  const center = start.clone().add(toCenter)
  const radius = toCenter.length()
  const isRound = points.every(
    (point) => Math.abs(center.distanceTo(new Vector3(...point)) - radius) <= mostUneven * radius,
  )
  return isRound ? { center, radius, normal: normal.normalize(), points } : null
}

function wallBetween([first, ...others]: readonly Rim[]): RoundWall | null {
  const opposite = others.find(({ center, normal }) => {
    const way = center.clone().sub(first!.center).normalize()
    return [first!.normal, normal].every((axis) => Math.abs(axis.dot(way)) > parallelCosine)
  })
  return opposite ? { rims: [first!, opposite] } : null
}
