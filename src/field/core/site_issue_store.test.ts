import { expect, test } from 'vitest'
import { createTextStore } from '../../../tests/support/text_store.ts'
import { addSiteIssues, readSiteIssues, removeSiteIssue } from './site_issue_store.ts'

const file = { name: 'LB.3dm', size: 12, lastModified: 34 }
/** As the host app hands it over. */
const fromChat = { ...file, lastModified: 0 }
const currentKey = 'tavik-site-issues-v2:LB.3dm:12:34'
const earlierKey = 'tavik-site-issues-v1:LB.3dm:12'

const noted = (note: string, day = 1) => ({ note, createdAt: `2026-09-0${day}T08:00:00.000Z` })

test('issues belong to one state of one file', () => {
  const store = createTextStore()
  expect(addSiteIssues(store, file, [noted('折边')])).toBe(true)
  expect(readSiteIssues(store, file)).toEqual([noted('折边')])
  for (const other of [{ lastModified: 35 }, { size: 13 }, { name: 'LB.3dm:12' }])
    expect(readSiteIssues(store, { ...file, ...other })).toEqual([])
})

test('a file whose time nobody knows has the issues of any, and what it adds or loses holds for all', () => {
  const store = createTextStore()
  const newer = { ...file, lastModified: 99 }
  addSiteIssues(store, newer, [noted('二', 2)])
  addSiteIssues(store, file, [noted('一', 1)])
  const untouched = store.texts.get(currentKey)
  const seen = readSiteIssues(store, fromChat)
  expect(seen).toEqual([noted('一', 1), noted('二', 2)])

  addSiteIssues(store, fromChat, [...seen, noted('三', 3)])
  expect(store.texts.get(currentKey)).toBe(untouched)
  expect(readSiteIssues(store, file)).toEqual([noted('一', 1), noted('三', 3)])
  expect(readSiteIssues(store, newer)).toEqual([noted('二', 2), noted('三', 3)])

  removeSiteIssue(store, fromChat, noted('一', 1))
  removeSiteIssue(store, newer, noted('三', 3))
  for (const state of [file, fromChat, newer])
    expect(readSiteIssues(store, state)).toEqual(state === file ? [] : [noted('二', 2)])
})

test('the 51st issue pushes the oldest out', () => {
  const store = createTextStore()
  for (let number = 1; number <= 51; number++) addSiteIssues(store, file, [{ note: `${number}` }])
  const notes = readSiteIssues(store, file).map(({ note }) => note)
  expect([notes.length, notes[0], notes.at(-1)]).toEqual([50, '2', '51'])
})

test('issues of the earlier version are taken over, also when storage is full, and stay deleted', () => {
  const earlier = { [earlierKey]: '[{"note":"旧"}]' }
  expect(readSiteIssues(createTextStore(earlier, { full: true }), file)).toEqual([{ note: '旧' }])
  const store = createTextStore(earlier)
  expect(readSiteIssues(store, file)).toEqual([{ note: '旧' }])
  expect(store.texts.get(currentKey)).toBe(earlier[earlierKey])
  removeSiteIssue(store, file, { note: '旧' })
  for (const state of [file, fromChat, { ...file, lastModified: 99 }])
    expect(readSiteIssues(store, state)).toEqual([])
})

test.each([
  ['{', []],
  ['{"note":1}', []],
  ['[null,"x",[1],{"id":"a"}]', [{ id: 'a' }]],
])('of the stored text %s the records are left', (text, issues) => {
  expect(readSiteIssues(createTextStore({ [currentKey]: text }), file)).toEqual(issues)
})
