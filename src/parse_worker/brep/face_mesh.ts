import { fillPolygon } from '../../base/geometry/polygon_filling.ts'
import type { PointTuple } from '../../base/model/decoded_objects.ts'
import { using } from '../reading/core_adapter.ts'
import type { CoreBrepFace } from '../reading/core_types.ts'
import { canUseBrepTrimDisplayEdges } from './display_edge_test.ts'
import { FaceSurface } from './face_surface.ts'
import type { BrepMeshOptions, BrepTrimTables, GeneratedFaceMesh, TrimLoopRecord } from './face_tools.ts'
import { refineTriangles } from './grid_refinement.ts'
import { MeshVertices } from './mesh_vertices.ts'
import { type BorderPoint, type FaceBorder, sampleFaceBorder } from './trim_sampling.ts'

const OUTER_LOOP = 1
const INNER_LOOP = 2

/** Enough for a full circle: the holes of a perforated sheet stay round however many there are. */
const VERTICES_PER_TRIM = 64

/** The mesh of a trimmed face in world coordinates; holes stay open. */
export function createBrepFaceRenderMesh(
  face: CoreBrepFace,
  faceIndex: number,
  trims: BrepTrimTables,
  options: BrepMeshOptions,
): GeneratedFaceMesh {
  const regionLoops = selectRegions(trims.faces.get(faceIndex) ?? [])
  const diagonal = using(face.getBoundingBox(), ({ min, max }) =>
    Math.hypot(max[0] - min[0], max[1] - min[1], max[2] - min[2]),
  )
  const tolerance = Math.max(
    options.tolerance,
    Math.min(options.displayTolerance, diagonal * options.relativeTolerance),
  )
  const planar = face.isPlanar(tolerance * 0.01)
  const surface = new FaceSurface(face, planar, tolerance)

  const regions = regionLoops.map((loops) => {
    const trimCount = loops.reduce((count, loop) => count + loop.trims.length, 0)
    const maximumVertices =
      options.maximumVertices ?? Math.max(60000, Math.min(1000000, VERTICES_PER_TRIM * trimCount))
    const limits = { tolerance, diagonal, maximumVertices }
    const border = sampleFaceBorder(surface, loops, trims.curve, planar, limits)
    const vertices = new MeshVertices(surface, border.points, maximumVertices)
    const triangles = planar
      ? triangulateInPlane(surface, border)
      : refineTriangles(surface, vertices, triangulateParameters(border), tolerance)
    return { vertices, triangles, outline: border.segments }
  })
  return {
    ...collectVertices(surface, regions, face.orientationIsReversed),
    tolerance,
    renderEdges: canUseBrepTrimDisplayEdges(face, planar) ? regions.flatMap(({ outline }) => outline) : null,
  }
}

/** The loops of each separate part of the face, its outer loop first. */
function selectRegions(loops: TrimLoopRecord[]): TrimLoopRecord[][] {
  const outer = loops.filter(({ type }) => type === OUTER_LOOP)
  const inner = loops.filter(({ type }) => type === INNER_LOOP)
  if (outer.length > 1 && inner.length === 0) return outer.map((loop) => [loop])
  if (outer.length !== 1) throw new Error('Missing outer loop')
  return [[...outer, ...inner]]
}

function triangulate(
  { points, holes }: FaceBorder,
  flatten: (point: BorderPoint) => [number, number],
): number[] {
  const triangles = fillPolygon(points.flatMap(flatten), holes)
  if (triangles.length === 0) throw new Error('Cannot triangulate surface')
  return triangles
}

function triangulateParameters(border: FaceBorder): number[] {
  return triangulate(border, ({ uv }) => [uv[0]!, uv[1]!])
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
    const normal = surface.normalAt(uv[0]!, uv[1]!)
    const length = Math.hypot(...normal)
    if (length > 1e-8 && length < Number.POSITIVE_INFINITY) return normal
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

interface FaceRegion {
  vertices: MeshVertices
  triangles: number[]
}

/** Joins the regions. Only vertices that triangles use are kept, numbered in the order in which they are used. */
function collectVertices(surface: FaceSurface, regions: FaceRegion[], reversed: boolean) {
  const most = regions.reduce((count, { vertices }) => count + vertices.count, 0)
  const position = new Float64Array(most * 3)
  const normal = new Float32Array(most * 3)
  const uv = new Float32Array(most * 2)
  const index = new Uint32Array(regions.reduce((count, { triangles }) => count + triangles.length, 0))
  const sign = reversed ? -1 : 1
  let vertexCount = 0
  let written = 0
  for (const { vertices, triangles } of regions) {
    const { uvs, positions } = vertices
    const numbers = new Int32Array(vertices.count).fill(-1)
    for (const vertex of reversed ? flipTriangles(triangles) : triangles) {
      let number = numbers[vertex]!
      if (number < 0) {
        number = vertexCount++
        numbers[vertex] = number
        uv[number * 2] = uvs[vertex * 2]!
        uv[number * 2 + 1] = uvs[vertex * 2 + 1]!
        const direction = surface.normalAt(uvs[vertex * 2]!, uvs[vertex * 2 + 1]!)
        if (!direction.every(Number.isFinite)) throw new Error('Invalid surface evaluation')
        for (let axis = 0; axis < 3; axis++) {
          position[number * 3 + axis] = positions[vertex * 3 + axis]!
          normal[number * 3 + axis] = direction[axis]! * sign
        }
      }
      index[written++] = number
    }
  }
  return {
    data: {
      attributes: {
        // Full precision until the positions are made relative to the Brep's render origin.
        position: { itemSize: 3, array: position.subarray(0, vertexCount * 3) },
        normal: { itemSize: 3, array: normal.subarray(0, vertexCount * 3) },
        uv: { itemSize: 2, array: uv.subarray(0, vertexCount * 2) },
      },
      index: { array: index },
    },
    vertexCount,
    triangleCount: index.length / 3,
  }
}
