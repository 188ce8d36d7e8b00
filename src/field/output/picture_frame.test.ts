/*
 * Checks the layout of the footer and the place of the watermark with fake pens, without a real
 * canvas. Text widths are made up, so line lengths, heights and corners come out as exact numbers.
 */
import { expect, test } from 'vitest'
import { layOutFooter, paintSiteWatermarkBehind } from './picture_frame.ts'

/**
 * 250 and 220 characters with 30 line breaks between them: 500 in all.
 */
const longest = '左'.repeat(250) + '\n'.repeat(30) + '右'.repeat(220)

test.each([
  ['a note', { note: '折边' }, 148],
  ['a long note', { note: longest }, 377],
  ['long names', { file: `${'东立面'.repeat(20)}.3dm`, component: '左侧收口铝板'.repeat(8) }, 153],
])('%s can be read whole below a picture, and of a long layer the end', (_, given, height) => {
  // Each character counts 10, so the 376 between the margins hold 37 of them.
  const pen = { measureText: (text: string) => ({ width: 10 * text.length }) } as CanvasRenderingContext2D
  const layer = `${'塔楼::'.repeat(20)}3F 面板`
  const texts = { file: 'LB.3dm', component: 'GB-310', layer, note: '', time: '10:15', ...given }
  const footer = layOutFooter(pen, texts, { width: 412, height: 800, pixelScale: 1 })
  const shown = footer.lines.map(({ text }) => text).join('')
  // The lines are joined without breaks, so the breaks in the note are taken out before comparing.
  for (const text of [texts.file, texts.component, texts.note])
    expect(shown).toContain(text.replaceAll('\n', ''))
  expect(shown).toMatch(/图层：….*3F 面板/)
  expect(Math.max(...footer.lines.map(({ text }) => 10 * text.length))).toBeLessThanOrEqual(412 - 2 * 18)
  expect(footer.height).toBe(height)
  expect(footer.lines.at(-1)!.baseline).toBeLessThan(height)
})

// The box is 200 wide, so 194 leaves a margin of 18 on the right. The upper right is tried first,
// then the upper left, then the lower right; when nothing is free, the first is used after all.
test.each<[string, Parameters<typeof paintSiteWatermarkBehind>[2], number[]]>([
  ['nowhere', () => true, [194, 18]],
  ['at the upper right', ({ left }) => left < 100, [18, 18]],
  ['all along the top', ({ top }) => top > 100, [194, 754.25]],
  ['everywhere', () => false, [194, 18]],
])('with marks %s, the name of the maker takes the first free corner', (_, isFree, corner) => {
  const places: number[][] = []
  const pen = {
    measureText: () => ({ width: 180 }),
    roundRect: (left: number, top: number) => places.push([left, top]),
    beginPath() {},
    fill() {},
    stroke() {},
    fillText() {},
  } as unknown as CanvasRenderingContext2D
  paintSiteWatermarkBehind(pen, { width: 412, height: 800, pixelScale: 1 }, isFree)
  // One entry also means that just one box was drawn.
  expect(places).toEqual([corner])
})
