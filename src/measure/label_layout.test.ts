/*
 * Tests how large measurement labels are drawn and where they are placed, with a recording app and
 * plain pixel views instead of a page. The size test follows one mark through views of different
 * scale. The placing tests share `createPlacing`, whose fake text measuring gives fixed widths, so
 * that distances in pixels decide whether a label is full, short, moved or folded.
 */
import { OrthographicCamera } from 'three'
import { expect, test, vi } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import { overlap } from './core/label_placement.ts'
import { createLabelLayout } from './label_layout.ts'
import type { LabelToPlace } from './records.ts'

/** A view of some shape, in pixels, that shows `shown` model units in its height. */
function viewOf(shown: number, [width, height] = [400, 800]) {
  // The height alone sets the scale: 100 units in 800 pixels are 8 pixels a unit. The camera's
  // left and right stay at -1 and 1, whatever the shape.
  const camera = new OrthographicCamera(-1, 1, shown / 2, -shown / 2)
  camera.updateMatrixWorld()
  const safe = { left: 0, top: 0, right: width!, bottom: height! }
  return { camera, width: width!, height: height!, pixelScale: 1, safe, taken: [] }
}

// The columns are size level, chosen font size, upper and lower limit. At level 30 the lower limit
// is 11, since 12 * 0.42 would be about 5; at level 200 the factor counts, about 55; at level 20
// the chosen 8.3 is itself the limit.
test.each([
  [30, 12, 12 * 1.06, 11],
  [200, 131.8, 131.8 * 1.06, 131.8 * 0.42],
  [20, 8.3, 8.3 * 1.06, 8.3],
])(
  'a capsule of size %d grows and shrinks with the model, within limits',
  (sizeLevel, chosen, largest, smallest) => {
    const { app } = createRecordingApp()
    const { measurementFontSize } = createLabelLayout(app)
    const mark = {
      type: 'measurement',
      kind: 'distance',
      sizeLevel,
      labelWorldHeight: null,
    } as MeasurementMark

    const drawn = (height: number) => measurementFontSize(mark, [0, 0, 0], viewOf(height))
    // This call must come first: it gives the mark its height in the model, and the later calls
    // scale from that. At 105 units a size of 12 shrinks to about 11.4, while 8.3 stays as it is.
    expect(drawn(100)).toBeCloseTo(chosen, 1)
    expect(drawn(105)).toBeCloseTo(Math.max(smallest, chosen / 1.05), 1)
    expect(drawn(1)).toBeCloseTo(largest, 1)
    expect(drawn(10_000)).toBeCloseTo(smallest, 1)
    // Framed again after the phone was turned: the 50 units across are now the height of the view.
    expect(measurementFontSize(mark, [0, 0, 0], viewOf(50, [800, 260]))).toBeCloseTo(chosen, 1)
  },
)

function createPlacing() {
  const { app } = createRecordingApp()
  // The layout makes its canvas at the first text it measures, so the stub must be in place before
  // labels are placed.
  vi.stubGlobal('document', {
    documentElement: {},
    createElement: () => ({ getContext: () => ({ measureText }) }),
  })
  // Six pixels a character make the full text of 11 characters 66 pixels wide and the short one
  // 30, before padding.
  const measureText = (text: string) => ({
    width: 6 * text.length,
    actualBoundingBoxAscent: 10,
    actualBoundingBoxDescent: 2,
  })
  const { placeLabels, measurementCapsuleMetrics } = createLabelLayout(app)
  const mark = { type: 'measurement', kind: 'distance', sizeLevel: 30 } as MeasurementMark
  const metrics = measurementCapsuleMetrics(mark, 12)
  const texts = { lines: ['距离 1,200 mm'], shortLines: ['1,200'], fontSize: 12, fontWeight: 650 }
  const shared = { ...texts, metrics, centered: true, isSelected: false, figure: null, paths: [] }
  const labelAt = (x: number, y: number, fields: Partial<LabelToPlace> = {}): LabelToPlace => ({
    id: `${x} ${y}`,
    anchor: { x, y },
    ...shared,
    ...fields,
  })
  return { placeLabels, labelAt }
}

test('while the view moves a label keeps its place beside what it measures; at rest it finds a better one', () => {
  const { placeLabels, labelAt } = createPlacing()
  const places = new Map()
  /** Of two labels, the second of which is at `x`. */
  const draw = (x: number, isMoving: boolean) => {
    // The ids are fixed because places are remembered by id; the default id contains `x` and would
    // change with every move.
    const labels = [labelAt(100, 300, { id: 'first' }), labelAt(x, 300, { id: 'second' })]
    const [, second] = placeLabels(labels, { ...viewOf(100), taken: [], resting: { isMoving, places } })
    const middle = [(second!.left + second!.right) / 2 - x, (second!.top + second!.bottom) / 2 - 300]
    return [...middle.map(Math.round), second!.form]
  }
  const aside = draw(110, false)
  expect(aside).not.toEqual([0, 0, 'short'])
  // The order counts, as all draws share `places`. At 250 there is room for the full text, yet the
  // label stays aside until the view rests.
  expect([draw(130, true), draw(250, true), draw(250, false)]).toEqual([aside, aside, [0, 0, 'full']])
})

/** Upright lines of 100 pixels, so far apart. */
const upright = (apart: number, count: number, fields: Partial<LabelToPlace> = {}) => {
  const { placeLabels, labelAt } = createPlacing()
  const labels = Array.from({ length: count }, (_, index) => {
    const x = 40 + index * apart
    const figure = { left: x, top: 250, right: x, bottom: 350 }
    // Only the second label gets the extra fields, the middle one of three.
    return labelAt(x, 300, { figure, ...(index === 1 && fields) })
  })
  return placeLabels(labels, viewOf(100))
}

// Full labels are at least 66 pixels wide, so they fit 110 pixels apart but not 55. A selected
// label stays full, and its neighbours make way.
test.each([
  ['far apart', 110, {}, ['full', 'full', 'full']],
  ['as near as panels of a small façade', 55, {}, ['short', 'short', 'short']],
  ['on top of each other', 1, {}, ['short', 'short', 'short']],
  ['as near, with a selected one', 55, { isSelected: true }, ['short', 'full', 'short']],
])('labels of lines %s cover none of the others', (_, apart, fields, forms) => {
  const placed = upright(apart, 3, fields)
  expect(placed.map(({ form }) => form)).toEqual(forms)
  for (const one of placed)
    for (const other of placed) expect(one !== other && overlap(one, other)).toBe(false)
})

test('a label without room is folded up on its line', () => {
  const placed = upright(0.1, 12)
  const folded = placed.filter(({ form }) => form === 'folded')
  expect(folded.length).toBeGreaterThan(3)
  for (const { left, right, top, bottom } of folded) {
    // The lines stand between 40 and 41.1; a precision of -1 allows 5 pixels to either side.
    expect((left + right) / 2).toBeCloseTo(40.6, -1)
    expect(top > 240 && bottom < 360).toBe(true)
  }
})

test('numbers without a capsule keep a space between them', () => {
  const { placeLabels, labelAt } = createPlacing()
  // Zero `paddingX` is what makes the layout add space, half a font size on each side. Short texts
  // at 100 and 131 would otherwise end at 115 and begin at 116.
  const plain = (x: number) => {
    const label = labelAt(x, 300)
    return { ...label, metrics: { ...label.metrics, paddingX: 0 } }
  }
  // Each is 30 pixels wide.
  const [first, second] = placeLabels([plain(100), plain(131)], viewOf(100))
  const isBeside = first!.bottom > second!.top && second!.bottom > first!.top
  expect(isBeside && second!.left - first!.right < 5).toBe(false)
})

test('the number of a short edge keeps off the lines beside it, and is led back to its edge from farther away', () => {
  const { placeLabels, labelAt } = createPlacing()
  // `paths` matters here as well as `figure`: the pieces that a number keeps off are cut from the
  // paths.
  const edge = (left: number, top: number, right: number, bottom: number) =>
    labelAt((left + right) / 2, (top + bottom) / 2, {
      figure: { left, top, right, bottom },
      paths: [
        [
          { x: left, y: top },
          { x: right, y: bottom },
        ],
      ],
    })
  // From the short edge to the lower line are 15 pixels, but a gap of 10 and a text 12 high need
  // 22, so the number has to go beyond the lines.
  const lines = [edge(0, 285, 400, 286), edge(0, 315, 400, 316)]
  const short = edge(200, 300, 220, 300)
  const [alone] = placeLabels([short], viewOf(100))
  expect([alone!.besideFigure, alone!.isLedBack]).toEqual([true, false])
  const [number] = placeLabels([short, ...lines], viewOf(100))
  expect([number!.form, number!.isLedBack]).toEqual(['short', true])
  for (const { figure } of lines) expect(overlap(number!, figure!)).toBe(false)
  // Where the way back would cross another line, the number would be read as that one's.
  const [folded] = placeLabels([short, edge(192, 0, 192, 600), edge(228, 0, 228, 600)], viewOf(100))
  // The upright lines stand 8 pixels from either end of the edge and run from 0 to 600, so there
  // is no way round them nearby.
  expect(folded!.form).toBe('folded')
})
