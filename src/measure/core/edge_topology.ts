import type { BufferGeometry, Mesh } from 'three'
import { countEdges } from '../../base/geometry/edge_length.ts'
import { fileEdgesOf } from '../../base/geometry/file_edges.ts'
import { edgesOf } from '../../base/geometry/known_edges.ts'
import { drawnDiagonal, drawnTriangles } from '../../base/geometry/mesh_sides.ts'
import { stepsOf } from '../../base/geometry/nearest_edge.ts'
import { forRecurringShapes } from '../../base/geometry/recurring_shapes.ts'
import { createVertexWeld, fineWeldStep } from '../../base/geometry/vertex_weld.ts'
import { vertexAt } from '../../base/model/drawn_geometry.ts'
import { dataOf, geometryDataOf } from '../../base/model/object_data.ts'

/** Naked edges have one face, non-manifold ones more than two. */
export type EdgeMode = 'naked' | 'all' | 'non-manifold'

/** The edges of one object that a mode asks for. */
export interface FoundEdges {
  readonly edgeCount: number
  readonly nonManifoldCount: number
  /** Start and end of each line in the object's own coordinates, six numbers. */
  readonly positions: Float32Array
  /** There are more edges than lines. */
  readonly truncated: boolean
  /** From the file, not from the display mesh. */
  readonly exact: boolean
  /** That had to be looked through. */
  readonly triangleCount: number
}

const isWanted: Readonly<Record<EdgeMode, (faceCount: number) => boolean>> = {
  all: () => true,
  naked: (faceCount) => faceCount === 1,
  'non-manifold': (faceCount) => faceCount > 2,
}

/** Those of a whole polysurface; null for everything else, and where the file doesn't count them. */
export function edgesFromFile(mesh: Mesh, mode: EdgeMode): FoundEdges | null {
  const edgeCount = geometryDataOf(mesh.geometry).tavikFileEdges?.count
  // A face taken out of its polysurface still has the edges of the whole.
  if (!edgeCount || dataOf(mesh).sourceBrepFaceIndex !== undefined) return null
  const edges = fileEdgesOf(mesh.geometry)!
  const wanted = edges.filter(({ faceCount }) => isWanted[mode](faceCount))
  const steps = wanted.flatMap(({ points }) => stepsOf(points).flatMap(({ from, to }) => [...from, ...to]))
  return {
    edgeCount: mode === 'all' ? edgeCount : wanted.length,
    nonManifoldCount: edges.filter(({ faceCount }) => faceCount > 2).length,
    // Most of all edges are straight, and known by the mesh alone.
    positions: mode === 'all' ? edgesOf(mesh).positions : Float32Array.from(steps),
    truncated: false,
    exact: true,
    triangleCount: 0,
  }
}

export function drawnTriangleCount(geometry: BufferGeometry): number {
  const { start, end } = drawnTriangles(geometry)
  return (end - start) / 3
}

/**
 * Those that only the display mesh shows. What else is known of a surface is no part of its shape, but a mesh is nothing more: the
 * panels of a façade share what was found on the first one.
 */
export function edgesFromMesh(mesh: Mesh, mode: EdgeMode): FoundEdges {
  return dataOf(mesh).objectType === 'Mesh'
    ? edgesOfShape[mode](mesh.geometry, mesh)
    : lookForEdges(mesh, mode)
}

const forMode = (mode: EdgeMode) => forRecurringShapes((_, mesh: Mesh) => lookForEdges(mesh, mode))

const edgesOfShape = { all: forMode('all'), naked: forMode('naked'), 'non-manifold': forMode('non-manifold') }

const lookForEdges = (mesh: Mesh, mode: EdgeMode): FoundEdges =>
  (mode === 'all' ? edgesSeenOn(mesh) : null) ?? sidesOf(mesh, mode)

/** All edges as people count them: a panel has twelve, however it is triangulated. Null for what is smooth all over. */
function edgesSeenOn(mesh: Mesh): FoundEdges | null {
  const { count, sides } = countEdges(mesh)
  if (count === 0) return null
  return {
    edgeCount: count,
    nonManifoldCount: 0,
    positions: Float32Array.from(sides.flatMap(({ from, to }) => [...from, ...to])),
    truncated: false,
    exact: false,
    triangleCount: drawnTriangleCount(mesh.geometry),
  }
}

/** Counts the triangles at each side. Also those without an area count: they close the gap between their neighbours. */
function sidesOf(mesh: Mesh, mode: EdgeMode): FoundEdges {
  const { geometry } = mesh
  const range = drawnTriangles(geometry)
  const position = geometry.getAttribute('position')
  const weld = createVertexWeld(fineWeldStep(drawnDiagonal(geometry, range)), position.count)
  const sides = new Map<number, number>()

  const addSide = (from: number, to: number) => {
    const key = Math.min(from, to) * position.count + Math.max(from, to)
    sides.set(key, (sides.get(key) ?? 0) + 1)
  }
  for (let at = range.start; at < range.end; at += 3) {
    const [a, b, c] = [at, at + 1, at + 2].map((entry) => {
      const vertex = vertexAt(geometry, entry)
      return weld.numberOf(position.getX(vertex), position.getY(vertex), position.getZ(vertex))
    }) as [number, number, number]
    // Towards the tip of a cone four-sided faces end in a point: one of their halves is no triangle.
    if (a === b || b === c || c === a) continue
    addSide(a, b)
    addSide(b, c)
    addSide(c, a)
  }

  const wanted = [...sides].filter(
    ([, count]) => mode === 'all' || (mode === 'naked' ? count === 1 : count > 2),
  )
  const lines = wanted.flatMap(([key]) => {
    const [low, high] = [Math.floor(key / position.count) * 3, (key % position.count) * 3]
    return [...weld.points.slice(low, low + 3), ...weld.points.slice(high, high + 3)]
  })
  // The rim of a round hole is one edge, and not one for each step.
  const rimCount = mode === 'naked' && wanted.length > 0 ? countEdges(mesh, true).count : 0
  const edgeCount = Math.min(rimCount || wanted.length, wanted.length)
  return {
    edgeCount,
    nonManifoldCount: [...sides.values()].filter((count) => count > 2).length,
    positions: Float32Array.from(lines),
    truncated: false,
    exact: false,
    triangleCount: (range.end - range.start) / 3,
  }
}
