/*
 * Covers the way from a search to a replacement and back: counting matches, stepping through them,
 * planning changes to one or all, and undoing them. The plans are plain results, so each case
 * compares what would change, or the refusal given instead.
 */
import { expect, test } from 'vitest'
import { findNextTextMatch, findTextMatches, type SearchedText, type TextCursor } from './text_match.ts'
import { planReplaceAll, planReplaceCurrent, planTextUndo } from './text_replace_plans.ts'

type NextMatch = NonNullable<ReturnType<typeof findNextTextMatch>>

/**
 * Ids follow the position, "t0", "t1" and so on; a text that begins with "锁" counts as locked.
 */
const textsOf = (...texts: string[]): SearchedText[] =>
  texts.map((text, index) => ({ id: `t${index}`, text, editable: !text.startsWith('锁') }))
const searchFor = (query: string, options = {}) => ({
  query,
  caseSensitive: false,
  wholeWord: false,
  ...options,
})

// For the whole word "4F" only "4F-23" and "（4F）" count, since "楼" is a letter, too. "aaa" holds
// "aa" once because matches don't overlap. A dash in the query finds other dashes, but neither a
// space nor nothing.
test.each([
  ['lb', {}, ['LB-1 lb', 'Lb'], 3],
  ['lb', { caseSensitive: true }, ['LB-1 lb', 'Lb'], 1],
  ['4F', { wholeWord: true }, ['4F-23', '4F2', '14F', '4F_', '楼4F', '（4F）'], 2],
  ['aa', {}, ['aaa'], 1],
  ['a a', { wholeWord: true }, ['xa a a'], 1],
  ['LB—903', {}, ['LB-903', 'LB–903', 'LB903', 'LB 903'], 2],
  ['.*+?^$ {}()|[]\\', {}, ['见 .*+?^$ {}()|[]\\ 处'], 1],
])('"%s" with %j in %j: %i matches', (query, options, texts, count) => {
  expect(findTextMatches(textsOf(...texts), searchFor(query, options))).toMatchObject({ matchCount: count })
})

test('the next match lies behind the cursor, and after the last one the first comes again', () => {
  const texts = textsOf('A1 A1', 'B', 'A1')
  const visited: unknown[] = []
  let cursor: TextCursor | null = null
  // Three matches and four steps: the last step has nothing behind the cursor and wraps to the
  // first.
  for (let step = 0; step < 4; step++) {
    const next: NextMatch = findNextTextMatch(texts, searchFor('a1'), cursor)!
    visited.push([next.match.id, next.match.start, next.wrapped])
    cursor = next.match
  }
  expect(visited).toEqual([
    ['t0', 0, false],
    ['t0', 3, false],
    ['t2', 0, false],
    ['t0', 0, true],
  ])
})

test('a replacement is text, whatever it holds, and locked texts stay as they are', () => {
  // As a plain replacement string "$&" would put the match back in; here it must arrive literally.
  // The locked match is counted in the preview but isn't among the changes.
  const plan = planReplaceAll(textsOf('3F-1 3F', '锁 3F', '4F'), searchFor('3f'), '$&')
  expect(plan).toMatchObject({
    changes: [{ id: 't0', beforeText: '3F-1 3F', afterText: '$&-1 $&' }],
    changedCount: 2,
    preview: '将修改 2 处；另有 1 处锁定或不可编辑文字会明确跳过。',
  })
})

// The limits are passed by one: 501 changes and 5001 texts. In the length case "t0" grows only to
// 400 characters and would fit, but "t1" reaches 32768, so neither is changed.
test.each([
  [['B'], '没有找到可替换的文字。'],
  [['锁 A'], '找到 1 处匹配，但都处于不可编辑或锁定状态。'],
  [['X'], '替换内容与当前匹配文字相同，不需要修改。'],
  [
    Array(501).fill('A'),
    '本次将改动 501 处文字，超过单次安全上限 500 处；请缩小范围分批替换，不会静默漏改。',
  ],
  [['A'.repeat(200), 'A'.repeat(16384)], '替换后文字对象“t1”将超过 16384 个字符，已取消本次操作。'],
  [
    Array(5001).fill('A'),
    '当前文件有 5001 个可查找文字对象，超过单次安全上限 5000 个，请先按图层或选择范围缩小范围。',
  ],
])('replacing is refused as a whole: %#', (texts, refusal) => {
  const [query, replacement] = texts[0] === 'X' ? ['X', 'X'] : ['A', 'LB']
  // `toEqual` also makes sure that no partial list of changes comes along with the refusal.
  expect(planReplaceAll(textsOf(...texts), searchFor(query!), replacement!)).toEqual({ refusal })
})

test('a match that changed since it was found is not replaced', () => {
  // Start 3 is the second "A1", so the first one must stay although it reads the same.
  const match = { id: 't0', recordIndex: 0, start: 3, matchText: 'A1' }
  expect(planReplaceCurrent(textsOf('A1 A1'), match, 'B')).toMatchObject({
    changes: [{ id: 't0', beforeText: 'A1 A1', afterText: 'A1 B' }],
  })
  expect(planReplaceCurrent(textsOf('A1 B1'), match, 'B')).toEqual({
    refusal: '文字内容已变化，请重新查找后再替换。',
  })
})

test('a replacement is taken back as a whole or not at all', () => {
  const changes = ['t0', 't1'].map((id) => ({ id, beforeText: 'A', afterText: 'B' }))
  expect(planTextUndo(textsOf('B', 'B'), changes)).toMatchObject({
    changes: ['t0', 't1'].map((id) => ({ id, beforeText: 'B', afterText: 'A' })),
  })
  // "t0" could still be taken back, but one changed text stops the whole undo.
  expect(planTextUndo(textsOf('B', 'C'), changes)).toMatchObject({
    refusal: expect.stringContaining('有 1 个文字对象在替换后又发生变化'),
  })
})
