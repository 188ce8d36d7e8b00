/*
 * Checks that a drag ends for good once its markup leaves the list, even if the same record
 * returns. One pointer goes down, moves, loses its mark, is lifted, and moves again after the mark
 * is back.
 */
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { MarkupRecord } from '../base/markup/markup_record.ts'
import { createMarkupDrag } from './markup_drag.ts'

test('a mark that went while a finger dragged it, and comes back later, is dragged by nobody', () => {
  const { app } = createRecordingApp()
  const mark: MarkupRecord = { id: 'gap', type: 'text', color: '#000000', x: 0.5, y: 0.5 }
  const { markList } = app.session
  markList.markupRecords = [mark]
  app.markList.findMarkup = () => mark
  const layer = {
    getBoundingClientRect: () => ({ left: 0, top: 0, width: 100, height: 100 }),
    setPointerCapture() {},
    hasPointerCapture: () => false,
  }
  // Must be in place before createMarkupDrag runs, which reads ui.markupLayer once.
  Object.assign(app.ui, { markupLayer: layer })
  const places = { layerView: () => ({ width: 100, height: 100 }), textPlace: () => null }
  const drag = createMarkupDrag(
    app,
    places as never,
    { broughtInside: (markup: MarkupRecord) => markup } as never,
    () => {},
  )
  const target = { dataset: { markupId: 'gap', markupRole: 'move' }, closest: () => target }
  const event = (type: string) =>
    ({
      type,
      pointerId: 1,
      isPrimary: true,
      clientX: 50,
      clientY: 50,
      target,
      preventDefault() {},
      stopPropagation() {},
    }) as never

  expect(drag.beginMarkupDrag(event('pointerdown'))).toBe(true)
  // textPlace gives null here, so the mark doesn't move, yet the drag still takes the event.
  expect(drag.moveMarkupDrag(event('pointermove'))).toBe(true)
  markList.markupRecords = []
  expect(drag.moveMarkupDrag(event('pointermove'))).toBe(false)
  // Returns false but forgets the drag; otherwise the last move would find the mark in the list
  // and return true.
  expect(drag.endMarkupDrag(1)).toBe(false)
  markList.markupRecords = [mark]
  expect(drag.moveMarkupDrag(event('pointermove'))).toBe(false)
})
