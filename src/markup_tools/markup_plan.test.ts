/*
 * Checks how markups fixed on the screen are brought back into a view of 800 by 400 whose lowest
 * 50 pixels are covered. Only broughtInside is called, on plain records, and nothing is drawn.
 */
import { PerspectiveCamera } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { MarkupRecord } from '../base/markup/markup_record.ts'
import { createMarkupPlaces } from '../mark_list/markup_places.ts'
import { createMarkupPlans } from './markup_plan.ts'

const { app } = createRecordingApp()
// Each text is 50 wide, so the expected places don't depend on fonts.
app.measure.measureLabelText = () => ({ width: 50 }) as never
const { broughtInside } = createMarkupPlans(app, createMarkupPlaces(app))
/** With a bar over its lower edge. */
const view = {
  camera: new PerspectiveCamera(),
  width: 800,
  height: 400,
  safe: { left: 0, top: 0, right: 800, bottom: 350 },
}
const seen = (markup: Omit<MarkupRecord, 'id' | 'color'>) =>
  broughtInside({ id: 'a', color: '', fontSize: 20, ...markup }, view)

// At font size 20 a text reaches 24 above its origin and 9 below, margin included. So y is held
// between 24 and 350 - 9 = 341, and x to at most 800 - 54 = 746. Stray ends keep 36 from the edge.
test.each([
  ['a text above the view', { type: 'text', x: 0.5, y: -0.4 }, { x: 0.5, y: 24 / 400 }],
  ['one below it', { type: 'text', x: 0.98, y: 1.3 }, { x: 746 / 800, y: 341 / 400 }],
  ['a text in it', { type: 'text', x: 0.5, y: 0.5 }, { x: 0.5, y: 0.5 }],
  ['the words of a leader', { type: 'leader', x1: 0.4, y1: 0.5, x2: 0.4, y2: -1 }, { y1: 0.5, y2: 36 / 400 }],
  [
    'the tail of an arrow that leads out',
    { type: 'arrow', x1: 0.5, y1: -1, x2: 0.5, y2: -0.5 },
    { y1: 36 / 400, y2: -0.5 },
  ],
  [
    'nothing of an arrow whose head is seen',
    { type: 'arrow', x1: 0.5, y1: -1, x2: 0.5, y2: 0.2 },
    { y1: -1, y2: 0.2 },
  ],
] as const)('after the phone was turned %s is to be seen', (_, markup, place) => {
  // Compares the named fields alone, and loosely, as pixels are divided back into fractions.
  expect(seen(markup)).toMatchObject(
    Object.fromEntries(Object.entries(place).map(([field, value]) => [field, expect.closeTo(value)])),
  )
})
