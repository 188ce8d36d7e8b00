import type { MarkupRecord } from '../../field/records.ts'
import type { MeasurementMark, MeasurementSizeFields } from '../records.ts'
import { sizeLevelOf } from './size_scale.ts'

/** Marks of an earlier version lack some of the fields. */
export type StoredSize = Partial<MeasurementSizeFields>

/** A mark whose size is being changed. */
export interface SizedMark {
  readonly mark: MeasurementMark
  readonly before: StoredSize
}

/** A mark whose size was changed, by its id: an edit may put another record in its place. */
export interface SizeChange {
  readonly id: string
  readonly before: StoredSize
  readonly after: StoredSize
}

export function sizeOf(mark: MeasurementMark): StoredSize {
  const { sizeLevel, fontSize, labelWorldHeight, labelWorldHeightFontSize } = mark
  return { sizeLevel, fontSize, labelWorldHeight, labelWorldHeightFontSize }
}

export function hasSize(mark: MeasurementMark, size: StoredSize): boolean {
  const current = sizeOf(mark)
  return (Object.keys(current) as (keyof StoredSize)[]).every((field) => current[field] === size[field])
}

/** The level that all marks have; null when they differ. */
export function commonSizeLevel(marks: readonly MeasurementMark[]): number | null {
  const levels = new Set(marks.map(sizeLevelOf))
  return levels.size === 1 ? [...levels][0]! : null
}

/**
 * Undoes or redoes changes. Marks that were deleted since are left out: they must not keep what was done before them from being
 * undone. False, and nothing is changed, when one was given another size since. Its height in the model doesn't count: drawing
 * fills that in.
 */
export function applySizeChanges(
  markups: readonly MarkupRecord[],
  changes: readonly SizeChange[],
  to: 'before' | 'after',
): boolean {
  const from = to === 'before' ? 'after' : 'before'
  const present = changes.flatMap((change) => {
    const mark = markups.find(({ id, type }) => id === change.id && type === 'measurement')
    return mark ? { mark, change } : []
  })
  const isUntouched = present.every(
    ({ mark, change }) =>
      mark.sizeLevel === change[from].sizeLevel && mark.fontSize === change[from].fontSize,
  )
  if (!isUntouched) return false
  for (const { mark, change } of present) Object.assign(mark, change[to])
  return true
}
