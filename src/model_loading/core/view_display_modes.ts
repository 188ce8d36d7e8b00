/** Display modes of a file's saved views. Not read yet: the answer is that of a file without any. */
const noDisplayModes = { valid: false, archiveVersion: null, views: [], namedViews: [] }

export function readViewDisplayModesFromBuffer(_data: ArrayBuffer) {
  return noDisplayModes
}

export async function readViewDisplayModesFromBlob(_data: Blob, _options: { signal?: AbortSignal } = {}) {
  return noDisplayModes
}
