/*
 * Checks what saving and deleting snapshots does to the stored list and to the record of unsaved
 * marks. The setup puts real saving, navigation and markup modules over a recording app and a text
 * store in place of the browser's storage. Tests save through the app and then read the list
 * through a second snapshot module, which works because both go to the same storage.
 */
import { Group } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createTextStore } from '../../tests/support/text_store.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { createMarkedViews } from '../markup_tools/marked_views.ts'
import { createNavigation } from '../navigation/index.ts'
import { createSavedViews } from './index.ts'
import { createViewSession } from './view_session.ts'
import { createViewSnapshots } from './view_snapshots.ts'

// Puts back the storage and window that a test replaced, so the next one starts without its
// snapshots.
afterEach(() => vi.unstubAllGlobals())

function openModel() {
  vi.stubGlobal('localStorage', createTextStore())
  const { app: recording, calls } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.navigation, createNavigation(app))
  Object.assign(app.savedViews, createSavedViews(app))
  Object.assign(app.opened, { layerStates: () => [] })
  Object.assign(app.markupTools, createMarkedViews(app))
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  app.session.opened.currentModel = new Group()
  app.session.opened.openFileInfo = { name: 'LB.3dm', size: 12, lastModified: 34 }
  // Returns what the last toast said without awaiting the save. That works while there is room,
  // when the toast is shown before anything waits; a sixth save asks the user first and has to be
  // awaited.
  const save = () => {
    void app.savedViews.saveViewSnapshot()
    return calls.findLast(([name]) => name === 'shell.showToast')![1]
  }
  return { app, save, snapshots: createViewSnapshots(app, createViewSession(app)) }
}

test('a sixth snapshot takes the place of the oldest when the user says so', async () => {
  const { app, save, snapshots } = openModel()
  for (let number = 1; number <= 5; number++) expect(save()).toContain(`${number}/5 个本机快照`)
  const five = snapshots.savedSnapshots()
  // The list runs from newest to oldest, so the last entry is the one that a sixth snapshot would
  // push out.
  snapshots.renameViewSnapshot(five.at(-1)!.id, '南立面')
  app.shell.askUser = async () => false
  await app.savedViews.saveViewSnapshot()
  expect(snapshots.savedSnapshots().map(({ id }) => id)).toEqual(five.map(({ id }) => id))
  // Agrees only when the question names the oldest snapshot by its new name.
  app.shell.askUser = async ({ text }) => text.includes('最早的“南立面”')
  await app.savedViews.saveViewSnapshot()
  // Behind the new snapshot stand the four newer ones, unchanged; the renamed one is gone.
  expect(snapshots.savedSnapshots().slice(1)).toEqual(five.slice(0, 4))
})

test('what only a deleted snapshot held is unsaved again', () => {
  const { app, save, snapshots } = openModel()
  vi.stubGlobal('window', { confirm: () => true })
  const { markList } = app
  markList.addMarkups([{ id: 'a', type: 'arrow', color: '' }])
  // Both snapshots hold the same mark, so it counts as saved until the second of them is deleted.
  save()
  save()
  const deleteNewest = () => snapshots.deleteViewSnapshot(snapshots.savedSnapshots()[0]!.id)
  deleteNewest()
  expect(markList.hasUnsavedMarks()).toBe(false)
  deleteNewest()
  expect(markList.hasUnsavedMarks()).toBe(true)
})
