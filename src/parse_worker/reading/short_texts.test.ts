/*
 * Holds the decoder to what the platform's own TextDecoder gives: the expected strings are
 * computed from the same bytes, so faulty input has to give the same replacement letters too.
 */
import { expect, test } from 'vitest'
import { ShortTextDecoder } from './short_texts.ts'

const encode = (text: string) => new TextEncoder().encode(text)

test.each<[string, Uint8Array]>([
  ['nothing', encode('')],
  ['a panel', encode('GB-312')],
  ['a Chinese key', encode('板号 3F 面板、龥')],
  ['other letters', encode('Façade – 😀 한국 ﾊﾝ')],
  ['a long text', encode('板号'.repeat(40))],
  ['a byte order mark', Uint8Array.of(0xef, 0xbb, 0xbf, 0x41)],
  ['a letter that is cut off', encode('板号').subarray(0, 5)],
  ['a cut letter in the middle', Uint8Array.of(0xe6, 0x9d, 0x41, 0x42)],
  ['a stray byte', Uint8Array.of(0x41, 0x9d, 0x80, 0x80)],
  ['a letter written too long', Uint8Array.of(0xe0, 0x80, 0x81)],
  ['half of a pair', Uint8Array.of(0xed, 0xa0, 0x80)],
])('%s reads as the browser reads it', (_, bytes) => {
  expect(new ShortTextDecoder().decode(bytes)).toBe(new TextDecoder().decode(bytes))
})

// All four bytes are below 0x80, so the UTF-8 shortcut would read them as four letters, two of
// them zero. 'GB' shows that the encoding is checked first.
test('two-byte letters are left to the browser', () => {
  const bytes = Uint8Array.of(0x47, 0, 0x42, 0)
  expect(new ShortTextDecoder('utf-16le').decode(bytes)).toBe('GB')
})
