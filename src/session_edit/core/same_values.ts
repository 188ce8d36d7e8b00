/*
 * Tells whether values of several objects agree, for colours and for single values.
 */
import type { ColorRecord } from '../../base/model/decoded_objects.ts'

export function isSameColor(one: ColorRecord | undefined, other: ColorRecord | undefined): boolean {
  if (!one || !other) return one === other
  return one.r === other.r && one.g === other.g && one.b === other.b && one.a === other.a
}

/** The one value that all have, else null. Rounding makes no difference. */
export function commonValue<Value extends string | number>(values: readonly Value[]): Value | null {
  // An empty list also gives null: every() holds for it, and this default is returned.
  const [first = null] = values
  const isSame = (value: Value) =>
    typeof value === 'number' ? Math.abs(value - (first as number)) <= 1e-9 : value === first
  return values.every(isSame) ? first : null
}
