import { type BufferGeometry, Vector3 } from 'three'
import type { BrepFaceGroup } from '../model/decoded_objects.ts'
import { vertexAt } from '../model/drawn_geometry.ts'
import type { MeshSide, MeshSides, TriangleRange } from './mesh_sides.ts'

/** Faces that meet at a larger angle than 30° have a crease between them. */
const creaseCosine = Math.cos(Math.PI / 6)

/** The face that each triangle has in the file, −1 for triangles outside of all; null when the file has not several. */
export function knownFaces(
  { positions }: MeshSides,
  faceGroups: readonly BrepFaceGroup[],
  range: TriangleRange,
): number[] | null {
  const regions = faceGroups
    .map(({ start, count }, id) => ({
      id,
      start: Math.max(range.start, start),
      end: Math.min(range.end, start + count),
    }))
    .filter(({ start, end }) => end - start >= 3)
    .sort((one, other) => one.start - other.start)
  if (regions.length < 2) return null
  let next = 0
  return positions.map((position) => {
    while (next < regions.length && regions[next]!.end < position + 3) next++
    const region = regions[next]
    return region && region.start <= position ? region.id : -1
  })
}

export function isBetweenFaces({ triangles }: MeshSide, faces: readonly number[] | null): boolean {
  if (!faces) return false
  const known = triangles.map((triangle) => faces[triangle]!).filter((face) => face >= 0)
  return known.some((face) => face !== known[0])
}

/** Neighbours of opposite winding count as a crease: one of the two is turned inside out. */
export function isCrease({ triangles }: MeshSide, normals: readonly number[]): boolean {
  for (let one = 0; one < triangles.length; one++) {
    const a = triangles[one]! * 3
    for (let other = one + 1; other < triangles.length; other++) {
      const b = triangles[other]! * 3
      const cosine =
        normals[a]! * normals[b]! + normals[a + 1]! * normals[b + 1]! + normals[a + 2]! * normals[b + 2]!
      if (cosine < creaseCosine) return true
    }
  }
  return false
}

/** Faces whose normals agree that far lie in one plane: their common side is never an outline. */
const coplanarCosine = 1 - 1e-10

export function isCoplanar(
  normals: readonly number[],
  one: number,
  other: number,
  leastCosine = coplanarCosine,
): boolean {
  const a = one * 3
  const b = other * 3
  const cosine =
    normals[a]! * normals[b]! + normals[a + 1]! * normals[b + 1]! + normals[a + 2]! * normals[b + 2]!
  return Math.abs(cosine) >= leastCosine
}

/** What parts the faces of a mesh: a rim, a crease, a side of several triangles, and what the file says. */
export function createBorderTest(
  { normals }: MeshSides,
  known: readonly number[] | null,
): (side: MeshSide) => boolean {
  return (side) => side.triangles.length !== 2 || isBetweenFaces(side, known) || isCrease(side, normals)
}

/** For each triangle the number of its face. */
export function facesOfMesh(mesh: MeshSides, isBorder: (side: MeshSide) => boolean): Int32Array {
  const faces = Int32Array.from(mesh.positions, (_, triangle) => triangle)
  const faceOf = (triangle: number): number => {
    let face = triangle
    while (faces[face] !== face) {
      faces[face] = faces[faces[face]!]!
      face = faces[face]!
    }
    return face
  }
  for (let number = 0; number < mesh.sideCount; number++) {
    const side = mesh.sideAt(number)
    if (!isBorder(side)) faces[faceOf(side.triangles[0]!)] = faceOf(side.triangles[1]!)
  }
  return faces.map((_, triangle) => faceOf(triangle))
}

/** In radians. A bent surface turns by more from one corner of a triangle to the next. */
const leastBend = 0.005

const [normal, nextNormal] = [new Vector3(), new Vector3()]

/**
 * Whether a surface is as flat as it is drawn between two corners of a triangle, by the normals that are stored with them. Both are
 * elements of the draw range.
 */
export function isFlatBetween(geometry: BufferGeometry, corner: number, nextCorner: number): boolean {
  const normals = geometry.getAttribute('normal')
  if (!normals) return false
  normal.fromBufferAttribute(normals, vertexAt(geometry, corner))
  nextNormal.fromBufferAttribute(normals, vertexAt(geometry, nextCorner))
  return normal.angleTo(nextNormal) < leastBend
}
