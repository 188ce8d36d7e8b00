/** Reading records that an earlier version, another program or a damaged storage may have written. */

/** Trimmed and cut; the fallback stands in for what is empty or no text. */
export function textWithin(value: unknown, longest: number, fallback = ''): string {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
  return (text || fallback).slice(0, longest)
}

/** The text of a number is none: see `writtenNumberOr`. */
export function numberOr(value: unknown, fallback: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback
}

/** Takes the text of a number, too; missing and empty values are no zeros. */
export function writtenNumberOr(value: unknown, fallback: number): number {
  const isText = typeof value === 'string' && value.trim() !== ''
  return numberOr(isText ? Number(value) : value, fallback)
}

/** As many numbers as the fallback has. */
export function numbersOr<Numbers extends number[]>(value: unknown, fallback: Readonly<Numbers>): Numbers {
  const given = Array.isArray(value) && value.length >= fallback.length ? value : fallback
  return fallback.map((standard, index) => numberOr(given[index], standard)) as Numbers
}

/** A copy that shares nothing with the original, as it would come back from storage. */
export function copyAsJson<Value>(value: Value, fallback: Value): Value {
  try {
    return JSON.parse(JSON.stringify(value)) ?? fallback
  } catch {
    return fallback
  }
}

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return value !== null && typeof value === 'object' && !Array.isArray(value)
}

/** The fields of a stored record; none when it is something else. */
export function fieldsOf(value: unknown): Readonly<Record<string, unknown>> {
  return isRecord(value) ? value : {}
}

export function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : []
}
