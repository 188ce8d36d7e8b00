import { boardNumberCompareKey, extractBoardNumber, saysNone } from './board_numbers.ts'
import type { UserStringPairs } from './decoded_objects.ts'
import type { ObjectAttributes } from './object_data.ts'

/** The texts that users of the modelling program attach to objects, as keys and values. */

/** Of the objects first, then of their geometries; a later value replaces an earlier one of the same key. */
export function mergeUserTexts(attributes: readonly (ObjectAttributes | undefined)[]): Map<string, string> {
  const texts = new Map<string, string>()
  const add = (pairs: UserStringPairs = []) => {
    for (const [key, value] of pairs) if (key && value) texts.set(key, value)
  }
  for (const record of attributes) add(record?.userStrings)
  for (const record of attributes) add(record?.geometry?.userStrings)
  return texts
}

/** The values of these keys, which stand as `boardNumberCompareKey` writes them. One text may list several values. */
export function valuesUnderKeys(
  userTexts: ReadonlyMap<string, string>,
  keys: ReadonlySet<string>,
  separators = /[,，、;；/|]/,
): string[] {
  const values: string[] = []
  for (const [key, text] of userTexts) {
    if (!keys.has(boardNumberCompareKey(key)) || saysNone(text)) continue
    for (const value of text.split(separators)) if (value.trim()) values.push(value.trim())
  }
  return values
}

const boardKeys = new Set([
  '板号',
  '编号',
  '构件号',
  '构件编号',
  'boardno',
  'boardnumber',
  'panelno',
  'panelnumber',
  'mark',
])

/** The panel numbers that user texts state as such. "LB-12/1" is one: its neighbours begin with the same piece. */
export function statedBoardNumbers(userTexts: ReadonlyMap<string, string>): string[] {
  if (userTexts.size === 0) return []
  const withoutBlanksAtSlashes = (value: string) =>
    value
      .split('/')
      .map((piece) => piece.trim())
      .join('/')
  return valuesUnderKeys(userTexts, boardKeys, /[,，、;；|]/)
    .map((value) => extractBoardNumber(withoutBlanksAtSlashes(value), true))
    .filter(Boolean)
}

/** Without blank texts, each one where it stood first. */
export function distinctTexts(texts: readonly string[]): readonly string[] {
  // Most components are one object, and there are tens of thousands of them.
  if (texts.length === 1 && texts[0]!.trim() !== '') return texts
  return [...new Set(texts.filter((text) => text.trim() !== ''))]
}
