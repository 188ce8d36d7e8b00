import { OrthographicCamera } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import { createLabelLayout } from './label_layout.ts'

/** A view that shows `height` model units in 800 pixels. */
function viewOf(height: number) {
  const camera = new OrthographicCamera(-1, 1, height / 2, -height / 2)
  camera.updateMatrixWorld()
  return { camera, width: 400, height: 800 }
}

test.each([
  [30, 12, 12 * 1.06, 8 * (12 / 14)],
  [200, 131.8, 131.8 * 1.06, 131.8 * 0.42],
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
    expect(drawn(105)).toBeCloseTo(chosen / 1.05, 1)
    expect(drawn(1)).toBeCloseTo(largest, 1)
    expect(drawn(10_000)).toBeCloseTo(smallest, 1)
  },
)
