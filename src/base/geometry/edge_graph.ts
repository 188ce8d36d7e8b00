import { type BufferGeometry, type Mesh, Vector3 } from 'three'
import { dataOf } from '../model/object_data.ts'
import { weldStepFor } from './feature_edges.ts'
import { type GeometryVersion, isCurrentVersion, versionOf } from './geometry_version.ts'
import { createBorderTest, facesOfMesh, isFlatBetween, knownFaces } from './mesh_faces.ts'
import {
  collectMeshSides,
  drawnDiagonal,
  drawnTriangles,
  type MeshSide,
  type MeshSides,
} from './mesh_sides.ts'
import type { StraightEdge } from './nearest_edge.ts'
import type { Point3 } from './points.ts'
import { distanceBetween } from './polyline.ts'

/** A side of triangles that is part of a rim, or lies between two faces. */
interface GraphEdge extends StraightEdge {
  /** The welded points that it joins. */
  readonly ends: readonly [number, number]
  /** Of the triangle that it is a side of; null for a side of several. */
  readonly rimNormal: Vector3 | null
  /** Two flat faces of a surface meet here: the true edge is as straight as it is drawn. A mesh has no other edges than these. */
  readonly isStraight: boolean
}

/** The rims and creases of a mesh, joined where they meet. In the mesh's own coordinates. */
export interface EdgeGraph {
  readonly edges: readonly GraphEdge[]
  /** The edges around the face that a triangle, by its number in the mesh, is part of. */
  edgesAround(triangle: number): readonly GraphEdge[]
  /** By the number of a welded point. */
  readonly edgesAtPoint: ReadonlyMap<number, readonly GraphEdge[]>
}

/** Joining the sides of a larger mesh would hold the page up for seconds. */
const mostVertices = 1_000_000
const mostTriangles = 300_000

/** One edge goes on in the next as long as the way turns by no more than 35°. */
const sharpestTurn = Math.cos((35 * Math.PI) / 180)
/** Where two edges meet that are known to be straight, any turn is a corner. */
const sharpestTurnOfStraight = Math.cos((0.5 * Math.PI) / 180)

/** Building one takes long. Copies of a block share their geometry, and moving an object leaves it as it is. */
const graphs = new WeakMap<BufferGeometry, { version: GeometryVersion; graph: EdgeGraph | null }>()

/** Null for a mesh that is too large. */
export function edgeGraphOf(mesh: Mesh): EdgeGraph | null {
  const { geometry } = mesh
  const known = graphs.get(geometry)
  if (known && isCurrentVersion(known.version, geometry)) return known.graph
  const graph = buildEdgeGraph(mesh)
  graphs.set(geometry, { version: versionOf(geometry), graph })
  return graph
}

function buildEdgeGraph(object: Mesh): EdgeGraph | null {
  const { geometry } = object
  const { brepFaceGroups = [], objectType } = dataOf(object)
  const range = drawnTriangles(geometry)
  const isTooLarge =
    geometry.getAttribute('position').count > mostVertices || range.end - range.start > 3 * mostTriangles
  if (isTooLarge) return null

  const mesh = collectMeshSides(geometry, [range], weldStepFor(drawnDiagonal(geometry, range)))
  const pointAt = (number: number) => mesh.points.slice(number * 3, number * 3 + 3) as unknown as Point3
  const isBorder = createBorderTest(mesh, knownFaces(mesh, brepFaceGroups, range))
  const faces = facesOfMesh(mesh, isBorder)
  const faceOfTriangle = new Map(mesh.positions.map((position, triangle) => [position / 3, faces[triangle]!]))
  const edges: GraphEdge[] = []
  const edgesOfFace = new Map<number, GraphEdge[]>()
  const edgesAtPoint = new Map<number, GraphEdge[]>()
  for (let number = 0; number < mesh.sideCount; number++) {
    const side = mesh.sideAt(number)
    if (!isBorder(side)) continue
    const { low, high, triangles } = side
    const edge: GraphEdge = {
      ends: [low, high],
      from: pointAt(low),
      to: pointAt(high),
      rimNormal:
        triangles.length === 1 ? new Vector3().fromArray(mesh.normals as number[], triangles[0]! * 3) : null,
      isStraight:
        objectType !== 'Mesh' &&
        triangles.length > 1 &&
        triangles.every((triangle) => isFlatAlong(side, triangle, mesh, geometry)),
    }
    edges.push(edge)
    for (const end of edge.ends) addTo(edgesAtPoint, end, edge)
    for (const face of new Set(triangles.map((triangle) => faces[triangle]!))) addTo(edgesOfFace, face, edge)
  }
  const edgesAround = (triangle: number) => edgesOfFace.get(faceOfTriangle.get(triangle) ?? -1) ?? []
  return { edges, edgesAround, edgesAtPoint }
}

/** Between the two ends of a side, on one of the triangles that have it. */
function isFlatAlong(
  { low, high }: MeshSide,
  triangle: number,
  { corners, positions }: MeshSides,
  geometry: BufferGeometry,
): boolean {
  const [one, other] = [low, high].map(
    (point) => positions[triangle]! + [0, 1, 2].find((at) => corners[triangle * 3 + at] === point)!,
  ) as [number, number]
  return isFlatBetween(geometry, one, other)
}

function addTo<Value>(lists: Map<number, Value[]>, key: number, value: Value) {
  const list = lists.get(key)
  if (list) list.push(value)
  else lists.set(key, [value])
}

interface EdgeChain {
  readonly points: Point3[]
  /** The number of the point at which the side begins that was asked for. */
  readonly step: number
  /** All that it is made of. */
  readonly sides: ReadonlySet<GraphEdge>
}

/** The edge that a side belongs to: it ends at a corner, at a fork, or where it comes round to its start. */
export function walkEdgeChain(graph: EdgeGraph, side: GraphEdge): EdgeChain {
  const walked = new Set([side])

  /** The points that follow on `at`, up to the end of the edge or to the point `last`. */
  const walkOn = (from: Point3, at: Point3, end: number, last: number): Point3[] => {
    const points: Point3[] = []
    let current = side
    while (end !== last) {
      const next = nextStep(graph, walked, [from, at], end, current)
      if (!next) break
      current = next.edge
      walked.add(current)
      points.push(next.ahead)
      from = at
      at = next.ahead
      end = next.end
    }
    return points
  }

  const { from, to, ends } = side
  const before = walkOn(to, from, ends[0], ends[1])
  const isRing = before.length > 0 && distanceBetween(before.at(-1)!, to) === 0
  const after = isRing ? [] : walkOn(from, to, ends[1], ends[0])
  return { points: [...before.reverse(), from, to, ...after], step: before.length, sides: walked }
}

/** The only way on from a point, if it is no sharp turn. */
function nextStep(
  graph: EdgeGraph,
  walked: ReadonlySet<GraphEdge>,
  [from, at]: readonly [Point3, Point3],
  end: number,
  current: GraphEdge,
) {
  const ways = graph.edgesAtPoint.get(end)!.filter((edge) => !walked.has(edge))
  const edge = ways.length > 1 ? onSameFace(current, ways) : ways[0]
  if (!edge) return null
  const isForward = edge.ends[0] === end
  const ahead = isForward ? edge.to : edge.from
  const sharpest = current.isStraight && edge.isStraight ? sharpestTurnOfStraight : sharpestTurn
  if (turnBetween(from, at, ahead) < sharpest) return null
  return { edge, ahead, end: edge.ends[isForward ? 1 : 0] }
}

/**
 * Two faces that are drawn with different steps have a rim each along the edge between them. Where the two touch is no fork: the
 * rim goes on along its own face.
 */
function onSameFace({ rimNormal }: GraphEdge, ways: readonly GraphEdge[]): GraphEdge | null {
  if (!rimNormal || !ways.every((way) => way.rimNormal)) return null
  const likeness = (way: GraphEdge) => rimNormal.dot(way.rimNormal!)
  return ways.reduce((one, other) => (likeness(other) > likeness(one) ? other : one))
}

/** The cosine of the turn that a way takes in the middle of three points. */
function turnBetween(from: Point3, at: Point3, ahead: Point3): number {
  const middle = new Vector3(...at)
  const direction = middle
    .clone()
    .sub(new Vector3(...from))
    .normalize()
  return direction.dot(new Vector3(...ahead).sub(middle).normalize())
}
