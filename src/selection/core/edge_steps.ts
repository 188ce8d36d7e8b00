import { type Line, type Mesh, Vector3 } from 'three'
import { bendAt, leastBend as leastCornerBend } from '../../base/geometry/bends.ts'
import type { EdgeLines } from '../../base/geometry/feature_edges.ts'
import { type FileEdge, fileEdgeAlong } from '../../base/geometry/file_edges.ts'
import { isSharpLine } from '../../base/geometry/mesh_outline.ts'
import { distanceToPolyline, meetsItself } from '../../base/geometry/polyline.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { dataOf } from '../../base/model/object_data.ts'

/** In radians. What turns more from step to step is a polygon, unless the file has a bend there. */
const mostBend = (15.5 * Math.PI) / 180

/** What turns less is straight: another edge that ends there makes it a corner. */
const leastBend = Math.PI / 180

/** A step of a bend passes beside its middle by more, as a part of the step's length. */
const leastBulge = 5e-3

/** Points so close together, as a part of the mesh's size, are one. */
const samePlace = 1e-6

/** A round edge is drawn in straight steps, a long one sometimes, too: where two of them meet is no corner that anybody sees. */
export function isBetweenSteps(mesh: Mesh, lines: EdgeLines, worldPoint: readonly number[]): boolean {
  const place = mesh.worldToLocal(new Vector3(...worldPoint))
  // However finely a face is divided, nobody sees that. Only a mesh may have corners without an edge, where it is hardly folded.
  if (endsBeside(mesh, lines, place).length === 0) return dataOf(mesh).objectType !== 'Mesh' || isFlat(mesh)
  const { bend, ends } = straightestThrough(place)
  const [before, after] = ends.map((end) => bendCutShort(mesh, place, end))
  if (before && before === after) return !hasCornerAt(before, place)
  return bend <= mostBend && ends.some((next) => isAlike(straightestThrough(next).bend, bend))

  /** Of the edges that meet in a point the two that bend least. On a round edge the seam of its wall may end there, too. */
  function straightestThrough(corner: Vector3): { bend: number; ends: readonly Vector3[] } {
    const all = endsBeside(mesh, lines, corner)
    let way = { bend: Number.POSITIVE_INFINITY, ends: [] as Vector3[] }
    for (const [index, end] of all.entries()) {
      for (const next of all.slice(index + 1)) {
        const bend = bendAt(end, corner, next)
        if (bend < way.bend) way = { bend, ends: [end, next] }
      }
    }
    return all.length > 2 && way.bend < leastBend ? { bend: Number.POSITIVE_INFINITY, ends: [] } : way
  }
}

/** The bent edge of the file that a step is drawn for, however coarsely; null also for the straight sides of one with corners. */
function bendCutShort(mesh: Mesh, from: Vector3, to: Vector3): FileEdge | null {
  const edge = fileEdgeAlong(mesh, { from: from.toArray(), to: to.toArray() })
  if (!edge || edge.isStraight) return null
  const middle = from.clone().lerp(to, 0.5)
  return distanceToPolyline(edge.points, middle) > leastBulge * from.distanceTo(to) ? edge : null
}

/** Whether an edge of the file has a corner of its own at a place, as a closed one may have where it begins. */
function hasCornerAt({ points, reach }: FileEdge, place: Vector3): boolean {
  const way = points.map((point) => new Vector3(...point))
  if (meetsItself(way)) way.push(way[1]!)
  return way
    .slice(1, -1)
    .some(
      (corner, at) => corner.distanceTo(place) <= reach && bendAt(way[at]!, corner, way[at + 2]!) > mostBend,
    )
}

const isAlike = (bend: number, other: number) => Math.abs(bend - other) <= other / 4 + 1e-3

/** A step of a round edge cuts its arc short. A straight edge isn't one, though it may end where such steps begin. */
export function isOnRoundEdge(mesh: Mesh, lines: EdgeLines, step: readonly [Vector3, Vector3]): boolean {
  const [from, to] = step.map((end) => mesh.worldToLocal(end.clone())) as [Vector3, Vector3]
  if (bendCutShort(mesh, from, to)) return true
  return [
    [from, to],
    [to, from],
  ].some(
    ([start, end]) =>
      isBetweenSteps(mesh, lines, mesh.localToWorld(end!.clone()).toArray()) &&
      endsBeside(mesh, lines, end!).some((next) => turnsRound(start!, end!, next)),
  )
}

/** The same of a line. */
export function isOnRoundLine(line: Line, [from, to]: readonly [Vector3, Vector3]): boolean {
  const points = readLineWorldPoints(line)
  const at = points.findIndex((point) => point.equals(from))
  const [before, after] = [points[at - 1], points[at + 2]]
  return Boolean(
    (before && turnsRound(to, from, before, leastCornerBend)) ||
      (after && turnsRound(from, to, after, leastCornerBend)),
  )
}

/** Whether a step goes on in another one about as long, and not straight on. */
function turnsRound(start: Vector3, end: Vector3, next: Vector3, most = mostBend): boolean {
  const bend = bendAt(start, end, next)
  return bend > 1e-3 && bend <= most && end.distanceTo(next) > start.distanceTo(end) / 2
}

/** Which ways the edges of a mesh lead from one of its corners, in the world. */
export function waysFromCorner(mesh: Mesh, lines: EdgeLines, worldPoint: readonly number[]): Vector3[] {
  const corner = new Vector3(...worldPoint)
  return endsBeside(mesh, lines, mesh.worldToLocal(corner.clone())).map((end) =>
    mesh.localToWorld(end).sub(corner).normalize(),
  )
}

/** Where the edges lead that end at a place of the mesh. */
function endsBeside(mesh: Mesh, { positions, normals, isOutline }: EdgeLines, place: Vector3): Vector3[] {
  const { x, y, z } = place
  const tolerance = samePlace * Math.max(mesh.geometry.boundingSphere?.radius ?? 0, place.length())
  const ends: Vector3[] = []
  for (let at = 0; at < positions.length; at += 3) {
    const isHere =
      Math.abs(positions[at]! - x) <= tolerance &&
      Math.abs(positions[at + 1]! - y) <= tolerance &&
      Math.abs(positions[at + 2]! - z) <= tolerance
    if (!isHere) continue
    const line = at - (at % 6)
    if (isOutline && normals && !isSharpLine(normals, line)) continue
    const end = new Vector3().fromArray(positions, at === line ? at + 3 : line)
    if (ends.every((known) => known.distanceTo(end) > tolerance)) ends.push(end)
  }
  return ends
}

/** Flat in one plane, as the filled parts of a drawing are. */
export function isFlat({ geometry }: Mesh): boolean {
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  const { x, y, z } = geometry.boundingBox!.getSize(new Vector3())
  return Math.min(x, y, z) <= samePlace * Math.max(x, y, z)
}
