import { type BufferAttribute, type BufferGeometry, type Intersection, type Mesh, Vector3 } from 'three'
import { dataOf, type NakedEdgeData } from '../model/object_data.ts'
import { fitCircle } from './circle_fit.ts'
import { buildEdgeGraph, type EdgeGraph, walkEdgeChain } from './edge_graph.ts'
import { stretchAt } from './edge_stretch.ts'
import { type GeometryVersion, isCurrentVersion, versionOf } from './geometry_version.ts'
import {
  distanceToPath,
  pickNearestEdge,
  type StraightEdge,
  stepsOf,
  type TapInView,
} from './nearest_edge.ts'
import type { Point3 } from './points.ts'
import { distanceBetween, distanceToPolyline, polylineLength } from './polyline.ts'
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
interface FoundEdge extends Pick<MeasuredEdge, 'points' | 'method' | 'warning'> {
  /** The number of the point at which the tapped step begins. */
  readonly step: number
  /** A straight one is as long as it was drawn, whatever is said of the others. */
  readonly isExactWhenStraight: boolean
}

/** Said of a round edge, whose true course is not in the file. */
const asDrawn = '按显示的边量得，为近似长度'

/** As a part of the length. */
const leastBend = 1e-6

/** In pixels. The same edge may look as far apart in the file and in the display mesh. */
const clearlyNearer = 6

/** The same in the model, as a part of the mesh's size. */
const mostBesideRim = 0.01

/** Building one takes long. Copies of a block share their geometry, and moving an object leaves it as it is. */
const graphs = new WeakMap<BufferGeometry, { version: GeometryVersion; graph: EdgeGraph | null }>()

/** The edge next to a tap on a mesh, up to where it has a kink; null when there is none that close. */
export function measureEdgeChainLength(hit: Intersection, tap: TapInView): MeasuredEdge | null {
  return measureEdge(hit, tap, ({ points }) => points)
}

/** The same, but of an edge that is made of lines and arcs only the one that was tapped. */
export function measureEdgeStretch(hit: Intersection, tap: TapInView): MeasuredEdge | null {
  return measureEdge(hit, tap, ({ points, step }) => stretchAt(points, step))
}

/** Like the two above, of an edge that passes through a point of the world; null for a mesh too large to find its edges. */
export const measureChainThrough = (mesh: Mesh, point: Vector3) =>
  measureThrough(mesh, point, ({ points }) => points)

export const measureStretchThrough = (mesh: Mesh, point: Vector3) =>
  measureThrough(mesh, point, ({ points, step }) => stretchAt(points, step))

function measureThrough(
  mesh: Mesh,
  point: Vector3,
  partOf: (edge: FoundEdge) => readonly Point3[],
): MeasuredEdge | null {
  const place = mesh.worldToLocal(point.clone())
  const graph = graphOf(mesh)
  const side = graph && nearestStep(graph.edges, place)
  if (!side) return null
  const rim = sampledEdgeThrough(mesh, place)
  return measureFound(mesh, rim ?? drawnEdge(mesh, graph, side), partOf)
}

function measureEdge(
  hit: Intersection,
  tap: TapInView,
  partOf: (edge: FoundEdge) => readonly Point3[],
): MeasuredEdge | null {
  const mesh = hit.object as Mesh
  const project = (point: Point3) =>
    tap.project(new Vector3(...point).applyMatrix4(mesh.matrixWorld).toArray())
  const found = nearestEdgeAt({ place: tap.place, project }, hit)
  return found && measureFound(mesh, found, partOf)
}

function measureFound(
  mesh: Mesh,
  found: FoundEdge,
  partOf: (edge: FoundEdge) => readonly Point3[],
): MeasuredEdge | null {
  const points = partOf(found).map((point) => new Vector3(...point).applyMatrix4(mesh.matrixWorld).toArray())
  const { method, isExactWhenStraight } = found
  const warning = isExactWhenStraight && isStraight(points) ? '' : found.warning
  const value = warning ? roundedLength(points, mesh) : polylineLength(points)
  return value > 0 ? { value, points, method, warning } : null
}

export function isStraight(points: readonly Point3[]): boolean {
  const length = polylineLength(points)
  return length - distanceBetween(points[0]!, points.at(-1)!) <= leastBend * length
}

/** False also where not all rims of the surface came with the file. */
export function hasOnlyStraightRims(data: NakedEdgeData | undefined): boolean {
  return data !== undefined && !data.truncated && sampledEdges(data).every(isStraight)
}

/** Of points that only approach an edge: their steps cut a round one short. */
export function roundedLength(points: readonly Point3[], mesh: Mesh): number {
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

function graphOf(mesh: Mesh): EdgeGraph | null {
  const { geometry } = mesh
  const known = graphs.get(geometry)
  if (known && isCurrentVersion(known.version, geometry)) return known.graph
  const graph = buildEdgeGraph(mesh)
  graphs.set(geometry, { version: versionOf(geometry), graph })
  return graph
}

function sampledEdgeAt(tap: TapInView, data: NakedEdgeData | undefined): FoundEdge | null {
  const step = data && pickNearestEdge(sampledEdges(data).flatMap(stepsOf), tap)
  return step ? sampledEdge(step) : null
}

/** The steps of the display mesh run beside those of the file. */
function sampledEdgeThrough(mesh: Mesh, place: Vector3): FoundEdge | null {
  const data = dataOf(mesh).brepNakedEdgeData
  const step = data && nearestStep(sampledEdges(data).flatMap(stepsOf), place)
  const farthest = mostBesideRim * (mesh.geometry.boundingSphere?.radius ?? 0)
  return step && distanceToPolyline([step.from, step.to], place) <= farthest ? sampledEdge(step) : null
}

function nearestStep<Step extends StraightEdge>(steps: readonly Step[], place: Vector3): Step | null {
  let nearest: Step | null = null
  let shortest = Number.POSITIVE_INFINITY
  for (const step of steps) {
    const distance = distanceToPolyline([step.from, step.to], place)
    if (distance >= shortest) continue
    shortest = distance
    nearest = step
  }
  return nearest
}

function sampledEdge(step: ReturnType<typeof stepsOf>[number]): FoundEdge {
  return {
    points: step.path,
    step: step.path.indexOf(step.from),
    isExactWhenStraight: true,
    method: 'source-edge-group-sample-length',
    warning: asDrawn,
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
  // Other edges may lie behind the face.
  const side = pickNearestEdge(graph.edgesAround(hit.faceIndex ?? -1), tap)
  if (!side) return null
  return drawnEdge(hit.object as Mesh, graph, side)
}

function drawnEdge(mesh: Mesh, graph: EdgeGraph, side: EdgeGraph['edges'][number]): FoundEdge {
  const isMesh = dataOf(mesh).objectType === 'Mesh'
  return {
    ...walkEdgeChain(graph, side),
    isExactWhenStraight: side.isStraight,
    method: 'render-feature-edge-chain-length',
    warning: isMesh ? '' : asDrawn,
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
      step: 0,
      isExactWhenStraight: false,
      method: 'render-triangle-edge-fallback',
      warning: '网格太细，只量了所点的一小段边',
    }
  )
}
