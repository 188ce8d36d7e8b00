import type { DisplayModeOverride } from '../../base/model/decoded_objects.ts'
import { guidFromBytes } from '../../base/model/guid.ts'
import { type ArchiveChunk, CLASS, CLASS_DATA, CLASS_ID, readChunk, USER_DATA } from './archive_bytes.ts'
import { base64ToBytes } from './base64.ts'
import { crc32 } from './crc32.ts'

/**
 * Reads the display modes that an object's attributes name for single views: the core has no member for them, but its
 * encoded attributes hold them. The archive is one root chunk around a class id, the class data and an end mark:
 *
 *     class data: version | object id | layer index | items | 0 | CRC-32
 *     item:       item number | content
 *
 * Anything unknown gives no override at all, never a part of them.
 */

const CLASS_END = 0x80027fff

const ATTRIBUTES_CLASS = 'a828c015-09f5-477c-8665-f0482f5d6996'
const MAXIMUM_BYTES = 1048576
const GUID_SIZE = 16
const CRC_SIZE = 4

const DISPLAY_MODES = 21
const HIGHEST_MINOR_VERSION = 13

/** Minor versions that brought new items, with the last item number that each knows. */
const LAST_ITEM_BY_VERSION = [21, 22, 26, 28, 32, 33, 35, 35, 36, 37, 38, 39, 40, 41]

/** Nested chunks, whose length can't be told here. */
const UNREADABLE_ITEMS = new Set([5, 28, 38, 39])

/** Bytes of an item's content, or of one element where the item begins with a count; 1 for all others. */
const ITEM_SIZES: Record<number, number> = {
  ...{ 3: 4, 4: 4, 6: 4, 7: 4, 10: 4, 22: 4, 30: 4, 34: 4 },
  ...{ 8: 8, 31: 8, 32: 8, 33: 8 },
  ...{ 20: GUID_SIZE, 36: 128 },
  ...{ 1: 2, 2: 2, 18: 4, [DISPLAY_MODES]: 2 * GUID_SIZE },
}
const COUNTED_ITEMS = new Set([1, 2, 18, DISPLAY_MODES])

/** `objectId` must be the id that the attributes themselves give. */
export function readRhinoObjectDisplayModeOverrides(
  encoded: { version: number; archive3dm: number; data: string },
  objectId: string,
): DisplayModeOverride[] {
  if (encoded.version !== 10000 || encoded.archive3dm !== 60 || typeof encoded.data !== 'string') return []
  if (encoded.data.length > Math.ceil(MAXIMUM_BYTES / 3) * 4) return []
  const bytes = base64ToBytes(encoded.data)
  const classData = bytes && bytes.length <= MAXIMUM_BYTES ? findClassData(bytes) : null
  return (classData && readItems(classData, objectId.toLowerCase())) ?? []
}

function findClassData(bytes: Uint8Array): Uint8Array | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const root = readChunk(view, 0, bytes.length)
  if (root?.typecode !== CLASS || root.end !== bytes.length) return null

  let classIdSeen = false
  let classData: Uint8Array | null = null
  for (let position = root.dataStart; position < root.end; ) {
    const chunk = readChunk(view, position, root.end)
    if (!chunk) return null
    if (chunk.typecode === CLASS_ID && !classIdSeen) {
      const id = checkedContent(bytes, chunk)
      if (id?.length !== GUID_SIZE || guidFromBytes(id) !== ATTRIBUTES_CLASS) return null
      classIdSeen = true
    } else if (chunk.typecode === CLASS_DATA && classIdSeen && !classData) {
      classData = checkedContent(bytes, chunk)
      if (!classData) return null
    } else if (chunk.typecode === CLASS_END && classData) {
      return chunk.value === 0 && chunk.end === root.end ? classData : null
    } else if (chunk.typecode !== USER_DATA || !classData) {
      return null
    }
    position = chunk.end
  }
  return null
}

/** A chunk's data without the CRC at its end, or null when the two disagree. */
function checkedContent(bytes: Uint8Array, chunk: ArchiveChunk): Uint8Array | null {
  if (chunk.value < CRC_SIZE) return null
  const content = bytes.subarray(chunk.dataStart, chunk.end - CRC_SIZE)
  const stored = new DataView(bytes.buffer, bytes.byteOffset).getUint32(chunk.end - CRC_SIZE, true)
  return crc32(content) === stored ? content : null
}

function readItems(data: Uint8Array, objectId: string): DisplayModeOverride[] | null {
  const headLength = 1 + GUID_SIZE + 4
  const version = data[0]!
  const minor = version & 15
  if (data.length <= headLength || version >> 4 !== 2 || minor > HIGHEST_MINOR_VERSION) return null
  if (guidFromBytes(data, 1) !== objectId) return null

  const view = new DataView(data.buffer, data.byteOffset, data.byteLength)
  const overrides: DisplayModeOverride[] = []
  let previous = 0
  for (let position = headLength; position < data.length; ) {
    const item = data[position++]!
    if (item === 0) return position === data.length ? overrides : null
    if (item <= previous || item > LAST_ITEM_BY_VERSION[minor]! || UNREADABLE_ITEMS.has(item)) return null
    previous = item

    let count = 1
    if (COUNTED_ITEMS.has(item)) {
      if (position + 4 > data.length) return null
      count = view.getInt32(position, true)
      position += 4
    }
    const end = position + count * (ITEM_SIZES[item] ?? 1)
    if (count < 0 || end > data.length) return null
    if (item === DISPLAY_MODES) {
      for (let entry = position; entry < end; entry += 2 * GUID_SIZE) {
        overrides.push({
          viewportId: guidFromBytes(data, entry),
          displayModeId: guidFromBytes(data, entry + GUID_SIZE),
        })
      }
    }
    position = end
  }
  return null
}
