import { beforeAll, expect, test } from 'vitest'
import { readingCore } from '../../../tests/support/fixtures.ts'
import { base64ToBytes, bytesToBase64 } from './base64.ts'
import { dimensionStyleTextLayout } from './text_layout.ts'

let style: { archive3dm: number; data: string }

beforeAll(async () => {
  const { DimensionStyle } = (await readingCore()) as unknown as {
    DimensionStyle: new () => { encode(): typeof style; delete(): void }
  }
  const made = new DimensionStyle()
  style = made.encode()
  made.delete()
})

/** Bytes between the fields and the end of the archive: a checksum each for the body and the data, and the end mark. */
const BEHIND_FIELDS = 4 + 4 + 12

/** The style with another byte at `offset` in the fields that end its data, or from the archive's start. */
function styleWith(offset: number, value: number, from: 'fields' | 'start' = 'fields') {
  const bytes = base64ToBytes(style.data)!
  bytes[from === 'start' ? offset : bytes.length - BEHIND_FIELDS - 82 + offset] = value
  return { ...style, data: bytesToBase64(bytes) }
}

test.each([
  ['location', 0, 2],
  ['verticalAlignment', 8, 5],
  ['horizontalAlignment', 12, 1],
  ['orientation', 32, 1],
  ['angleStyle', 40, 2],
  ['textFit', 70, 4],
  ['arrowFit', 74, 2],
])('the %s of a style', (member, offset, value) => {
  expect(dimensionStyleTextLayout(styleWith(offset, value))).toHaveProperty(member, value)
})

test.each([
  ['another archive version', () => ({ ...style, archive3dm: 70 })],
  ['an unknown code', () => styleWith(0, 3)],
  ['another class', () => styleWith(0, 0, 'start')],
  ['another version of the fields', () => styleWith(72, 8, 'start')],
  ['a chunk longer than the archive', () => styleWith(8, 1, 'start')],
  ['an archive cut off', () => ({ ...style, data: style.data.slice(0, 400) })],
  ['nothing', () => ({ ...style, data: '' })],
])('%s gives no layout', (_, changed) => {
  expect(dimensionStyleTextLayout(changed())).toBeNull()
})
