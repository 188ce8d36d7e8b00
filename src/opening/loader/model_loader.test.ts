/*
 * Opens small files through the real loader, with a library promise and worker threads that the
 * test controls. The promise stays open until the test settles it, and a thread notes what it
 * receives and answers a decode with prepared replies. A test can therefore act between the
 * request for the core, the start of the workers and the answer. Settling the library has an
 * effect only after the loader has asked for it, so a loader method is called first.
 */
import { expect, test, vi } from 'vitest'
import { documentOf, meshRecord } from '../../../tests/support/decoded_records.ts'
import { packList } from '../../base/model/packed_records.ts'
import type { WorkerReply, WorkerThread } from '../../parse_worker/messages.ts'
import { composeWorkerScript } from './core_library.ts'
import type { DeviceStrength } from './decode_together.ts'
import { ModelLoader } from './model_loader.ts'

/** A loader whose worker answers every decode with the replies. */
function startLoader(replies: WorkerReply[] = [], device: DeviceStrength = {}) {
  const threads: {
    address: string
    received: Record<string, unknown>[]
    terminated: boolean
    crash(): void
  }[] = []
  let finishLibrary = () => {}
  const library = { wasmBinary: new ArrayBuffer(8), workerScript: new Blob(['worker']) }
  const loadLibrary = vi.fn(
    () =>
      new Promise<typeof library>((resolve) => {
        finishLibrary = () => resolve(library)
      }),
  )
  const startThread = (address: string): WorkerThread => {
    const facts = {
      address,
      received: [] as Record<string, unknown>[],
      terminated: false,
      crash: () => thread.onerror?.call(thread as Worker, new Event('error') as ErrorEvent),
    }
    threads.push(facts)
    const thread: WorkerThread = {
      onmessage: null,
      onerror: null,
      addEventListener() {},
      postMessage(message: Record<string, unknown>, transfer: unknown) {
        // Cloning with a transfer list detaches the buffers as a real worker's `postMessage` does,
        // so a test can see that the source was moved. The init message comes without a list,
        // hence the fallback.
        facts.received.push(structuredClone(message, { transfer: (transfer as ArrayBuffer[]) ?? [] }))
        if (message.type !== 'decode') return
        for (const reply of replies) {
          // A microtask puts the reply after the return of `postMessage` and looks up the handler
          // only then. Replies keep their order.
          queueMicrotask(() => thread.onmessage?.call(thread as Worker, { data: reply } as MessageEvent))
        }
      },
      terminate() {
        facts.terminated = true
      },
    }
    return thread
  }
  const loader = new ModelLoader({ loadLibrary, startThread, device })
  // The wrapper reads the variable at the time of the call. Handing out the variable itself would
  // fix the function that does nothing.
  return { loader, threads, loadLibrary, finishLibrary: () => finishLibrary() }
}

test('a file becomes a model root with its objects in order, whether they came in chunks or at the end', async () => {
  const onProgress = vi.fn()
  const { loader, threads, finishLibrary } = startLoader([
    {
      type: 'decode-chunk',
      data: { objects: packList([meshRecord('a'), meshRecord('b')]) },
      progress: { processed: 2, total: 3 },
    },
    { type: 'decode', data: documentOf([meshRecord('c')]) },
  ])
  const file = new ArrayBuffer(64)
  const opened = loader.setDisplayQuality('high').decodeObjects(file, { streamObjects: true, onProgress })
  // `decodeObjects` runs up to its wait for the library before it returns, so the library promise
  // already exists here.
  finishLibrary()
  const root = await opened
  expect(root.children.map(({ name }) => name)).toEqual(['a', 'b', 'c'])
  expect(onProgress).toHaveBeenCalledWith({ processed: 2, total: 3 })
  expect(threads[0]!.received).toMatchObject([
    { type: 'init', libraryConfig: { wasmBinary: new ArrayBuffer(8) } },
    { type: 'decode', displayQuality: 'high', streamObjects: true, objectChunkSize: 512 },
  ])
  expect(file.byteLength).toBe(0)
  expect(threads[0]!.terminated).toBe(true)
})

test('a worker warmed up while the file is read takes the decode', async () => {
  const { loader, threads, loadLibrary, finishLibrary } = startLoader([
    { type: 'decode', data: documentOf([]) },
  ])
  loader.warmUp()
  finishLibrary()
  // `warmUp` returns before the worker starts, in a callback of the library promise, so the test
  // has to wait for it.
  await expect.poll(() => threads.length).toBe(1)
  await loader.decodeObjects(new ArrayBuffer(1))
  expect(threads).toHaveLength(1)
  expect(loadLibrary).toHaveBeenCalledOnce()
})

test.each([
  ['a strong phone reads a large file with three workers', 3, { hardwareConcurrency: 8, deviceMemory: 8 }],
  ['one of four processor cores with two', 2, { hardwareConcurrency: 4, deviceMemory: 8 }],
  ['one of 4 GB with two', 2, { hardwareConcurrency: 8, deviceMemory: 4 }],
  ['one with little memory with one', 1, { hardwareConcurrency: 8, deviceMemory: 2 }],
  ['and so does a browser that tells nothing', 1, {}],
])('%s', async (_, count, device) => {
  const { loader, threads, finishLibrary } = startLoader([{ type: 'decode', data: documentOf([]) }], device)
  loader.warmUp()
  finishLibrary()
  await expect.poll(() => threads.length).toBe(count)
  // 8 MiB is below the 48 MiB from which one worker reads alone, so the count from the warm-up
  // still holds and no worker is ended or added.
  await loader.decodeObjects(new ArrayBuffer(8 * 1048576))
  expect(threads[0]!.received[1]).toMatchObject({ type: 'decode', otherReaders: count - 1 })
})

test('a small file needs one worker, and the others end', async () => {
  const strong = { hardwareConcurrency: 8, deviceMemory: 8 }
  const { loader, threads, finishLibrary } = startLoader([{ type: 'decode', data: documentOf([]) }], strong)
  loader.warmUp()
  finishLibrary()
  await expect.poll(() => threads.length).toBe(3)
  await loader.decodeObjects(new ArrayBuffer(1))
  // One byte calls for one worker: `splice(1)` takes out the other two, which have had nothing but
  // their init message, while the first got init and decode.
  expect(threads.map(({ received }) => received.length)).toEqual([2, 1, 1])
  expect(threads.every(({ terminated }) => terminated)).toBe(true)
})

test('a cancel while the core is fetched ends the decode without a worker', async () => {
  const { loader, threads, finishLibrary } = startLoader()
  loader.warmUp()
  const opened = loader.decodeObjects(new ArrayBuffer(1))
  // No worker exists yet, so the cancel just sets a flag. The warm-up and the decode check it once
  // the library arrives, and the decode fails with the loader's own cancel error, not with this
  // reason.
  loader.cancelPendingTasks(new Error('cancelled'))
  finishLibrary()
  await expect(opened).rejects.toMatchObject({
    name: 'ModelLoadCancelledError',
    code: 'model_load_cancelled',
  })
  expect(threads).toHaveLength(0)
})

test('a worker that crashes before the file is there is replaced', async () => {
  const { loader, threads, finishLibrary } = startLoader([{ type: 'decode', data: documentOf([]) }])
  loader.warmUp()
  finishLibrary()
  await expect.poll(() => threads.length).toBe(1)
  // The crashed worker stays in the loader's list until the decode filters out those that have
  // ended and starts the missing one.
  threads[0]!.crash()
  await loader.decodeObjects(new ArrayBuffer(1))
  expect(threads[1]!.received).toMatchObject([{ type: 'init' }, { type: 'decode' }])
})

test('disposing ends the worker and revokes its address', async () => {
  const revoked = vi.spyOn(URL, 'revokeObjectURL')
  const { loader, threads, finishLibrary } = startLoader()
  const opened = loader.decodeObjects(new ArrayBuffer(1))
  finishLibrary()
  // With a worker running, the decode fails with the reason that `dispose` passes on. Disposing
  // earlier would give the cancel error instead.
  await expect.poll(() => threads.length).toBe(1)
  loader.dispose()
  await expect(opened).rejects.toThrow('3DM解析器已释放')
  expect(threads[0]!.terminated).toBe(true)
  expect(revoked).toHaveBeenCalledWith(threads[0]!.address)
})

test('the source must fit the way of reading, which is fixed once the core is asked for', async () => {
  const { loader, threads } = startLoader()
  await expect(loader.decodeObjects(new Blob(['x']))).rejects.toThrow('3DM reading requires an ArrayBuffer')
  // The mode may still change, because the refused source was checked before the core was asked
  // for.
  loader.setDocumentReadMode('incremental-blob')
  await expect(loader.decodeObjects(new ArrayBuffer(1))).rejects.toThrow(
    'Incremental 3DM reading requires a Blob',
  )
  expect(threads).toHaveLength(0)
  loader.warmUp()
  expect(() => loader.setDocumentReadMode('buffer')).toThrow('before library initialization')
})

test('the worker program is the glue script with our body, or a complete slice-reading one', async () => {
  expect(await composeWorkerScript('glue', 'buffer', 'body').text()).toBe('glue\nbody')
  const complete = 'glue "TAVIK_INCREMENTAL_BLOB_WORKER_V1"'
  // A script that holds this marker is passed on as it is, without the line break and body that
  // the buffer mode appends.
  expect(await composeWorkerScript(complete, 'incremental-blob', '').text()).toBe(complete)
  expect(() => composeWorkerScript('glue', 'incremental-blob', '')).toThrow('complete Blob worker')
})
