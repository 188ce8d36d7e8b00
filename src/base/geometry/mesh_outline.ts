import type { BufferGeometry } from 'three'
import { finish } from '../interaction/steps.ts'
import { type EdgeLines, normalScale } from './feature_edges.ts'
import { isCoplanar } from './mesh_faces.ts'
import {
  drawnDiagonal,
  drawnTriangles,
  type MeshSide,
  type MeshSides,
  searchMeshSides,
  sidesPerStep,
} from './mesh_sides.ts'
import { fineWeldStep } from './vertex_weld.ts'

/**
 * Meshes show their outline: their open rims, and the sides where the surface turns away from the viewer. Which sides those
 * are is decided for every frame on the graphics card, from the normals of the two faces that meet in a side.
 */
export interface MeshOutline extends EdgeLines {
  /** Normals of the two faces of each line, six values of 1/32767; the second is zero on a rim. */
  readonly normals: Int16Array
}

export const buildMeshOutline = (geometry: BufferGeometry) => finish(searchMeshOutline(geometry))

export function* searchMeshOutline(geometry: BufferGeometry): Generator<void, MeshOutline> {
  const range = drawnTriangles(geometry)
  if (range.end - range.start < 3) {
    return { positions: new Float32Array(), normals: new Int16Array(), isOutline: true }
  }
  const mesh = yield* searchMeshSides(geometry, [range], fineWeldStep(drawnDiagonal(geometry, range)))
  const facing = yield* orientTriangles(mesh)
  const lineCount = yield* countLines(mesh)
  const positions = new Float32Array(lineCount * 6)
  const normals = new Int16Array(lineCount * 6)
  let used = 0

  const writeNormal = (triangle: number, at: number) => {
    const scale = facing[triangle]! * normalScale
    for (let axis = 0; axis < 3; axis++) {
      normals[at + axis] = Math.round(mesh.normals[triangle * 3 + axis]! * scale)
    }
  }
  const addLine = ({ low, high, triangles }: MeshSide, other?: number) => {
    for (let axis = 0; axis < 3; axis++) {
      positions[used + axis] = mesh.points[low * 3 + axis]!
      positions[used + 3 + axis] = mesh.points[high * 3 + axis]!
    }
    writeNormal(triangles[0]!, used)
    if (other !== undefined) writeNormal(other, used + 3)
    used += 6
  }
  for (let number = 0; number < mesh.sideCount; number++) {
    const side = mesh.sideAt(number)
    const { triangles } = side
    if (triangles.length === 1) addLine(side)
    for (let at = 1; at < triangles.length; at++) {
      if (!isCoplanar(mesh.normals, triangles[0]!, triangles[at]!)) addLine(side, triangles[at]!)
    }
    if (number % sidesPerStep === sidesPerStep - 1) yield
  }
  return { positions, normals, isOutline: true }
}

/** A side has a line for each triangle that meets the first one in it, and one on a rim. */
function* countLines({ normals, sideCount, sideAt }: MeshSides): Generator<void, number> {
  let count = 0
  for (let number = 0; number < sideCount; number++) {
    const { triangles } = sideAt(number)
    if (triangles.length === 1) count++
    for (let at = 1; at < triangles.length; at++) {
      if (!isCoplanar(normals, triangles[0]!, triangles[at]!)) count++
    }
    if (number % sidesPerStep === sidesPerStep - 1) yield
  }
  return count
}

/** Faces that meet at a larger angle than 30° have an edge between them. */
const sharpCosine = Math.cos(Math.PI / 6)

/** Whether a line of an outline is an edge of the mesh wherever it is seen from; `at`: where its normals stand. */
export function isSharpLine(normals: Int16Array, at: number): boolean {
  let cosine = 0
  for (let axis = 0; axis < 3; axis++) cosine += normals[at + axis]! * normals[at + 3 + axis]!
  return cosine < sharpCosine * normalScale ** 2
}

/**
 * Files hold meshes whose triangles are wound both ways. 1 or −1 for each triangle: the sign that gives its normal the
 * side of the lowest triangle to which it is connected.
 */
function* orientTriangles({ corners, sideCount, sideAt, positions }: MeshSides): Generator<void, number[]> {
  // Neighbours in trees; `turned` says whether a triangle is wound against its parent.
  const parent = positions.map((_, triangle) => triangle)
  const turned = positions.map(() => false)

  const findRoot = (triangle: number): { root: number; turned: boolean } => {
    let root = triangle
    let parity = false
    while (parent[root] !== root) {
      parity = parity !== turned[root]
      root = parent[root]!
    }
    // Short ways for the next search.
    let node = triangle
    let rest = parity
    while (parent[node] !== root && node !== root) {
      const above = parent[node]!
      const own = turned[node]!
      parent[node] = root
      turned[node] = rest
      rest = rest !== own
      node = above
    }
    return { root, turned: parity }
  }

  const runsUpward = (triangle: number, { low, high }: MeshSide): boolean => {
    const at = triangle * 3
    for (let corner = 0; corner < 3; corner++) {
      if (corners[at + corner] === low) return corners[at + ((corner + 1) % 3)] === high
    }
    return false
  }

  for (let number = 0; number < sideCount; number++) {
    if (number % sidesPerStep === sidesPerStep - 1) yield
    const side = sideAt(number)
    const [first, second] = side.triangles
    if (second === undefined) continue
    const opposed = runsUpward(first!, side) === runsUpward(second, side)
    const one = findRoot(first!)
    const other = findRoot(second)
    if (one.root === other.root) continue
    const above = Math.min(one.root, other.root)
    const below = Math.max(one.root, other.root)
    parent[below] = above
    turned[below] = (one.turned !== other.turned) !== opposed
  }
  return positions.map((_, triangle) => (findRoot(triangle).turned ? -1 : 1))
}
