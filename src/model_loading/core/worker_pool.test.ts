/*
 * Runs WorkerPool against fake threads, so that a test decides what a worker answers and when. The
 * pool gets a factory that records each thread it starts; a test then calls the handlers that the
 * pool has put on that thread and looks at the promise, the chunks and the warnings. Threads start
 * and requests are posted within the decode call itself, so a thread can be looked up right after
 * it, without waiting.
 */
import { expect, test } from 'vitest'
import type { DecodeMessage } from '../../parse_worker/messages.ts'
import type { LoadWarning } from '../../parse_worker/records.ts'
import { WorkerPool, type WorkerThread } from './worker_pool.ts'

/** A worker thread that does only what the test tells it to. */
class FakeThread implements WorkerThread {
  onmessage: WorkerThread['onmessage'] = null
  onerror: WorkerThread['onerror'] = null
  onmessageerror: WorkerThread['onmessageerror'] = null
  received: unknown[] = []
  terminated = false
  postMessage(message: unknown) {
    this.received.push(message)
  }
  terminate() {
    this.terminated = true
  }
  reply(data: unknown) {
    this.onmessage?.call(this as unknown as Worker, { data } as MessageEvent)
  }
  crash(message: string) {
    // Must be cancelable: otherwise preventDefault has no effect, and the returned flag would be
    // false whatever the pool does.
    const event = Object.assign(new Event('error', { cancelable: true }), { message })
    this.onerror?.call(this as unknown as Worker, event as ErrorEvent)
    return event.defaultPrevented
  }
}

function startPool() {
  const threads: FakeThread[] = []
  const warnings: LoadWarning[] = []
  const pool = new WorkerPool(
    () => {
      // Threads stand in the order of their start, so threads[1] is the one that took over after
      // the first.
      threads.push(new FakeThread())
      return threads.at(-1)!
    },
    (warning) => warnings.push(warning),
  )
  const chunks: unknown[][] = []
  // Replies must carry the same id, since the pool drops chunks and documents of any other.
  const decode = (id = 1) =>
    pool.decode({ type: 'decode', id, displayQuality: 'balanced' } as DecodeMessage, [], (records) => {
      chunks.push(records)
    })
  return { pool, threads, warnings, chunks, decode }
}

test('a decode hands on chunks and warnings, answers the document and ends its worker', async () => {
  const { threads, warnings, chunks, decode } = startPool()
  const document = decode()
  const [thread] = threads
  expect(thread!.received).toMatchObject([{ type: 'decode', id: 1 }])
  thread!.reply({ type: 'warning', id: 1, data: { message: 'no mesh', type: 'missing mesh' } })
  thread!.reply({ type: 'decode-chunk', id: 1, data: { objects: ['a', 'b'] }, progress: {} })
  // Id 7 does not match the running task 1, so these records must not show up in chunks.
  thread!.reply({ type: 'decode-chunk', id: 7, data: { objects: ['of another task'] }, progress: {} })
  thread!.reply({ type: 'decode', id: 1, data: { objects: ['c'] } })
  expect(await document).toEqual({ objects: ['c'] })
  expect(chunks).toEqual([['a', 'b']])
  expect(warnings).toMatchObject([{ message: 'no mesh' }])
  expect(thread!.terminated).toBe(true)
})

test('an error of the worker reaches the caller with its facts; a crash after it changes nothing', async () => {
  const { threads, decode } = startPool()
  const document = decode()
  const detail = {
    name: '',
    message: 'out of memory',
    code: 'E1',
    stack: 'at core',
    rhinoWasmCoreSha256: 'ab',
  }
  threads[0]!.reply({ type: 'error', id: 1, error: detail })
  // The error reply has already taken the worker out of the pool, so this crash finds nothing to
  // reject.
  threads[0]!.crash('later')
  // The empty name is replaced by the pool's default; code, stack and hash are copied onto the
  // error.
  await expect(document).rejects.toMatchObject({ ...detail, name: 'Rhino3dmDecodeError' })
  expect(threads[0]!.terminated).toBe(true)
})

// An empty crash message falls back to the pool's own text, while a given one is passed on
// unchanged.
test.each([
  ['a crash without a message', (thread: FakeThread) => thread.crash(''), /解析线程异常退出/],
  ['a crash with one', (thread: FakeThread) => thread.crash('boom'), /^boom$/],
  [
    'an answer too large to deliver',
    (thread: FakeThread) =>
      thread.onmessageerror?.call(thread as unknown as Worker, new Event('messageerror') as MessageEvent),
    /解析结果过大/,
  ],
])('%s ends the decode', async (_name, fail, message) => {
  const { threads, decode } = startPool()
  const document = decode()
  fail(threads[0]!)
  await expect(document).rejects.toThrow(message)
  expect(threads[0]!.terminated).toBe(true)
})

test('a crash is not reported a second time by the page', () => {
  const { threads, decode } = startPool()
  // The crash rejects this promise; without a handler the run would report an unhandled rejection.
  decode().catch(() => {})
  expect(threads[0]!.crash('boom')).toBe(true)
})

test('a decode that finds all workers busy waits, and is settled in any case', async () => {
  const { pool, threads, decode } = startPool()
  pool.workerLimit = 1
  const [first, second, third] = [decode(1), decode(2), decode(3)]
  expect(threads).toHaveLength(1)
  // Frees the only place: the pool starts a second thread for decode 2, while decode 3 goes on
  // waiting.
  threads[0]!.reply({ type: 'decode', id: 1, data: { objects: [] } })
  await first
  expect(threads[1]!.received).toMatchObject([{ id: 2 }])
  // Counts workers, not tasks: decode 2 has one, decode 3 is only waiting, yet both are rejected.
  expect(pool.cancelAll(new Error('cancelled'))).toBe(1)
  await expect(second).rejects.toThrow('cancelled')
  await expect(third).rejects.toThrow('cancelled')
  // Waiting tasks are dropped before the worker ends, so its place is not filled by a third
  // thread.
  expect(threads).toHaveLength(2)
})

test('a worker started ahead takes the first decode', () => {
  const { pool, threads, decode } = startPool()
  pool.warmUp()
  decode().catch(() => {})
  expect(threads).toHaveLength(1)
  expect(threads[0]!.received).toHaveLength(1)
})
