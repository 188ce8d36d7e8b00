import { BufferGeometry, Float32BufferAttribute, type Mesh, type Plane, Vector3 } from 'three'
import { bendAt, leastBend } from '../../../base/geometry/bends.ts'
import { fillPolygon } from '../../../base/geometry/polygon_filling.ts'
import { isSolid } from '../../../base/model/object_kinds.ts'
import type { CutFace, SectionSide } from '../../records.ts'
import { placeOfMost } from '../place_of_most.ts'
import { nestContours, type SectionArea } from './section_areas.ts'
import { type Contour, cleanLoop, type Loop, polygonArea, traceContours } from './section_contours.ts'
import { type PlaneFrame, type Point2, planeFrame, type SegmentGraph, segmentGraph } from './section_graph.ts'
import { collectSectionSegments } from './section_segments.ts'

/** The cut of one plane through the model. All positions count from `origin`. */
export interface SectionCap {
  readonly origin: Vector3
  /** Fills the areas where the plane runs through solids; null when there is none. */
  readonly surface: BufferGeometry | null
  /** The filled area that each triangle of the surface belongs to. */
  readonly faces: readonly CutFace[]
  /** Start and end points of all cut lines. */
  readonly outline: Float32Array
  /** The straight sides of the solids, in the world, to be measured from. */
  readonly sides: readonly SectionSide[]
  readonly polygonCount: number
  readonly contourCount: number
  /** Why there is no surface; empty when there is one. */
  readonly reason: '' | 'no-intersections' | 'open-contours' | 'triangulation-failed'
}

/**
 * The plane cuts triangles in loose lines; these are joined to a graph where their ends meet; closed contours are traced in it;
 * contours inside others become their holes; and the areas that remain are filled. Each step has a file of its own here.
 *
 * Pauses often: along a façade a plane cuts every panel, and closing that takes seconds.
 */
export function* buildSectionCap(
  meshes: readonly Mesh[],
  plane: Plane,
  tolerance: number,
): Generator<void, SectionCap> {
  const segments = yield* collectSectionSegments(meshes, plane, tolerance)
  if (segments.length === 0) return { ...nothing, origin: new Vector3(), reason: 'no-intersections' }
  const cutMeshes = [...new Set(segments.map(({ source }) => meshes[source]!))]
  const frame = planeFrame(plane, placeOfMost(cutMeshes))
  const graph = yield* segmentGraph(segments, frame, 2 * tolerance)
  const contours: Contour[][] = []
  for (const ofSolid of yield* traceContours(graph)) {
    const cleaned = ofSolid.map((contour) => ({ ...contour, loop: cleanLoop(contour.loop, 2 * tolerance) }))
    const isArea = ({ loop }: Contour) => loop.length > 2 && Math.abs(polygonArea(loop)) > 4 * tolerance ** 2
    contours.push(cleaned.filter(isArea))
    yield
  }
  const solidOf = (source: number | null) => (source === null ? null : meshes[source]!)
  const sides: SectionSide[] = []
  let contourCount = 0
  for (const { loop, source } of contours.flat()) {
    contourCount++
    for (const side of sidesOf(loop, frame, solidOf(source))) sides.push(side)
    yield
  }
  const areas = yield* nestContours(
    contours,
    (source) => source !== null && isSolid(meshes[source]!),
    4 * tolerance,
  )
  const faceOf = ({ outline, holes, source }: SectionArea): CutFace => ({
    solid: solidOf(source),
    loops: () => [outline, ...holes].map((loop) => placesOf(loop, frame)),
  })
  const { surface, filled, polygonCount } = yield* fillAreas(areas, frame)
  const faces = new Map(areas.map((area) => [area, faceOf(area)]))
  return {
    origin: frame.origin,
    surface,
    faces: filled.map((area) => faces.get(area)!),
    outline: yield* outlineOf(graph, frame),
    sides,
    polygonCount,
    contourCount,
    reason: surface ? '' : contourCount > 0 ? 'triangulation-failed' : 'open-contours',
  }
}

const nothing = {
  surface: null,
  faces: [],
  outline: new Float32Array(),
  sides: [],
  polygonCount: 0,
  contourCount: 0,
}

interface Filling {
  readonly surface: BufferGeometry | null
  /** The area that each triangle belongs to. */
  readonly filled: readonly SectionArea[]
  readonly polygonCount: number
}

function* fillAreas(areas: readonly SectionArea[], frame: PlaneFrame): Generator<void, Filling> {
  const positions: number[] = []
  const indices: number[] = []
  const filled: SectionArea[] = []
  let polygonCount = 0
  for (const area of areas) {
    const { outline, holes } = area
    const points = [outline, ...holes].flat()
    const holeStarts: number[] = []
    let next = outline.length
    for (const hole of holes) {
      holeStarts.push(next)
      next += hole.length
    }
    const triangles = fillPolygon(points.flat(), holeStarts)
    if (triangles.length === 0) continue
    const firstVertex = positions.length / 3
    for (const index of triangles) indices.push(firstVertex + index)
    for (let index = 0; index < triangles.length; index += 3) filled.push(area)
    for (const point of points) positions.push(...placeOf(point, frame))
    polygonCount++
    yield
  }
  if (polygonCount === 0) return { surface: null, filled, polygonCount }
  const surface = new BufferGeometry()
  surface.setAttribute('position', new Float32BufferAttribute(positions, 3))
  surface.setIndex(indices)
  return { surface, filled, polygonCount }
}

function sidesOf(loop: Loop, frame: PlaneFrame, solid: Mesh | null): SectionSide[] {
  const places = placesOf(loop, frame)
  const following = places.map((_, at) => places[(at + 1) % places.length]!)
  const corners = new Set(
    places.filter((place, at) => bendAt(places.at(at - 1)!, place, following[at]!) > leastBend),
  )
  return places.map((from, at) => {
    const to = following[at]!
    return { from, to, corners: [from, to].filter((end) => corners.has(end)), solid }
  })
}

function* outlineOf({ edges }: SegmentGraph, frame: PlaneFrame): Generator<void, Float32Array> {
  const outline = new Float32Array(6 * edges.length)
  for (const [at, { left, right }] of edges.entries()) {
    outline.set(placeOf(left.point, frame), 6 * at)
    outline.set(placeOf(right.point, frame), 6 * at + 3)
    yield
  }
  return outline
}

const placesOf = (loop: Loop, frame: PlaneFrame) =>
  loop.map((point) => new Vector3(...placeOf(point, frame)).add(frame.origin))

const place = new Vector3()

const placeOf = ([u, v]: Point2, { x, y }: PlaneFrame) =>
  place.set(0, 0, 0).addScaledVector(x, u).addScaledVector(y, v).toArray()
