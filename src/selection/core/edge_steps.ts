import { type Line, type Mesh, Vector3 } from 'three'
import { bendAt, leastBend as leastCornerBend } from '../../base/geometry/bends.ts'
import type { EdgeLines } from '../../base/geometry/feature_edges.ts'
import { isSharpLine } from '../../base/geometry/mesh_outline.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'

/** In radians. What turns more from step to step is a polygon. */
const mostBend = (15.5 * Math.PI) / 180

/** What turns less is straight: another edge that ends there makes it a corner. */
const leastBend = Math.PI / 180

/** Points so close together, as a part of the mesh's size, are one. */
const samePlace = 1e-6

/** A round edge is drawn in straight steps, a long one sometimes, too: where two of them meet is no corner that anybody sees. */
export function isBetweenSteps(mesh: Mesh, lines: EdgeLines, worldPoint: readonly number[]): boolean {
  const place = mesh.worldToLocal(new Vector3(...worldPoint))
  // However finely a flat face is divided, nobody sees that.
  if (endsBeside(mesh, lines, place).length === 0) return isFlat(mesh)
  const bend = bendOf(place)
  if (bend > mostBend) return false
  return endsBeside(mesh, lines, place).some((next) => Math.abs(bendOf(next) - bend) <= bend / 4 + 1e-3)

  /** Of the straightest way through a point. On a round edge the seam of its wall may end there, too. */
  function bendOf(corner: Vector3): number {
    const ends = endsBeside(mesh, lines, corner)
    const bends = ends.flatMap((end, index) => ends.slice(index + 1).map((next) => bendAt(end, corner, next)))
    const least = Math.min(...bends)
    return ends.length > 2 && least < leastBend ? Number.POSITIVE_INFINITY : least
  }
}

/** A step of a round edge cuts its arc short. A straight edge isn't one, though it may end where such steps begin. */
export function isOnRoundEdge(mesh: Mesh, lines: EdgeLines, step: readonly [Vector3, Vector3]): boolean {
  const [from, to] = step.map((end) => mesh.worldToLocal(end.clone())) as [Vector3, Vector3]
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
