import { copyAsJson, fieldsOf, numbersOr } from '../storage/stored_values.ts'

/** A section plane as it is stored with a view. */
export interface SectionSnapshot {
  /** Else there was none. */
  readonly created: boolean
  readonly state: object
  readonly position: [number, number, number]
  readonly quaternion: [number, number, number, number]
  readonly scale: [number, number, number]
}

export function readSectionSnapshot(value: unknown): SectionSnapshot {
  const section = fieldsOf(value)
  return {
    created: section['created'] === true,
    state: copyAsJson(fieldsOf(section['state']), {}),
    position: numbersOr(section['position'], [0, 0, 0]),
    quaternion: numbersOr(section['quaternion'], [0, 0, 0, 1]),
    scale: numbersOr(section['scale'], [1, 1, 1]),
  }
}
