/*
 * Drives the site issues through their public methods and the buttons of their list, with storage,
 * document, camera and questions faked. Each openFile call sets up one window on the same file and
 * loads its list. A further call with the same store acts as a second window, or as the page after
 * a restart, so its notes show what was stored and not merely what the first page holds. Answers
 * to questions are set on the shell before the step that asks.
 */
import { Object3D } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { createFakeUi, type FakeElement, fakeElement } from '../../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import { createTextStore } from '../../../tests/support/text_store.ts'
import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import { createSiteIssues } from './site_issues.ts'

const file = { name: 'LB.3dm', size: 12, lastModified: 34 }

afterEach(() => vi.unstubAllGlobals())

function openFile(store = createTextStore()) {
  const { app: recording, calls } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  vi.stubGlobal('localStorage', store)
  const made: FakeElement[] = []
  vi.stubGlobal('document', {
    // push returns the new length, so one less is the index of the element just made: it is
    // recorded and returned in one expression.
    createElement: () => made[made.push(Object.assign(fakeElement(), { append() {} })) - 1],
  })
  Object.assign(app.ui.issueNote, { value: '' })
  app.navigation.currentCameraAsNamedView = () => ({}) as never
  app.session.opened.openFileInfo = file
  const issues = createSiteIssues(app)
  issues.loadSiteIssues()
  const told = () => calls.findLast(([name]) => name === 'shell.showToast')![1]
  // The toast is read at once, so the result belongs to this save only when no question about room
  // comes first. With a question, storing waits for the answer.
  const save = (note: string) => {
    app.ui.issueNote.value = note
    issues.saveSiteIssue()
    return told()
  }
  const press = async (text: string) => {
    // Elements of earlier renders stay in the array. Rows of saved issues are made last and oldest
    // first, and reversed only for display, so the last match belongs to the newest issue.
    const buttons = made.filter(({ textContent }) => textContent === text)
    buttons.at(-1)!.send('click')
    // The handler already waits for an answer that is there, so it goes on before this turn ends.
    await Promise.resolve()
  }
  /** The newest issue. */
  const remove = () => press('删除')
  const notes = () => app.session.field.siteIssues.map(({ note }) => note)
  return { app, state: app.session.field, issues, save, press, told, remove, notes }
}

test.each([
  { stored: 50, kept: 50 },
  // An earlier version left a longer list.
  { stored: 60, kept: 60 },
])(
  'with $stored issues a new one takes the place of the oldest, when the user says so',
  async ({ stored, kept }) => {
    const left = Array.from({ length: stored }, (_, number) => ({ note: `第${number}条` }))
    // This key ends in 0 where the file says 34, yet its issues count as the file's own: they are
    // listed without being taken over.
    const store = createTextStore({ 'tavik-site-issues-v2:LB.3dm:12:0': JSON.stringify(left) })
    const { app, issues, notes } = openFile(store)
    app.ui.issueNote.value = '新'
    app.shell.askUser = async () => false
    issues.saveSiteIssue()
    await Promise.resolve()
    expect([notes().length, notes().at(-1), app.ui.issueNote.value]).toEqual([
      kept,
      `第${stored - 1}条`,
      '新',
    ])
    // Yes is said only to a question that names the oldest issue. With 60 stored, 61 are planned
    // and 60 may stay, so exactly one leaves; a longer list is not cut down to 50.
    app.shell.askUser = async ({ text }) => text.includes('最早的“第0条”')
    issues.saveSiteIssue()
    await Promise.resolve()
    expect([notes().length, notes()[0], notes().at(-1)]).toEqual([kept, '第1条', '新'])
  },
)

test('three newer issues of another version come into a full list, and three old ones leave it', async () => {
  // Days past 31 roll over into February, so day 51 is 20 February and the time order follows the
  // numbers.
  const madeFrom = (day: number, count: number) =>
    JSON.stringify(
      Array.from({ length: count }, (_, index) => ({
        id: `${day + index}`,
        note: `第${day + index}天`,
        createdAt: new Date(2026, 0, day + index).toISOString(),
      })),
    )
  const store = createTextStore({
    'tavik-site-issues-v2:LB.3dm:12:34': madeFrom(1, 50),
    'tavik-site-issues-v2:LB.3dm:99:77': madeFrom(51, 3),
  })
  const { app, press, told, notes } = openFile(store)
  app.shell.askUser = async () => true
  await press('带入')
  // 50 and 3 make 53, sorted by time. The first three leave, all of them from the file's own list,
  // so the toast still counts 3 taken over.
  expect([told(), notes()[0], notes().at(-1)]).toEqual(['已带入 3 条现场问题', '第4天', '第53天'])
})

test('a double tap saves one issue', () => {
  const { save, issues, notes } = openFile()
  save('折边')
  // The first save has emptied the field. An empty field within the time of a repeated tap is
  // ignored; otherwise an issue without words would follow.
  issues.saveSiteIssue()
  expect(notes()).toEqual(['折边'])
})

test('the same words about another panel are another note, also while storage is full', async () => {
  const { app, state, issues, save, remove, notes } = openFile(createFullStore().store)
  const about = (id: string) => Object.assign(state, { noteComponent: { id, name: id, layer: '' } })
  about('GB-6')
  save('划痕')
  // The note still stands in the field, but it equals the shown issue in words and panel. What
  // storage refused is counted apart from it.
  expect(issues.hasUnsavedNote()).toBe(false)
  about('GB-7')
  expect(issues.hasUnsavedNote()).toBe(true)
  // A refused issue is replaced only when the panel matches as well as the words, so this save
  // adds a second one.
  save('划痕')
  expect(notes()).toEqual(['划痕', '划痕'])
  // The shown issue is about GB-7, so the same words now count as an unsaved note about GB-8, and
  // deleting that issue must not empty the field.
  about('GB-8')
  app.shell.askUser = async () => true
  await remove()
  expect([notes(), app.ui.issueNote.value]).toEqual([['划痕'], '划痕'])
})

test('two windows that show the same file keep the issues of both', () => {
  const store = createTextStore()
  const [one, other] = [openFile(store), openFile(store)]
  one.save('折边')
  other.save('缝隙')
  // The first window has not seen 缝隙 yet. It reads the stored list before it adds its own issue;
  // without that, its older list would be written over the other's.
  one.save('渗水')
  expect(openFile(store).notes()).toEqual(['折边', '缝隙', '渗水'])
})

test('what is unsaved while the page is hidden is among the issues when the phone has ended it, and only then', () => {
  const store = createTextStore()
  const { app, issues, save, notes } = openFile(store)
  save('折边')
  const component = { id: 'pane', name: 'GB-7', layer: '' }
  const arrow = { id: 'arrow', type: 'arrow', component, x: 0.1, y: 0.1 }
  const distance = { id: 'distance', type: 'measurement', pointIds: [], worldPoint: [1, 2, 3] }
  app.session.markList.markupRecords = [arrow, distance] as unknown as MarkupRecord[]
  app.field.hasUnsavedNote = issues.hasUnsavedNote
  app.ui.issueNote.value = '缝隙'
  // A call comes in while a text mark is written.
  app.markList.textBeingWritten = () => '渗'
  issues.keepUnsavedWhileHidden(true)
  const [, kept, ...others] = openFile(store).state.siteIssues
  expect([others, kept]).toMatchObject([[], { note: '缝隙\n渗', objectName: 'GB-7' }])
  expect((kept!.markups as MarkupRecord[]).map(({ id }) => id)).toEqual(['arrow', 'distance'])

  issues.keepUnsavedWhileHidden(false)
  expect([notes(), openFile(store).notes()]).toEqual([['折边'], ['折边']])

  // Another model, or this one again, may come in the meantime.
  issues.keepUnsavedWhileHidden(true)
  // The page was not reported visible again, so loading itself has to take the kept issue out of
  // storage before it reads the list.
  issues.loadSiteIssues()
  expect(notes()).toEqual(['折边'])
})

test('a mark stays about no panel, and in its view, when the phone was put away', () => {
  const { app, issues } = openFile()
  const arrow = { id: 'arrow', type: 'arrow', x: 0.1, y: 0.1 } as unknown as MarkupRecord
  app.session.markList.markupRecords = [arrow]
  issues.claimMarks()
  // Copied after the mark was claimed: the new selection and camera below must leave no trace on
  // it, neither on hiding nor on showing.
  const drawn = structuredClone(arrow)
  app.session.opened.primarySelectedObject = new Object3D()
  app.session.opened.primarySelectedObject.userData['attributes'] = { id: 'next' }
  app.navigation.currentCameraAsNamedView = () => ({ aspect: 2 }) as never
  for (const isHidden of [true, false]) issues.keepUnsavedWhileHidden(isHidden)
  expect(arrow).toEqual(drawn)
})

test('an issue is deleted when the user says so', async () => {
  const { app, save, remove, notes } = openFile()
  save('折边')
  save('缝隙')
  app.shell.askUser = async () => false
  await remove()
  expect(notes()).toEqual(['折边', '缝隙'])
  app.shell.askUser = async ({ text }) => text.includes('缝隙')
  await remove()
  expect(notes()).toEqual(['折边'])
})

/** Until it is told otherwise. */
function createFullStore() {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const store = createTextStore()
  const { setItem } = store
  // setItem looks at isFull on every write, so a test can make room in the middle of its steps.
  const full = { store, isFull: true }
  store.setItem = (key, text) => {
    if (full.isFull) throw new Error('full')
    setItem(key, text)
  }
  return full
}

test('what storage refused is stored when the page is hidden, if there is room by then', () => {
  const full = createFullStore()
  const { state, issues, save } = openFile(full.store)
  save('折边')
  full.isFull = false
  // Hiding first tries the refused issues again. Showing takes back only those that were added as
  // unsaved work, so 折边 stays stored.
  for (const isHidden of [true, false]) issues.keepUnsavedWhileHidden(isHidden)
  expect([state.refusedIssues, openFile(full.store).notes()]).toEqual([[], ['折边']])
})

test('an issue that another window saves while the question about room is open is not lost', async () => {
  const left = Array.from({ length: 49 }, (_, number) => ({ note: `第${number}条` }))
  const store = createTextStore({ 'tavik-site-issues-v2:LB.3dm:12:0': JSON.stringify(left) })
  const { app, save, notes } = openFile(store)
  save('折边')
  const asked: string[] = []
  app.shell.askUser = async ({ text }) => {
    // push returns 1 for the first question only. During it the other window drops 第0条 and adds
    // 渗水, which leaves the list at 50, so the plan is made anew and 第1条 is asked about.
    if (asked.push(text) === 1) {
      const [[key, issues]] = store.texts as unknown as [[string, string]]
      store.setItem(key, JSON.stringify([...JSON.parse(issues).slice(1), { note: '渗水' }]))
    }
    return true
  }
  save('缝隙')
  // Two questions take several promise turns; a timer runs after all of them.
  await new Promise((done) => setTimeout(done))
  expect(asked.map((text) => /第\d+条/.exec(text)?.[0])).toEqual(['第0条', '第1条'])
  expect(notes()).toHaveLength(50)
  expect(notes()).toEqual(expect.arrayContaining(['折边', '渗水', '缝隙']))
})

test('an issue that storage refused is no lost work once another one made room for it', async () => {
  const full = createFullStore()
  const { app, state, save, remove, notes } = openFile(full.store)
  save('折边')
  save('缝隙')
  app.shell.askUser = async () => true
  full.isFull = false
  // Deleting 缝隙 writes the whole remaining list, 折边 with it, and whatever was written is no longer
  // held as refused.
  await remove()
  expect([notes(), state.refusedIssues]).toEqual([['折边'], []])
  expect(openFile(full.store).notes()).toEqual(['折边'])
})

test('what a full storage refuses stays on the page and comes along with the next issue that is stored', () => {
  const full = createFullStore()
  const { state, save, notes } = openFile(full.store)
  save('折边')
  expect(save('缝隙')).toContain('仅保留在本次查看')
  expect([notes(), state.refusedIssues.length]).toEqual([['折边', '缝隙'], 2])
  full.isFull = false
  // A second window finds room first.
  openFile(full.store).save('渗水')
  // Same words, panel and marks as the refused issue, so it keeps that id and takes its place:
  // three issues result, not four.
  expect(save('缝隙')).toBe('现场问题已保存在本机')
  expect([notes().sort(), state.refusedIssues]).toEqual([['折边', '渗水', '缝隙'], []])
  expect(openFile(full.store).notes().sort()).toEqual(['折边', '渗水', '缝隙'])
})

test('an issue that is too large for the storage keeps no other one from being deleted or saved', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const store = createTextStore()
  const { setItem } = store
  store.setItem = (key, text) => {
    if (text.includes('折边')) throw new Error('full')
    setItem(key, text)
  }
  const { app, save, remove, notes } = openFile(store)
  // Once more, as people do.
  for (const _ of ['first', 'second']) expect(save('折边')).toContain('仅保留在本次查看')
  // The list with 折边 is refused, so a second attempt leaves the refused issues out. That one is
  // stored, and the save counts as done.
  for (const note of ['渗水', '缝隙']) expect(save(note)).toBe('现场问题已保存在本机')
  app.shell.askUser = async () => true
  await remove()
  expect([notes().sort(), openFile(store).notes()]).toEqual([['折边', '渗水'], ['渗水']])
})
