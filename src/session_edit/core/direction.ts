import {
  BufferAttribute,
  BufferGeometry,
  type Line,
  type LineSegments,
  type Mesh,
  type TypedArray,
  type Vector3,
} from 'three'
import { bendsOf, packedBends } from '../../base/model/curve_sides.ts'
import { drawnRange, drawnVertices, vertexAt, worldVertex } from '../../base/model/drawn_geometry.ts'
import { geometryDataOf } from '../../base/model/object_data.ts'

/** Which way a curve runs, or which side of a surface is its front. World coordinates. */
export interface DirectionSample {
  readonly origin: Vector3
  /** Of length 1. */
  readonly direction: Vector3
}

/** Shorter vectors have no direction. Model units. */
const shortestVector = 1e-10

/** Null for a curve without a length, and for a surface whose first triangle has no area. */
export function directionSampleOf(object: Line | Mesh): DirectionSample | null {
  const { geometry } = object
  const { start, end } = drawnRange(geometry)
  object.updateWorldMatrix(true, false)
  const pointAt = (at: number) => worldVertex(object, vertexAt(geometry, at))
  if ('isLine' in object) {
    if (end - start < 2) return null
    const from = pointAt(start)
    const whole = pointAt(end - 1).sub(from)
    // A closed curve ends where it begins: its first step says which way it runs.
    const way = whole.length() > shortestVector ? whole : pointAt(start + 1).sub(from)
    return sample(from.addScaledVector(way, 0.55), way)
  }
  if (end - start < 3) return null
  const [a, b, c] = [pointAt(start), pointAt(start + 1), pointAt(start + 2)]
  const normal = b.clone().sub(a).cross(c.clone().sub(a))
  // A mirrored object shows its triangles the other way round.
  if (object.matrixWorld.determinant() < 0) normal.negate()
  return sample(a.add(b).add(c).divideScalar(3), normal)
}

function sample(origin: Vector3, way: Vector3): DirectionSample | null {
  return way.length() > shortestVector ? { origin, direction: way.normalize() } : null
}

/** A geometry of its own with what the object draws, the other way round. Null for an object that draws nothing. */
export function reversedGeometryOf(object: Line | LineSegments | Mesh): BufferGeometry | null {
  const { start, end } = drawnRange(object.geometry)
  if (end - start < 2) return null
  const reversed = 'isLine' in object ? reversedLine(object) : reversedMesh(drawnAlone(object.geometry))
  const data = geometryDataOf(object.geometry)
  Object.assign(geometryDataOf(reversed), data)
  if ('isLine' in object) {
    const last = end - start - 1
    const bends = bendsOf(object).map((bend) => ({ ...bend, start: last - bend.start - bend.steps }))
    Object.assign(geometryDataOf(reversed), {
      tavikCurveBends: packedBends(bends.reverse()),
      tavikRunsBack: !data.tavikRunsBack,
    })
  }
  if (!reversed.boundingBox) reversed.computeBoundingBox()
  if (!reversed.boundingSphere) reversed.computeBoundingSphere()
  return reversed
}

function reversedLine(line: Line | LineSegments): BufferGeometry {
  const vertices = drawnVertices(line.geometry)
  const order = [...vertices].reverse()
  // The segments stay in their order; each turns round.
  if ('isLineSegments' in line) for (let at = 0; at + 1 < order.length; at += 2) swap(vertices, order, at)
  return withVertices(line.geometry, order)
}

function swap(vertices: readonly number[], order: number[], at: number) {
  order[at] = vertices[at + 1]!
  order[at + 1] = vertices[at]!
}

/** The geometry itself when it is drawn whole, else a copy of the part that is. */
function drawnAlone(geometry: BufferGeometry): BufferGeometry {
  const { start, end } = drawnRange(geometry)
  if (start === 0 && end === (geometry.index ?? geometry.getAttribute('position')).count) return geometry
  const vertices = drawnVertices(geometry)
  const used = [...new Set(vertices)]
  const numbers = new Map(used.map((vertex, number) => [vertex, number]))
  return withVertices(geometry, used).setIndex(vertices.map((vertex) => numbers.get(vertex)!))
}

/** Another order of the corners, and normals of its own; all else is shared. */
function reversedMesh(source: BufferGeometry): BufferGeometry {
  const { index, attributes, boundingBox, boundingSphere } = source
  const count = (index ?? attributes['position']!).count
  const order = index?.array.slice() ?? Uint32Array.from({ length: count }, (_, at) => at)
  for (let at = 0; at + 2 < count; at += 3) {
    const second = order[at + 1]!
    order[at + 1] = order[at + 2]!
    order[at + 2] = second
  }
  const reversed = new BufferGeometry().setIndex(new BufferAttribute(order, 1))
  for (const name in attributes) reversed.setAttribute(name, attributes[name]!)
  reversed.boundingBox = boundingBox?.clone() ?? null
  reversed.boundingSphere = boundingSphere?.clone() ?? null
  const normal = source.getAttribute('normal') as BufferAttribute | undefined
  if (normal) {
    const turned = normal.array.slice()
    for (let at = 0; at < turned.length; at++) turned[at] = -turned[at]!
    reversed.setAttribute('normal', new BufferAttribute(turned, normal.itemSize, normal.normalized))
  } else {
    reversed.computeVertexNormals()
  }
  return reversed
}

/** Copies these vertices in this order. */
function withVertices(source: BufferGeometry, vertices: readonly number[]): BufferGeometry {
  const geometry = new BufferGeometry()
  for (const [name, attribute] of Object.entries(source.attributes)) {
    const { array, itemSize, normalized } = attribute as BufferAttribute
    const copied = new (array.constructor as new (length: number) => TypedArray)(vertices.length * itemSize)
    vertices.forEach((vertex, at) => {
      for (let part = 0; part < itemSize; part++)
        copied[at * itemSize + part] = array[vertex * itemSize + part]!
    })
    geometry.setAttribute(name, new BufferAttribute(copied, itemSize, normalized))
  }
  return geometry
}
