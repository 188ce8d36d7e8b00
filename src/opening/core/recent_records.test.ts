/*
 * Checks how host records of recent files are validated, ranked and worded, against one fixed
 * clock. Each refusal case spreads a small change over the same valid record, so a failure points
 * to that change alone. The functions get `now` as an argument and never read the real time, which
 * keeps the age limits exact.
 */
import { expect, test } from 'vitest'
import {
  formatRecentOpenedTime,
  pickNewestRecentFile,
  recentFileItems,
  validateRecentFileRecord,
} from './recent_records.ts'

/**
 * The month counts from zero, so 4 is May.
 */
const now = Date.UTC(2026, 4, 6, 8)
const minute = 60_000
const valid = { name: 'tower.3dm', size: 10, lastOpenedAt: now - minute, recentId: 'a1b2c3d4-e5f6-7890' }

test.each([
  ['as it should be', {}, true],
  ['an upper-case backup', { name: 'TOWER.3DMBAK' }, true],
  ['the older id field', { recentId: undefined, id: valid.recentId }, true],
  ['a clock that runs 4 minutes ahead', { lastOpenedAt: now + 4 * minute }, true],
  ['10 minutes in the future', { lastOpenedAt: now + 10 * minute }, false],
  ['a name that climbs', { name: '../tower.3dm' }, false],
  ['an encoded slash', { name: 'a%2Ftower.3dm' }, false],
  ['an address', { name: 'file:tower.3dm' }, false],
  ['a drive', { name: 'c:tower.3dm' }, false],
  ['another kind of file', { name: 'tower.obj' }, false],
  ['a name that reads backwards', { name: 'tower\u202emd3.3dm' }, false],
  ['half a character', { name: 'tower\ud83d.3dm' }, false],
  ['a short id', { recentId: 'abc' }, false],
  ['no size', { size: -2 }, false],
])('the start page and a recent file: %s', (_case, changes, accepted) => {
  // Changes are spread last, so an explicit undefined for `recentId` really removes it and the id
  // must come from `id`.
  expect(validateRecentFileRecord({ ...valid, ...changes }, now) !== null).toBe(accepted)
})

test('the newest valid file wins, in every form of the answer', () => {
  const items = [
    valid,
    { ...valid, name: 'newer.3dm', size: -1, lastOpenedAt: now },
    { ...valid, name: 'newest.txt', lastOpenedAt: now + 1 },
  ]
  // Size -1 arrives as null. The later `newest.txt` loses because its ending is refused before
  // times are compared.
  const newest = { name: 'newer.3dm', size: null, lastOpenedAt: now, recentId: valid.recentId }
  for (const answer of [items, { ok: true, items }, JSON.stringify({ items })]) {
    expect(pickNewestRecentFile(answer, now)).toEqual(newest)
  }
  // Trailing spaces keep the JSON valid, so only the limit of 65,536 characters turns the padded
  // text away.
  for (const answer of [{ ok: false, items }, '', 'x', null, JSON.stringify(items).padEnd(70_000)]) {
    expect(pickNewestRecentFile(answer, now)).toBeNull()
  }
})

test.each([
  [30_000, '刚刚'],
  [59 * minute, '59 分钟前'],
  [23 * 60 * minute, '23 小时前'],
])('opened %i ms ago', (age, text) => {
  expect(formatRecentOpenedTime(now - age, now)).toBe(text)
})

test('older times show their date, impossible ones say so', () => {
  expect(formatRecentOpenedTime(now - 25 * 60 * minute, now)).toMatch(/5\D+5\D+\d\d:\d\d/)
  // 1e300 is finite but beyond what a date can hold; formatting it would throw a RangeError.
  for (const time of [0, Number.NaN, 1e300, '5', undefined]) {
    expect(formatRecentOpenedTime(time, now)).toBe('打开时间未知')
  }
})

test('items that are no records are passed over', () => {
  expect(recentFileItems({ ok: true, items: [null, 'a', { id: '1' }] })).toEqual([{ id: '1' }])
})
