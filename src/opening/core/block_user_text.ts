import type { UserStringPairs } from '../../base/model/decoded_objects.ts'

const FIELD_START = /%<usertext\(/gi
const FIELD_END = ')>%'
/**
 * A quoted argument; a backslash takes the next character as it is. One without its last quote takes the rest, and doesn't
 * count: the search would begin anew at each escaped quote in it.
 */
const ARGUMENT = /"((?:[^"\\]|\\[\s\S])*)(?:(")|\\?$)/g

/** Keys match whatever their letter case and character width. */
const normalizeKey = (key: string) => key.normalize('NFKC').trim().toLowerCase()

export function blockUserTexts(pairs: UserStringPairs = []): Map<string, string> {
  return new Map(pairs.map(([key, value]) => [normalizeKey(String(key)), String(value ?? '')]))
}

/**
 * Fills the fields of a text that ask for user text of the block around it, such as
 * `%<UserText("block","板号","prompt","default")>%`. Every other field stays as it is.
 */
export function resolveBlockUserText(text: string, userTexts: ReadonlyMap<string, string>): string {
  let resolved = ''
  let rest = 0
  for (const start of text.matchAll(FIELD_START)) {
    if (start.index < rest) continue
    const end = text.indexOf(FIELD_END, start.index)
    if (end < 0) break
    const fieldEnd = end + FIELD_END.length
    const field = text.slice(start.index, fieldEnd)
    resolved += text.slice(rest, start.index) + (blockFieldValue(field, userTexts) ?? field)
    rest = fieldEnd
  }
  return resolved + text.slice(rest)
}

/** Null for a field about something else. */
function blockFieldValue(field: string, userTexts: ReadonlyMap<string, string>): string | null {
  const [scope, key, ...defaults] = [...field.matchAll(ARGUMENT)]
    .filter(([, , lastQuote]) => lastQuote)
    .map(([, argument]) => argument!.replace(/\\([\s\S])/g, '$1'))
  if (scope === undefined || key === undefined || normalizeKey(scope) !== 'block') return null
  return userTexts.get(normalizeKey(key)) ?? defaults[1] ?? defaults[0] ?? ''
}
