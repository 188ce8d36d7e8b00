import { isDeepStrictEqual } from 'node:util'
import { describe, expect, test } from 'vitest'
import { facadeFile, practiceFiles, readingCore } from '../../../tests/support/fixtures.ts'
import type { LoadWarning } from '../../base/model/decoded_document.ts'
import type { DecodedObjectRecord } from '../../base/model/decoded_objects.ts'
import { indexArchive } from '../../parse_worker/core/archive_index.ts'
import { createArchiveSlicer } from '../../parse_worker/core/archive_slicer.ts'
import { createMessageLoop } from '../../parse_worker/message_loop.ts'
import type { WorkerRequest, WorkerThread } from '../../parse_worker/messages.ts'
import { bufferSource } from '../../parse_worker/reading/byte_source.ts'
import { DecodeWorker } from '../core/decode_worker.ts'
import { decodeTogether } from './decode_together.ts'

/** The worker's program with the real core, in this thread. */
function startThread(): WorkerThread {
  // The loop refers to `thread` before it is declared, which works because replies are posted from
  // a timer. The handler is looked up on delivery, so a test can still replace it after
  // DecodeWorker has set its own. Cloning with the transfer list detaches the sent buffers, as a
  // real worker would.
  const handleMessage = createMessageLoop({
    startCore: readingCore,
    isMemoryRefused: () => false,
    post(reply, transfer = []) {
      const data = structuredClone(reply, { transfer })
      setTimeout(() => thread.onmessage!({ data } as MessageEvent))
    },
    close() {},
  })
  const thread: WorkerThread = {
    onmessage: null,
    onerror: null,
    addEventListener() {},
    // The request is handed over as the same object, and a transfer list is ignored on this side.
    postMessage: (request: WorkerRequest) => void handleMessage(request),
    terminate() {},
  }
  // An empty binary is enough here, as readingCore starts without being given one.
  thread.postMessage({ type: 'init', libraryConfig: { wasmBinary: new ArrayBuffer(0) } })
  return thread
}

/**
 * Gives everything a run produced in a form that does not depend on which worker was faster.
 */
async function decode(bytes: Uint8Array, readers: number) {
  const warnings: LoadWarning[] = []
  const workers = Array.from(
    { length: readers },
    () => new DecodeWorker(startThread(), (warning) => warnings.push(warning)),
  )
  const objects: DecodedObjectRecord[] = []
  const counts: number[] = []
  // Copied, because the same bytes are decoded more than once and the request gives its buffer
  // away.
  const buffer = new Uint8Array(bytes).buffer
  const document = await decodeTogether(
    workers,
    { type: 'decode', buffer, displayQuality: 'performance', streamObjects: true },
    (records, { processed }) => {
      objects.push(...records)
      counts.push(processed)
    },
  )
  // Objects that did not come in chunks follow last, so the list is complete either way.
  objects.push(...document.objects)
  // Workers warn in no fixed order, so the warnings are sorted by their text.
  warnings.sort((one, other) => (JSON.stringify(one) < JSON.stringify(other) ? -1 : 1))
  return { objects, document: { ...document, objects: [] }, warnings, counts }
}

/**
 * Gives the least number of chunks to expect: 5000 records need at least 5.
 */
const mostPerGroup = 1024

describe('three workers give the same document as one', () => {
  const files: [string, () => Promise<Uint8Array>][] = [
    ['a façade of 5000 panels', async () => (await facadeFile({ panels: 5000, layers: 10 })).bytes],
    ...practiceFiles,
  ]
  test.each(files)('%s', async (_, read) => {
    const bytes = await read()
    const { records } = indexArchive(bufferSource(bytes.buffer as ArrayBuffer))!
    const [one, three] = [await decode(bytes, 1), await decode(bytes, 3)]
    expect(three.counts.length).toBeGreaterThanOrEqual(Math.ceil(records.length / mostPerGroup))
    // Progress is the sum over all shares, and must not fall when another worker's chunk is handed
    // on.
    expect(three.counts).toEqual(three.counts.toSorted((a, b) => a - b))
    // The counts depend on the number of readers and stay out of the comparison.
    const [{ counts: _one, ...alone }, { counts: _three, ...shared }] = [one, three]
    // Compared by the matcher alone, large files would take ten times as long.
    if (!isDeepStrictEqual(shared, alone)) expect(shared).toEqual(alone)
  })
})

test('a worker that crashed while it waited for its share ends the others, and nobody waits for it', async () => {
  const { bytes } = await facadeFile({ panels: 5000, layers: 10 })
  const threads = [startThread(), startThread(), startThread()]
  const workers = threads.map((thread) => new DecodeWorker(thread, () => {}))
  const decoding = decodeTogether(
    workers,
    {
      type: 'decode',
      buffer: new Uint8Array(bytes).buffer,
      displayQuality: 'performance',
      streamObjects: true,
    },
    () => {},
  )
  const crash = Object.assign(new Event('error'), { message: 'boom' }) as ErrorEvent
  // The third thread falls silent and fails before any share can reach it, since replies wait for
  // a timer.
  threads[2]!.postMessage = () => {}
  threads[2]!.onerror!.call(threads[2] as Worker, crash)
  await expect(decoding).rejects.toThrow('boom')
  // One failed decode is enough to end all three, also those that were reading without trouble.
  expect(workers.map(({ hasEnded }) => hasEnded)).toEqual([true, true, true])
})

test('of a file too old to be cut, the other workers end before the first one reads it', async () => {
  const core = await readingCore()
  const { bytes } = await facadeFile({ panels: 12, layers: 3 })
  const writing = Object.assign(new core.File3dmWriteOptions(), { version: 4 })
  const old = core.File3dm.fromByteArray(bytes).toByteArrayOptions(writing)
  const threads = [startThread(), startThread(), startThread()]
  const workers = threads.map((thread) => new DecodeWorker(thread, () => {}))
  const [first, ...others] = threads
  const events: string[] = []
  // Wraps the handler that DecodeWorker installed, so each message is noted before it takes
  // effect.
  const hear = first!.onmessage!
  first!.onmessage = (event) => {
    events.push(event.data.type)
    hear.call(first as Worker, event)
  }
  for (const other of others) other.terminate = () => events.push('end')
  const buffer = new Uint8Array(old).buffer
  await decodeTogether(
    workers,
    { type: 'decode', buffer, displayQuality: 'performance', streamObjects: true },
    () => {},
  )
  // The two waiting workers end right after the word that no shares will come, before the first
  // chunk is read.
  expect(events).toEqual(['shares-end', 'end', 'end', 'decode-chunk', 'decode'])
})

describe('of a damaged file', () => {
  async function openWith(isDamaged: (record: number, group: number) => boolean) {
    const { bytes } = await facadeFile({ panels: 5000, layers: 10 })
    const source = bufferSource(bytes.buffer)
    let record = 0
    let damaged = 0
    // Positions come from an index made before the first bit is flipped, and the source shares its
    // memory with `bytes`.
    for (const [number, group] of createArchiveSlicer(source, indexArchive(source)!)!.groups().entries()) {
      for (const { start } of group) {
        // The record number runs on through all groups and counts the undamaged records too.
        if (!isDamaged(record++, number)) continue
        bytes[start + 48]! ^= 1
        damaged++
      }
    }
    return { ...(await decode(bytes, 3)), damaged }
  }

  test('the losses of all workers are told', async () => {
    // Hits records 700, 2200 and 3700 of 5000. They lie further apart than a group is long, so
    // three different groups lose one each.
    const { objects, document } = await openWith((record) => record % 1500 === 700)
    expect(objects).toHaveLength(4997)
    expect(document.decodeStats).toMatchObject({ isDamaged: true, lostObjects: 3, readObjectCount: 4997 })
  })

  test('a worker that finds nothing to read in its share costs only that', async () => {
    // With three readers each takes every third group, so groups 2, 5, 8 and so on leave one of
    // them nothing readable.
    const { objects, damaged } = await openWith((_, group) => group % 3 === 2)
    expect(damaged).toBeGreaterThan(1000)
    expect(objects).toHaveLength(5000 - damaged)
  })

  test('it is refused when no worker can read anything', async () => {
    // The refusal comes after the statistics of all workers are added up and still show no object
    // read.
    await expect(openWith(() => true)).rejects.toThrow('其中的对象都无法读取')
  })
})
