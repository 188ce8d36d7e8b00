import type { BufferAttribute, BufferGeometry, InterleavedBufferAttribute } from 'three'
import { drawnRange, vertexAt } from '../model/drawn_geometry.ts'
import { createVertexWeld } from './vertex_weld.ts'

/** A stretch of a geometry's index list, or of its vertices when it has none. Whole triangles. */
export interface TriangleRange {
  readonly start: number
  readonly end: number
}

/** The line between two welded points, with every triangle that has it as a side. */
export interface MeshSide {
  readonly low: number
  readonly high: number
  readonly triangles: number[]
}

/** The triangles of a mesh and the sides that they share. */
export interface MeshSides {
  /** Coordinates of the welded points, three each. */
  readonly points: readonly number[]
  /** Welded points of the triangles, three each. */
  readonly corners: readonly number[]
  /** Unit normals of the triangles, three each. */
  readonly normals: readonly number[]
  /** Where each triangle stands in the index list. */
  readonly positions: readonly number[]
  /** In the order in which the triangles name them. */
  readonly sides: readonly MeshSide[]
}

/** Below this squared length a cross product says nothing about a triangle's direction. */
const flatTriangle = 1e-20

export function drawnTriangles(geometry: BufferGeometry): TriangleRange {
  const { start, end } = drawnRange(geometry)
  return { start, end: end - ((end - start) % 3) }
}

/** Vertex at a place of the index list; −1 when the list points outside the vertices or the vertex has no place. */
function createSoundVertexReader(geometry: BufferGeometry) {
  const position = geometry.attributes['position'] as BufferAttribute | InterleavedBufferAttribute
  return (at: number): number => {
    const vertex = vertexAt(geometry, at)
    if (!(vertex >= 0 && vertex < position.count)) return -1
    const sum = position.getX(vertex) + position.getY(vertex) + position.getZ(vertex)
    return Number.isFinite(sum) ? vertex : -1
  }
}

/** Diagonal of the box around the drawn triangles; 0 when there is none. */
export function drawnDiagonal(geometry: BufferGeometry, { start, end }: TriangleRange): number {
  const position = geometry.attributes['position']!
  const soundVertexAt = createSoundVertexReader(geometry)
  const low = [Infinity, Infinity, Infinity]
  const high = [-Infinity, -Infinity, -Infinity]
  for (let at = start; at < end; at++) {
    const vertex = soundVertexAt(at)
    if (vertex < 0) continue
    for (let axis = 0; axis < 3; axis++) {
      const value = position.getComponent(vertex, axis)
      if (value < low[axis]!) low[axis] = value
      if (value > high[axis]!) high[axis] = value
    }
  }
  const diagonal = Math.hypot(high[0]! - low[0]!, high[1]! - low[1]!, high[2]! - low[2]!)
  return Number.isFinite(diagonal) ? diagonal : 0
}

/**
 * Leaves out triangles without an area, with corners that weld into one, and with broken indices or coordinates. Of
 * triangles that lie on one another only the first counts: between the others there would be no rim.
 */
export function collectMeshSides(
  geometry: BufferGeometry,
  ranges: readonly TriangleRange[],
  weldStep: number,
): MeshSides {
  const position = geometry.attributes['position']!
  const soundVertexAt = createSoundVertexReader(geometry)
  const weld = createVertexWeld(weldStep, position.count)
  const corners: number[] = []
  const normals: number[] = []
  const positions: number[] = []
  const sides: MeshSide[] = []
  const sideByPoints = new Map<number, MeshSide>()

  const numberAt = (at: number): number => {
    const vertex = soundVertexAt(at)
    if (vertex < 0) return -1
    return weld.numberOf(position.getX(vertex), position.getY(vertex), position.getZ(vertex))
  }

  const keyOf = (from: number, to: number) => Math.min(from, to) * position.count + Math.max(from, to)

  const isRepeated = (a: number, b: number, c: number): boolean => {
    const neighbours = sideByPoints.get(keyOf(a, b))?.triangles ?? []
    return neighbours.some((other) => [0, 1, 2].some((corner) => corners[other * 3 + corner] === c))
  }

  const addSide = (from: number, to: number, triangle: number) => {
    const low = Math.min(from, to)
    const high = Math.max(from, to)
    const key = keyOf(from, to)
    const known = sideByPoints.get(key)
    if (known) {
      known.triangles.push(triangle)
      return
    }
    const side = { low, high, triangles: [triangle] }
    sideByPoints.set(key, side)
    sides.push(side)
  }

  for (const { start, end } of ranges) {
    for (let at = start; at < end; at += 3) {
      const a = numberAt(at)
      const b = numberAt(at + 1)
      const c = numberAt(at + 2)
      if (a < 0 || b < 0 || c < 0 || a === b || b === c || c === a) continue
      if (isRepeated(a, b, c) || !pushNormal(normals, weld.points, a, b, c)) continue
      const triangle = positions.length
      positions.push(at)
      corners.push(a, b, c)
      addSide(a, b, triangle)
      addSide(b, c, triangle)
      addSide(c, a, triangle)
    }
  }
  return { points: weld.points, corners, normals, positions, sides }
}

function pushNormal(normals: number[], points: readonly number[], a: number, b: number, c: number): boolean {
  const ax = points[a * 3]!
  const ay = points[a * 3 + 1]!
  const az = points[a * 3 + 2]!
  const ux = points[b * 3]! - ax
  const uy = points[b * 3 + 1]! - ay
  const uz = points[b * 3 + 2]! - az
  const vx = points[c * 3]! - ax
  const vy = points[c * 3 + 1]! - ay
  const vz = points[c * 3 + 2]! - az
  const x = uy * vz - uz * vy
  const y = uz * vx - ux * vz
  const z = ux * vy - uy * vx
  const squared = x * x + y * y + z * z
  if (!(squared > flatTriangle)) return false
  const length = Math.sqrt(squared)
  normals.push(x / length, y / length, z / length)
  return true
}
