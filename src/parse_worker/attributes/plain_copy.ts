import type { PlainRecord, PlainValue } from '../../base/model/decoded_objects.ts'
import { enumRecord, isEnumValue, readableMembers, release, withCleanUp } from '../reading/core_adapter.ts'

/**
 * The plain copy of a wrapper: its readable members by name. Enumeration values become `EnumValueRecord`s, lists and
 * other structured values become records. Wrappers met on the way are deleted; the given one stays its owner's.
 */
export function extractProperties(wrapper: object): PlainRecord {
  const copy: PlainRecord = {}
  for (const name of readableMembers(wrapper)) {
    const value = (wrapper as Record<string, unknown>)[name]
    if (typeof value !== 'function') copy[name] = compactObjectMetadataValue(value)
  }
  return copy
}

export function compactObjectMetadataValue(value: unknown): PlainValue {
  if (typeof value !== 'object' || value === null) return value as PlainValue
  if (isEnumValue(value)) return enumRecord(value)
  return withCleanUp(
    () => extractProperties(value),
    () => release(value),
  )
}
