import { Color } from 'three'

/** What is selected must be told from the ground behind it, also in the sun. 1 is no difference, 21 black on white. */
const leastContrast = 3
/** What the eye sees of black in any light. */
const flare = 0.05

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
export function standOut(color: Color, ground: Color): Color {
  if (contrastBetween(color, ground) >= leastContrast) return color
  const end = blackOrWhiteOn(ground)
  const wanted =
    end === black
      ? (lightOf(ground) + flare) / leastContrast - flare
      : (lightOf(ground) + flare) * leastContrast - flare
  const own = lightOf(color)
  return color.clone().lerp(end, (wanted - own) / (lightOf(end) - own))
}
