import {
  type BufferAttribute,
  type BufferGeometry,
  type Intersection,
  type Line,
  Matrix3,
  type Mesh,
  Vector3,
} from 'three'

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

/** Where a vertex stands in the world, by the object's world matrix as it is. */
export function worldVertex(
  { geometry, matrixWorld }: Pick<Mesh, 'geometry' | 'matrixWorld'>,
  vertex: number,
  target = new Vector3(),
): Vector3 {
  return target
    .fromBufferAttribute(geometry.getAttribute('position') as BufferAttribute, vertex)
    .applyMatrix4(matrixWorld)
}

/** The direction in the world that a face looks in which a ray has hit. */
export function worldNormalOf({ object, face }: Pick<Intersection, 'object' | 'face'>): Vector3 {
  return face!.normal.clone().applyNormalMatrix(new Matrix3().getNormalMatrix(object.matrixWorld))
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
  const vertices = drawnVertices(line.geometry)
  if (vertices.length < 2) return []
  line.updateWorldMatrix(true, false)
  return vertices.map((vertex) => worldVertex(line, vertex))
}
