/*
 * Drives the panel search of a whole app and checks what is listed, selected, noted and told in
 * toasts afterwards. Each test gives its parts their attributes, opens them as a model and then
 * works through the app's own modules, as taps would. The order of the steps matters, because
 * locks, isolation, selection and the note field carry over from one search to the next.
 */
import type { Object3D } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { editedLayers, polysurface, text } from '../../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../../tests/support/whole_app.ts'
import type { App } from '../../app.ts'
import { componentInQuestion } from '../selected_component.ts'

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
  // The rows that the search hands over are caught here as plain text.
  const replaceChildren = (...rows: HTMLElement[]) => {
    listed = rows.map(({ textContent }) => textContent)
  }
  Object.assign(app.ui.searchResults, { replaceChildren })
  app.field.openFieldPanel()
  // With a space, this is no part of the name "GB-2", so names give no row until the index has
  // matched it as a number.
  Object.assign(app.ui.boardSearch, { value: 'gb 2' })
  app.field.runFieldSearch()
  expect(listed).toEqual([expect.stringContaining('索引正在建立')])

  // Who works on another panel meanwhile isn't taken away from it.
  app.selection.selectObject(panels[0]!, '')
  // The finished build lists the remembered search again but shows no result. A fresh search with
  // this lone result would have moved the selection to GB-2.
  vi.runAllTimers()
  expect([listed, app.session.opened.primarySelectedObject]).toEqual([['GB-2'], panels[0]])
})

/**
 * A lone result is shown at once, so this also selects the panel, or locates it if it is locked.
 */
function findPanel({ ui, field }: App, number: string) {
  Object.assign(ui.boardSearch, { value: number })
  field.runFieldSearch()
}

test.each<[what: string, go: (app: App, label: Object3D) => void]>([
  ['locked panel', (app) => findPanel(app, 'GB-2')],
  ['locked text', ({ edit }, label) => edit.locateTextRecord(label.uuid)],
  [
    'hidden text',
    ({ opened, display, edit }, label) => {
      for (const letters of opened.collectDrawableObjects(label)) opened.setHidden(letters, true)
      display.runVisibilityPass()
      expect(edit.locateTextRecord(label.uuid).notice).toContain('已单独隐藏')
    },
  ],
])('who goes to a %s, or on from there, speaks of the former panel no more', (_, go) => {
  const { app, toasts, openModel } = createWholeApp(() => {})
  const panels = ['GB-1', 'GB-2', 'GB-3'].map((name) => {
    const panel = polysurface(1)
    Object.assign(panel.userData['attributes'], { name, id: name })
    return panel
  })
  const label = text('A', 1)
  openModel(editedLayers, ...panels, label)
  // What is locked doesn't get selected, so going there has to drop the former selection by
  // itself. GB-3 stays free for the last step.
  for (const locked of [panels[1]!, label]) app.opened.setLockOverride(locked, true)
  const note = (words: string) => {
    app.ui.issueNote.value = words
    app.field.claimNote()
  }
  const spokenOf = () => [app.session.opened.primarySelectedObject, app.ui.issueNote.value]
  findPanel(app, 'GB-1')
  note('缝隙')
  app.layerTools.toggleSelectionLock()
  // GB-1 is locked by now but still the component in question, so finding it again must not put
  // its note aside.
  findPanel(app, 'GB-1')
  expect(spokenOf()).toEqual([panels[0], '缝隙'])
  go(app, label)
  expect([...spokenOf(), toasts.at(-1)]).toEqual([null, '', expect.stringContaining('上一个问题已收起')])
  expect(app.session.field.unsavedIssues).toMatchObject([{ objectName: 'GB-1', note: '缝隙' }])
  note('划伤')
  // Going to the same place twice is no change of subject: a note written there without a
  // selection stays in its field.
  go(app, label)
  expect(spokenOf()).toEqual([null, '划伤'])
  expect(componentInQuestion(app)).toMatchObject({ id: '', name: '' })
  findPanel(app, 'GB-3')
  expect([...spokenOf(), toasts.at(-1)]).toEqual([panels[2], '', expect.stringContaining('上一个问题已收起')])
  expect(app.session.field.unsavedIssues).toMatchObject([
    { objectName: 'GB-1' },
    { objectId: '', note: '划伤' },
  ])
})

test('a panel is found also when the user put others of its group into another one', () => {
  const { app, openModel } = createWholeApp(() => {})
  // The layers are 0, 1, 2 and 0, and the first three share a group. Grouping layer 0 therefore
  // joins GB-1 with GB-4 and leaves GB-2 with GB-3.
  const panels = ['GB-1', 'GB-2', 'GB-3', 'GB-4'].map((name, index) => {
    const panel = polysurface(1)
    Object.assign(panel.userData['attributes'], {
      name,
      layerIndex: index % 3,
      groupIds: index < 3 ? [1] : [],
    })
    return panel
  })
  openModel(editedLayers, ...panels)
  app.session.layerTools.layerActionSheetIndex = 0
  app.layerTools.selectLayerObjects()
  app.edit.groupSelectionTemporarily()
  const found = ['GB-3', 'GB-1'].map((number) => {
    findPanel(app, number)
    return [...app.session.opened.selectedMembers]
  })
  expect(found).toEqual([panels.slice(1, 3), [panels[0], panels[3]]])
})

test('a panel on a locked frame is found as soon as it can be shown, and else is said to be hidden', () => {
  const { app, toasts, openModel } = createWholeApp(() => {})
  // The nameless frame and GB-1 form one group; GB-2 stands alone.
  const [frame, sheet, other] = ['', 'GB-1', 'GB-2'].map((name) => {
    const part = polysurface(1)
    Object.assign(part.userData['attributes'], { name, groupIds: name === 'GB-2' ? [] : [1] })
    return part
  })
  openModel(editedLayers, frame!, sheet!, other!)
  app.opened.setLockOverride(frame!, true)
  const find = () => {
    findPanel(app, 'GB-1')
    return [[...app.session.opened.selectedMembers], toasts.at(-1)]
  }
  findPanel(app, 'GB-2')
  // Isolating GB-2 hides GB-1 too, so finding GB-1 has to end the isolation first. Of its group
  // just the sheet is selected, as the frame is locked.
  app.layerTools.setIsolationMode('hide')
  expect(find()).toEqual([[sheet], expect.stringContaining('已取消隔离')])
  app.layerTools.hideCurrentComponent()
  // A part hidden one by one isn't brought back by a search. The toast says hidden, not locked,
  // because the sheet is free but can't be seen.
  expect(find()).toEqual([[], expect.stringMatching(/^已定位隐藏的构件.*已单独隐藏/)])
})
