/*
 * Checks which markups are seen while the views change. One arrow is bound to no view and one to
 * the front view, and the steps share a session, so each expectation rests on the steps before it.
 */
import { expect, test } from 'vitest'
import { createSceneApp } from '../../../tests/support/scene_app.ts'
import { createMarkupPlaces } from './markup_places.ts'

test('an arrow on the screen of one of the four views is seen there only, and when that one is enlarged', () => {
  const { app } = createSceneApp()
  const { field, navigation } = app.session
  const arrow = { type: 'arrow', color: '' } as const
  field.markupRecords = [
    { ...arrow, id: 'everywhere' },
    { ...arrow, id: 'front', screenQuadView: 'front' },
  ]
  const { markupsIn } = createMarkupPlaces(app)
  const seen = () => markupsIn().map(({ id }) => id)
  expect(seen()).toEqual(['everywhere'])
  navigation.singleViewPreset = 'front'
  // Choosing the front preset is not enough; the arrow waits for the enlarging.
  expect(seen()).toEqual(['everywhere'])
  app.field.enlargeMarkups('front', 0.5)
  expect(seen()).toEqual(['everywhere', 'front'])
  navigation.singleViewPreset = 'iso'
  expect(seen()).toEqual(['everywhere'])
  app.field.returnEnlargedMarkups()
  expect(seen()).toEqual(['everywhere'])
  expect(markupsIn('top')).toHaveLength(1)
})
