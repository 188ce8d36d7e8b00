/** In bytes. Names, numbers and identifiers are no longer. */
const longest = 40

/**
 * Reads texts in UTF-8 as the browser does. The core hands over seven short ones with every panel, and to ask the browser for each
 * takes five times as long as to read it here.
 */
export class ShortTextDecoder extends TextDecoder {
  private readonly isUtf8 = this.encoding === 'utf-8'

  override decode(bytes?: Uint8Array, options?: TextDecodeOptions): string {
    const text = this.isUtf8 && bytes && !options ? readShortText(bytes) : undefined
    return text ?? super.decode(bytes, options)
  }
}

/** Letters of one byte, and of three where all of these are Chinese; undefined for texts with others, or faults. */
function readShortText(bytes: Uint8Array): string | undefined {
  if (bytes.length > longest) return undefined
  const codes: number[] = []
  for (let at = 0; at < bytes.length; at++) {
    const first = bytes[at]!
    if (first < 0x80) {
      codes.push(first)
      continue
    }
    const second = bytes[++at]!
    const third = bytes[++at]!
    const isWhole = (second & 0xc0) === 0x80 && (third & 0xc0) === 0x80
    if (first < 0xe3 || first > 0xe9 || !isWhole) return undefined
    codes.push(((first & 0x0f) << 12) | ((second & 0x3f) << 6) | (third & 0x3f))
  }
  return String.fromCharCode.apply(null, codes)
}
