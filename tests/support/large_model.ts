import { indexArchive } from '../../src/parse_worker/core/archive_index.ts'

const OBJECT_TABLE = 0x10000013
const CHUNK_HEADER = 12

/** A larger file of the same kind: the objects of a document stand in it `times` over. */
export function repeatObjects(file: Uint8Array, times: number): Uint8Array<ArrayBuffer> {
  const index = indexArchive({
    size: file.length,
    copy: (position, target) => target.set(file.subarray(position, position + target.length)),
  })
  const table = index?.tables.find((chunk) => chunk.typecode === OBJECT_TABLE)
  if (!index || !table) throw new Error('Not a complete 3DM archive')

  const first = index.records[0]!.start
  const records = file.subarray(first, index.records.at(-1)!.end)
  const repeated = new Uint8Array(file.length + records.length * (times - 1))
  repeated.set(file.subarray(0, first))
  for (let round = 0; round < times; round++) repeated.set(records, first + round * records.length)
  repeated.set(file.subarray(first + records.length), first + times * records.length)

  const view = new DataView(repeated.buffer)
  const tableLength = table.end - table.start - CHUNK_HEADER + records.length * (times - 1)
  view.setBigUint64(table.start + 4, BigInt(tableLength), true)
  // The end mark holds the size of the file.
  view.setBigUint64(repeated.length - 8, BigInt(repeated.length), true)
  return repeated
}
