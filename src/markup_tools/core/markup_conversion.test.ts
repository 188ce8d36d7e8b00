/*
 * Checks what each kind of markup turns into, by running the choice of a conversion and its
 * application one after the other.
 */
import { expect, test } from 'vitest'
import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import { convertMarkup, markupConversionOf } from './markup_conversion.ts'

/**
 * Differs from the offset in onModel, so a text that kept its old place would show up.
 */
const offset = { offsetX: 0.1, offsetY: -0.1 }
const onModel = { anchorMode: 'model', worldPoint: [1, 2, 3], offsetX: 0.5, offsetY: 0.5 } as const
const onScreen = { anchorMode: 'screen', x: 0.3, y: 0.4, rotation: 20 } as const
const measured = { type: 'measurement', kind: 'distance' } as const
const coordinate = { type: 'measurement', kind: 'point-coordinate' } as const

// The last column holds only the fields that change, or null where there is no conversion. A dot
// sits on its model point, so its offsets become 0; a markup on the screen keeps its place and
// rotation.
test.each<[string, object, object | null]>([
  ['a text on the model', { type: 'text', ...onModel }, { type: 'dot', offsetX: 0, offsetY: 0 }],
  ['a dot on the model', { type: 'dot', ...onModel }, { type: 'text', ...offset }],
  ['a text on the screen', { type: 'text', ...onScreen }, { type: 'dot', ...onScreen }],
  ['a measurement', { ...measured }, { displayStyle: 'text' }],
  ['a measurement as text', { ...measured, displayStyle: 'text' }, { displayStyle: 'annotation' }],
  ['coordinates', { ...coordinate }, { displayStyle: 'annotation' }],
  ['coordinates in a capsule', { ...coordinate, displayStyle: 'annotation' }, { displayStyle: 'leader' }],
  ['an arrow', { type: 'arrow' }, null],
])('%s is converted', (_, fields, expected) => {
  const markup = { id: 'a', color: '', ...fields } as MarkupRecord
  const conversion = markupConversionOf(markup)
  const converted = conversion && convertMarkup(markup, conversion, offset)
  // Merging the expected changes over the markup also proves that every other field is left as it
  // was.
  if (expected) expect(converted).toEqual({ ...markup, ...expected })
  else expect(converted).toBeNull()
})
