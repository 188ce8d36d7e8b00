/*
 * Checks the calculations behind a label: font list, lines, box, colours, size and the point it
 * hangs by. Widths and heights of lines are handed in as plain numbers, so no canvas has to
 * measure text.
 */
import { expect, test } from 'vitest'
import {
  authoredTextOptions,
  labelBox,
  labelFontList,
  labelLines,
  labelPaint,
  labelPixelRatio,
  labelSize,
} from './label_layout.ts'

// Style words such as Regular are dropped, and quotes and backslashes too, as they would break the
// quoted name in the font list.
test.each([
  ['宋体 Regular', '"SimSun", '],
  ['黑体 微软雅黑', '"Microsoft YaHei", '],
  ['Ar"ia\\l Narrow regular', '"Arial Narrow", '],
  ['', '"Microsoft YaHei", "PingFang SC"'],
])('the face %j is drawn with %s', (face, begin) => {
  expect(labelFontList(face)).toMatch(new RegExp(`^${begin}`))
})

test('a face whose name is mostly blanks takes no time', () => {
  // A pattern that tries the run of blanks again from each of its places would need time that
  // grows with the square of its length.
  expect(labelFontList(`Arial${' '.repeat(400_000)}!`)).toMatch(/^"Arial", /)
})

// 68 lines of 30 px take 2040 px, and one more would pass 2048. In the same way 38 lines of 53 px
// take 2014.
test.each([
  [24, 30, 68],
  [42, 53, 38],
])('a text of 100 lines at %i pixels is cut to what a label holds', (_fontSize, lineHeight, kept) => {
  const lines = labelLines(Array(100).fill('层').join('\r\n'), lineHeight)
  expect(lines).toHaveLength(kept)
  expect(lines.at(-1)).toBe('层…')
})

test('a long line of a note is broken, and cut where it would hide the model; the lines of its author stay', () => {
  // 400 characters would make 25 lines of 16. Three are kept, the last with a mark, while the four
  // short lines do not count against them.
  const note = `${'板'.repeat(400)}\n1\n2\n3\n4`
  const [first, second, third, ...others] = labelLines(note, 30, true)
  expect([first, second, third]).toEqual(['板'.repeat(16), '板'.repeat(16), `${'板'.repeat(16)}…`])
  expect(others).toEqual(['1', '2', '3', '4'])
})

test('an empty text still has a box; a wide one stays within what a texture may measure', () => {
  const empty = labelBox([{ width: 0, ascent: 0, descent: 0 }], 24, 30)
  // One line of 30 px plus 6 gives the height. Without measured glyphs their height is taken as
  // 0.7 of the font size.
  expect(empty).toEqual({ width: 11, height: 36, glyphHeight: 24 * 0.7 })
  const wide = labelBox([{ width: 5000, ascent: 20, descent: 5 }], 24, 30)
  expect(wide).toEqual({ width: 2048, height: 36, glyphHeight: 25 })
  // At ratio 3 the wide box would need 6144 px, so it gets 2, which is 4096. A ratio below 1 is
  // raised to 1.
  expect([labelPixelRatio(empty, 3), labelPixelRatio(wide, 3), labelPixelRatio(empty, 0.5)]).toEqual([
    3, 2, 1,
  ])
})

test('a dark text has a light outline, and the other way round', () => {
  expect(labelPaint({ r: 10, g: 10, b: 10, a: 255 }, false)).toMatchObject({
    text: 'rgba(10,10,10,1)',
    outline: 'rgba(255,255,255,0.94)',
  })
  // Alpha 0 is drawn at 0.9, so such a text stays readable.
  expect(labelPaint({ r: 250, g: 250, b: 250, a: 0 }, false)).toMatchObject({
    text: 'rgba(250,250,250,0.9)',
    outline: 'rgba(0,0,0,0.82)',
  })
})

test('labels are sized on the screen, or in the model with their display factor', () => {
  const box = { width: 200, height: 50, glyphHeight: 20 }
  expect(labelSize({ pixelHeight: 200 }, 1, box)).toMatchObject({ spriteHeight: 0.096, spriteWidth: 0.384 })
  // The factor 3 comes back as 2, and 200 × 2 gives the sprite height of 400.
  expect(labelSize({ screenSpace: false, worldHeight: 100, displayHeightScale: 3 }, 2, box)).toMatchObject({
    displayHeightScale: 2,
    worldHeight: 200,
    spriteHeight: 400,
  })
})

// Three lines of 30 px plus 6 make 96 px, so the first line has its middle at 3 + 15 = 18. Half a
// capital of 17.2 above that is 9.4; the last line's middle at 78 plus 8.6 is 86.6.
test.each([
  ['top left', 0, 0, 0, 9.4],
  ['middle of the first line, centred', 1, 1, 0.5, 18],
  ['middle right', 3, 2, 1, 48],
  ['bottom of the last line', 5, 3, 0, 86.6],
])('a drawing hangs a text by its %s', (_, verticalAlignment, horizontalAlignment, fromLeft, fromTop) => {
  const label = authoredTextOptions('一\n二\n三', 24, { verticalAlignment, horizontalAlignment })
  expect(label.centerX).toBe(fromLeft)
  // centerY counts from the bottom, the table from the top.
  expect((1 - label.centerY) * 96).toBeCloseTo(fromTop, 1)
  // A label of 96 pixels whose capitals are 17.2 high stands for 3 lines of the authored height.
  expect(label.displayHeightScale).toBeCloseTo(96 / 17.2 / 3, 2)
})
