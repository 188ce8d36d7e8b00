import { type BufferAttribute, type BufferGeometry, type Line, Vector3 } from 'three'

export interface DrawnRange {
  readonly start: number
  /** The first element that is not drawn any more. */
  readonly end: number
}

/**
 * The elements that a geometry's draw range shows: entries of its index, or vertices without one. Parts of an exploded
 * object share their source's buffers and differ only in this range.
 */
export function drawnRange(geometry: BufferGeometry): DrawnRange {
  const total = (geometry.index ?? geometry.getAttribute('position'))?.count ?? 0
  const { start, count } = geometry.drawRange
  return { start: Math.min(total, start), end: Math.min(total, start + count) }
}

/** The vertex that an element of the draw range stands for. */
export function vertexAt({ index }: BufferGeometry, element: number): number {
  return index ? index.getX(element) : element
}

/** The vertices that are drawn, in their order. */
export function drawnVertices(geometry: BufferGeometry): number[] {
  const { start, end } = drawnRange(geometry)
  return Array.from({ length: end - start }, (_, at) => vertexAt(geometry, start + at))
}

/**
 * The world points of a line in the order in which it is drawn; none with fewer than two. Segments of pairs follow each
 * other as one polyline.
 */
export function readLineWorldPoints(line: Line): Vector3[] {
  const position = line.geometry.getAttribute('position') as BufferAttribute | undefined
  const vertices = drawnVertices(line.geometry)
  if (!position || vertices.length < 2) return []
  line.updateWorldMatrix(true, false)
  return vertices.map((vertex) =>
    new Vector3().fromBufferAttribute(position, vertex).applyMatrix4(line.matrixWorld),
  )
}
