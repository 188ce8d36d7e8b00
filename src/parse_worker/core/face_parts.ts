import type {
  BrepTrimEdgeGroup,
  ElementArray,
  GeometryPayload,
  PointTuple,
} from '../../base/model/decoded_objects.ts'
import type { BrepFacePart } from '../brep/face_tools.ts'

/**
 * One face's mesh, or several's, with positions relative to the Brep's render origin. Triangles of a generated mesh that
 * face against their normals are turned.
 */
export function localBrepFaceGeometry(
  { data }: GeometryPayload,
  origin: PointTuple,
  generated = false,
): BrepFacePart {
  const attributes: BrepFacePart['data']['attributes'] = {}
  for (const [name, { itemSize, array }] of Object.entries(data.attributes)) {
    attributes[name] = { itemSize, array: name === 'position' ? relativePositions(array, origin) : array }
  }
  const index = data.index!.array.slice()
  const { position, normal } = attributes
  if (generated && position && normal) turnTriangles(index, position.array, normal.array)
  return { data: { attributes, index: { array: index } } }
}

function relativePositions(positions: ArrayLike<number>, origin: PointTuple): Float32Array {
  const relative = new Float32Array(positions.length)
  // The difference is taken before it is rounded to 32 bits.
  for (let at = 0; at < positions.length; at++) relative[at] = positions[at]! - origin[at % 3]!
  return relative
}

function turnTriangles(index: ElementArray, positions: ElementArray, normals: ElementArray): void {
  for (let at = 0; at < index.length; at += 3) {
    const a = index[at]! * 3
    const b = index[at + 1]! * 3
    const c = index[at + 2]! * 3
    const ux = positions[b]! - positions[a]!
    const uy = positions[b + 1]! - positions[a + 1]!
    const uz = positions[b + 2]! - positions[a + 2]!
    const vx = positions[c]! - positions[a]!
    const vy = positions[c + 1]! - positions[a + 1]!
    const vz = positions[c + 2]! - positions[a + 2]!
    const agreement =
      (uy * vz - uz * vy) * (normals[a]! + normals[b]! + normals[c]!) +
      (uz * vx - ux * vz) * (normals[a + 1]! + normals[b + 1]! + normals[c + 1]!) +
      (ux * vy - uy * vx) * (normals[a + 2]! + normals[b + 2]! + normals[c + 2]!)
    if (agreement < 0) {
      index[at + 1] = c / 3
      index[at + 2] = b / 3
    }
  }
}

/** Joins the parts of one Brep, in order, into one geometry around the render origin. */
export function mergeBrepFaceGeometries(
  parts: BrepFacePart[],
  origin: PointTuple,
  trimEdges: Float32Array[],
  trimEdgeGroups: BrepTrimEdgeGroup[],
): GeometryPayload {
  const vertexCounts = parts.map(({ data }) => (data.attributes['position']?.array.length ?? 0) / 3)
  const vertexCount = sum(vertexCounts)
  const attributes: BrepFacePart['data']['attributes'] = {}
  for (const { data } of parts) {
    for (const [name, { itemSize }] of Object.entries(data.attributes))
      attributes[name] ??= { itemSize, array: emptyAttribute(name, vertexCount * itemSize) }
  }
  const indexCount = sum(parts.map(({ data }) => data.index.array.length))
  const index = vertexCount <= 65535 ? new Uint16Array(indexCount) : new Uint32Array(indexCount)

  let firstVertex = 0
  let firstIndex = 0
  parts.forEach(({ data }, part) => {
    for (const [name, { array }] of Object.entries(data.attributes)) {
      const merged = attributes[name]!
      merged.array.set(array, firstVertex * merged.itemSize)
    }
    const { array: vertices } = data.index
    for (let at = 0; at < vertices.length; at++) index[firstIndex++] = vertices[at]! + firstVertex
    firstVertex += vertexCounts[part]!
  })
  return {
    data: { attributes, index: { array: index } },
    userData: {
      tavikBrepRenderOrigin: origin,
      ...(trimEdgeGroups.length > 0 && {
        tavikBrepTrimEdges: { positions: joinFloats(trimEdges), groups: trimEdgeGroups },
      }),
    },
  }
}

/** Parts without colours get full ones; anything else they lack is 0. */
function emptyAttribute(name: string, length: number): Float32Array {
  return new Float32Array(length).fill(name === 'color' ? 1 : 0)
}

function joinFloats(lists: Float32Array[]): Float32Array {
  const joined = new Float32Array(sum(lists.map((list) => list.length)))
  let at = 0
  for (const list of lists) {
    joined.set(list, at)
    at += list.length
  }
  return joined
}

function sum(values: number[]): number {
  return values.reduce((total, value) => total + value, 0)
}
