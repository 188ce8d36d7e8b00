import type { ElementArray, GeometryArray, GeometryPayload } from '../../base/model/decoded_objects.ts'

/** How geometry leaves the worker: in buffers that change owner and are never copied. */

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
    for (const entry of [
      data.index,
      userData?.tavikFileEdges?.positions,
      ...Object.values(data.attributes),
    ]) {
      if (!entry) continue
      // To ask a small array for its buffer takes longer than to copy it.
      if (entry.array.byteLength >= SMALLEST_MOVED_ARRAY) {
        moved.add(entry.array.buffer)
      } else {
        small.push(entry)
        size += aligned(entry.array.byteLength)
      }
    }
    const outlines = userData?.tavikBrepTrimEdges?.positions
    if (outlines && outlines.byteLength >= SMALLEST_MOVED_ARRAY) moved.add(outlines.buffer)
  }
  const common = new ArrayBuffer(size)
  let at = 0
  for (const entry of small) {
    const Elements = entry.array.constructor as ElementArrayType
    const part = new Elements(common, at, entry.array.length)
    part.set(entry.array)
    at += aligned(entry.array.byteLength)
    entry.array = part
  }
  return [...moved, common] as ArrayBuffer[]
}

type ElementArrayType = new (buffer: ArrayBuffer, start: number, length: number) => ElementArray

/** Elements of every type may begin at a multiple of this. */
const aligned = (bytes: number) => (bytes + 7) & ~7
