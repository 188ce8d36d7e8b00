import { type Mesh, type Ray, Vector3 } from 'three'
import type { EdgeLines } from '../../base/geometry/feature_edges.ts'
import { isSharpLine } from '../../base/geometry/mesh_outline.ts'

/** Fine edges have hundreds of steps below a finger; the nearest to its middle are enough. */
const mostLines = 30

const from = new Vector3()
const to = new Vector3()
const nearest = new Vector3()

export interface NearLine {
  readonly line: number
  readonly ends: readonly [Vector3, Vector3]
  /** The place on the line that is nearest to the ray. */
  readonly point: Vector3
}

/**
 * Of so many lines the few nearest to a ray. `readLine` sets the ends of one, and answers false for one to be passed over. Lines
 * shorter than `fineLength` are counted by themselves: the many steps of a hole leave room for the long edges beside it.
 */
export function linesNear(
  ray: Ray,
  isParallel: boolean,
  lineCount: number,
  readLine: (line: number, from: Vector3, to: Vector3) => boolean,
  fineLength = 0,
): NearLine[] {
  const [long, fine]: (NearLine & { readonly gap: number })[][] = [[], []]
  for (let line = 0; line < lineCount; line++) {
    if (!readLine(line, from, to)) continue
    const found = from.distanceTo(to) < fineLength ? fine! : long!
    const distance = Math.sqrt(ray.distanceSqToSegment(from, to, undefined, nearest))
    const gap = isParallel ? distance : distance / nearest.distanceTo(ray.origin)
    if (found.length === mostLines && gap >= found.at(-1)!.gap) continue
    found.push({ line, ends: [from.clone(), to.clone()], point: nearest.clone(), gap })
    found.sort((one, other) => one.gap - other.gap)
    if (found.length > mostLines) found.pop()
  }
  return [...long!, ...fine!]
}

/** Edges that are shorter than this part of their mesh are rather steps of a round one. */
const fineShare = 0.05

/** The edges of a mesh that are nearest to a ray. */
export function edgesNear(
  { geometry, matrixWorld }: Mesh,
  { positions, normals, isOutline }: EdgeLines,
  ray: Ray,
  isParallel: boolean,
): NearLine[] {
  const size = (geometry.boundingSphere?.radius ?? 0) * matrixWorld.getMaxScaleOnAxis()
  const readLine = (line: number, start: Vector3, end: Vector3) => {
    start.fromArray(positions, line * 6).applyMatrix4(matrixWorld)
    end.fromArray(positions, line * 6 + 3).applyMatrix4(matrixWorld)
    // The outline of a mesh has the sides of all its faces.
    return !isOutline || !normals || isSharpLine(normals, line * 6)
  }
  return linesNear(ray, isParallel, positions.length / 6, readLine, fineShare * size)
}

/** The place on a straight step that is nearest to a point; null beyond its ends. */
export function footOnStep([from, to]: readonly [Vector3, Vector3], point: Vector3): Vector3 | null {
  const way = to.clone().sub(from)
  const share = point.clone().sub(from).dot(way) / way.lengthSq()
  // Opposite to a corner it lies on a corner, apart from rounding.
  return share > -1e-6 && share < 1 + 1e-6 ? way.multiplyScalar(share).add(from) : null
}
