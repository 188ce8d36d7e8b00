/*
 * Checks the trim reader on a capped cylinder that the core builds and encodes. One test evaluates
 * the trims in space and looks whether they close on each face. The others find the class data and
 * its tables with `readChunk`, overwrite four bytes in a copy of the archive and expect the error
 * that belongs to that place.
 */
import { describe, expect, test } from 'vitest'
import { readingCore } from '../../../tests/support/fixtures.ts'
import { type ArchiveChunk, readChunk } from '../core/archive_bytes.ts'
import { base64ToBytes, bytesToBase64 } from '../core/base64.ts'
import type { CoreBrep, EncodedObject } from '../reading/core_types.ts'
import { readBrepRenderTrims } from './trim_tables.ts'

const core = await readingCore()
const cylinder: CoreBrep = core.Brep.createFromCylinder(
  new core.Cylinder(new core.Circle([0, 0, 0], 5), 8),
  true,
  true,
)

test('the trims of every face join into closed loops on its surface', () => {
  const { faces, curve } = readBrepRenderTrims(cylinder, core)
  expect(
    [...faces].map(([face, loops]) => [face, loops.map(({ type, trims }) => [type, trims.length])]),
  ).toEqual([
    [0, [[1, 4]]],
    [1, [[1, 1]]],
    [2, [[1, 1]]],
  ])
  for (const [index, loops] of faces) {
    const face = cylinder.faces().get(index)!
    const ends = loops[0]!.trims.map((trim) => {
      const { from, to, reversed } = trim!
      const points = [from, to].map((parameter) => {
        const [u, v] = curve(trim!.curve).pointAt(parameter)
        return face.pointAt(u, v)
      })
      // A reversed trim runs from `to` to `from`, so its ends change places before they are
      // compared with its neighbours.
      return reversed ? points.reverse() : points
    })
    ends.forEach(([, end], trim) => {
      // The index wraps, so the last trim has to meet the first. A cap has a single trim, and (0 +
      // 1) % 1 = 0 compares its end with its own start.
      const [start] = ends[(trim + 1) % ends.length]!
      expect(Math.hypot(...end!.map((value, axis) => value - start![axis]!))).toBeLessThan(1e-9)
    })
  }
})

describe('what the archive should not hold', () => {
  const encoded = cylinder.encode()
  const archive = base64ToBytes(encoded.data)!
  const view = new DataView(archive.buffer)
  const root = readChunk(view, 0, archive.length)!
  let classData = readChunk(view, root.dataStart, root.end)!
  while (classData.typecode !== 0x0002fffc) classData = readChunk(view, classData.end, root.end)!
  const tables: ArchiveChunk[] = []
  for (let at = classData.dataStart + 1; tables.length < 8; at = tables.at(-1)!.end)
    tables.push(readChunk(view, at, classData.end)!)
  const [curves, , , , , trims, loops] = tables as [ArchiveChunk, ...ArchiveChunk[]]

  function readChanged(offset: number, value: number, more: Partial<EncodedObject> = {}) {
    const changed = archive.slice()
    new DataView(changed.buffer).setInt32(offset, value, true)
    const brep = { encode: () => ({ ...encoded, data: bytesToBase64(changed), ...more }) }
    return readBrepRenderTrims(brep as CoreBrep, core)
  }

  // In a table, `dataStart + 1` is the count and `dataStart + 5` the first item; `dataStart + 9`
  // is thus the first loop's trim count. At `root.start + 8` stands the upper half of the length,
  // where a 1 adds 2 ** 32 bytes. The last case writes back the typecode that is there already, so
  // the tables are read and the lookup of curve 99 fails.
  test.each<[string, () => unknown]>([
    ['Unsupported Brep archive', () => readChanged(0, 0, { archive3dm: 50 })],
    ['Invalid Brep chunk', () => readChanged(root.start + 4, archive.length)],
    ['Invalid Brep chunk', () => readChanged(root.start + 8, 1)],
    ['Unsupported Brep layout', () => readChanged(classData.dataStart, 0x32)],
    ['Invalid Brep table', () => readChanged(trims!.start, 0x40008001)],
    ['Invalid Brep count', () => readChanged(trims!.dataStart + 1, -1)],
    ['Invalid trim curve', () => readChanged(curves.dataStart + 5, 2)],
    ['Invalid trim record', () => readChanged(trims!.dataStart + 5, 1)],
    ['Invalid loop', () => readChanged(loops!.dataStart + 9, 1000)],
    ['Missing trim curve', () => readChanged(0, root.typecode).curve(99)],
  ])('fails with "%s"', (message, read) => {
    expect(read).toThrow(message)
  })
})
