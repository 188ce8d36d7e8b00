/*
 * Checks that changed sizes of measurement marks can be undone and redone by id. The marks are
 * written into, so the tests that change them start from a fresh pair.
 */
import { expect, test } from 'vitest'
import type { MarkupRecord, MeasurementMark } from '../../base/markup/markup_record.ts'
import { applySizeChanges, commonSizeLevel, sizeOf } from './size_batch.ts'

const markOf = (id: string, size: object) => ({ id, type: 'measurement', ...size }) as MeasurementMark

function changedMarks() {
  const marks: MarkupRecord[] = [
    markOf('a', { sizeLevel: 30, fontSize: 12, labelWorldHeight: 1 }),
    markOf('b', { fontSize: 28 }),
  ]
  const changes = (marks as MeasurementMark[]).map((mark) => {
    // This must be read before the assignment below, which overwrites the same record.
    const before = sizeOf(mark)
    Object.assign(mark, {
      sizeLevel: 50,
      fontSize: 34.85,
      labelWorldHeight: 3,
      labelWorldHeightFontSize: 34.85,
    })
    return { id: mark.id, before, after: sizeOf(mark) }
  })
  return { marks, changes }
}

test('marks of an earlier version count with the size that they all had', () => {
  // The second mark has no level; its font size of 28 has to count as level 30.
  expect(commonSizeLevel([markOf('a', { sizeLevel: 30 }), markOf('b', { fontSize: 28 })])).toBe(30)
  expect(commonSizeLevel([markOf('a', { sizeLevel: 30 }), markOf('b', { sizeLevel: 31 })])).toBeNull()
})

test('sizes are undone and redone, also of marks that were drawn, copied or deleted since', () => {
  const { marks, changes } = changedMarks()
  // Another record with the same id and a redrawn height still counts as untouched.
  marks[0] = { ...marks[0]!, labelWorldHeight: 3.1 } as MarkupRecord
  expect(applySizeChanges(marks, changes, 'before')).toBe(true)
  // The undefined level is copied back too, which takes the 50 away again.
  expect(marks).toMatchObject([
    { sizeLevel: 30, labelWorldHeight: 1 },
    { sizeLevel: undefined, fontSize: 28 },
  ])
  marks.pop()
  expect(applySizeChanges(marks, changes, 'after')).toBe(true)
  expect(marks).toMatchObject([{ sizeLevel: 50 }])
  expect(applySizeChanges([], changes, 'before')).toBe(false)
})

test('a mark with another size by now keeps it, and the others get theirs back', () => {
  const { marks, changes } = changedMarks()
  // 80 is no longer the 50 that the change left, so this mark is skipped.
  marks[1]!.sizeLevel = 80
  expect(applySizeChanges(marks, changes, 'before')).toBe(true)
  expect(marks.map(({ sizeLevel }) => sizeLevel)).toEqual([30, 80])
})
