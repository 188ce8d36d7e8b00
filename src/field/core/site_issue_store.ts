import { type FileFacts, freeKeyFor, isProbablyVersionOf, isSameFile } from '../../base/storage/file_facts.ts'
import {
  type ListedStore,
  readStoredText,
  removeStoredText,
  storedKeys,
  writeStoredText,
} from '../../base/storage/storage.ts'
import { isRecord, textWithin } from '../../base/storage/stored_values.ts'
import { textHash } from '../../base/storage/text_hash.ts'
import type { VersionOffer } from '../../base/storage/version_offers.ts'
import type { SiteIssue } from '../records.ts'

/**
 * Site issues lie in the web view's storage, one JSON list for each model file; name, size and time of the file make the key. The
 * form of the keys and the names of the fields must stay as they are, or what the users saved is lost.
 *
 * A file is known again under another time or copy number, so its list stays under the key that it first got. Earlier versions made
 * a list for each time: those are read as one, and become one with the next change.
 */

export const mostSiteIssues = 50

/** What storage holds may be old or damaged: any field may be missing or of another kind. */
export type StoredSiteIssue = Readonly<Partial<Record<keyof SiteIssue, unknown>>>

interface StoredList {
  readonly key: string
  readonly file: FileFacts
  readonly issues: readonly StoredSiteIssue[]
}

const keyBegin = 'tavik-site-issues-v2:'
/** An earlier version did not write the time into its keys. */
const earlierKeyBegin = 'tavik-site-issues-v1:'

const keyOf = ({ name, size, lastModified }: FileFacts) => `${keyBegin}${name}:${size}:${lastModified || 0}`

/** The issues of a file, oldest first; null when it never had any. */
export function readSiteIssues(store: ListedStore | null, file: FileFacts): StoredSiteIssue[] | null {
  const lists = listsOf(store, (other) => isSameFile(file, other))
  if (lists.length === 0) return null
  const found = new Map(lists.flatMap((list) => list.issues).map((issue) => [JSON.stringify(issue), issue]))
  const issues = [...found.values()].sort(byTime)
  if (lists[0]!.key.startsWith(earlierKeyBegin)) writeSiteIssues(store, file, issues)
  return issues
}

/** The issues take the place of all that the file had. An empty list stays, or those of the earlier version would come back. */
export function writeSiteIssues(
  store: ListedStore | null,
  file: FileFacts,
  issues: readonly StoredSiteIssue[],
): boolean {
  const keys = listsUnder(store, keyBegin, (other) => isSameFile(file, other)).map(({ key }) => key)
  const [key = freeKeyFor(store, file, keyOf), ...others] = keys
  if (!writeStoredText(store, key, JSON.stringify(issues))) return false
  for (const other of others) removeStoredText(store, other)
  return true
}

/** Of all other versions of a file, oldest first. */
export function issuesOfOtherVersions(
  store: ListedStore | null,
  file: FileFacts,
): VersionOffer<StoredSiteIssue>[] {
  const isOther = (other: FileFacts) => !isSameFile(file, other) && isProbablyVersionOf(file, other)
  const lists = listsUnder(store, keyBegin, isOther)
  const isTakenOver = (earlier: StoredList) => lists.some((list) => isSameFile(list.file, earlier.file))
  const earlierLists = listsUnder(store, earlierKeyBegin, isOther).filter((list) => !isTakenOver(list))
  return [...lists, ...earlierLists]
    .flatMap((list) => list.issues.map((item) => ({ item, id: issueId(item), file: list.file })))
    .sort((one, other) => byTime(one.item, other.item))
}

/** Old ones may lack an id. */
export const issueId = (issue: StoredSiteIssue) => textHash(JSON.stringify(issue))

function listsOf(store: ListedStore | null, isWanted: (file: FileFacts) => boolean): StoredList[] {
  const lists = listsUnder(store, keyBegin, isWanted)
  return lists.length > 0 ? lists : listsUnder(store, earlierKeyBegin, isWanted)
}

function listsUnder(
  store: ListedStore | null,
  begin: string,
  isWanted: (file: FileFacts) => boolean,
): StoredList[] {
  return storedKeys(store, begin).flatMap((key) => {
    const file = fileOfKey(key.slice(begin.length), begin === keyBegin)
    const issues = file && isWanted(file) ? readList(store, key) : null
    return file && issues ? [{ key, file, issues }] : []
  })
}

function fileOfKey(text: string, hasTime: boolean): FileFacts | null {
  const [, name, size, time] = /^(.*?):(\d+):(\d+)$/s.exec(hasTime ? text : `${text}:0`) ?? []
  return name === undefined ? null : { name, size: Number(size), lastModified: Number(time) }
}

/** Null for what is no list. */
function readList(store: ListedStore | null, key: string): StoredSiteIssue[] | null {
  try {
    const list: unknown = JSON.parse(readStoredText(store, key) ?? '')
    return Array.isArray(list) ? list.filter(isRecord) : null
  } catch {
    return null
  }
}

export const byTime = (one: StoredSiteIssue, other: StoredSiteIssue) => timeOf(one) - timeOf(other)

const timeOf = ({ createdAt }: StoredSiteIssue) => Date.parse(textWithin(createdAt, 40)) || 0
