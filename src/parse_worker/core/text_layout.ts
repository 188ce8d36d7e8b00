import type { DimensionTextLayout } from '../../base/model/decoded_objects.ts'
import { CLASS, CLASS_DATA, readChunk } from './archive_bytes.ts'
import { base64ToBytes } from './base64.ts'

/**
 * Reads from an encoded dimension style where its texts and arrows stand: the core has no members for that. The archive
 * is one root chunk around the class data, which hold one more chunk: version, fields, CRC-32. The fields wanted here
 * stand at fixed places before the end.
 */

const FIELDS_CHUNK = 0x40008000

const VERSION_SIZE = 8
const FIELDS_SIZE = 82
const CRC_SIZE = 4

/** Offset in the fields, and how many codes the member knows. */
const MEMBERS: [member: keyof DimensionTextLayout, offset: number, codes: number][] = [
  ['location', 0, 3],
  ['verticalAlignment', 8, 7],
  ['horizontalAlignment', 12, 4],
  ['orientation', 32, 2],
  ['angleStyle', 40, 3],
  ['textFit', 70, 6],
  ['arrowFit', 74, 3],
]

/** Null for anything but a style of the archive version that is known here. */
export function dimensionStyleTextLayout(encoded: {
  archive3dm: number
  data: string
}): DimensionTextLayout | null {
  const bytes = encoded.archive3dm === 60 ? base64ToBytes(encoded.data) : null
  if (!bytes) return null
  const view = new DataView(bytes.buffer)
  const root = readChunk(view, 0, bytes.length)
  if (root?.typecode !== CLASS) return null

  let chunk = readChunk(view, root.dataStart, root.end)
  while (chunk && chunk.typecode !== CLASS_DATA) chunk = readChunk(view, chunk.end, root.end)
  const body = chunk && readChunk(view, chunk.dataStart, chunk.end)
  if (body?.typecode !== FIELDS_CHUNK || body.value < VERSION_SIZE + FIELDS_SIZE + CRC_SIZE) return null
  if (view.getUint32(body.dataStart, true) !== 1 || view.getUint32(body.dataStart + 4, true) !== 9)
    return null

  const fields = body.end - CRC_SIZE - FIELDS_SIZE
  const layout = {} as DimensionTextLayout
  for (const [member, offset, codes] of MEMBERS) {
    layout[member] = view.getUint32(fields + offset, true)
    if (layout[member] >= codes) return null
  }
  return layout
}
