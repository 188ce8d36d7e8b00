import { readStoredText, type TextStore } from './storage.ts'

/** By what a stored record knows its model file again. */
export interface FileFacts {
  readonly name: string
  /** In bytes; 0 when not known. */
  readonly size: number
  /** In milliseconds; 0 when not known. */
  readonly lastModified: number
}

/** Chats and downloads number the copies of a file: "joints(1).3dm". */
const copyNumber = /(?<=\S)(?:\s*[(（]\d+[)）])+(?=\.\w+$)/

export const nameWithoutCopyNumber = (name: string) => name.replace(copyNumber, '')

const haveOneName = (one: FileFacts, other: FileFacts) =>
  nameWithoutCopyNumber(one.name) === nameWithoutCopyNumber(other.name)

/** Every copy of a file has a time of its own, so that says nothing. */
export function isSameFile(one: FileFacts, other: FileFacts): boolean {
  return haveOneName(one, other) && (one.size === other.size || one.size === 0 || other.size === 0)
}

/** Another version of a file, or the file under another name: probably, but only the user can say. */
export function isProbablyVersionOf(one: FileFacts, other: FileFacts): boolean {
  if (haveOneName(one, other)) return true
  if (one.size !== other.size || one.size === 0) return false
  // The host app hands files over without a time.
  const areTimesKnown = one.lastModified > 0 && other.lastModified > 0
  return areTimesKnown ? one.lastModified === other.lastModified : haveLikeNames(one, other)
}

/** People add a date or a word when they rename a file. */
function haveLikeNames(one: FileFacts, other: FileFacts): boolean {
  const [name, otherName] = [one, other].map((file) => nameWithoutCopyNumber(file.name).replace(/\.\w+$/, ''))
  return name!.includes(otherName!) || otherName!.includes(name!)
}

/**
 * A key for the first record about a file. Something unreadable may lie where it belongs: that is left alone, and as the time says
 * nothing, the key of another one does as well.
 */
export function freeKeyFor(
  store: TextStore | null,
  file: FileFacts,
  keyOf: (file: FileFacts) => string,
): string {
  const isTaken = readStoredText(store, keyOf(file)) !== null
  return isTaken ? freeKeyFor(store, { ...file, lastModified: file.lastModified + 1 }, keyOf) : keyOf(file)
}
