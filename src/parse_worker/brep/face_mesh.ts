import earcut from 'earcut'
import { using } from '../reading/core_adapter.ts'
import type { CoreBrepFace } from '../reading/core_types.ts'
import type { PointTuple } from '../records.ts'
import { canUseBrepTrimDisplayEdges } from './display_edge_test.ts'
import { FaceSurface } from './face_surface.ts'
import type { BrepMeshOptions, BrepTrimTables, GeneratedFaceMesh, TrimLoopRecord } from './face_tools.ts'
import { MeshVertices, refineTriangles } from './grid_refinement.ts'
import { type BorderPoint, type FaceBorder, sampleFaceBorder } from './trim_sampling.ts'

const OUTER_LOOP = 1
const INNER_LOOP = 2

/** The mesh of a trimmed face in world coordinates; an open hole stays open. */
export function createBrepFaceRenderMesh(
  face: CoreBrepFace,
  faceIndex: number,
  trims: BrepTrimTables,
  options: BrepMeshOptions,
): GeneratedFaceMesh {
  const loops = trims.faces.get(faceIndex) ?? []
  const outer = loops.filter(({ type }) => type === OUTER_LOOP)
  const inner = loops.filter(({ type }) => type === INNER_LOOP)
  const separateRegions = outer.length > 1 && inner.length === 0
  if (outer.length !== 1 && !separateRegions) throw new Error('Missing outer loop')
  const regions = separateRegions ? outer.map((loop) => [loop]) : [[...outer, ...inner]]
  return joinRegions(regions.map((region) => meshRegion(face, region, trims.curve, options)))
}

/** What one outer loop surrounds. */
interface FaceRegion {
  position: number[]
  normal: number[]
  uv: number[]
  index: number[]
  tolerance: number
  renderEdges: number[] | null
}

function meshRegion(
  face: CoreBrepFace,
  loops: TrimLoopRecord[],
  curves: BrepTrimTables['curve'],
  options: BrepMeshOptions,
): FaceRegion {
  const diagonal = using(face.getBoundingBox(), ({ min, max }) =>
    Math.hypot(max[0] - min[0], max[1] - min[1], max[2] - min[2]),
  )
  const tolerance = Math.max(
    options.tolerance,
    Math.min(options.displayTolerance, diagonal * options.relativeTolerance),
  )
  const trimCount = loops.reduce((count, { trims }) => count + trims.length, 0)
  const maximumVertices = options.maximumVertices ?? Math.max(60000, Math.min(1000000, 4 * trimCount))
  const planar = face.isPlanar(tolerance * 0.01)
  const surface = new FaceSurface(face, planar, tolerance)

  const border = sampleFaceBorder(surface, loops, curves, planar, { tolerance, diagonal, maximumVertices })
  const vertices = new MeshVertices(surface, border.points, maximumVertices)
  let triangles = planar
    ? triangulateInPlane(surface, border)
    : triangulate(border, ({ uv }) => [uv[0], uv[1]])
  if (!planar) {
    const spans = ([0, 1] as const).map((direction) =>
      face.getSpanVector(direction).map((value) => surface.normalise(direction, value)),
    ) as [number[], number[]]
    triangles = refineTriangles(surface, vertices, triangles, spans, tolerance)
  }
  return {
    ...collectVertices(surface, vertices, triangles, face.orientationIsReversed),
    tolerance,
    renderEdges: canUseBrepTrimDisplayEdges(face, planar) ? border.segments : null,
  }
}

function triangulate(
  { points, holes }: FaceBorder,
  flatten: (point: BorderPoint) => [number, number],
): number[] {
  const triangles = earcut(points.flatMap(flatten), holes, 2)
  if (triangles.length === 0) throw new Error('Cannot triangulate surface')
  return triangles
}

/** Triangulates in the two world axes that the plane faces least away from: its own parameters may be uneven. */
function triangulateInPlane(surface: FaceSurface, border: FaceBorder): number[] {
  const normal = planeNormal(surface, border.points)
  const sizes = normal.map(Math.abs)
  const dropped = sizes.indexOf(Math.max(...sizes))
  const [x, y] = [(dropped + 1) % 3, (dropped + 2) % 3]
  const triangles = triangulate(border, ({ point }) => [point[x]!, point[y]!])
  return normal[dropped]! < 0 ? flipTriangles(triangles) : triangles
}

function planeNormal(surface: FaceSurface, points: BorderPoint[]): PointTuple {
  for (const { uv } of points) {
    const normal = surface.normalAt(uv[0], uv[1])
    if (Math.hypot(...normal) > 1e-8) return normal
  }
  throw new Error('Invalid planar surface normal')
}

function flipTriangles(triangles: number[]): number[] {
  for (let at = 0; at < triangles.length; at += 3) {
    const second = triangles[at + 1]!
    triangles[at + 1] = triangles[at + 2]!
    triangles[at + 2] = second
  }
  return triangles
}

/** Keeps the vertices that triangles use, numbered in the order in which they are used. */
function collectVertices(
  surface: FaceSurface,
  vertices: MeshVertices,
  triangles: number[],
  reversed: boolean,
): Pick<FaceRegion, 'position' | 'normal' | 'uv' | 'index'> {
  const position: number[] = []
  const normal: number[] = []
  const uv: number[] = []
  const sign = reversed ? -1 : 1
  const numbers = new Int32Array(vertices.count).fill(-1)
  const index = (reversed ? flipTriangles(triangles) : triangles).map((vertex) => {
    if (numbers[vertex]! >= 0) return numbers[vertex]!
    const u = vertices.uvs[vertex * 2]!
    const v = vertices.uvs[vertex * 2 + 1]!
    const at = vertex * 3
    const [normalX, normalY, normalZ] = surface.normalAt(u, v)
    numbers[vertex] = position.length / 3
    position.push(vertices.positions[at]!, vertices.positions[at + 1]!, vertices.positions[at + 2]!)
    normal.push(sign * normalX, sign * normalY, sign * normalZ)
    uv.push(u, v)
    return numbers[vertex]!
  })
  return { position, normal, uv, index }
}

function joinRegions(regions: FaceRegion[]): GeneratedFaceMesh {
  const joined = regions[0]!
  for (const region of regions.slice(1)) {
    const firstVertex = joined.position.length / 3
    joined.index = joined.index.concat(region.index.map((vertex) => vertex + firstVertex))
    joined.position = joined.position.concat(region.position)
    joined.normal = joined.normal.concat(region.normal)
    joined.uv = joined.uv.concat(region.uv)
    joined.renderEdges = region.renderEdges && (joined.renderEdges?.concat(region.renderEdges) ?? null)
  }
  const { position, normal, uv, index, tolerance, renderEdges } = joined
  const vertexCount = position.length / 3
  const floats = (itemSize: number, array: number[]) => ({ itemSize, type: 'Float32Array' as const, array })
  return {
    data: {
      attributes: { position: floats(3, position), normal: floats(3, normal), uv: floats(2, uv) },
      index: { type: vertexCount <= 65535 ? 'Uint16Array' : 'Uint32Array', array: index },
    },
    tolerance,
    vertexCount,
    triangleCount: index.length / 3,
    renderEdges,
  }
}
