import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { editedLayers, polysurface } from '../../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../../tests/support/whole_app.ts'

beforeEach(stubPage)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a panel that the names of a large model alone do not give is found once its index stands', () => {
  const { app, openModel } = createWholeApp(() => {}, { isLarge: true })
  const panels = ['GB-1', 'GB-2'].map((name) => {
    const panel = polysurface(1)
    Object.assign(panel.userData['attributes'], { name })
    return panel
  })
  openModel(editedLayers, ...panels)
  app.field.openFieldPanel()
  Object.assign(app.ui.boardSearch, { value: 'gb 2' })
  app.field.runFieldSearch()
  const { selection } = app.session
  expect(selection.primarySelectedObject).toBe(null)
  vi.runAllTimers()
  expect(selection.primarySelectedObject).toBe(panels[1])

  // Who left the panel isn't taken anywhere.
  app.selection.clearSelection()
  app.field.scheduleSearchIndexBuild()
  app.field.runFieldSearch()
  app.ui.fieldPanel.classList.remove('open')
  vi.runAllTimers()
  expect(selection.primarySelectedObject).toBe(null)
})
