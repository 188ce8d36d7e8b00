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
  // The host app hands files over without a time. Two drawings hardly ever have as many bytes.
  const mayHaveOneTime = one.lastModified === other.lastModified || !one.lastModified || !other.lastModified
  const isRenamed = one.size === other.size && one.size > 0 && mayHaveOneTime
  return haveOneName(one, other) || isRenamed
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
