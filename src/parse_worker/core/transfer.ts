import type { ElementTypeName, GeometryArray, GeometryPayload } from '../records.ts'

/** How geometry leaves the worker: in buffers that change owner and are never copied. */

/** Typed array by element type name. */
export const elementArrays = {
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
} satisfies Record<ElementTypeName, unknown>

/** Below this many bytes copying an array is quicker than changing the owner of its buffer. */
const SMALLEST_MOVED_ARRAY = 4096

/**
 * Answers the buffers of a message's geometries, to be moved with it. The small arrays among them become parts of one common
 * buffer: a model has tens of thousands of them, and every buffer of its own costs both threads more than its bytes do.
 */
export function gatherGeometryBuffers(geometries: readonly unknown[]): ArrayBuffer[] {
  const moved = new Set<ArrayBufferLike>()
  const small: GeometryArray[] = []
  let size = 0
  for (const geometry of geometries) {
    const { data, userData } = (geometry ?? {}) as Partial<GeometryPayload>
    if (!data) continue
    for (const entry of [data.index, ...Object.values(data.attributes)]) {
      if (!entry) continue
      // To ask a small array for its buffer takes longer than to copy it.
      if (entry.array.byteLength >= SMALLEST_MOVED_ARRAY) {
        moved.add(entry.array.buffer)
      } else {
        small.push(entry)
        size += aligned(entry.array.byteLength)
      }
    }
    if (userData?.tavikBrepTrimEdges) moved.add(userData.tavikBrepTrimEdges.positions.buffer)
  }
  const common = new ArrayBuffer(size)
  let at = 0
  for (const entry of small) {
    const part = new elementArrays[entry.type](common, at, entry.array.length)
    part.set(entry.array)
    at += aligned(entry.array.byteLength)
    entry.array = part
  }
  return [...moved, common] as ArrayBuffer[]
}

/** Elements of every type may begin at a multiple of this. */
const aligned = (bytes: number) => (bytes + 7) & ~7
