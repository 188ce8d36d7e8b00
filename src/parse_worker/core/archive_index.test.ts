/*
 * Puts a mebibyte of equal bytes into a sound archive, between two records or before the object
 * table, and checks that the index still finds all 12 objects without stepping through the hole.
 */
import { expect, test } from 'vitest'
import { facadeFile } from '../../../tests/support/fixtures.ts'
import { bytesSource } from '../reading/byte_source.ts'
import { indexArchive } from './archive_index.ts'

const MEBIBYTE = 1048576

// A downloader that fills a file in pieces leaves such holes. Millions of steps through them took the phone's memory.
test.each([
  ['zeros', 0, 'objects'],
  ['ones', 0xff, 'objects'],
  ['zeros', 0, 'tables'],
  ['ones', 0xff, 'tables'],
] as const)(
  'a long hole of %s (%i) among the %s is left in few steps, and what follows is found',
  async (_, fill, place) => {
    const { bytes } = await facadeFile({ panels: 12, layers: 3 })
    const { tables, records } = indexArchive(bytesSource(bytes))!
    const objectTable = tables.find(({ typecode }) => typecode === 0x10000013)!
    const at = place === 'objects' ? records[6]!.start : objectTable.start
    const file = Buffer.concat([bytes.subarray(0, at), Buffer.alloc(MEBIBYTE, fill), bytes.subarray(at)])
    // The table's length has to grow with the hole, so that just the row of records is broken.
    if (place === 'objects')
      file.writeUInt32LE(objectTable.end - objectTable.dataStart + MEBIBYTE, objectTable.start + 4)

    const source = bytesSource(file)
    let steps = 0
    const index = indexArchive({
      size: source.size,
      copy(position, target) {
        steps++
        source.copy(position, target)
      },
    })
    expect(index!.hasLostRecords).toBe(true)
    expect(index!.records).toHaveLength(12)
    // Steps of 12 bytes, the size of a header, would need over 87000 copies for the hole; blocks
    // of 64 KiB need about 17.
    expect(steps).toBeLessThan(1000)
  },
)
