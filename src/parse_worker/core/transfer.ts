import type { ElementArray, ElementTypeName, GeometryArray, GeometryPayload } from '../records.ts'

/** How geometry leaves the worker: as raw buffers that change owner and are never copied. */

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

/** Replaces a record's geometry arrays by the bytes of their element type; gives back the same record. */
export function compactObjectGeometryBuffers<Item extends { geometry: unknown }>(item: Item): Item {
  const data = (item.geometry as Partial<GeometryPayload> | null)?.data
  if (!data) return item
  if (data.index) compactArray(data.index)
  for (const attribute of Object.values(data.attributes ?? {})) compactArray(attribute)
  return item
}

function compactArray(entry: GeometryArray): void {
  const { array, type } = entry
  const Elements = elementArrays[type]
  if (!Elements || !(Array.isArray(array) || ArrayBuffer.isView(array))) return
  const typed: ElementArray = array instanceof Elements ? array : Elements.from(array as number[])
  const covers = typed.byteLength === typed.buffer.byteLength
  entry.array = covers ? typed.buffer : typed.slice().buffer
}

/** Below this many bytes copying a buffer is quicker than changing its owner. */
const SMALLEST_MOVED_BUFFER = 4096

/**
 * Answers the buffers of a message's geometries, to be moved with it. The small arrays among them become parts of one common
 * buffer: a model has tens of thousands of them, and every buffer of its own costs both threads more than its bytes do.
 */
export function gatherGeometryBuffers(geometries: readonly unknown[]): ArrayBuffer[] {
  const moved: ArrayBuffer[] = []
  const small: (GeometryArray & { array: ArrayBuffer })[] = []
  let size = 0
  for (const geometry of geometries) {
    const { data, userData } = (geometry ?? {}) as Partial<GeometryPayload>
    if (!data) continue
    const outlines = userData?.tavikBrepTrimEdges?.positions.buffer as ArrayBuffer | undefined
    if (outlines && outlines.byteLength >= SMALLEST_MOVED_BUFFER) moved.push(outlines)
    for (const entry of [data.index, ...Object.values(data.attributes)]) {
      if (!(entry?.array instanceof ArrayBuffer)) continue
      if (entry.array.byteLength >= SMALLEST_MOVED_BUFFER) {
        moved.push(entry.array)
      } else {
        small.push(entry as (typeof small)[0])
        size += aligned(entry.array.byteLength)
      }
    }
  }
  const common = new ArrayBuffer(size)
  let at = 0
  for (const entry of small) {
    const Elements = elementArrays[entry.type]
    const part = new Elements(common, at, entry.array.byteLength / Elements.BYTES_PER_ELEMENT)
    part.set(new Elements(entry.array))
    at += aligned(entry.array.byteLength)
    entry.array = part as never
  }
  moved.push(common)
  return moved
}

/** Elements of every type may begin at a multiple of this. */
const aligned = (bytes: number) => (bytes + 7) & ~7

/** The buffers that can be reached from a value, once each, to be moved with a message. Small ones travel by copy. */
export function collectTransferableBuffers(root: unknown): ArrayBuffer[] {
  const buffers = new Set<ArrayBuffer>()
  const visited = new Set<object>()
  const visit = (value: unknown): void => {
    if (typeof value !== 'object' || value === null) return
    const buffer = ArrayBuffer.isView(value) ? value.buffer : value
    if (buffer instanceof ArrayBuffer) {
      if (buffer.byteLength >= SMALLEST_MOVED_BUFFER) buffers.add(buffer)
    } else if (!ArrayBuffer.isView(value) && !visited.has(value)) {
      visited.add(value)
      for (const member in value) visit((value as Record<string, unknown>)[member])
    }
  }
  visit(root)
  return [...buffers]
}
