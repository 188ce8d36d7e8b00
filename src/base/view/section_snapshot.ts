import { copyAsJson, fieldsOf, numbersOr, textWithin } from '../storage/stored_values.ts'

/** A section plane as it is stored with a view. */
export interface SectionSnapshot {
  /** Else there was none. */
  readonly created: boolean
  readonly state: object
  /** Of the layer that the cut is limited to: another version of the file may count its layers otherwise. Earlier snapshots have none. */
  readonly layerId?: string
  readonly position: [number, number, number]
  readonly quaternion: [number, number, number, number]
  readonly scale: [number, number, number]
}

export function readSectionSnapshot(value: unknown): SectionSnapshot {
  const section = fieldsOf(value)
  return {
    created: section['created'] === true,
    state: copyAsJson(fieldsOf(section['state']), {}),
    layerId: textWithin(section['layerId'], 100),
    position: numbersOr(section['position'], [0, 0, 0]),
    quaternion: numbersOr(section['quaternion'], [0, 0, 0, 1]),
    scale: numbersOr(section['scale'], [1, 1, 1]),
  }
}
