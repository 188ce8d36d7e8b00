import type { DecodedDocument, DecodeStatistics } from '../../base/model/decoded_document.ts'
import type { DecodedObjectRecord } from '../../base/model/decoded_objects.ts'
import { type DecodeMessage, type DecodeProgress, WORKER_ERRORS } from '../../parse_worker/messages.ts'
import type { DecodeWorker } from '../core/decode_worker.ts'

/** As browsers tell it; one that doesn't is taken for a weak one. */
export interface DeviceStrength {
  readonly hardwareConcurrency?: number
  /** In GiB, rounded. */
  readonly deviceMemory?: number
}

/** Each worker needs a processor core beside the page's, and some 50 MB for the reading core and the file. */
export function mostReaders({ hardwareConcurrency = 1, deviceMemory = 0 }: DeviceStrength): number {
  if (deviceMemory < 4 || hardwareConcurrency < 4) return 1
  return deviceMemory < 8 || hardwareConcurrency < 8 ? 2 : 3
}

type OnChunk = (records: readonly DecodedObjectRecord[], progress: DecodeProgress) => void

/** What has come from one worker and waits for its turn. */
interface Share {
  chunks: (readonly DecodedObjectRecord[])[]
  processed: number
  hasEnded: boolean
}

/**
 * Decodes a document with one worker or several, each of which reads every so-many-th group of its objects. The groups are handed on
 * in their order. Answers the document with the objects that did not come in chunks.
 */
export async function decodeTogether(
  workers: readonly DecodeWorker[],
  request: DecodeMessage,
  onChunk: OnChunk,
): Promise<DecodedDocument> {
  const shares = workers.map((): Share => ({ chunks: [], processed: 0, hasEnded: false }))
  let next = 0
  function handOn(total: number) {
    const processed = shares.reduce((sum, share) => sum + share.processed, 0)
    // A worker that has ended had no group left; nor has any other in its next turn.
    while (shares.some((share) => share.chunks.length > 0)) {
      const { chunks, hasEnded } = shares[next]!
      if (chunks.length === 0 && !hasEnded) return
      next = (next + 1) % shares.length
      const records = chunks.shift()
      if (records) onChunk(records, { processed, total })
    }
  }

  const decodes = workers.map(async (worker, at) => {
    const share = shares[at]!
    const isLast = at === workers.length - 1
    // Each needs bytes of its own; the last takes those of the request.
    const buffer = isLast ? request.buffer : request.buffer?.slice(0)
    const part = workers.length > 1 ? { ...request, buffer, share: { at, of: workers.length } } : request
    let total = 0
    const result = await worker.decode(part, buffer ? [buffer] : [], (records, progress) => {
      share.chunks.push(records)
      share.processed = progress.processed
      total = progress.total
      handOn(total)
    })
    share.hasEnded = true
    handOn(total)
    return result
  })
  try {
    const [first, ...others] = await Promise.all(decodes)
    const decodeStats = others.reduce((sum, { decodeStats }) => add(sum, decodeStats), first!.decodeStats)
    if (decodeStats.isDamaged && decodeStats.readObjectCount === 0) {
      const message = '文件已损坏，其中的对象都无法读取，请重新获取文件'
      throw Object.assign(new Error(message), { name: WORKER_ERRORS.documentOpen })
    }
    return { ...(first as DecodedDocument), decodeStats }
  } catch (error) {
    for (const worker of workers) worker.end(error)
    throw error
  }
}

const COUNTS = [
  'readObjectCount',
  'lostObjects',
  'unknownObjects',
  'sourcePointCloudPoints',
  'retainedPointCloudPoints',
  'skippedPointCloudPoints',
] as const

function add(one: DecodeStatistics, other: DecodeStatistics): DecodeStatistics {
  const sum = { ...one, isDamaged: one.isDamaged || other.isDamaged }
  for (const count of COUNTS) sum[count] += other[count]
  return sum
}
