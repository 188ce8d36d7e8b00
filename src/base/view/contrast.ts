import { Color } from 'three'
import { hexColorToRgb } from './colors.ts'

/** What is selected must be told from the ground behind it, also in the sun. 1 is no difference, 21 black on white. */
const leastContrast = 3
/** What the eye sees of black in any light. */
const flare = 0.05

/**
 * Of 255. A thin line that differs less from its ground, in red and in green, is not found on it. Blue counts for nothing: blue
 * lines are lost on black, and yellow ones on white.
 */
const leastLineDifference = 80
/** A thin line needs more than what is selected. Black or white has as much on every ground. */
const leastLineContrast = 4.5

const black = new Color(0x000000)
const white = new Color(0xffffff)

/** Linear light, 0 to 1. */
const lightOf = ({ r, g, b }: Color) => 0.2126 * r + 0.7152 * g + 0.0722 * b

export function contrastBetween(one: Color, other: Color): number {
  const [dark, light] = [lightOf(one), lightOf(other)].sort((a, b) => a - b) as [number, number]
  return (light + flare) / (dark + flare)
}

export function blackOrWhiteOn(ground: Color): Color {
  return contrastBetween(black, ground) > contrastBetween(white, ground) ? black : white
}

/** The colour itself where it stands out from the ground, else moved toward black or white just as far as it takes. */
export function standOut(color: Color, ground: Color, contrast = leastContrast): Color {
  if (contrastBetween(color, ground) >= contrast) return color
  const end = blackOrWhiteOn(ground)
  const wanted =
    end === black
      ? (lightOf(ground) + flare) / contrast - flare
      : (lightOf(ground) + flare) * contrast - flare
  const own = lightOf(color)
  return color.clone().lerp(end, (wanted - own) / (lightOf(end) - own))
}

/**
 * The colour itself unless lines of it would be lost on the ground. A green as light as a blue ground is well seen there. What it
 * becomes is seen on light surfaces, too, where the ground is dark.
 */
export function lineColorOn(ground: string, color: string): string {
  const levels = hexColorToRgb(ground)
  const isLost = hexColorToRgb(color)
    ?.slice(0, 2)
    .every((level, channel) => levels && Math.abs(level - levels[channel]!) < leastLineDifference)
  return isLost
    ? `#${standOut(new Color(color), new Color(ground), leastLineContrast).getHexString()}`
    : color
}
