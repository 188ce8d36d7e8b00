/*
 * Tests how pictures leave the page when the host is silent, refuses, throws or when the user
 * closes the share sheet. `save` puts a given `savePng` on the stubbed host object and starts a
 * save, and fake timers let the 20-second limit pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { savePicture, shareFile } from './host_pictures.ts'

const save = (savePng: () => unknown) => {
  vi.stubGlobal('TavikNative', { savePng })
  return savePicture('data:image/png;base64,AA==', 'LB-1', 'LB-1.png')
}

beforeEach(() => {
  vi.useFakeTimers()
  // `savePicture` sets its limit through `window.setTimeout`, which has to be the faked timer.
  vi.stubGlobal('window', globalThis)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('an album that never answers is given up, and its late answer does nothing', async () => {
  let answerLate = (_error: Error) => {}
  const saving = save(
    () =>
      new Promise((_, reject) => {
        answerLate = reject
      }),
  )
  // The expectation is attached before time moves on, so the rejection never stands unhandled.
  const refused = expect(saving).rejects.toThrow('系统相册没有回应')
  await vi.advanceTimersByTimeAsync(20_000)
  await refused
  answerLate(new Error('too late'))
  await vi.advanceTimersByTimeAsync(0)
  expect(await save(async () => true)).toBe('album')
})

// The first two messages hold 620,000 characters and more; 120 remain, and the leading control
// character is gone.
test.each([
  ['answers', () => ({ ok: false, message: `\u0007${'相册已满'.repeat(155_000)}` }), '相册已满'.repeat(30)],
  [
    'throws',
    () => {
      throw new Error('相册已满'.repeat(155_000))
    },
    '相册已满'.repeat(30),
  ],
  [
    'speaks to programmers',
    () => {
      throw new Error('Java exception was raised during method invocation')
    },
    '系统相册保存失败',
  ],
])('what the app says can be read when it %s', async (_how, savePng, message) => {
  const error: Error = await save(savePng).then(
    () => expect.fail(),
    (reason) => reason,
  )
  expect(error.message).toBe(message)
})

test('a share sheet that the user closes is no failure, and one that fails says so in Chinese', async () => {
  // This `navigator` has no `canShare`, so that question is skipped and `share` is called
  // directly.
  const share = vi.fn().mockRejectedValueOnce(new DOMException('Share canceled', 'AbortError'))
  vi.stubGlobal('navigator', { share })
  const picture = new File([], 'LB-1.png')
  expect(await shareFile(picture, 'LB-1')).toBe(true)
  share.mockRejectedValueOnce(new DOMException('Permission denied', 'NotAllowedError'))
  await expect(shareFile(picture, 'LB-1')).rejects.toThrow('系统分享未能打开')
})
