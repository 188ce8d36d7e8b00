/*
 * Checks how loosely shaped answers of the host app are turned into fixed records: network state,
 * notice results, version order, cleaned texts and usage events. Many cases compare only the
 * fields they name, so the others are free to differ.
 */
import { expect, test } from 'vitest'
import build from '../../../package.json' with { type: 'json' }
import { cleanServiceText } from '../../base/host/host_call.ts'
import {
  compareVersionStrings,
  normalizeNetworkState,
  normalizeNoticeResult,
  parseServiceRecord,
  usageEvent,
} from './service_records.ts'

test.each(['[1]', 'true', 'no JSON', true, 7, null, undefined, ['a']])('%j holds no record', (answer) => {
  expect(parseServiceRecord(answer)).toEqual({})
})

// A null link falls through to the next field, so online: false decides. A bare state of "online"
// proves nothing and stays unknown. A message that is blank once cleaned gives way to the label,
// which is cut to 120 characters.
test.each([
  [{ online: true }, { state: 'online' }],
  [{ connected: true, internet: true, validated: false }, { state: 'offline' }],
  [{ connected: null, online: false }, { state: 'offline' }],
  [{ code: 'offline' }, { state: 'offline' }],
  [{ state: 'online' }, { state: 'unknown' }],
  ['{"ok":false,"available":true}', { state: 'online' }],
  [{ message: ' \u0007 ', label: `\u0000${'网'.repeat(200)}` }, { message: '网'.repeat(120) }],
  ['broken', { state: 'unknown', message: '' }],
])('reads the network answer %j', (answer, expected) => {
  expect(normalizeNetworkState(answer)).toMatchObject(expected)
})

const notice = { code: 'notice_available', type: 'UPDATE' }

// Codes are taken from the package's own build, so the cases hold when it goes up. A null code
// becomes 0 and counts as a code, so the name 99.0 is never looked at. Times are read against a
// clock of 1000.
test.each([
  ['a newer version by name', { ...notice, latestVersion: '99.0' }, { ok: true, hasUpdate: true }],
  [
    'the same version code',
    { ...notice, latestVersion: '99.0', latestVersionCode: build.versionCode },
    { hasUpdate: false },
  ],
  [
    'a newer version code',
    { ...notice, latestVersion: '1.0', latestVersionCode: `${build.versionCode + 1}` },
    { hasUpdate: true },
  ],
  [
    'an empty version code',
    { ...notice, latestVersion: '99.0', latestVersionCode: null },
    { hasUpdate: false },
  ],
  ['another kind of notice', { ...notice, type: 'news', latestVersion: '9.0' }, { hasUpdate: false }],
  [
    'a notice inside the answer',
    { code: 'checked', notice: '{"code":"update_available","body":"新功能"}' },
    { code: 'update_available', hasUpdate: true, message: '新功能' },
  ],
  [
    'a host without the service',
    { code: 'no_endpoint' },
    { ok: false, code: 'not_configured', configured: false },
  ],
  ['no network', { code: 'network_unavailable' }, { ok: false, code: 'offline', configured: true }],
  ['a record in place of a text', { message: { a: 1 }, title: '维护' }, { message: '', title: '维护' }],
  ['a moment that is still to come', { ok: true, checkedAt: 1001 }, { checkedAt: 1000 }],
  ['no news', { ok: true, checkedAt: -1 }, { ok: true, code: 'checked', hasUpdate: false, checkedAt: 1000 }],
])('reads a notice answer: %s', (_case, answer, expected) => {
  expect(normalizeNoticeResult(answer, 1000)).toMatchObject(expected)
})

// A promise that wasn't awaited has no fields of its own, so it reads as an empty answer.
test.each([true, 5, '{"ok":true', {}, Promise.resolve({ ok: true })])(
  'an answer that says nothing is no successful check: %j',
  (answer) => {
    expect(normalizeNoticeResult(answer)).toMatchObject({
      ok: false,
      code: 'invalid_answer',
      hasUpdate: false,
    })
  },
)

test.each([
  ['2.9.21', '2.9.21.0', 0],
  ['2.10', '2.9.21', 1],
  ['2.9', '2.9.21', -1],
  ['2.9.x', '2.9.21', 0],
  ['', '1', 0],
])('compares version %s with %s', (a, b, expected) => {
  expect(compareVersionStrings(a, b)).toBe(expected)
})

test('a text keeps its lines and loses what a page cannot show', () => {
  // What remains is exactly nine characters long, so the limit counts after trimming and after the
  // escape character is gone.
  expect(cleanServiceText(' 第一行\n\u001b第二行\t! ', 9)).toBe('第一行\n第二行\t!')
})

// A duration of exactly 90 seconds falls into the last bucket, since the upper limits are
// exclusive. A file path or name in either place yields no event at all.
test.each([
  [' MODEL_OPEN ', ' Success', 2500, { eventId: 'model_open', outcome: 'success', durationBucket: '1_3s' }],
  ['isolation', 'used', undefined, { eventId: 'isolation', outcome: 'used', durationBucket: 'na' }],
  ['model_open', 'error', 90_000, { eventId: 'model_open', outcome: 'error', durationBucket: 'ge_90s' }],
  ['/sdcard/客户.3dm', 'used', 1, null],
  ['model_open', '客户.3dm', 1, null],
])('lets only known words out: %s %s', (event, outcome, duration, expected) => {
  expect(usageEvent(event, outcome, duration)).toEqual(expected)
})
