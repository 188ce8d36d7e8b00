import rhino3dm from 'rhino3dm/rhino3dm.module.js'
import { expect, test } from 'vitest'
import { facadeFile, modelFile, readingCore } from '../../tests/support/fixtures.ts'
import { watchMemory } from './memory_watch.ts'
import { createMessageLoop, type WorkerHost } from './message_loop.ts'
import type { DecodeMessage, WorkerReply } from './messages.ts'
import type { ReadingCore } from './reading/core_types.ts'

/**
 * The abort case expects the SHA-256 of exactly these three bytes, so both change together.
 */
const wasmBinary = new Uint8Array([1, 2, 3]).buffer

/** Sends `init` and one `decode` to a worker and gives its replies, "closed" at the end when it ended itself. */
async function decodeWith(
  startCore: WorkerHost['startCore'],
  decode: Partial<DecodeMessage> = {},
  isMemoryRefused = () => false,
) {
  const replies: WorkerReply[] = []
  const log: (WorkerReply['type'] | 'closed')[] = []
  const handleMessage = createMessageLoop({
    startCore,
    isMemoryRefused,
    post(reply, transfer) {
      // Detaches the listed buffers as a real post would; a buffer listed twice throws here.
      replies.push(structuredClone(reply, { transfer: transfer ?? [] }))
      log.push(reply.type)
    },
    close: () => log.push('closed'),
  })
  // Returns before the core is ready, so a failed start only shows in the reply to `decode`.
  await handleMessage({ type: 'init', libraryConfig: { wasmBinary } })
  const buffer = new ArrayBuffer(10)
  // The spread comes last, so a test's own buffer replaces these ten zero bytes, which are no
  // model.
  await handleMessage({ type: 'decode', buffer, displayQuality: 'balanced', ...decode })
  return { replies, log }
}

/** A core that fails like this when it opens a document. */
const failingCore = (error: unknown) => async () =>
  ({
    File3dm: {
      fromByteArray() {
        throw error
      },
    },
  }) as unknown as ReadingCore

test('a streamed decode ends with the document, and then the worker ends itself', async () => {
  const { bytes } = await facadeFile({ panels: 130, layers: 2 })
  const message = { buffer: bytes.buffer, streamObjects: true, objectChunkSize: 64 }
  const { replies, log } = await decodeWith(readingCore, message)
  // With 64 per chunk, 130 objects leave after 64, after 128 and, for the last 2, at the end.
  expect(log).toEqual(['decode-chunk', 'decode-chunk', 'decode-chunk', 'decode', 'closed'])
  expect(replies[1]).toMatchObject({ progress: { processed: 128, total: 130 } })
  expect(replies[3]).toMatchObject({ data: { objects: [], layers: [{ name: '1F 面板' }, {}] } })
})

test('without streaming the document holds every object', async () => {
  const { bytes } = await facadeFile({ panels: 130, layers: 2 })
  const { replies, log } = await decodeWith(readingCore, { buffer: bytes.buffer })
  expect(log).toEqual(['decode', 'closed'])
  expect(replies[0]).toMatchObject({ data: { objects: { length: 130 } } })
})

/**
 * The digest is added only if both the name and the "Aborted(" in the text match.
 */
const aborted = Object.assign(new Error('Aborted(). Build with -sASSERTIONS for more info.'), {
  name: 'RuntimeError',
})

// Missing details fall back one by one: a rejection with `undefined` takes name and message from
// the fallback, a bare text keeps itself as the message.
test.each<[string, WorkerHost['startCore'], object]>([
  [
    'a core that does not start, without saying why',
    () => Promise.reject(undefined),
    { name: 'Rhino3dmInitializationError', code: '', message: '解析组件初始化失败', stack: '' },
  ],
  [
    'a core that does not start',
    () => Promise.reject(new TypeError('bad module')),
    { name: 'TypeError', message: 'bad module', stack: expect.stringContaining('bad module') },
  ],
  [
    'a file that is no model',
    readingCore,
    { name: 'Rhino3dmDocumentOpenError', message: expect.stringContaining('不是有效的3DM模型') },
  ],
  [
    'a bare text as the failure',
    failingCore('out of luck'),
    { name: 'Rhino3dmDecodeError', code: '', message: 'out of luck', stack: '' },
  ],
  [
    'an abort of the core, with the digest of its module',
    failingCore(aborted),
    {
      name: 'RuntimeError',
      rhinoWasmCoreSha256: '039058c6f2c0cb492c533b0a4d14ef77cc0f78abccced5287d84a1a2011cfb81',
    },
  ],
])('%s is one error reply', async (_, startCore, detail) => {
  const { replies, log } = await decodeWith(startCore)
  // No "closed" follows, since a failed decode returns before the host is closed.
  expect(log).toEqual(['error'])
  expect(replies[0]).toMatchObject({ type: 'error', error: detail })
})

// 240,000 points of three doubles take 5.76 MB, about 88 pages of 64 KiB: more than 60, less than
// 175.
test.each([
  [60, 'error', { error: { name: 'RhinoWasmMemoryAllocationError' } }],
  // Less than the core asks for first, but enough.
  [175, 'decode', { data: { decodeStats: { isDamaged: false } } }],
])('on a phone that has memory for %i pages more the answer is: %s', async (pages, type, answer) => {
  const { bytes } = await modelFile('points-of-6-mb', (core, document) => {
    for (let cloud = 0; cloud < 8; cloud++) {
      const points = new core.PointCloud()
      for (let at = 0; at < 30_000; at++) points.add([Math.sin(at), Math.cos(at * cloud), at])
      document.objects().addPointCloud(points, null)
    }
  })
  const { prototype } = WebAssembly.Memory
  const { grow } = prototype
  let left = pages
  prototype.grow = function (wanted) {
    // A refusal leaves `left` as it is, so a smaller request may still succeed.
    if (wanted > left) throw new RangeError('Maximum memory size exceeded')
    left -= wanted
    return grow.call(this, wanted)
  }
  // Has to wrap the limited `grow`, not the native one, or it would never see the refusals.
  const isRefused = watchMemory()
  const startCore = async () => (await rhino3dm()) as unknown as ReadingCore
  const { replies } = await decodeWith(startCore, { buffer: bytes.buffer }, isRefused)
  // Drops both wrappers before the assertion, so a mismatch can't leave the limit on for later
  // tests.
  prototype.grow = grow
  expect(replies).toMatchObject([{ type, ...answer }])
})

test('only an abort names the module', async () => {
  const { replies } = await decodeWith(failingCore(new Error('other')))
  expect(replies[0]).not.toHaveProperty('error.rhinoWasmCoreSha256')
})
