/** Whole numbers 0 to 255. */
export interface RgbColor {
  r: number
  g: number
  b: number
}

/** Hue in degrees, saturation and value in percent. */
export interface HsvColor {
  h: number
  s: number
  v: number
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

/** Rounded to whole degrees and percent; 360 can occur. */
export function rgbToHsv(color: RgbColor): HsvColor {
  const [r, g, b] = [color.r, color.g, color.b].map((part) => toColorChannel(part) / 255) as [
    number,
    number,
    number,
  ]
  const brightest = Math.max(r, g, b)
  const spread = brightest - Math.min(r, g, b)
  const hue = 60 * hueSector(r, g, b, brightest, spread)
  return {
    h: Math.round(hue < 0 ? hue + 360 : hue),
    s: Math.round(brightest === 0 ? 0 : (spread / brightest) * 100),
    v: Math.round(brightest * 100),
  }
}

function hueSector(r: number, g: number, b: number, brightest: number, spread: number): number {
  if (spread === 0) return 0
  if (brightest === r) return (g - b) / spread
  if (brightest === g) return (b - r) / spread + 2
  return (r - g) / spread + 4
}

export function hsvToRgb({ h, s, v }: HsvColor): RgbColor {
  const hue = (((Number(h) || 0) % 360) + 360) % 360
  const value = clampColorPart(v, 0, 100) / 100
  const chroma = value * (clampColorPart(s, 0, 100) / 100)
  const second = chroma * (1 - Math.abs(((hue / 60) % 2) - 1))
  const sectors = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ]
  const [r, g, b] = sectors[Math.floor(hue / 60)]!.map((part) =>
    toColorChannel((part + value - chroma) * 255),
  ) as [number, number, number]
  return { r, g, b }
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

/** The colour being edited in the colour picker. */
export interface PickerColor extends RgbColor, HsvColor {
  a: number
  hex: string
}

export function pickerColorFromHex(hex: unknown, alpha: unknown = 255): PickerColor {
  return pickerColorFromRgb({ ...hexToRgb(hex), a: alpha })
}

export function pickerColorFromRgb({
  r,
  g,
  b,
  a = 255,
}: { [part in 'r' | 'g' | 'b']: unknown } & { a?: unknown }): PickerColor {
  const rgb = { r: toColorChannel(r), g: toColorChannel(g), b: toColorChannel(b) }
  return { ...rgb, ...rgbToHsv(rgb), a: toColorChannel(a), hex: rgbToHex(rgb) }
}

/** Keeps the hue, saturation and value as given: taken back from the channels, black and grey would lose their hue. */
export function pickerColorFromHsv({
  h,
  s,
  v,
  a = 255,
}: { [part in 'h' | 's' | 'v']: unknown } & { a?: unknown }): PickerColor {
  const hsv = { h: clampColorPart(h, 0, 360), s: clampColorPart(s, 0, 100), v: clampColorPart(v, 0, 100) }
  const rgb = hsvToRgb(hsv)
  return { ...rgb, ...hsv, a: toColorChannel(a), hex: rgbToHex(rgb) }
}

export const axisColors = { x: '#e54747', y: '#37c978', z: '#3d72df' }
