import type { MarkupRecord, MeasurementMark } from '../../base/markup/markup_record.ts'
import { sizeLevelOf } from '../../base/markup/size_scale.ts'
import type { MeasurementSizeFields } from '../../measure/records.ts'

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
 * Undoes or redoes changes; false when there was none to make. Marks that were deleted since are left out, and those that were
 * given another size since keep it. The height in the model doesn't count: drawing fills that in.
 */
export function applySizeChanges(
  markups: readonly MarkupRecord[],
  changes: readonly SizeChange[],
  to: 'before' | 'after',
): boolean {
  const from = to === 'before' ? 'after' : 'before'
  const untouched = changes.flatMap((change) => {
    const mark = markups.find(({ id, type }) => id === change.id && type === 'measurement')
    const { sizeLevel, fontSize } = change[from]
    return mark && mark.sizeLevel === sizeLevel && mark.fontSize === fontSize ? { mark, change } : []
  })
  for (const { mark, change } of untouched) Object.assign(mark, change[to])
  return untouched.length > 0
}
