/*
 * Exercises a load task from creation to cancellation or release, the clock that asks about a long
 * parse, and the pause between slices of work. Tasks are built over a fake loader whose two
 * methods are spies, so a test can tell stopping the parser's pending work from disposing of the
 * parser. The wait clock is a plain record with the time passed in, so its tests need no real
 * timer.
 */
import { expect, test, vi } from 'vitest'
import type { ParserChannelDecision } from '../records.ts'
import { isLoadCancelledError } from './load_errors.ts'
import {
  createModelLoadTask,
  createParseWaitState,
  isParseWaitPromptDue,
  letPageWork,
  markParseWaitPromptShown,
  startParseWaitClock,
  untilCancelled,
} from './load_task.ts'

const file = { name: 'a.3dm', size: 10, lastModified: 0, type: '' }
const decision: ParserChannelDecision = {
  channel: 'wasm32',
  allowed: true,
  reason: 'within-wasm32-safety-margin',
}

function startedTask() {
  const loader = { cancelPendingTasks: vi.fn(), dispose: vi.fn() }
  const createLoader = vi.fn(() => loader as never)
  const task = createModelLoadTask(file, { createLoader })
  // The loader is created inside this call; before it, neither cancel nor releaseParser has a
  // loader to reach.
  task.configureParser(decision)
  return { task, loader, createLoader }
}

test('cancelling while a file is read stops the reads and leaves the parser to the end of the open', async () => {
  const { task, loader } = startedTask()
  // Throws on purpose: cancel must swallow this and still reject the waiting promise.
  const stopRead = vi.fn(() => {
    throw new Error('a reader that fails to stop')
  })
  const stopOther = vi.fn()
  task.registerReadCancellation(stopRead)
  const remove = task.registerReadCancellation(stopOther)
  task.registerReadCancellation(vi.fn())
  remove()
  // This work never settles, so only the cancellation can end the race.
  const waiting = untilCancelled(task, new Promise(() => {}))

  expect(task.cancel()).toBe(true)
  expect(task.cancel()).toBe(false)
  expect(stopRead).toHaveBeenCalledOnce()
  expect(stopOther).not.toHaveBeenCalled()
  // parserStarted is still false here, so cancel leaves the loader alone.
  expect(loader.cancelPendingTasks).not.toHaveBeenCalled()
  await expect(waiting).rejects.toSatisfy(isLoadCancelledError)
  expect(() => task.throwIfCancelled()).toThrow('用户已取消模型加载')

  const late = vi.fn()
  // Registering after the cancel calls the function at once instead of storing it, so a read that
  // starts late is stopped too.
  task.registerReadCancellation(late)
  expect(late).toHaveBeenCalledOnce()

  task.releaseParser()
  // The first release sets parserLoader to null, which makes the second one do nothing.
  task.releaseParser()
  expect(loader.dispose).toHaveBeenCalledOnce()
})

test('cancelling while the parser works stops it', () => {
  const { task, loader } = startedTask()
  task.parserStarted = true
  task.cancel()
  expect(loader.cancelPendingTasks).toHaveBeenCalledOnce()
})

test('the first decision about the parser holds', () => {
  const { task, createLoader } = startedTask()
  // toBe compares identity: the stored first decision comes back and the wasm64 one is dropped.
  expect(task.configureParser({ ...decision, channel: 'wasm64' })).toBe(decision)
  expect(createLoader).toHaveBeenCalledOnce()
})

test('a long parse asks once, after 45 seconds', () => {
  const waiting = startParseWaitClock(createParseWaitState(file), 1000)
  // parseStartedAt is 0 until the clock starts, and that counts as not due however late it is.
  expect(isParseWaitPromptDue(createParseWaitState(file), 90_000)).toBe(false)
  // 45,999 - 1,000 is 44,999 ms, one short of the limit; at 46,000 exactly 45,000 ms have passed,
  // which is enough.
  expect(isParseWaitPromptDue(waiting, 45_999)).toBe(false)
  expect(isParseWaitPromptDue(waiting, 46_000)).toBe(true)
  const answered = markParseWaitPromptShown(waiting)
  expect(isParseWaitPromptDue(answered, 90_000)).toBe(false)
  // Starting the clock again clears promptShown, so the question may come once more after another
  // 45,000 ms.
  expect(isParseWaitPromptDue(startParseWaitClock(answered, 50_000), 95_000)).toBe(true)
})

test('also in the background a cancel gets its turn between two slices of work, without a timer', async () => {
  vi.stubGlobal('document', { hidden: true })
  // This stub never calls back, so a pause built on setTimeout would hang the loop below.
  vi.stubGlobal('setTimeout', () => {})
  const { task } = startedTask()
  // The cancel waits in the event loop. If letPageWork resolved by microtasks alone, all 50 slices
  // would pass before it ran.
  setImmediate(task.cancel)
  for (let slice = 0; slice < 50 && !task.cancelled; slice++) await letPageWork()
  vi.unstubAllGlobals()
  expect(task.cancelled).toBe(true)
})
