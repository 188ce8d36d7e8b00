import { OrthographicCamera } from 'three'
import { expect, test, vi } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import { createLabelLayout } from './label_layout.ts'

/** A view of some shape, in pixels, that shows `shown` model units in its height. */
function viewOf(shown: number, [width, height] = [400, 800]) {
  const camera = new OrthographicCamera(-1, 1, shown / 2, -shown / 2)
  camera.updateMatrixWorld()
  const safe = { left: 0, top: 0, right: width!, bottom: height! }
  return { camera, width: width!, height: height!, pixelScale: 1, safe, taken: [] }
}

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
    expect(drawn(100)).toBeCloseTo(chosen, 1)
    expect(drawn(105)).toBeCloseTo(Math.max(smallest, chosen / 1.05), 1)
    expect(drawn(1)).toBeCloseTo(largest, 1)
    expect(drawn(10_000)).toBeCloseTo(smallest, 1)
    // Framed again after the phone was turned: the 50 units across are now the height of the view.
    expect(measurementFontSize(mark, [0, 0, 0], viewOf(50, [800, 260]))).toBeCloseTo(chosen, 1)
  },
)

test('while the view moves a label keeps its place beside what it measures; at rest it finds a better one', () => {
  const { app } = createRecordingApp()
  vi.stubGlobal('document', {
    documentElement: {},
    createElement: () => ({ getContext: () => ({ measureText }) }),
  })
  const measureText = () => ({ width: 60, actualBoundingBoxAscent: 10, actualBoundingBoxDescent: 2 })
  const { placeLabel, measurementCapsuleMetrics } = createLabelLayout(app)
  const mark = { type: 'measurement', kind: 'distance', sizeLevel: 30 } as MeasurementMark
  const metrics = measurementCapsuleMetrics(mark, 12)
  const places = new Map()
  /** Of two labels, the second of which is at `x`. */
  const draw = (x: number, isMoving: boolean) => {
    const surface = { ...viewOf(100), taken: [], resting: { isMoving, places } }
    const [, second] = [100, x].map((anchorX, index) => {
      const label = { id: String(index), lines: ['1'], fontSize: 12, fontWeight: 650, metrics }
      return placeLabel({ ...label, anchor: { x: anchorX, y: 300 }, centered: true, figure: null }, surface)
    })
    return [(second!.left + second!.right) / 2 - x, (second!.top + second!.bottom) / 2 - 300].map(Math.round)
  }
  const aside = draw(110, false)
  expect(aside).not.toEqual([0, 0])
  expect([draw(130, true), draw(250, true), draw(250, false)]).toEqual([aside, aside, [0, 0]])
})
