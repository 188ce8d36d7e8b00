import type { ByteSource } from '../core/archive_index.ts'

declare const FileReaderSync: (new () => { readAsArrayBuffer(blob: Blob): ArrayBuffer }) | undefined

export function bytesSource(bytes: Uint8Array): ByteSource {
  return {
    size: bytes.length,
    copy: (position, target) => target.set(bytes.subarray(position, position + target.length)),
  }
}

export const bufferSource = (buffer: ArrayBuffer) => bytesSource(new Uint8Array(buffer))

/** Small reads are served from one piece of the file of this size, which starts at a multiple of it. */
const WINDOW_SIZE = 1048576

/** Reads a file piece by piece; only worker threads have the synchronous reader that this takes. */
export function blobSource(blob: Blob | undefined): ByteSource {
  if (!(blob instanceof Blob) || typeof FileReaderSync === 'undefined') {
    throw new Error('Blob and worker FileReaderSync are required')
  }
  const reader = new FileReaderSync()
  let window = new Uint8Array(0)
  let windowStart = 0

  function read(start: number, end: number): Uint8Array<ArrayBuffer> {
    const bytes = new Uint8Array(reader.readAsArrayBuffer(blob!.slice(start, end)))
    if (bytes.length < end - start) throw new Error('Unexpected empty Blob slice')
    return bytes
  }

  return {
    size: blob.size,
    copy(position, target) {
      const end = position + target.length
      if (end > blob.size) throw new Error('Unexpected empty Blob slice')
      if (target.length >= WINDOW_SIZE) {
        target.set(read(position, end))
        return
      }
      for (let at = position; at < end; ) {
        if (at < windowStart || at >= windowStart + window.length) {
          // The old piece goes before the new one comes.
          window = new Uint8Array(0)
          windowStart = at - (at % WINDOW_SIZE)
          window = read(windowStart, Math.min(windowStart + WINDOW_SIZE, blob.size))
        }
        const piece = window.subarray(at - windowStart, end - windowStart)
        target.set(piece, at - position)
        at += piece.length
      }
    },
  }
}
