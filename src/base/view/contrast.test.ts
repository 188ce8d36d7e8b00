/*
 * Tries colours on light, dark and middling grounds, and checks both that weak ones are moved far
 * enough and that sufficient ones are left alone.
 */
import { Color } from 'three'
import { expect, test } from 'vitest'
import { blackOrWhiteOn, contrastBetween, lineColorOn, standOut } from './contrast.ts'

test.each(['#8dcdf4', '#151922', '#000000', '#263342', '#d7d9dc', '#ffffff', '#808080', '#d85b00'])(
  'every colour stands out from the ground %s, and is left alone where it does',
  (hex) => {
    const ground = new Color(hex)
    for (const shade of ['#d85b00', '#ffffff', '#000000', '#8dcdf4', '#e0a080']) {
      const color = new Color(shade)
      const shown = standOut(color, ground)
      // Moved colours land on a contrast of 3 itself, so the bound leaves room for rounding.
      expect(contrastBetween(shown, ground)).toBeGreaterThan(2.999)
      if (contrastBetween(color, ground) >= 3) expect(shown.equals(color)).toBe(true)
    }
  },
)

test.each(['#d85b00', '#ffffff', '#000000', '#808080', '#1f8fff'])(
  'black or white can be read on %s',
  (hex) => {
    const ground = new Color(hex)
    // Holds for any ground: where black and white do equally well, at a luminance near 0.18, both
    // still reach about 4.58.
    expect(contrastBetween(blackOrWhiteOn(ground), ground)).toBeGreaterThan(4.5)
  },
)

// Only red and green decide: "#b4b4b4" differs from "#8dcdf4" by 39 and 25, both under 80, so it
// is lost.
test.each([
  ['#8dcdf4', '#00ff00', true],
  ['#8dcdf4', '#ffffff', true],
  ['#8dcdf4', '#b4b4b4', false],
  ['#8dcdf4', '#bfbfff', false],
  ['#101418', '#000000', false],
  ['#151922', '#0000ff', false],
  ['#000000', '#000080', false],
  ['#ffffff', '#ffff00', false],
  ['#ffffff', '#0000ff', true],
])('on %s a line of colour %s is seen as it is: %s', (ground, color, isSeen) => {
  const shown = lineColorOn(ground, color)
  expect(shown === color).toBe(isSeen)
  if (isSeen) return
  // Aimed at 4.5, but writing the colour as hex rounds its channels.
  expect(contrastBetween(new Color(shown), new Color(ground))).toBeGreaterThan(4.4)
  expect(contrastBetween(new Color(shown), new Color('#ffffff'))).toBeGreaterThan(3)
})
