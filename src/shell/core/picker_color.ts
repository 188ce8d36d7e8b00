import { clampColorPart, hexToRgb, type RgbColor, rgbToHex, toColorChannel } from '../../base/view/colors.ts'

/** Hue in degrees, saturation and value in percent. */
export interface HsvColor {
  h: number
  s: number
  v: number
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

/** Also without the sign before it, and in the short form; null for what is no colour. */
export function typedColor(text: string): string | null {
  const digits = /^#?([\da-f]{6}|[\da-f]{3})$/i.exec(text.trim())?.[1]?.toLowerCase()
  if (!digits) return null
  return `#${digits.length === 6 ? digits : digits.replace(/./g, '$&$&')}`
}
