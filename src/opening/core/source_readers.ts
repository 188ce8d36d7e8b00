import { makeLoadCancelledError, makeSourceAllocationError, makeSourceLengthError } from './load_errors.ts'

// Readers that turn a model's source into bytes. Every length that somebody announced must agree with every other one
// and with what arrives: half a file must never reach the parser.

export interface ReadOptions {
  /** Length that the caller knows of; 0 for none. */
  expectedBytes?: number
  onProgress?: (loadedBytes: number, totalBytes: number) => void
  /** Takes a function that stops the read; gives one that takes it back. */
  registerCancel?: (cancel: (reason: Error) => void) => () => void
  createCancelledError?: () => Error
}

const incompleteText = '文件读取不完整，请从原应用重新打开'

/** A length in bytes, or 0 when the value announces none. */
export function toPositiveSafeInteger(value: unknown): number {
  return Number.isSafeInteger(value) && (value as number) > 0 ? (value as number) : 0
}

/** The known one of two lengths, 0 when neither is; throws when they contradict each other. */
export function checkDeclaredLength(first: unknown, second: unknown): number {
  const [a, b] = [toPositiveSafeInteger(first), toPositiveSafeInteger(second)]
  if (a && b && a !== b) throw makeSourceLengthError('文件大小校验失败，请从原应用重新打开该3DM文件')
  return a || b
}

/** The response's Content-Length; 0 without one. Proxies may repeat the same number, separated by commas. */
export function readDeclaredContentLength(response: Pick<Response, 'headers'>): number {
  const header = response.headers.get('Content-Length')
  if (header === null) return 0
  const values = header.split(',').map((value) => value.trim())
  const length = toPositiveSafeInteger(Number(values[0]))
  if (!length || !values.every((value) => /^\d+$/.test(value) && value === values[0])) {
    throw makeSourceLengthError('文件大小声明无效，请从原应用重新打开该3DM文件')
  }
  return length
}

/**
 * Reads a response into one array of the announced size. The array is made before the first byte arrives, so a file that
 * would not fit fails before any transfer and no second copy of a large file ever exists.
 */
export async function readResponseIntoBuffer(
  response: Response,
  options: ReadOptions = {},
): Promise<ArrayBuffer> {
  const total = checkDeclaredLength(options.expectedBytes, readDeclaredContentLength(response))
  if (!total || !response.body) {
    const buffer = await response.arrayBuffer()
    checkDeclaredLength(buffer.byteLength, total)
    options.onProgress?.(buffer.byteLength, buffer.byteLength)
    return buffer
  }

  const reader = response.body.getReader()
  let finished = false
  const removeCancel = options.registerCancel?.(() => {
    if (!finished) ignoreRejection(reader.cancel(cancelledError(options)))
  })
  try {
    const bytes = allocateBytes(total)
    let offset = 0
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      if (offset + value.length > total) throw new Error('文件内容大于声明大小，已停止读取以保护手机内存')
      bytes.set(value, offset)
      offset += value.length
      options.onProgress?.(offset, total)
    }
    if (offset !== total) throw new Error(incompleteText)
    finished = true
    return bytes.buffer
  } finally {
    removeCancel?.()
    if (!finished) ignoreRejection(reader.cancel())
    finished = true
    reader.releaseLock()
  }
}

function allocateBytes(length: number): Uint8Array<ArrayBuffer> {
  try {
    return new Uint8Array(length)
  } catch (error) {
    throw error instanceof RangeError ? makeSourceAllocationError(error.message) : error
  }
}

export async function readResponseAsBlob(response: Response, options: ReadOptions = {}): Promise<Blob> {
  const announced = checkDeclaredLength(options.expectedBytes, readDeclaredContentLength(response))
  const blob = await response.blob()
  if (!toPositiveSafeInteger(blob?.size)) throw makeSourceLengthError(incompleteText)
  checkDeclaredLength(blob.size, announced)
  options.onProgress?.(blob.size, announced || blob.size)
  return blob
}

const pageFileReader = () => (typeof FileReader === 'undefined' ? null : new FileReader())

/** Reads a file of the system's file picker into one buffer. */
export function readPickedFileBuffer(
  file: Blob,
  options: ReadOptions = {},
  createReader: () => FileReader | null = pageFileReader,
): Promise<ArrayBuffer> {
  const reader = createReader()
  if (!reader) return Promise.reject(new Error('当前环境不支持读取本机文件'))

  let removeCancel: (() => void) | undefined
  const reading = new Promise<ArrayBuffer>((resolve, reject) => {
    removeCancel = options.registerCancel?.(() => {
      // The rejection first: aborting reports an error of its own.
      reject(cancelledError(options))
      reader.abort()
    })
    reader.onprogress = (event) => {
      if (event.lengthComputable) options.onProgress?.(event.loaded, event.total)
    }
    reader.onload = () => resolve(reader.result as ArrayBuffer)
    reader.onerror = () => reject(reader.error ?? new Error('文件读取失败'))
    reader.onabort = () => reject(cancelledError(options))
    reader.readAsArrayBuffer(file)
  })
  return reading.finally(() => removeCancel?.())
}

const hostFailureTexts: Readonly<Record<string, string>> = {
  permission_lost: '文件读取授权已失效，请从系统文件选择器重新选择模型',
  file_missing: '原文件已移动、删除或被来源应用清理，请重新选择模型',
  file_corrupt: '本机保存的模型副本已丢失或损坏，请重新选择模型',
  invalid_3dm_format: '收到的文件不是有效的 Rhino 3DM 模型，请检查文件是否下载完整',
  file_changed_during_import: '来源文件在读取时发生变化，请等待来源应用下载完成后重试',
  file_too_large: '模型超过当前安装版可安全读取的 2 GiB 上限',
  recent_storage_full: '本机最近模型副本已达 8 GiB 上限，请先清理部分最近记录',
  device_storage_low: '手机存储空间不足，请至少保留 96 MiB 可用空间后重试',
  private_storage_unavailable: '无法建立本机模型副本，请检查手机存储状态',
  copy_collision: '本机模型副本校验冲突，请清理该最近记录后重试',
  copy_commit_failed: '本机模型副本保存失败，请检查存储空间后重试',
  expired_token: '本次文件读取链接已过期，请重新打开',
  file_unavailable: '文件提供程序暂时不可用，请稍后重试',
}

/** Why the host app did not serve a file. */
export function describeHostFileFailure(response: Pick<Response, 'headers' | 'status'>): string {
  const code = response.headers.get('X-Tavik-File-Error') ?? ''
  return Object.hasOwn(hostFailureTexts, code)
    ? hostFailureTexts[code]!
    : `无法读取文件（${response.status}）`
}

function cancelledError(options: ReadOptions): Error {
  return options.createCancelledError?.() ?? makeLoadCancelledError('模型读取已取消')
}

function ignoreRejection(promise: Promise<unknown>) {
  promise.catch(() => {})
}
