import type { DecodedDocument, DecodeStatistics } from '../../base/model/decoded_document.ts'
import type { DecodedObjectRecord } from '../../base/model/decoded_objects.ts'
import {
  type DecodedShare,
  type DecodeMessage,
  type DecodeProgress,
  WORKER_ERRORS,
} from '../../parse_worker/messages.ts'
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
 * Decodes a document with one worker or several: the first cuts shares for the others, each with every so-many-th group of objects. The
 * groups are handed on in their order. Answers the document with the objects that did not come in chunks.
 */
export async function decodeTogether(
  workers: readonly DecodeWorker[],
  request: DecodeMessage,
  onChunk: OnChunk,
): Promise<DecodedDocument> {
  const [first, ...waiting] = workers as readonly [DecodeWorker, ...DecodeWorker[]]
  const shares: Share[] = []
  const decodes: Promise<DecodedDocument | DecodedShare>[] = []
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

  async function read(worker: DecodeWorker, part: DecodeMessage) {
    const share: Share = { chunks: [], processed: 0, hasEnded: false }
    shares.push(share)
    let total = 0
    const result = await worker.decode(part, part.buffer ? [part.buffer] : [], {
      onChunk(records, progress) {
        share.chunks.push(records)
        share.processed = progress.processed
        total = progress.total
        handOn(total)
      },
      onShare: ({ buffer, share }) => begin(waiting.shift()!, { ...request, buffer, share }),
      onSharesEnd() {
        for (const idle of waiting.splice(0)) idle.end(null)
      },
    })
    share.hasEnded = true
    handOn(total)
    return result
  }
  function begin(worker: DecodeWorker, part: DecodeMessage) {
    const decode = read(worker, part)
    decodes.push(decode)
    // One of them is enough to end them all.
    decode.catch((error) => {
      for (const each of workers) each.end(error)
    })
    return decode
  }

  const document = (await begin(first, { ...request, otherReaders: waiting.length })) as DecodedDocument
  const [, ...others] = await Promise.all(decodes)
  const decodeStats = others.reduce((sum, { decodeStats }) => add(sum, decodeStats), document.decodeStats)
  if (decodeStats.isDamaged && decodeStats.readObjectCount === 0) {
    const message = '文件已损坏，其中的对象都无法读取，请重新获取文件'
    throw Object.assign(new Error(message), { name: WORKER_ERRORS.documentOpen })
  }
  return { ...document, decodeStats }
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
