import earcut from 'earcut'
import { BufferGeometry, Float32BufferAttribute, type Mesh, type Plane, Vector3 } from 'three'
import { nestContours, type SectionArea } from './section_areas.ts'
import { cleanLoop, polygonArea, traceContours } from './section_contours.ts'
import { type PlaneFrame, type Point2, planeFrame, type SegmentGraph, segmentGraph } from './section_graph.ts'
import { collectSectionSegments } from './section_segments.ts'

/** The cut of one plane through the model. All positions count from `origin`. */
export interface SectionCap {
  readonly origin: Vector3
  /** Fills the areas where the plane runs through solids; null when there is none. */
  readonly surface: BufferGeometry | null
  /** Start and end points of all cut lines. */
  readonly outline: Float32Array
  readonly polygonCount: number
  readonly contourCount: number
  /** Why there is no surface; empty when there is one. */
  readonly reason: '' | 'no-intersections' | 'open-contours' | 'triangulation-failed'
}

/** How far above the cut the surface and, over it, the outline lie, as shares of the tolerance. */
const surfaceLift = 0.35
const outlineLift = 1.8 * surfaceLift

/**
 * The plane cuts triangles in loose lines; these are joined to a graph where their ends meet; closed contours are traced in it;
 * contours inside others become their holes; and the areas that remain are filled. Each step has a file of its own here.
 *
 * The plane's normal points to the side that is kept, so the surface lies on the side from which it is seen.
 */
export function buildSectionCap(meshes: readonly Mesh[], plane: Plane, tolerance: number): SectionCap {
  const segments = collectSectionSegments(meshes, plane, tolerance)
  const [first] = segments
  if (!first) return { ...nothing, origin: new Vector3(), reason: 'no-intersections' }
  const frame = planeFrame(plane, first.start)
  const graph = segmentGraph(segments, frame, 2 * tolerance)
  const contours = traceContours(graph).map((ofSolid) =>
    ofSolid
      .map(({ loop, touches }) => ({ loop: cleanLoop(loop, 2 * tolerance), touches }))
      .filter(({ loop }) => loop.length > 2 && Math.abs(polygonArea(loop)) > 4 * tolerance ** 2),
  )
  const contourCount = contours.flat().length
  const { surface, polygonCount } = fillAreas(
    nestContours(contours, 4 * tolerance),
    frame,
    surfaceLift * tolerance,
  )
  return {
    origin: frame.origin,
    surface,
    outline: outlineOf(graph, frame, outlineLift * tolerance),
    polygonCount,
    contourCount,
    reason: surface ? '' : contourCount > 0 ? 'triangulation-failed' : 'open-contours',
  }
}

const nothing = { surface: null, outline: new Float32Array(), polygonCount: 0, contourCount: 0 }

function fillAreas(areas: readonly SectionArea[], frame: PlaneFrame, lift: number) {
  const positions: number[] = []
  const indices: number[] = []
  let polygonCount = 0
  for (const { outline, holes } of areas) {
    const points = [outline, ...holes].flat()
    const holeStarts: number[] = []
    let next = outline.length
    for (const hole of holes) {
      holeStarts.push(next)
      next += hole.length
    }
    const triangles = earcut(points.flat(), holeStarts, 2)
    if (triangles.length === 0) continue
    const firstVertex = positions.length / 3
    for (const index of triangles) indices.push(firstVertex + index)
    for (const point of points) positions.push(...placeOf(point, frame, lift))
    polygonCount++
  }
  if (polygonCount === 0) return { surface: null, polygonCount }
  const surface = new BufferGeometry()
  surface.setAttribute('position', new Float32BufferAttribute(positions, 3))
  surface.setIndex(indices)
  return { surface, polygonCount }
}

function outlineOf({ edges }: SegmentGraph, frame: PlaneFrame, lift: number): Float32Array {
  return new Float32Array(
    edges.flatMap(({ left, right }) => [
      ...placeOf(left.point, frame, lift),
      ...placeOf(right.point, frame, lift),
    ]),
  )
}

const place = new Vector3()

function placeOf([u, v]: Point2, { x, y, normal }: PlaneFrame, lift: number) {
  return place
    .set(0, 0, 0)
    .addScaledVector(x, u)
    .addScaledVector(y, v)
    .addScaledVector(normal, lift)
    .toArray()
}
