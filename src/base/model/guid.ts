const GUID_TEXT = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/

/** Stands for "none"; as the viewport of a display mode it stands for all of them. */
export const NIL_GUID = '00000000-0000-0000-0000-000000000000'

const hexByte = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'))

/** Archives store the first three groups of a GUID as little-endian numbers, the rest byte by byte. */
const BYTE_ORDER = [3, 2, 1, 0, -1, 5, 4, -1, 7, 6, -1, 8, 9, -1, 10, 11, 12, 13, 14, 15]

/** Lower-case text of the 16 bytes from `offset` on. */
export function guidFromBytes(bytes: Uint8Array, offset = 0): string {
  return BYTE_ORDER.map((index) => (index < 0 ? '-' : hexByte[bytes[offset + index]!])).join('')
}

/** The GUID in lower case, or the empty text when the value isn't one. */
export function normalizeGuid(value: unknown): string {
  const text = String(value ?? '')
  // Asked for every text of a model before it is searched: hardly any has this length.
  if (text.length !== NIL_GUID.length) return ''
  const lower = text.toLowerCase()
  return GUID_TEXT.test(lower) ? lower : ''
}
