import { normalizeGuid } from '../../base/model/guid.ts'

const MAX_DEPTH = 4
const MAX_LIST_ITEMS = 80
const MAX_RECORD_ENTRIES = 100

/**
 * Every text and number of an object's attributes, with the names of the fields. Identifiers stay out: a short word
 * such as a floor "3f" would find objects by chance.
 */
export function collectAttributeTexts(value: unknown): string[] {
  const texts: string[] = []
  collect(value, 0, texts)
  return texts
}

function collect(value: unknown, depth: number, texts: string[]) {
  if (depth > MAX_DEPTH || value === null || value === undefined) return
  if (typeof value === 'string') {
    if (!normalizeGuid(value)) texts.push(value)
  } else if (typeof value === 'number') {
    texts.push(String(value))
  } else if (Array.isArray(value)) {
    const count = Math.min(value.length, MAX_LIST_ITEMS)
    for (let i = 0; i < count; i++) collect(value[i], depth + 1, texts)
  } else if (typeof value === 'object' && !ArrayBuffer.isView(value)) {
    let entries = 0
    for (const key in value) {
      if (++entries > MAX_RECORD_ENTRIES) break
      texts.push(key)
      collect((value as Record<string, unknown>)[key], depth + 1, texts)
    }
  }
}
