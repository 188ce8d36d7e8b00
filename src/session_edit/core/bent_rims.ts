import { type Box3, type Line, type Mesh, Vector3 } from 'three'
import { areStepsOfArc, bendAt } from '../../base/geometry/bends.ts'
import { fileEdgesOf } from '../../base/geometry/file_edges.ts'
import type { PlaneBasis } from '../../base/geometry/plane_basis.ts'
import { bendsOf } from '../../base/model/curve_sides.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { dataOf } from '../../base/model/object_data.ts'

/** In radians. What turns by more from one step to the next has a corner. */
const mostBend = 0.1

/** A tube reaches beyond its facets, and an arc beyond its steps: the box grows to where their true curves turn back. */
export function growToBends(box: Box3, frame: PlaneBasis, bentPaths: readonly Vector3[][]) {
  for (const path of bentPaths) {
    const isRing = path[0]!.distanceTo(path.at(-1)!) === 0
    const way = isRing ? [...path, path[1]!] : path
    for (const side of ['x', 'y', 'z'] as const) {
      const axis = frame[side]
      const [low, high] = [-1, 1].map((sense) => farthestAlong(way, axis, sense)) as [number, number]
      box.min[side] = Math.min(box.min[side], turnBeside(way, low, axis))
      box.max[side] = Math.max(box.max[side], turnBeside(way, high, axis))
    }
  }
}

/** The number of a point that has others on both sides, if one of them is as far. */
function farthestAlong(way: readonly Vector3[], axis: Vector3, sense: number): number {
  let [found, farthest] = [0, Number.NEGATIVE_INFINITY]
  for (const [at, point] of way.entries()) {
    const place = sense * point.dot(axis)
    if (place < farthest || (place === farthest && found > 0)) continue
    found = at
    farthest = place
  }
  return found
}

/** How far a curve gets beside one of its points, by the parabola through it and the next ones. */
function turnBeside(way: readonly Vector3[], at: number, axis: Vector3): number {
  const [last, point, next] = [way[at - 1], way[at]!, way[at + 1]]
  const place = point.dot(axis)
  if (!last || !next) return place
  const [back, ahead] = [last.distanceTo(point), next.distanceTo(point)]
  if (!areStepsOfArc(back, ahead) || bendAt(last, point, next) > mostBend) return place
  const [before, after] = [last.dot(axis) - place, next.dot(axis) - place]
  const bend = (after / ahead + before / back) / (ahead + back)
  const slope = bend * back - before / back
  return bend === 0 ? place : place - slope ** 2 / (4 * bend)
}

/** The arcs and free curves of an object, rims of surfaces too, in points of the world. */
export function bentPathsOf(object: Mesh): Vector3[][] {
  if ('isLine' in object) {
    if ('isLineSegments' in object) return []
    const line = object as unknown as Line
    const bends = bendsOf(line)
    const points = bends.length > 0 ? readLineWorldPoints(line) : []
    return bends
      .map(({ start, steps }) => points.slice(start, start + steps + 1))
      .filter(({ length }) => length > 2)
  }
  // A face taken out of its polysurface still has the edges of the whole.
  if (!object.isMesh || dataOf(object).sourceBrepFaceIndex !== undefined) return []
  return (fileEdgesOf(object.geometry) ?? [])
    .filter(({ isStraight }) => !isStraight)
    .map(({ points }) => points.map((point) => new Vector3(...point).applyMatrix4(object.matrixWorld)))
}
