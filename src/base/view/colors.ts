/** Whole numbers 0 to 255. */
export interface RgbColor {
  r: number
  g: number
  b: number
}

export interface DrawColor extends RgbColor {
  a: number
}

const FALLBACK_COLOR = '#ff7a1a'
const EMPTY_VIEWPORT_COLOR = '#151922'

/** A colour brighter than this relative luminance counts as light. */
const LIGHT_LUMINANCE = 0.56

/** "#" and six hexadecimal digits in either case. */
export function isSixDigitColor(value: unknown): value is string {
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)
}

/** What is no number counts as 0. */
export function clampColorPart(value: unknown, low: number, high: number): number {
  return Math.min(high, Math.max(low, Number(value) || 0))
}

export function toColorChannel(value: unknown): number {
  return Math.round(clampColorPart(value, 0, 255))
}

/** Reads "#abc", "abc", "#aabbcc" and "aabbcc" in either case as "#aabbcc". */
export function toHexColor(text: unknown, fallback: unknown = FALLBACK_COLOR): string {
  return readHexColor(text) ?? readHexColor(fallback) ?? FALLBACK_COLOR
}

function readHexColor(text: unknown): string | null {
  const digits = String(text ?? '')
    .trim()
    .replace(/^#/, '')
    .toLowerCase()
  if (/^[0-9a-f]{6}$/.test(digits)) return `#${digits}`
  return /^[0-9a-f]{3}$/.test(digits) ? `#${digits.replace(/./g, '$&$&')}` : null
}

export function hexToRgb(hex: unknown): RgbColor {
  const [r, g, b] = hexColorToRgb(toHexColor(hex))!
  return { r, g, b }
}

/** The channels of exactly six hexadecimal digits, with or without "#"; none for anything else. */
export function hexColorToRgb(text: unknown): [number, number, number] | null {
  const digits = /^#?([0-9a-f]{6})$/i.exec(String(text ?? ''))?.[1]
  if (!digits) return null
  const value = Number.parseInt(digits, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

export function rgbToHex({ r, g, b }: RgbColor): string {
  return `#${[r, g, b].map((part) => toColorChannel(part).toString(16).padStart(2, '0')).join('')}`
}

export function isLightColor(hex: string): boolean {
  const { r, g, b } = hexToRgb(hex)
  return 0.2126 * linearLight(r) + 0.7152 * linearLight(g) + 0.0722 * linearLight(b) > LIGHT_LUMINANCE
}

/** The light, 0 to 1, that a colour channel of 0 to 255 stands for. */
export function linearLight(channel: number): number {
  const part = channel / 255
  return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
}

/** The channels of a file's colour record; none unless all three are whole numbers 0 to 255. */
export function colorRecordToRgb(record: unknown): [number, number, number] | null {
  const { r, g, b } = (record ?? {}) as Record<string, unknown>
  const channels = [r, g, b]
  return channels.every(isChannel) ? (channels as [number, number, number]) : null
}

function isChannel(value: unknown): boolean {
  return Number.isInteger(value) && (value as number) >= 0 && (value as number) <= 255
}

/** A file's colour record as "#rrggbb"; none when neither the record nor the fallback is a colour. */
export function colorRecordToHex(record: unknown): string
export function colorRecordToHex(record: unknown, fallback: unknown): string | null
export function colorRecordToHex(record: unknown, fallback: unknown = EMPTY_VIEWPORT_COLOR): string | null {
  const channels = colorRecordToRgb(record)
  if (channels) return rgbToHex({ r: channels[0], g: channels[1], b: channels[2] })
  const text = String(fallback ?? '').trim()
  return text.startsWith('#') ? readHexColor(text) : null
}

/** The colour record that label drawing takes; a copy of the fallback when the text is no six-digit colour. */
export function drawColorFromHex(
  text: unknown,
  fallback: DrawColor = { r: 32, g: 32, b: 32, a: 255 },
): DrawColor {
  const channels = hexColorToRgb(text)
  return channels ? { r: channels[0], g: channels[1], b: channels[2], a: 255 } : { ...fallback }
}

export const axisColors = { x: '#e54747', y: '#37c978', z: '#3d72df' }
