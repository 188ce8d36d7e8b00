/*
 * Checks which screen arrows are seen while one of the four views is enlarged, another preset is
 * chosen, and the four return.
 */
import { expect, test } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import { createMarkupPlaces } from './markup_places.ts'

test('an arrow on the screen is seen in the view that it was drawn in, and when that one is enlarged', () => {
  const { app } = createSceneApp()
  const { markList, views } = app.session
  const arrow = { type: 'arrow', color: '' } as const
  markList.markupRecords = [
    { ...arrow, id: 'single' },
    { ...arrow, id: 'front', screenQuadView: 'front' },
  ]
  const { markupsIn } = createMarkupPlaces(app)
  const seen = () => markupsIn().map(({ id }) => id)
  expect(seen()).toEqual(['single'])
  views.singleViewPreset = 'front'
  // The preset alone isn't enough: the arrow keeps its screenQuadView until enlargeMarkups puts
  // enlarged in its place.
  expect(seen()).toEqual(['single'])
  app.markList.enlargeMarkups('front', 0.5)
  expect(seen()).toEqual(['single', 'front'])
  views.singleViewPreset = 'iso'
  expect(seen()).toEqual(['single'])
  app.markList.returnEnlargedMarkups()
  expect(seen()).toEqual(['single'])
  // With screenQuadView back, the arrow is found by the key of its view again.
  expect(markupsIn('front')).toMatchObject([{ id: 'front' }])
})
