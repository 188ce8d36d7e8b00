/*
 * Checks the pure helpers of the notice checks: the text and style for an answer, the display of a
 * check time and the reading of stored times. Answers pass through normalizeNoticeResult first, as
 * they do in use.
 */
import { expect, test } from 'vitest'
import { normalizeNoticeResult } from '../../shell/core/service_records.ts'
import { describeNoticeResult, formatCheckTime, readCheckTimes } from './notice_checks.ts'

test.each([
  [{ ok: false, code: 'not_configured' }, '公告服务待配置', 'is-error'],
  [{ ok: false, code: 'offline' }, '当前没有网络，未执行公告检查；恢复联网后可再试。', 'is-error'],
  [{ hasUpdate: true, latestVersion: '2.10', body: '更快' }, '发现新版本 2.10：更快', 'is-update'],
  [{ hasUpdate: true }, '发现新版本：已有新的官方版本或功能公告。', 'is-update'],
  [{ ok: false, code: 'busy', message: '请稍后' }, '请稍后', 'is-error'],
  [true, '通知检查未完成，请稍后重试；不能据此判断当前是否为最新版。', 'is-error'],
  [{ ok: true, title: '春节放假' }, '春节放假', undefined],
  [{ ok: true }, '官方通知检查已完成，当前没有新的公告。', undefined],
])('says what came of the check: %j', (answer, text, style) => {
  expect(describeNoticeResult(normalizeNoticeResult(answer))).toEqual({ text, style })
})

test('check times are shown by day and minute, and a check that never was as such', () => {
  // Months count from 0 in the Date constructor, so 8 is shown as 9.
  expect(formatCheckTime(new Date(2026, 8, 15, 8, 5).getTime(), '最近尝试')).toBe('最近尝试：9/15 08:05')
  expect(formatCheckTime(new Date(2026, 0, 2, 0, 30).getTime())).toBe('上次检查：1/2 00:30')
  expect([0, Number.NaN].map((time) => formatCheckTime(time, '最近成功'))).toEqual([
    '最近成功：尚无',
    '最近成功：尚无',
  ])
})

// With 1000 as the present, 4e12 lies in the future and becomes 1000, while 900 stays. The text
// 'null' parses, but reading a field of it throws, which ends in zeros like broken JSON.
test.each([
  [null, [0, 0]],
  ['{"lastAttemptAt":4e12,"lastSuccessAt":900}', [1000, 900]],
  ['{"lastAttemptAt":5,"lastSuccessAt":"x"}', [5, 0]],
  ['null', [0, 0]],
  ['{', [0, 0]],
])('reads the stored check times %s', (text, times) => {
  expect(Object.values(readCheckTimes(text, 1000))).toEqual(times)
})
