import { expect, test } from 'vitest'
import { LabelMaker } from './label_sprites.ts'

/** Every letter is 10 wide. Notes where each line begins and ends. */
function recordingSurface(lines: [left: number, right: number][]) {
  const drawn = {
    textAlign: '',
    measureText: ({ length }: string) => ({ width: length * 10 }),
    fillText({ length }: string, x: number) {
      const side = { left: 0, center: 0.5, right: 1 }[drawn.textAlign]!
      lines.push([x - side * length * 10, x + (1 - side) * length * 10])
    },
  }
  const context = new Proxy(drawn, { get: (target, key) => Reflect.get(target, key) ?? (() => {}) })
  return {
    devicePixelRatio: () => 1,
    createCanvas: () => ({ getContext: () => context }) as unknown as HTMLCanvasElement,
  }
}

// Ten letters are 100 wide and two are 20, so the short line begins 80 times `centerX` further
// right: 0, 40 or 80.
test.each([
  ['left', 0, 0],
  ['middle', 0.5, 40],
  ['right', 1, 80],
])('the lines of a note that stands with its %s on its point', (_, centerX, inset) => {
  const lines: [number, number][] = []
  new LabelMaker(recordingSurface(lines)).createLabelSprite('一二三四五六七八九十\n甲乙', null, { centerX })
  const [long, short] = lines
  expect(long![1] - long![0]).toBe(100)
  expect(short![0] - long![0]).toBe(inset)
})
