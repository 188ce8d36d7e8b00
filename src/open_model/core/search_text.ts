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

/** Numbers count whole: "2f" does not mean the twelfth floor, and "f1" not the tenth. */
export function hasTerm(text: string, term: string): boolean {
  const [first, last] = [isDigit(term[0]), isDigit(term.at(-1))]
  for (let at = text.indexOf(term); at >= 0; at = text.indexOf(term, at + 1)) {
    const isCut = (first && isDigit(text[at - 1])) || (last && isDigit(text[at + term.length]))
    if (!isCut) return true
  }
  return false
}

const isDigit = (character: string | undefined) =>
  character !== undefined && character >= '0' && character <= '9'
