/*
 * Checks the wait for a reopened recent file on fake timers: a file that arrives ends it silently,
 * a missing one ends it with one notice.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createRecentFiles } from './recent_files.ts'

beforeEach(() => {
  vi.useFakeTimers()
  // The code under test sets its timer through window, which must therefore be the global object
  // with the faked timers.
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('TavikNative', { openRecentFile: () => ({ ok: true }) })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['comes', 0],
  ['never comes', 1],
])('a recent file that the app promised and that %s: %i notices', (arrival, notices) => {
  const showModelLoadNotice = vi.fn()
  const sources = { incomingFileSource: vi.fn() } as never
  const files = createRecentFiles(createRecordingApp().app, sources, { showModelLoadNotice } as never)
  files.reopenRecentFile('a3f0c1d2')
  vi.advanceTimersByTime(20_000)
  expect(files.isRecentFileAwaited()).toBe(true)
  if (arrival === 'comes') files.queueIncomingModel({ url: './incoming/a' } as never)
  // The limit is 30 s: 20 s is still within it, 40 s is past it.
  vi.advanceTimersByTime(20_000)
  expect(files.isRecentFileAwaited()).toBe(false)
  expect(showModelLoadNotice).toHaveBeenCalledTimes(notices)
})
