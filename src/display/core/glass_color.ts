import { hexToRgb, isSixDigitColor, rgbToHex } from '../../base/view/colors.ts'
import { defaultDisplaySettings } from '../../base/view/settings_record.ts'

/** The brightest channel of a panel's base colour: white text must stay readable, and the panel must stay visible. */
const DARKEST = 24
const BRIGHTEST = 112

export function normalizeGlassPanelRgb(color: unknown): string {
  const { r, g, b } = hexToRgb(isSixDigitColor(color) ? color : defaultDisplaySettings.glassPanelColor)
  const brightest = Math.max(r, g, b)
  if (brightest === 0) return rgbToHex({ r: DARKEST, g: DARKEST, b: DARKEST })
  const scale = Math.min(BRIGHTEST, Math.max(DARKEST, brightest)) / brightest
  return rgbToHex({ r: r * scale, g: g * scale, b: b * scale })
}
