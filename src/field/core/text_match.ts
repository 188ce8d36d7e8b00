import { anyDash } from '../../base/model/board_numbers.ts'
import type { TextRecord } from '../../session_edit/labels/text_replace_host.ts'

/** Finds what was typed in the texts of the model. Every limit refuses the whole search and says so: nothing is left out quietly. */

/** Texts that one search looks through. */
export const mostRecords = 5000
/** Matches that are listed, and texts that are selected at once. */
export const mostListed = 500

/** The parts of a record that searches and replacements read. */
export type SearchedText = Pick<TextRecord, 'id' | 'text' | 'editable'>

export interface TextSearch {
  readonly query: string
  readonly caseSensitive: boolean
  readonly wholeWord: boolean
}

export interface TextMatch {
  readonly id: string
  /** Place of the record in the list. */
  readonly recordIndex: number
  /** Where the match begins in the text. */
  readonly start: number
  readonly matchText: string
}

/** The place behind which the next match is looked for. */
export type TextCursor = Pick<TextMatch, 'recordIndex' | 'start'>

export interface FoundTexts {
  /** In the order of the texts; the count may be larger. */
  readonly matches: readonly TextMatch[]
  readonly matchCount: number
  readonly recordIds: readonly string[]
  readonly notice: string
}

/** Why something can't be done, for the user. */
export interface Refusal {
  readonly refusal: string
}

export const isRefused = (result: object): result is Refusal => 'refusal' in result

export function refuseTooMany(records: readonly unknown[]): Refusal | null {
  if (records.length <= mostRecords) return null
  return {
    refusal: `当前文件有 ${records.length} 个可查找文字对象，超过单次安全上限 ${mostRecords} 个，请先按图层或选择范围缩小范围。`,
  }
}

export const escapeForPattern = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')

/** Matches never overlap. A whole word may stand next to anything but letters, digits and "_". Every dash means any other. */
export function searchPattern({ query, caseSensitive, wholeWord }: TextSearch): RegExp {
  const literal = escapeForPattern(query).replace(new RegExp(anyDash, 'gu'), anyDash)
  const word = '[\\p{L}\\p{Nd}_]'
  return new RegExp(wholeWord ? `(?<!${word})${literal}(?!${word})` : literal, caseSensitive ? 'gu' : 'giu')
}

export function findTextMatches(records: readonly SearchedText[], search: TextSearch): FoundTexts | Refusal {
  const refusal = refuseTooMany(records)
  if (refusal) return refusal
  const all = allMatches(records, search)
  const matches = all.slice(0, mostListed)
  return {
    matches,
    matchCount: all.length,
    recordIds: [...new Set(all.map(({ id }) => id))],
    notice:
      all.length > matches.length
        ? `共找到 ${all.length} 处匹配，当前仅展示前 ${matches.length} 处；没有静默漏报，请缩小范围后再执行批量操作。`
        : '',
  }
}

function allMatches(records: readonly SearchedText[], search: TextSearch): TextMatch[] {
  const pattern = searchPattern(search)
  return records.flatMap(({ id, text }, recordIndex) =>
    Array.from(text.matchAll(pattern), ({ 0: matchText, index: start }) => ({
      id,
      recordIndex,
      start,
      matchText,
    })),
  )
}

/** The first match behind the cursor, then the first of all; null without any. */
export function findNextTextMatch(
  records: readonly SearchedText[],
  search: TextSearch,
  cursor: TextCursor | null,
): { readonly match: TextMatch; readonly wrapped: boolean } | null {
  const matches = allMatches(records, search)
  const isBehind = ({ recordIndex, start }: TextMatch) =>
    cursor === null ||
    recordIndex > cursor.recordIndex ||
    (recordIndex === cursor.recordIndex && start > cursor.start)
  const match = matches.find(isBehind) ?? matches[0]
  return match ? { match, wrapped: !isBehind(match) } : null
}
