import { type BufferAttribute, type Intersection, type Mesh, Vector3 } from 'three'
import { dataOf } from '../model/object_data.ts'
import { fitCircle } from './circle_fit.ts'
import { type EdgeGraph, edgeGraphOf, walkEdgeChain } from './edge_graph.ts'
import { stretchAt } from './edge_stretch.ts'
import { evenScaleOf } from './even_scale.ts'
import { type FileEdge, fileEdgeAlong, fileEdgesOf } from './file_edges.ts'
import { pickNearestEdge, type StraightEdge, stepsOf, type TapInView } from './nearest_edge.ts'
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
  /** Of an arc of the file. */
  readonly radius?: number
}

type EdgeMethod =
  'source-edge-group-sample-length' | 'render-feature-edge-chain-length' | 'render-triangle-edge-fallback'

/** In the mesh's own coordinates. */
interface FoundEdge extends Pick<MeasuredEdge, 'points' | 'method' | 'warning'> {
  /** As the file has it. */
  readonly known: FileEdge | null
  /** A straight one is as long as it was drawn, whatever is said of the others. */
  readonly isExactWhenStraight: boolean
}

/** Said of a round edge, whose true course is not in the file. */
const asDrawn = '按显示的边量得，为近似长度'

/** As a part of the length. */
const leastBend = 1e-6

/** The edge next to a tap on a mesh, up to where it has a kink; null when there is none that close. */
export const measureEdgeChainLength = (hit: Intersection, tap: TapInView) => measureEdge(hit, tap, wholeChain)

/** The same, but of an edge that is made of lines and arcs only the one that was tapped. */
export const measureEdgeStretch = (hit: Intersection, tap: TapInView) => measureEdge(hit, tap, ownStretch)

/** A step of a drawn edge, given by its ends in the world. */
type DrawnStep = readonly [Vector3, Vector3]

/**
 * The edge that a step was drawn for. Other sides of the mesh may come as near to it: folds in a fine surface, or the rims at both ends
 * of a seam. Null for a mesh too large to find its edges.
 */
export function measureStretchOf(mesh: Mesh, step: DrawnStep): MeasuredEdge | null {
  const edge = fileEdgeOf(mesh, step)
  return edge ? measureFound(mesh, knownEdge(edge)) : measureBeside(mesh, step, ownStretch)
}

/** The same up to where the edge has a kink. */
export function measureChainOf(mesh: Mesh, step: DrawnStep): MeasuredEdge | null {
  const edge = fileEdgeOf(mesh, step)
  const ofStep: Meaning = (_, graph, side) =>
    edge && fileEdgeAlong(mesh, side) !== edge ? knownEdge(edge) : wholeChain(mesh, graph, side)
  return measureBeside(mesh, step, ofStep) ?? (edge && measureFound(mesh, knownEdge(edge)))
}

function fileEdgeOf(mesh: Mesh, step: DrawnStep): FileEdge | null {
  const [from, to] = step.map((place): Point3 => mesh.worldToLocal(place.clone()).toArray())
  return fileEdgeAlong(mesh, { from: from!, to: to! })
}

/** What is meant by a side of the mesh. */
type Meaning = (mesh: Mesh, graph: EdgeGraph, side: EdgeGraph['edges'][number]) => FoundEdge

/** By the side of the mesh that is nearest to a step. */
function measureBeside(mesh: Mesh, [start, end]: DrawnStep, meaning: Meaning): MeasuredEdge | null {
  const place = mesh.worldToLocal(start.clone().lerp(end, 0.5))
  const graph = edgeGraphOf(mesh)
  const side = graph && nearestStep(graph.edges, place)
  return side && measureFound(mesh, meaning(mesh, graph, side))
}

function measureEdge(hit: Intersection, tap: TapInView, meaning: Meaning): MeasuredEdge | null {
  const mesh = hit.object as Mesh
  const project = (point: Point3) =>
    tap.project(new Vector3(...point).applyMatrix4(mesh.matrixWorld).toArray())
  const tapOnMesh = { place: tap.place, project }
  const graph = edgeGraphOf(mesh)
  // Other edges may lie behind the face.
  const side = graph && pickNearestEdge(graph.edgesAround(hit.faceIndex ?? -1), tapOnMesh)
  const found = graph ? side && meaning(mesh, graph, side) : withoutGraph(tapOnMesh, hit)
  return found && measureFound(mesh, found)
}

/** Two faces may be drawn with other corners along the edge between them, and the way then ends where they touch. */
const wholeChain: Meaning = (mesh, graph, side) => {
  const drawn = drawnEdge(mesh, walkEdgeChain(graph, side), side)
  const edge = fileEdgeAlong(mesh, side)
  return edge && edge.length > polylineLength(drawn.points) ? knownEdge(edge) : drawn
}

const ownStretch: Meaning = (mesh, graph, side) => {
  const edge = fileEdgeAlong(mesh, side)
  if (edge) return knownEdge(edge)
  const { points, step } = walkEdgeChain(graph, side)
  // Where a line runs into an arc of the file, the line ends.
  const isOwn = (at: number) => !fileEdgeAlong(mesh, { from: points[at]!, to: points[at + 1]! })
  let [start, end] = [step, step + 1]
  while (start > 0 && isOwn(start - 1)) start--
  while (end < points.length - 1 && isOwn(end)) end++
  const own = points.slice(start, end + 1)
  return drawnEdge(mesh, { points: [...stretchAt(own, step - start)] }, side)
}

const knownEdge = (known: FileEdge): FoundEdge => ({
  known,
  points: known.points,
  isExactWhenStraight: true,
  method: 'source-edge-group-sample-length',
  warning: asDrawn,
})

function measureFound(mesh: Mesh, found: FoundEdge): MeasuredEdge | null {
  const { method, isExactWhenStraight, known } = found
  const points = found.points.map((point) => new Vector3(...point).applyMatrix4(mesh.matrixWorld).toArray())
  const scale = known && evenScaleOf(mesh.matrixWorld)
  if (scale) {
    const radius = known.radius === null ? {} : { radius: known.radius * scale }
    return { value: known.length * scale, points, method, warning: '', ...radius }
  }
  const warning = isExactWhenStraight && isStraight(points) ? '' : found.warning
  const value = warning ? roundedLength(points, mesh) : polylineLength(points)
  return value > 0 ? { value, points, method, warning } : null
}

export function isStraight(points: readonly Point3[]): boolean {
  const length = polylineLength(points)
  return length - distanceBetween(points[0]!, points.at(-1)!) <= leastBend * length
}

/** False also where nobody knows the rims of the surface. */
export function hasOnlyStraightRims({ geometry }: Mesh): boolean {
  return fileEdgesOf(geometry)?.every((edge) => edge.isStraight) === true
}

/** Of points that only approach an edge: their steps cut a round one short. */
export function roundedLength(points: readonly Point3[], mesh: Mesh): number {
  const circle = fitCircle(points, { pickedPoint: points[0]!, storageTolerance: 2 * edgePrecision(mesh) })
  return circle.ok ? (circle.radius * circle.spanDegrees * Math.PI) / 180 : polylineLength(points)
}

/**
 * Rims and creases of a mesh, or its rims alone, and how many edges they make: those of the file, and what goes on without a corner.
 */
export function countEdges(mesh: Mesh, onlyRims = false): { count: number; sides: EdgeGraph['edges'] } {
  const graph = edgeGraphOf(mesh)
  if (!graph) return { count: 0, sides: [] }
  const sides = onlyRims ? graph.edges.filter(({ rimNormal }) => rimNormal) : graph.edges
  const known = new Set<FileEdge>()
  const counted = new Set<StraightEdge>()
  for (const side of sides) {
    const edge = fileEdgeAlong(mesh, side)
    if (!edge) continue
    known.add(edge)
    counted.add(side)
  }
  let count = known.size
  for (const side of sides) {
    if (counted.has(side)) continue
    count++
    for (const own of walkEdgeChain(graph, side).sides) counted.add(own)
  }
  return { count, sides }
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

function drawnEdge(
  mesh: Mesh,
  { points }: { readonly points: Point3[] },
  side: EdgeGraph['edges'][number],
): FoundEdge {
  const isMesh = dataOf(mesh).objectType === 'Mesh'
  return {
    known: null,
    points,
    isExactWhenStraight: side.isStraight,
    method: 'render-feature-edge-chain-length',
    warning: isMesh ? '' : asDrawn,
  }
}

function withoutGraph(tap: TapInView, hit: Intersection): FoundEdge | null {
  const edges = fileEdgesOf((hit.object as Mesh).geometry) ?? []
  const step = pickNearestEdge(
    edges.flatMap((edge) => stepsOf(edge.points).map((own) => ({ ...own, edge }))),
    tap,
  )
  return step ? knownEdge(step.edge) : triangleSideAt(tap, hit)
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
      known: null,
      points: [side.from, side.to],
      isExactWhenStraight: false,
      method: 'render-triangle-edge-fallback',
      warning: '网格太细，只量了所点的一小段边',
    }
  )
}
