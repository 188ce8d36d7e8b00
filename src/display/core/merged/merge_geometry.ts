import { BufferAttribute, BufferGeometry, Matrix3, type Matrix4, type TypedArray, type Vector3 } from 'three'
import { drawnRange, vertexAt } from '../../../base/model/drawn_geometry.ts'
import { foldDirection } from '../folded_direction.ts'
import { facesOfLines } from '../line_faces.ts'
import { placeOfMost } from '../place_of_most.ts'
import type { Drawable } from './merged_objects.ts'
import { withoutRepeatedTriangles } from './repeated_triangles.ts'

/**
 * Copies objects of the same merge key into one geometry, placed as they stand in the world. Positions count from `origin`,
 * a point among the objects: single precision would lose millimetres far from the world's origin.
 */
export function mergeGeometries(objects: readonly Drawable[]): {
  geometry: BufferGeometry
  origin: Vector3
  /** Where the indices of each object start in the index list, and at last where they end. */
  indexStarts: Uint32Array
  /** The first vertex of each. */
  firstVertices: Uint32Array
} {
  const origin = placeOfMost(objects)
  const geometry = new BufferGeometry()
  const vertexCount = objects.reduce((sum, { geometry: own }) => sum + vertexCountOf(own), 0)
  for (const [name, first] of Object.entries(objects[0]!.geometry.attributes)) {
    const { itemSize, normalized, array } = first as BufferAttribute
    const merged = new (array.constructor as new (length: number) => TypedArray)(vertexCount * itemSize)
    let at = 0
    const writeNormals = createNormalWriter(merged)
    for (const object of objects) {
      const source = object.geometry.attributes[name]!.array as TypedArray
      if (name === 'position') placePoints(source, object.matrixWorld, origin, merged, at)
      else if (name === 'normal') writeNormals(source, object.matrixWorld, at)
      else merged.set(source, at)
      at += source.length
    }
    geometry.setAttribute(name, new BufferAttribute(merged, itemSize, normalized))
  }
  if ('isLine' in objects[0]!)
    geometry.setAttribute('lineFace', lineFacesOf(objects, geometry.attributes['position']!.array))
  const { indices, indexStarts, firstVertices } = mergeIndices(
    objects,
    geometry.attributes['position']!.array,
  )
  geometry.setIndex(new BufferAttribute(indices, 1))
  geometry.computeBoundingSphere()
  return { geometry, origin, indexStarts, firstVertices }
}

/** What remains of a merged object when it is gone itself. */
export interface PlacedContent {
  readonly content: Pick<Drawable, 'type' | 'geometry'>
  readonly matrixWorld: Matrix4
}

/** Writes the indices of single parts again, as `mergeGeometries` did: one after the other they give the same list. */
export function createPartWriter(
  parts: readonly PlacedContent[],
  firstVertices: Uint32Array,
  origin: Vector3,
): (part: number, target: TypedArray) => void {
  return (part, target) => {
    const { content, matrixWorld } = parts[part]!
    const { type, geometry } = content
    const placed = { type, geometry, matrixWorld }
    let indices: Uint16Array = new Uint16Array(elementCountOf(placed))
    writeIndices(placed, 0, indices)
    if (indices.length > target.length) {
      const positions = new Float32Array(3 * vertexCountOf(geometry))
      placePoints(geometry.attributes['position']!.array, matrixWorld, origin, positions, 0)
      indices = withoutRepeatedTriangles(indices, positions)
    }
    for (let at = 0; at < target.length; at++) target[at] = firstVertices[part]! + indices[at]!
  }
}

/** For the depth of each line (`line_lift.ts`). */
function lineFacesOf(objects: readonly Drawable[], points: TypedArray): BufferAttribute {
  let end = 0
  const lines = objects.map(({ geometry }) => {
    const start = end
    end += 3 * vertexCountOf(geometry)
    return points.subarray(start, end)
  })
  const folded = new Int16Array((end / 3) * 2)
  let at = 0
  for (const [line, face] of facesOfLines(lines).entries()) {
    const [u, v] = foldDirection(face)!
    for (let point = 0; point < lines[line]!.length; point += 3) {
      folded[at++] = 32767 * u
      folded[at++] = 32767 * v
    }
  }
  return new BufferAttribute(folded, 2, true)
}

const vertexCountOf = (geometry: BufferGeometry) => geometry.attributes['position']!.count

/** Puts points where they stand in the world, counted from `origin`. */
export function placePoints(
  source: TypedArray,
  { elements: m }: Matrix4,
  origin: Vector3,
  target: TypedArray,
  start: number,
) {
  const dx = m[12]! - origin.x
  const dy = m[13]! - origin.y
  const dz = m[14]! - origin.z
  for (let at = 0; at < source.length; at += 3) {
    const x = source[at]!
    const y = source[at + 1]!
    const z = source[at + 2]!
    target[start + at] = m[0]! * x + m[4]! * y + m[8]! * z + dx
    target[start + at + 1] = m[1]! * x + m[5]! * y + m[9]! * z + dy
    target[start + at + 2] = m[2]! * x + m[6]! * y + m[10]! * z + dz
  }
}

/** The parts of placed blocks have the same normals in each placement that is turned alike: they are worked out once. */
function createNormalWriter(target: TypedArray) {
  const written = new Map<TypedArray, { readonly elements: readonly number[]; readonly start: number }>()
  return (source: TypedArray, matrixWorld: Matrix4, start: number) => {
    const { elements } = matrixWorld
    const former = written.get(source)
    if (former && turnAlike(former.elements, elements)) {
      target.copyWithin(start, former.start, former.start + source.length)
      return
    }
    writeNormals(source, matrixWorld, target, start)
    written.set(source, { elements, start })
  }
}

function turnAlike(one: readonly number[], other: readonly number[]): boolean {
  for (let at = 0; at < 11; at++) if (one[at] !== other[at]) return false
  return true
}

const normalMatrix = new Matrix3()

function writeNormals(source: TypedArray, matrixWorld: Matrix4, target: TypedArray, start: number) {
  const m = normalMatrix.getNormalMatrix(matrixWorld).elements
  for (let at = 0; at < source.length; at += 3) {
    const x = source[at]!
    const y = source[at + 1]!
    const z = source[at + 2]!
    target[start + at] = m[0]! * x + m[3]! * y + m[6]! * z
    target[start + at + 1] = m[1]! * x + m[4]! * y + m[7]! * z
    target[start + at + 2] = m[2]! * x + m[5]! * y + m[8]! * z
  }
}

function mergeIndices(objects: readonly Drawable[], positions: TypedArray) {
  const counts = objects.map(elementCountOf)
  const indices = new Uint16Array(counts.reduce((sum, count) => sum + count, 0))
  let at = 0
  let firstVertex = 0
  const indexStarts = new Uint32Array(objects.length + 1)
  const firstVertices = new Uint32Array(objects.length)
  for (const [number, object] of objects.entries()) {
    const own = indices.subarray(at, at + counts[number]!)
    writeIndices(object, firstVertex, own)
    const drawn = object.type === 'Mesh' ? withoutRepeatedTriangles(own, positions) : own
    at += drawn.length
    indexStarts[number + 1] = at
    firstVertices[number] = firstVertex
    firstVertex += vertexCountOf(object.geometry)
  }
  return { indices: at === indices.length ? indices : indices.slice(0, at), indexStarts, firstVertices }
}

/** The vertices of single lines or triangles, one after the other: a strip of lines names its inner ones twice. */
export function verticesOfPieces(object: Drawable): Uint32Array {
  const vertices = new Uint32Array(elementCountOf(object))
  writeIndices(object, 0, vertices)
  return vertices
}

type Placed = Pick<Drawable, 'type' | 'geometry' | 'matrixWorld'>

const isStrip = (object: Placed) => object.type === 'Line' || object.type === 'LineLoop'

function elementCountOf(object: Placed): number {
  const { start, end } = drawnRange(object.geometry)
  const count = end - start
  if (!isStrip(object)) return count
  const isClosed = object.type === 'LineLoop' && count > 1
  return Math.max(0, count - 1) * 2 + (isClosed ? 2 : 0)
}

function writeIndices(object: Placed, firstVertex: number, target: Uint16Array | Uint32Array) {
  const { start, end } = drawnRange(object.geometry)
  const count = end - start
  if (isStrip(object)) {
    const mergedVertexAt = (at: number) => firstVertex + vertexAt(object.geometry, start + at)
    // A strip of lines becomes single lines; a closed one ends where it began.
    for (let at = 0; at < target.length; at += 2) {
      target[at] = mergedVertexAt(at / 2)
      target[at + 1] = mergedVertexAt((at / 2 + 1) % count)
    }
    return
  }
  const { index } = object.geometry
  if (index) for (let at = 0; at < count; at++) target[at] = firstVertex + index.array[start + at]!
  else for (let at = 0; at < count; at++) target[at] = firstVertex + start + at
  // Mirrored triangles are seen from behind unless they run the other way round.
  if (object.type === 'Mesh' && object.matrixWorld.determinant() < 0) {
    for (let at = 0; at + 2 < count; at += 3) {
      const second = target[at + 1]!
      target[at + 1] = target[at + 2]!
      target[at + 2] = second
    }
  }
}
