import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { editedLayers, polysurface } from '../../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../../tests/support/whole_app.ts'

beforeEach(stubPage)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a panel that the names of a large model alone do not give is listed once its index stands', () => {
  const { app, openModel } = createWholeApp(() => {}, { isLarge: true })
  const panels = ['GB-1', 'GB-2'].map((name) => {
    const panel = polysurface(1)
    Object.assign(panel.userData['attributes'], { name })
    return panel
  })
  openModel(editedLayers, ...panels)
  let listed: string[] = []
  const replaceChildren = (...rows: HTMLElement[]) => {
    listed = rows.map(({ textContent }) => textContent)
  }
  Object.assign(app.ui.searchResults, { replaceChildren })
  app.field.openFieldPanel()
  Object.assign(app.ui.boardSearch, { value: 'gb 2' })
  app.field.runFieldSearch()
  expect(listed).toEqual([expect.stringContaining('索引正在建立')])

  // Who works on another panel meanwhile isn't taken away from it.
  app.selection.selectObject(panels[0]!, '')
  vi.runAllTimers()
  expect([listed, app.session.opened.primarySelectedObject]).toEqual([['GB-2'], panels[0]])
})
