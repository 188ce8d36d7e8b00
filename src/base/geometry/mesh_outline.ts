import type { BufferGeometry } from 'three'
import { type EdgeLines, normalScale } from './feature_edges.ts'
import {
  collectMeshSides,
  drawnDiagonal,
  drawnTriangles,
  type MeshSide,
  type MeshSides,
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

/** Faces whose normals agree that far lie in one plane: their common side is never an outline. */
const coplanarCosine = 1 - 1e-10

export function buildMeshOutline(geometry: BufferGeometry): MeshOutline {
  const range = drawnTriangles(geometry)
  const positions: number[] = []
  const normals: number[] = []
  if (range.end - range.start >= 3) {
    const mesh = collectMeshSides(geometry, [range], fineWeldStep(drawnDiagonal(geometry, range)))
    const facing = orientTriangles(mesh)
    const pushLine = (side: MeshSide, other: number | null) => {
      for (const point of [side.low, side.high]) {
        positions.push(mesh.points[point * 3]!, mesh.points[point * 3 + 1]!, mesh.points[point * 3 + 2]!)
      }
      pushNormal(normals, mesh, facing, side.triangles[0]!)
      if (other === null) normals.push(0, 0, 0)
      else pushNormal(normals, mesh, facing, other)
    }
    for (const side of mesh.sides) {
      const [first, ...others] = side.triangles
      if (others.length === 0) pushLine(side, null)
      for (const other of others) if (!isCoplanar(mesh.normals, first!, other)) pushLine(side, other)
    }
  }
  return { positions: Float32Array.from(positions), normals: Int16Array.from(normals), isOutline: true }
}

function pushNormal(target: number[], mesh: MeshSides, facing: readonly number[], triangle: number) {
  for (let axis = 0; axis < 3; axis++) {
    target.push(Math.round(mesh.normals[triangle * 3 + axis]! * facing[triangle]! * normalScale))
  }
}

function isCoplanar(normals: readonly number[], one: number, other: number): boolean {
  const a = one * 3
  const b = other * 3
  const cosine =
    normals[a]! * normals[b]! + normals[a + 1]! * normals[b + 1]! + normals[a + 2]! * normals[b + 2]!
  return Math.abs(cosine) >= coplanarCosine
}

/**
 * Files hold meshes whose triangles are wound both ways. 1 or −1 for each triangle: the sign that gives its normal the
 * side of the lowest triangle to which it is connected.
 */
function orientTriangles({ corners, sides, positions }: MeshSides): number[] {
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

  for (const side of sides) {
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
