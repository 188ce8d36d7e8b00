import { describe, expect, test, vi } from 'vitest'
import {
  checkDeclaredLength,
  describeHostFileFailure,
  readDeclaredContentLength,
  readPickedFileBuffer,
  readResponseAsBlob,
  readResponseIntoBuffer,
} from './source_readers.ts'

const withLength = (length: string) => new Response(null, { headers: { 'Content-Length': length } })

/** A response whose announced length need not be that of its chunks. */
function served(chunkLengths: number[], announced?: number): Response {
  const body = new ReadableStream({
    start(controller) {
      for (const length of chunkLengths) controller.enqueue(new Uint8Array(length).fill(7))
      controller.close()
    },
  })
  // Without `announced` there is no Content-Length at all, which counts as unknown and not as
  // invalid.
  return new Response(body, { headers: announced ? { 'Content-Length': String(announced) } : {} })
}

test.each([
  ['1000', 1000],
  ['1000, 1000', 1000],
])('Content-Length "%s"', (header, expected) => {
  expect(readDeclaredContentLength(withLength(header))).toBe(expected)
})

// Each value fails differently: 1e3 converts to 1000 but is not all digits, the twenty nines are
// digits but no safe integer, and an empty header is present, so it is not taken for a missing
// one.
test.each(['1000, 999', '1e3', '-5', '0', '', '99999999999999999999'])(
  'refuses Content-Length "%s"',
  (header) => {
    expect(() => readDeclaredContentLength(withLength(header))).toThrow('文件大小声明无效')
  },
)

test('two known lengths must agree; an unknown one says nothing', () => {
  expect(checkDeclaredLength(0, 5)).toBe(5)
  expect(checkDeclaredLength(5, undefined)).toBe(5)
  expect(() => checkDeclaredLength(1000, 999)).toThrow('文件大小校验失败')
})

describe('a served file', () => {
  test('arrives whole, with its progress', async () => {
    const onProgress = vi.fn()
    const buffer = await readResponseIntoBuffer(served([600, 400], 1000), { expectedBytes: 1000, onProgress })
    // A new array is filled with zeros, so all sevens prove that the second chunk was written at
    // offset 600, with no gap.
    expect(new Uint8Array(buffer).every((byte) => byte === 7)).toBe(true)
    expect(buffer.byteLength).toBe(1000)
    expect(onProgress.mock.calls).toEqual([
      [600, 1000],
      [1000, 1000],
    ])
  })

  test('without an announced length is taken as it comes', async () => {
    expect((await readResponseIntoBuffer(served([600, 400]))).byteLength).toBe(1000)
  })

  // The short file fails at the end, with 999 of 1000 bytes. The long one fails at its second
  // chunk, before that is copied, as 600 + 401 exceeds 1000. The third fails before the body is
  // read.
  test.each([
    ['too short', [600, 399], 1000, '文件读取不完整'],
    ['too long', [600, 401], 1000, '文件内容大于声明大小'],
    ['announced otherwise by the host', [1000], 999, '文件大小校验失败'],
  ])('is refused when %s', async (_case, chunks, announced, message) => {
    await expect(readResponseIntoBuffer(served(chunks, announced), { expectedBytes: 1000 })).rejects.toThrow(
      message,
    )
  })

  test('that cannot fit fails before its first byte', async () => {
    const response = served([10])
    // This length passes as a safe integer, but no array can be that long; the RangeError becomes
    // the allocation error.
    const reading = readResponseIntoBuffer(response, { expectedBytes: Number.MAX_SAFE_INTEGER })
    await expect(reading).rejects.toMatchObject({
      name: 'ModelSourceAllocationError',
      code: 'model_source_buffer_allocation_failed',
    })
  })

  test('stops when the read is cancelled', async () => {
    const cancelled = vi.fn()
    const endless = new ReadableStream({
      pull: (controller) => controller.enqueue(new Uint8Array(1)),
      cancel: cancelled,
    })
    let cancel = (_reason: Error) => {}
    const reading = readResponseIntoBuffer(new Response(endless), {
      expectedBytes: 1e6,
      registerCancel: (stop) => {
        cancel = stop
        return () => {}
      },
      // Cancelling closes the stream, so the next read reports its end with 3 of 1,000,000 bytes
      // and the read is refused. The reader cancels once more while cleaning up, but a closed
      // stream does not call its source again.
      onProgress: (loaded) => loaded === 3 && cancel(new Error()),
    })
    await expect(reading).rejects.toThrow()
    expect(cancelled).toHaveBeenCalledOnce()
  })

  test('as a blob must not be empty', async () => {
    await expect(readResponseAsBlob(served([]))).rejects.toThrow('文件读取不完整')
    expect((await readResponseAsBlob(served([5], 5))).size).toBe(5)
  })
})

/**
 * Reading does nothing here, so a promise stays pending until the test calls one of the handlers
 * that `readPickedFileBuffer` has put in place.
 */
class FakeReader {
  result = new ArrayBuffer(4)
  error: Error | null = null
  onload = () => {}
  onerror = () => {}
  onabort = () => {}
  readAsArrayBuffer = vi.fn()
  abort = () => this.onabort()
}

test('a picked file: cancelled, failed, read', async () => {
  const createCancelledError = () => new Error('cancelled')
  const read = (reader: FakeReader, registerCancel?: (cancel: (reason: Error) => void) => () => void) =>
    readPickedFileBuffer(
      new Blob(),
      { registerCancel, createCancelledError },
      () => reader as unknown as FileReader,
    )

  let cancel = (_reason: Error) => {}
  const removed = vi.fn()
  const cancelled = read(new FakeReader(), (stop) => {
    cancel = stop
    return removed
  })
  // The reason given here is dropped; the rejection comes from `createCancelledError`.
  cancel(new Error())
  await expect(cancelled).rejects.toThrow('cancelled')
  expect(removed).toHaveBeenCalled()

  const broken = new FakeReader()
  const failed = read(broken)
  // `error` is still null, so the reader's own fallback text is expected.
  broken.onerror()
  await expect(failed).rejects.toThrow('文件读取失败')

  const good = new FakeReader()
  const loaded = read(good)
  good.onload()
  expect(await loaded).toBe(good.result)
})

// Every plain object inherits `constructor`, so a lookup that did not ask for own keys would
// return a function instead of a text.
test.each([
  ['expired_token', '本次文件读取链接已过期，请重新打开'],
  ['constructor', '无法读取文件（404）'],
  ['', '无法读取文件（404）'],
])('host failure "%s"', (code, text) => {
  const response = new Response(null, { status: 404, headers: { 'X-Tavik-File-Error': code } })
  expect(describeHostFileFailure(response)).toBe(text)
})
