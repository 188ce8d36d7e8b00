import { forRecurringTexts } from './recurring_texts.ts'

/**
 * Panel numbers ("板号") such as "LB-2301" name the parts of a façade. People write them in names, user texts and labels, so
 * letter case, blanks and the width of characters must not matter.
 */

/** In characters. */
const longestText = 80
const longestNumber = 48

/** "No." counts only by itself: NORTH-01 begins with the same two letters. */
const introduction = /^(?:板号|编号|构件号|(?:BOARD|PANEL)\s*NO(?![A-Z])\.?)\s*[:=]?\s*/i
const numberWord = /^NO(?![A-Z])\.?\s*/i
const trailingCount = /\s*=\s*\d+(?:\.\d+)?\s*(?:件|PCS?)?\s*$/i
const plainNumber = /^[+-]?\d+(?:\.\d+)?$/
const numberCharacters = /^[\p{L}\p{Nd}_.\-/()]+$/u
/** How tables say that there is none; a lone "/" or "-" does so, too. */
const none = /^(?:[^\p{L}\p{Nd}]*|N\/A|无)$/iu
export const saysNone = (text: string) => none.test(text.normalize('NFKC').trim())

/** People type a hyphen, programs make longer dashes of it, and a minus sign looks the same. */
export const anyDash = '[-\\u2010-\\u2015\\u2212\\ufe58\\ufe63\\uff0d]'
const dashes = new RegExp(anyDash, 'g')

/** Names that modelling programs give by themselves. */
const genericName =
  /^\s*(?:line|curve|brep|mesh|surface|polysurface|rectangle|object|point|text)(?:\s*\d+)?\s*$/i

/** The form in which panel numbers, names and typed texts are compared. */
export function normalizeBoardNumberKey(text: string): string {
  // Nearly every text of a model is like that, and there are tens of thousands.
  return /^[!-~]*$/.test(text) ? text.toUpperCase() : normalizeOther(text)
}

const normalizeOther = forRecurringTexts((text) =>
  text.normalize('NFKC').toUpperCase().replace(/\s+/g, '').replace(dashes, '-'),
)

/** The form in which the keys of user texts are compared: "Board No." and "board_no" are one key. */
export const boardNumberCompareKey = forRecurringTexts((text) =>
  normalizeBoardNumberKey(text)
    .replace(/[-_.:]/g, '')
    .toLowerCase(),
)

/**
 * The panel number that a text gives, else an empty text. What is known to hold one (`explicit`) may be a plain number;
 * anything else must look like a panel number.
 */
export function extractBoardNumber(text: string, explicit = false): string {
  const whole = text.normalize('NFKC').trim()
  if (whole.length > longestText) return ''
  const introduced = whole.replace(introduction, '')
  const isExplicit = explicit || introduced !== whole
  const number = introduced.replace(trailingCount, '').replace(numberWord, '').trim()
  if (number.length > longestNumber || saysNone(number) || !numberCharacters.test(number)) return ''
  return isExplicit || looksLikeBoardNumber(number) ? number : ''
}

function looksLikeBoardNumber(text: string): boolean {
  if (plainNumber.test(text)) return false
  return (/\d/.test(text) && /[A-Z\u4e00-\u9fff]/i.test(text)) || /[-_.]\d/.test(text)
}

/** The panel number that an object's name gives. */
export const boardNumberOfName = forRecurringTexts((name) =>
  genericName.test(name) ? '' : extractBoardNumber(name),
)

/** People number panels as they like, "2302" or "GB#315": a name with a number in it is the panel's own. */
export function hasOwnNumber(name: string): boolean {
  return /\d/.test(name) && !genericName.test(name)
}

/**
 * The number in the names of single objects, as it is written there. A word with a count behind it, like "框1" or "Part3", is
 * none: nobody writes a panel number without a dash or a second digit.
 */
export function numberInNames(names: readonly string[]): string {
  const numbered = names.filter((name) => hasOwnNumber(name) && !/^\p{L}+\d$/u.test(name))
  return numbered.map(boardNumberOfName).find(Boolean) ?? numbered[0] ?? ''
}

/** Stricter: parts of anything have names with numbers, too, such as "Object_12" or "M12". */
export function looksLikePanelNumber(name: string): boolean {
  return hasOwnNumber(name) && !/\p{Ll}{3}/u.test(name) && (dashedNumber.test(name) || longNumber.test(name))
}

const dashedNumber = new RegExp(`(?:${anyDash}|[#_])\\s*\\d`, 'u')
const longNumber = /^\P{Nd}{0,4}\d{3,}\p{L}?$/u
