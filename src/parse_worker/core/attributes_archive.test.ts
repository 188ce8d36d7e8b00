/*
 * Builds attribute archives byte by byte, encodes them as Base64 and checks which display modes
 * the reader finds. The helpers nest: numbers and ids become items, and `archive` wraps these in
 * checksummed chunks. Its defaults give a readable archive, so that a case changes just what it is
 * about.
 */
import { expect, test } from 'vitest'
import { readRhinoObjectDisplayModeOverrides } from './attributes_archive.ts'
import { bytesToBase64 } from './base64.ts'
import { crc32 } from './crc32.ts'

const OBJECT = '7c2bee00-ee97-44d7-8922-f6428db1a7b5'
const VIEWPORT = '8c1857e4-8e8a-4f7e-9b12-c0b1356505b6'
const RENDERED = 'cae60bae-2d51-4299-abf7-a339fca86f3b'
const ATTRIBUTES_CLASS = 'a828c015-09f5-477c-8665-f0482f5d6996'

/**
 * Little-endian. Bytes from the fifth on are set to 0 outright, as a shift by 32 would wrap round
 * and repeat the first.
 */
function number(value: number, size: 4 | 8 = 4): number[] {
  return Array.from({ length: size }, (_, index) => (index < 4 ? (value >>> (8 * index)) & 255 : 0))
}

/**
 * The first three groups are stored with their bytes reversed: 7c2bee00 becomes 00 ee 2b 7c.
 */
function guid(text: string): number[] {
  const bytes = text
    .replaceAll('-', '')
    .match(/../g)!
    .map((hex) => Number.parseInt(hex, 16))
  const [a, b, c, d, e, f, g, h, ...rest] = bytes as number[]
  return [d!, c!, b!, a!, f!, e!, h!, g!, ...rest]
}

/**
 * The length leaves out the 12 bytes of the header but includes a checksum in the data.
 */
const chunk = (typecode: number, data: number[]) => [...number(typecode), ...number(data.length, 8), ...data]
const withCrc = (data: number[]) => [...data, ...number(crc32(Uint8Array.from(data)))]
const encode = (bytes: number[]) => ({
  version: 10000,
  archive3dm: 60,
  data: bytesToBase64(Uint8Array.from(bytes)),
})

const override = [21, ...number(1), ...guid(VIEWPORT), ...guid(RENDERED)]
/**
 * The count is of 2-byte units, so 2 stands for four bytes.
 */
const name = [1, ...number(2), 65, 0, 66, 0]

/**
 * The checksum is taken over the changed content, so a wrong item or version fails by its own rule
 * and not by the checksum.
 */
function archive({ items = [...override, 0], version = 0x2d, id = OBJECT, classId = ATTRIBUTES_CLASS } = {}) {
  const classData = withCrc([version, ...guid(id), ...number(3), ...items])
  return chunk(0x00027ffa, [
    ...chunk(0x0002fffb, withCrc(guid(classId))),
    ...chunk(0x0002fffc, classData),
    ...chunk(0x80027fff, []),
  ])
}

test('display modes of single views, among other items', () => {
  const nil = '00000000-0000-0000-0000-000000000000'
  const both = [21, ...number(2), ...guid(VIEWPORT), ...guid(RENDERED), ...guid(nil), ...guid(RENDERED)]
  const items = [...name, 11, 0, 18, ...number(1), ...number(7), ...both, 30, ...number(9), 0]
  expect(readRhinoObjectDisplayModeOverrides(encode(archive({ items })), OBJECT.toUpperCase())).toEqual([
    { viewportId: VIEWPORT, displayModeId: RENDERED },
    { viewportId: nil, displayModeId: RENDERED },
  ])
})

// Several cases have a good override before the fault, which must be dropped too. Byte 80 lies in
// the count of item 21, where the checksum no longer fits.
test.each([
  ['another object', archive({ id: VIEWPORT })],
  ['another class', archive({ classId: VIEWPORT })],
  ['a major version that is unknown', archive({ version: 0x3d })],
  ['a minor version that is unknown', archive({ version: 0x2e })],
  ['an item newer than the version', archive({ version: 0x28, items: [...override, 37, 0, 0] })],
  ['a repeated item', archive({ items: [...override, ...override, 0] })],
  ['a nested chunk', archive({ items: [5, ...chunk(0x40008000, []), ...override, 0] })],
  ['a count past the end', archive({ items: [21, ...number(9), ...guid(VIEWPORT), 0] })],
  ['a negative count', archive({ items: [1, ...number(-1), ...override, 0] })],
  ['bytes behind the last item', archive({ items: [...override, 0, 0] })],
  ['no last item', archive({ items: override })],
  ['a changed byte', archive().with(80, 1)],
  ['bytes behind the archive', [...archive(), 0]],
  ['a cut archive', archive().slice(0, -1)],
])('%s gives no display mode at all', (_, bytes) => {
  expect(readRhinoObjectDisplayModeOverrides(encode(bytes), OBJECT)).toEqual([])
})

// The counterpart of the case above, where minor version 8 ends at item 36.
test('minor version 9 knows item 37', () => {
  const bytes = archive({ version: 0x29, items: [...override, 37, 0, 0] })
  expect(readRhinoObjectDisplayModeOverrides(encode(bytes), OBJECT)).toHaveLength(1)
})
