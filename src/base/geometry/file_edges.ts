import { Box3, type BufferGeometry, type Mesh, Vector3 } from 'three'
import type { FileEdgeSet } from '../model/decoded_objects.ts'
import { geometryDataOf } from '../model/object_data.ts'
import type { StraightEdge } from './nearest_edge.ts'
import type { Point3 } from './points.ts'
import { distanceToPolyline } from './polyline.ts'

/** An edge of a surface as the file has it, in the geometry's own coordinates and units. */
export interface FileEdge {
  readonly points: Point3[]
  readonly length: number
  /** Null for what is no arc. */
  readonly radius: number | null
  /** How many meet in it. */
  readonly faceCount: number
  readonly isStraight: boolean
  /** So far beside it the mesh may have its corners. */
  readonly reach: number
  readonly box: Box3
}

const known = new WeakMap<FileEdgeSet, readonly FileEdge[]>()

/** Those that the mesh doesn't tell; null when the file doesn't have the edges. */
export function fileEdgesOf(geometry: BufferGeometry): readonly FileEdge[] | null {
  const set = geometryDataOf(geometry).tavikFileEdges
  if (!set) return null
  const edges = known.get(set) ?? readEdges(set)
  known.set(set, edges)
  return edges
}

function readEdges({ positions, edges = [] }: FileEdgeSet): FileEdge[] {
  const found: FileEdge[] = []
  let next = 0
  for (let at = 0; at < edges.length; at += 4) {
    const [count, length, radius, faceCount] = edges.slice(at, at + 4) as [number, number, number, number]
    const stored = Array.from(
      { length: count },
      (_, point): Point3 =>
        [...positions!.array.subarray((next + point) * 3, (next + point) * 3 + 3)] as never,
    )
    next += count
    const points = radius > 0 ? pointsOfArc(stored, length, radius) : stored
    const box = new Box3().setFromPoints(points.map((point) => new Vector3(...point)))
    const isStraight = count === 2
    const reach = length * (isStraight ? besideStraight : besideBent)
    found.push({
      points,
      length,
      radius: radius > 0 ? radius : null,
      faceCount,
      isStraight,
      reach,
      box: box.expandByScalar(reach),
    })
  }
  return found
}

/** In radians: of a sheet of half a millimetre bent to 300 both rims can be told apart. */
const arcStep = (3 * Math.PI) / 180
/** By the root of its angle: so it stays as close to its steps for its length. */
const stepsOfFlatArc = 25

function pointsOfArc(stored: readonly Point3[], length: number, radius: number): Point3[] {
  const [start, third, next] = stored.map((point) => new Vector3(...point)) as [Vector3, Vector3, Vector3]
  const angle = length / radius
  // From the middle of the first two thirds to where they meet.
  const outwards = third.clone().sub(start.clone().lerp(next, 0.5)).normalize()
  const center = third.clone().addScaledVector(outwards, -radius)
  const along = next.clone().sub(start).normalize()
  const steps = Math.ceil(Math.max(angle / arcStep, stepsOfFlatArc * Math.sqrt(angle)))
  return Array.from({ length: steps + 1 }, (_, step) => {
    const turn = (step / steps - 1 / 3) * angle
    return center
      .clone()
      .addScaledVector(outwards, radius * Math.cos(turn))
      .addScaledVector(along, radius * Math.sin(turn))
      .toArray()
  })
}

/** As a part of an edge's length: so far beside a bent one, and a straight one, the mesh may have its corners. */
const besideBent = 5e-4
const besideStraight = 1e-4
/** As a part of a step: so far an arc reaches beyond it, even if it is drawn with five steps to a circle. */
const mostBulge = 0.17

const [from, to, middle] = [new Vector3(), new Vector3(), new Vector3()]

/** The edge that a side of the mesh is drawn for; null for one that the mesh tells by itself. */
export function fileEdgeAlong({ geometry }: Mesh, side: StraightEdge): FileEdge | null {
  from.fromArray(side.from)
  to.fromArray(side.to)
  middle.lerpVectors(from, to, 0.5)
  const size = from.distanceTo(to)
  let found: FileEdge | null = null
  let nearest = Number.POSITIVE_INFINITY
  for (const edge of fileEdgesOf(geometry) ?? []) {
    const { points, box, reach } = edge
    if (!box.containsPoint(from) || !box.containsPoint(to)) continue
    const beside = Math.max(distanceToPolyline(points, from), distanceToPolyline(points, to))
    const bulge = distanceToPolyline(points, middle)
    const mostBeside = edge.isStraight ? reach : reach + mostBulge * size
    if (beside > reach || bulge > mostBeside || beside + bulge >= nearest) continue
    nearest = beside + bulge
    found = edge
  }
  return found
}
