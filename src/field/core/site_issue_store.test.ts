import { expect, test } from 'vitest'
import { readSiteIssues, writeSiteIssues } from './site_issue_store.ts'

const file = { name: 'LB.3dm', size: 12, lastModified: 34 }
const currentKey = 'tavik-site-issues-v2:LB.3dm:12:34'
const earlierKey = 'tavik-site-issues-v1:LB.3dm:12'

function storeOf(texts: Record<string, string>, { full = false } = {}) {
  return {
    texts,
    getItem: (key: string) => texts[key] ?? null,
    setItem(key: string, text: string) {
      if (full) throw new Error('full')
      texts[key] = text
    },
    removeItem() {},
  }
}

test('issues belong to one state of one file', () => {
  const store = storeOf({})
  expect(writeSiteIssues(store, file, [{ note: '折边' }])).toBe(true)
  expect(readSiteIssues(store, file)).toEqual([{ note: '折边' }])
  expect(readSiteIssues(store, { ...file, lastModified: 35 })).toEqual([])
  expect(readSiteIssues(store, null)).toEqual([])
})

test('issues of the earlier version are taken over, also when storage is full, and stay deleted', () => {
  const earlier = { [earlierKey]: '[{"note":"旧"}]' }
  expect(readSiteIssues(storeOf(earlier, { full: true }), file)).toEqual([{ note: '旧' }])
  const store = storeOf({ ...earlier })
  expect(readSiteIssues(store, file)).toEqual([{ note: '旧' }])
  expect(store.texts[currentKey]).toBe(earlier[earlierKey])
  writeSiteIssues(store, file, [])
  expect(readSiteIssues(store, file)).toEqual([])
})

test.each([
  ['{', []],
  ['{"note":1}', []],
  ['[null,"x",[1],{"id":"a"}]', [{ id: 'a' }]],
])('of the stored text %s the records are left', (text, issues) => {
  expect(readSiteIssues(storeOf({ [currentKey]: text }), file)).toEqual(issues)
})
