import type { ByteSource } from '../core/archive_slicer.ts'

declare const FileReaderSync: (new () => { readAsArrayBuffer(blob: Blob): ArrayBuffer }) | undefined

export function bufferSource(buffer: ArrayBuffer): ByteSource {
  return {
    size: buffer.byteLength,
    copy: (position, target) => target.set(new Uint8Array(buffer, position, target.length)),
  }
}

/** Size of the one piece of a file that is held at a time, and what its start is a multiple of. */
const WINDOW_SIZE = 1048576

/** Reads a file piece by piece; only worker threads have the synchronous reader that this takes. */
export function blobSource(blob: Blob | undefined): ByteSource {
  if (!(blob instanceof Blob) || typeof FileReaderSync === 'undefined') {
    throw new Error('Blob and worker FileReaderSync are required')
  }
  const reader = new FileReaderSync()
  let window = new Uint8Array(0)
  let windowStart = 0

  function load(position: number): void {
    window = new Uint8Array(0)
    windowStart = position - (position % WINDOW_SIZE)
    window = new Uint8Array(reader.readAsArrayBuffer(blob!.slice(windowStart, windowStart + WINDOW_SIZE)))
    if (position >= windowStart + window.length) throw new Error('Unexpected empty Blob slice')
  }

  return {
    size: blob.size,
    copy(position, target) {
      for (let copied = 0; copied < target.length; ) {
        const at = position + copied
        if (at < windowStart || at >= windowStart + window.length) load(at)
        const piece = window.subarray(at - windowStart, at - windowStart + target.length - copied)
        target.set(piece, copied)
        copied += piece.length
      }
    },
  }
}
