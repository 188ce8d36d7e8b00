import { expect, test } from 'vitest'
import { footerHeightFor, paintFooter, paintSiteWatermarkBehind } from './picture_frame.ts'

const longest = '左'.repeat(250) + '\n'.repeat(30) + '右'.repeat(220)

test.each([
  ['折边', 148],
  [longest, 377],
])('a note stands whole below the picture, and nothing is squeezed by a long layer', (note, height) => {
  const written: { text: string; baseline: number }[] = []
  const pen = {
    measureText: (text: string) => ({ width: 10 * text.length }),
    fillRect() {},
    fillText: (text: string, _: number, baseline: number) => written.push({ text, baseline }),
  } as unknown as CanvasRenderingContext2D
  const layer = `${'塔楼::'.repeat(20)}3F 面板`
  const texts = { file: 'LB.3dm', component: 'GB-310', layer, note, time: '10:15' }
  const view = { width: 412, height: 800, pixelScale: 1 }
  expect(footerHeightFor(pen, texts, view)).toBe(height)
  paintFooter(pen, texts, { ...view, top: 800, height })
  const shown = written.map(({ text }) => text).join('')
  expect(shown).toContain(note.replaceAll('\n', ''))
  expect(shown).toMatch(/构件：GB-310 +图层：….*3F 面板/)
  expect(Math.max(...written.map(({ text }) => 10 * text.length))).toBeLessThanOrEqual(412 - 2 * 18)
  expect(written.at(-1)!.baseline).toBeLessThan(800 + height)
})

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
  expect(places).toEqual([corner])
})
