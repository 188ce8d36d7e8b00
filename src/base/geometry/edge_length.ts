import { type BufferAttribute, type BufferGeometry, type Intersection, type Mesh, Vector3 } from 'three'
import { dataOf, type NakedEdgeData } from '../model/object_data.ts'
import { fitCircle } from './circle_fit.ts'
import { buildEdgeGraph, type EdgeGraph, walkEdgeChain } from './edge_graph.ts'
import { distanceToPath, pickNearestEdge, pickNearestPath, type TapInView } from './nearest_edge.ts'
import type { Point3 } from './points.ts'
import { distanceBetween, polylineLength } from './polyline.ts'
import { edgePrecision } from './stored_precision.ts'

/** An edge of a surface, measured as closely as the model allows. Model units. */
export interface MeasuredEdge {
  readonly value: number
  readonly points: Point3[]
  readonly method: EdgeMethod
  /** Why the length is not exact; empty when it is. */
  readonly warning: string
}

type EdgeMethod =
  'source-edge-group-sample-length' | 'render-feature-edge-chain-length' | 'render-triangle-edge-fallback'

/** In the mesh's own coordinates. */
type FoundEdge = Omit<MeasuredEdge, 'value'>

/** In pixels. The same edge may look as far apart in the file and in the display mesh. */
const clearlyNearer = 6

/** Building one takes long. Copies of a block share their geometry, and moving an object leaves it as it is. */
const graphs = new WeakMap<BufferGeometry, EdgeGraph | null>()

/** The edge next to a tap on a mesh; null when there is none that close. */
export function measureEdgeChainLength(hit: Intersection, tap: TapInView): MeasuredEdge | null {
  const mesh = hit.object as Mesh
  const toWorld = (point: Point3) => new Vector3(...point).applyMatrix4(mesh.matrixWorld).toArray()
  const tapOnMesh = { place: tap.place, project: (point: Point3) => tap.project(toWorld(point)) }
  const found = nearestEdgeAt(tapOnMesh, hit)
  const points = found?.points.map(toWorld) ?? []
  const value = found?.warning ? roundedLength(points, mesh) : polylineLength(points)
  return found && value > 0 ? { ...found, points, value } : null
}

/** Of points that only approach an edge: their steps cut a round one short. */
function roundedLength(points: readonly Point3[], mesh: Mesh): number {
  const circle = fitCircle(points, { pickedPoint: points[0]!, storageTolerance: 2 * edgePrecision(mesh) })
  return circle.ok ? (circle.radius * circle.spanDegrees * Math.PI) / 180 : polylineLength(points)
}

/** The rims of a surface come with the file, closer to the truth than its display mesh; but a tap may mean a fold beside one. */
function nearestEdgeAt(tap: TapInView, hit: Intersection): FoundEdge | null {
  const mesh = hit.object as Mesh
  const rim = sampledEdgeAt(tap, dataOf(mesh).brepNakedEdgeData)
  const graph = graphOf(mesh)
  if (!rim || !graph) return rim ?? meshEdgeAt(tap, hit, graph)
  const drawn = meshEdgeAt(tap, hit, graph)
  const isBeside =
    drawn && distanceToPath(drawn.points, tap) + clearlyNearer < distanceToPath(rim.points, tap)
  return isBeside ? drawn : rim
}

function graphOf({ geometry }: Mesh): EdgeGraph | null {
  let graph = graphs.get(geometry)
  if (graph === undefined) {
    graph = buildEdgeGraph(geometry)
    graphs.set(geometry, graph)
  }
  return graph
}

function sampledEdgeAt(tap: TapInView, data: NakedEdgeData | undefined): FoundEdge | null {
  const points = data && pickNearestPath(sampledEdges(data), tap)
  if (!points) return null
  const warning = '已按 Rhino 原始边界分段采样计算近似长度'
  return {
    points,
    method: 'source-edge-group-sample-length',
    warning: data.truncated ? `${warning}；该模型的边界采样受安全预算限制` : warning,
  }
}

/** Every edge is a list of steps, two points each; where one doesn't begin at the end of the last, the edge is broken. */
function sampledEdges({ positions, groups }: NakedEdgeData): Point3[][] {
  const paths: Point3[][] = []
  const pointAt = (at: number) => [...positions.subarray(at * 3, at * 3 + 3)] as unknown as Point3
  for (const { start, count } of groups) {
    let path: Point3[] | null = null
    for (let at = start; at < start + count; at += 2) {
      const [from, to] = [pointAt(at), pointAt(at + 1)]
      const gap = path ? distanceBetween(path.at(-1)!, from) : Number.POSITIVE_INFINITY
      if (path && gap <= Math.max(1e-8, 1e-7 * distanceBetween(from, to))) {
        path.push(to)
      } else {
        path = [from, to]
        paths.push(path)
      }
    }
  }
  return paths
}

function meshEdgeAt(tap: TapInView, hit: Intersection, graph: EdgeGraph | null): FoundEdge | null {
  if (!graph) return triangleSideAt(tap, hit)
  // The sides of the tapped triangle come first: others may lie behind it.
  const own = graph.edgesOfTriangle.get(hit.faceIndex ?? -1) ?? []
  const side = pickNearestEdge(own, tap) ?? pickNearestEdge(graph.edges, tap)
  if (!side) return null
  const isMesh = dataOf(hit.object).objectType === 'Mesh'
  return {
    points: walkEdgeChain(graph, side),
    method: 'render-feature-edge-chain-length',
    warning: isMesh ? '' : '当前3DM加载结果不含Rhino Brep修剪边拓扑；长度来自显示网格的边界/折痕链，为近似值',
  }
}

/** All that can be said of a mesh too large to find its edges. */
function triangleSideAt(tap: TapInView, { object, face }: Intersection): FoundEdge | null {
  const position = (object as Mesh).geometry.getAttribute('position') as BufferAttribute
  const [a, b, c] = [face!.a, face!.b, face!.c].map(
    (corner): Point3 => new Vector3().fromBufferAttribute(position, corner).toArray(),
  ) as [Point3, Point3, Point3]
  const sides = [
    { from: a, to: b },
    { from: b, to: c },
    { from: c, to: a },
  ]
  const side = pickNearestEdge(sides, tap)
  return (
    side && {
      points: [side.from, side.to],
      method: 'render-triangle-edge-fallback',
      warning: '原始Rhino边拓扑不可用；仅返回点击三角形最近渲染边段的近似长度',
    }
  )
}
