/*
 * Writes and reads site issues through a text store whose content can be looked at, so both the
 * returned lists and the keys they lie under are checked. The cases go from one file and its
 * copies, through lists in older key forms and damaged texts, to what is offered from other
 * versions of a file.
 */
import { expect, test } from 'vitest'
import { createTextStore } from '../../../tests/support/text_store.ts'
import type { FileFacts } from '../../base/storage/file_facts.ts'
import { issuesOfOtherVersions, readSiteIssues, writeSiteIssues } from './site_issue_store.ts'

const file = { name: 'LB.3dm', size: 12, lastModified: 34 }
const currentKey = 'tavik-site-issues-v2:LB.3dm:12:34'
const earlierKey = 'tavik-site-issues-v1:LB.3dm:12'

const noted = (note: string, day = 1) => ({ note, createdAt: `2026-09-0${day}T08:00:00.000Z` })
const stored = (...issues: object[]) => JSON.stringify(issues)

test('the issues of a file come back with every copy of it, and one list goes on for all', () => {
  const store = createTextStore()
  expect(readSiteIssues(store, file)).toBeNull()
  expect(writeSiteIssues(store, file, [noted('折边')])).toBe(true)
  expect([...store.texts]).toEqual([[currentKey, stored(noted('折边'))]])

  // Another copy number and time but the same size still count as the same file, so the write
  // lands under the key made first and no second list appears.
  const copy = { name: 'LB(1).3dm', size: 12, lastModified: 99 }
  expect(readSiteIssues(store, copy)).toEqual([noted('折边')])
  writeSiteIssues(store, copy, [])
  expect([...store.texts]).toEqual([[currentKey, '[]']])
  for (const other of [{ size: 13 }, { name: 'LB.3dm:12' }])
    expect(readSiteIssues(store, { ...file, ...other })).toBeNull()
})

test('lists that an earlier version made for each time of a file become one', () => {
  // This key comes first in the store, yet the result is ordered by `createdAt`. The issue that
  // both lists hold has the same JSON, so it comes back once.
  const later = 'tavik-site-issues-v2:LB.3dm:12:0'
  const store = createTextStore({
    [later]: stored(noted('二', 2), noted('三', 3)),
    [currentKey]: stored(noted('一', 1), noted('二', 2)),
  })
  const all = [noted('一', 1), noted('二', 2), noted('三', 3)]
  expect(readSiteIssues(store, file)).toEqual(all)
  // The write keeps the first key found and removes the other, which leaves a single list.
  writeSiteIssues(store, file, all.slice(1))
  expect(store.texts.size).toBe(1)
  expect(readSiteIssues(store, { ...file, lastModified: 0 })).toEqual(all.slice(1))
})

test('issues of the earliest version are taken over, also when storage is full, and stay deleted', () => {
  const earlier = { [earlierKey]: '[{"note":"旧"}]' }
  expect(readSiteIssues(createTextStore(earlier, { full: true }), file)).toEqual([{ note: '旧' }])
  const store = createTextStore(earlier)
  expect(readSiteIssues(store, file)).toEqual([{ note: '旧' }])
  expect(store.texts.get(currentKey)).toBe(earlier[earlierKey])
  // The stored "[]" still counts as a list, so the older key, which is never removed, isn't
  // consulted again.
  writeSiteIssues(store, file, [])
  expect(readSiteIssues(store, { ...file, lastModified: 0 })).toEqual([])
})

// An unreadable text doesn't count as a list, so the write takes another key and the later read
// finds only the new issues.
test.each(['{', '{"note":1}', ''])('where the damaged text "%s" lies nothing is written', (damaged) => {
  const store = createTextStore({ [currentKey]: damaged })
  expect(readSiteIssues(store, file)).toBeNull()
  writeSiteIssues(store, file, [noted('新')])
  expect(store.texts.get(currentKey)).toBe(damaged)
  expect(readSiteIssues(store, file)).toEqual([noted('新')])
})

test('of a damaged list the records are left', () => {
  const store = createTextStore({ [currentKey]: '[null,"x",[1],{"id":"a"}]' })
  expect(readSiteIssues(store, file)).toEqual([{ id: 'a' }])
})

test('issues of all other versions are offered, from the earliest keys, too', () => {
  const store = createTextStore({
    'tavik-site-issues-v2:LB.3dm:10:1': stored(noted('一', 1)),
    'tavik-site-issues-v2:LB(2).3dm:11:2': stored(noted('一', 1), noted('三', 3)),
    'tavik-site-issues-v1:LB.3dm:11': stored(noted('旧', 1)),
    'tavik-site-issues-v1:LB.3dm:9': stored(noted('二', 2)),
    [currentKey]: stored(noted('自己的', 4)),
    'tavik-site-issues-v2:KL.3dm:12:4': stored(noted('四', 4)),
  })
  const offered = (other: FileFacts) => issuesOfOtherVersions(store, other).map(({ item }) => item['note'])
  // "旧" is left out: its older list has size 11, as "LB(2).3dm" has, and copy numbers don't
  // matter, so the newer key wins. "一" comes twice because offers from different files aren't
  // merged.
  expect(offered(file)).toEqual(['一', '一', '二', '三'])
  expect(offered({ name: '柱.3dm', size: 12, lastModified: 4 })).toEqual(['四'])
  // Under another name, size and time together identified one list above; with time 0 the size
  // alone is enough, so both lists of size 12 are offered.
  expect(offered({ name: '柱.3dm', size: 12, lastModified: 0 })).toEqual(['自己的', '四'])
  expect(offered({ name: '柱.3dm', size: 13, lastModified: 0 })).toEqual([])
})
