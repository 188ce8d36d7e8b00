const BASE64_ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'

const NO_DIGIT = 64

const base64Digits = new Uint8Array(65536).fill(NO_DIGIT)
for (let digit = 0; digit < 64; digit++) base64Digits[BASE64_ALPHABET.charCodeAt(digit)] = digit

/** Decodes standard, padded Base64 text; null when it is anything else. */
export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> | null {
  if (text.length % 4 !== 0) return null
  const padding = text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0
  const digits = text.length - padding
  const bytes = new Uint8Array((text.length / 4) * 3 - padding)
  let written = 0
  let invalid = 0
  for (let at = 0; at < digits; at += 4) {
    const a = base64Digits[text.charCodeAt(at)]!
    const b = base64Digits[text.charCodeAt(at + 1)]!
    const c = at + 2 < digits ? base64Digits[text.charCodeAt(at + 2)]! : 0
    const d = at + 3 < digits ? base64Digits[text.charCodeAt(at + 3)]! : 0
    invalid |= a | b | c | d
    // Writes past the end, where the padding stands, are dropped by the typed array.
    bytes[written++] = (a << 2) | (b >> 4)
    bytes[written++] = (b << 4) | (c >> 2)
    bytes[written++] = (c << 6) | d
  }
  return invalid & NO_DIGIT ? null : bytes
}

export function bytesToBase64(bytes: Uint8Array): string {
  const slice = 24576 // a multiple of 3, so that only the last slice is padded
  let text = ''
  for (let start = 0; start < bytes.length; start += slice) {
    // Spreading the bytes would take six times as long.
    const codes = bytes.subarray(start, start + slice) as unknown as number[]
    text += btoa(String.fromCharCode.apply(null, codes))
  }
  return text
}
