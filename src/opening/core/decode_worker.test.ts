/*
 * Runs a DecodeWorker against a fake thread, so each test plays the worker's part by hand.
 * startDecode builds both and begins a decode; the test then sends replies or failures through the
 * handlers that DecodeWorker installed. What follows shows in the collected chunks and warnings,
 * in the document promise and in the thread's terminated flag.
 */
import { expect, test } from 'vitest'
import type { LoadWarning } from '../../base/model/decoded_document.ts'
import { packList } from '../../base/model/packed_records.ts'
import type { WorkerThread } from '../../parse_worker/messages.ts'
import { DecodeWorker } from './decode_worker.ts'

/** A worker thread that does only what the test tells it to. */
class FakeThread extends EventTarget implements WorkerThread {
  onmessage: WorkerThread['onmessage'] = null
  onerror: WorkerThread['onerror'] = null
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
    // Only a cancelable event records preventDefault; without the flag, defaultPrevented would
    // stay false whatever the handler did.
    const event = Object.assign(new Event('error', { cancelable: true }), { message })
    this.onerror?.call(this as unknown as Worker, event as ErrorEvent)
    return event.defaultPrevented
  }
}

function startDecode() {
  const thread = new FakeThread()
  const warnings: LoadWarning[] = []
  const chunks: (readonly unknown[])[] = []
  const worker = new DecodeWorker(thread, (warning) => warnings.push(warning))
  // The request is posted before decode returns, since a promise runs its executor at once. Tests
  // can therefore check received or reply without waiting.
  const document = worker.decode({ type: 'decode', displayQuality: 'balanced' }, [], {
    onChunk: (records) => chunks.push(records),
    onShare() {},
    onSharesEnd() {},
  })
  return { worker, thread, warnings, chunks, document }
}

test('a decode hands on chunks and warnings, answers the document and ends its worker', async () => {
  const { thread, warnings, chunks, document } = startDecode()
  expect(thread.received).toMatchObject([{ type: 'decode' }])
  thread.reply({ type: 'warning', data: { message: 'no mesh', type: 'missing mesh' } })
  // Chunk records travel packed and reach onChunk as a plain list, while the final document keeps
  // only its own object, c.
  thread.reply({ type: 'decode-chunk', data: { objects: packList(['a', 'b']) }, progress: {} })
  thread.reply({ type: 'decode', data: { objects: ['c'] } })
  expect(await document).toEqual({ objects: ['c'] })
  expect(chunks).toEqual([['a', 'b']])
  expect(warnings).toMatchObject([{ message: 'no mesh' }])
  expect(thread.terminated).toBe(true)
})

test('an error of the worker reaches the caller with its facts; a crash after it changes nothing', async () => {
  const { thread, document } = startDecode()
  // The empty name makes the error fall back to Rhino3dmDecodeError; the other facts are copied
  // over.
  const detail = {
    name: '',
    message: 'out of memory',
    code: 'E1',
    stack: 'at core',
    rhinoWasmCoreSha256: 'ab',
  }
  thread.reply({ type: 'error', error: detail })
  // The crash ends the worker again, but the promise is already rejected, so the first error
  // stands.
  thread.crash('later')
  await expect(document).rejects.toMatchObject({ ...detail, name: 'Rhino3dmDecodeError' })
  expect(thread.terminated).toBe(true)
})

// The oversized answer is dispatched as an event because DecodeWorker listens for messageerror
// with addEventListener, not through a handler property.
test.each([
  ['a crash without a message', (thread: FakeThread) => thread.crash(''), /解析线程异常退出/],
  ['a crash with one', (thread: FakeThread) => thread.crash('boom'), /^boom$/],
  [
    'an answer too large to deliver',
    (thread: FakeThread) => thread.dispatchEvent(new Event('messageerror')),
    /解析结果过大/,
  ],
])('%s ends the decode', async (_name, fail, message) => {
  const { thread, document } = startDecode()
  fail(thread)
  await expect(document).rejects.toThrow(message)
  expect(thread.terminated).toBe(true)
})

test('a crash is not reported a second time by the page', () => {
  const { thread, document } = startDecode()
  // The crash rejects the document too; without this handler the test run would report an
  // unhandled rejection.
  document.catch(() => {})
  expect(thread.crash('boom')).toBe(true)
})
