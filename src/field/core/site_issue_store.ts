import { type ListedStore, readStoredText, storedKeys, writeStoredText } from '../../base/storage/storage.ts'
import { isRecord, textWithin } from '../../base/storage/stored_values.ts'
import type { OpenFileInfo } from '../../model_loading/records.ts'
import type { SiteIssue } from '../records.ts'

/**
 * Site issues lie in the web view's storage, one JSON list for each state of a model file: its name, size and time make the key.
 * The form of the keys and the names of the fields must stay as they are, or what the users saved is lost.
 *
 * The time is 0 when nobody knows it, as of a file that the host app hands over. Then it matches any, and the issues of one file
 * may lie under several keys. They are shown as one list; each stays where it is, and a new one goes under the key of the open file.
 */

const mostSiteIssues = 50

/** What storage holds may be old or damaged: any field may be missing or of another kind. */
export type StoredSiteIssue = Readonly<Partial<Record<keyof SiteIssue, unknown>>>

const keyBegin = ({ name, size }: OpenFileInfo) => `tavik-site-issues-v2:${name}:${size}:`
const keyOf = (file: OpenFileInfo) => `${keyBegin(file)}${file.lastModified || 0}`
/** An earlier version didn't tell files of different times apart. */
const earlierKeyOf = ({ name, size }: OpenFileInfo) => `tavik-site-issues-v1:${name}:${size}`

/** Every state of the file, whatever its time. */
function allKeys(store: ListedStore | null, file: OpenFileInfo): string[] {
  const begin = keyBegin(file)
  return storedKeys(store, begin).filter((key) => /^\d+$/.test(key.slice(begin.length)))
}

function matchingKeys(store: ListedStore | null, file: OpenFileInfo): string[] {
  if (!file.lastModified) return allKeys(store, file)
  return [keyOf({ ...file, lastModified: 0 }), keyOf(file)].filter(
    (key) => readStoredText(store, key) !== null,
  )
}

/** The issues of a file, oldest first. */
export function readSiteIssues(store: ListedStore | null, file: OpenFileInfo): StoredSiteIssue[] {
  const keys = matchingKeys(store, file)
  const isNewState = file.lastModified ? !keys.includes(keyOf(file)) : keys.length === 0
  const earlier = isNewState ? takeOverEarlierIssues(store, file) : []
  const found = [...earlier, ...keys.flatMap((key) => readList(store, key))]
  const issues = new Map(found.map((issue) => [textOf(issue), issue]))
  return [...issues.values()].sort((one, other) => timeOf(one) - timeOf(other))
}

/** When storage refuses the copy, the next start finds them in the old place again. */
function takeOverEarlierIssues(store: ListedStore | null, file: OpenFileInfo): StoredSiteIssue[] {
  const issues = readList(store, earlierKeyOf(file))
  if (issues.length > 0) writeList(store, keyOf(file), issues)
  return issues
}

/** Stores those of the issues that are not stored yet: the new one, and what storage refused before. */
export function addSiteIssues(
  store: ListedStore | null,
  file: OpenFileInfo,
  issues: readonly StoredSiteIssue[],
): boolean {
  const known = new Set(matchingKeys(store, file).flatMap((key) => readList(store, key).map(textOf)))
  const own = readList(store, keyOf(file))
  const added = issues.filter((issue) => !known.has(textOf(issue)))
  return writeList(store, keyOf(file), [...own, ...added].slice(-mostSiteIssues))
}

/** Takes an issue away wherever it lies. An empty list stays, or the issues of the earlier version would come back. */
export function removeSiteIssue(
  store: ListedStore | null,
  file: OpenFileInfo,
  issue: StoredSiteIssue,
): boolean {
  const removed = textOf(issue)
  const changes = [...allKeys(store, file), earlierKeyOf(file)].map((key) => {
    const issues = readList(store, key)
    const left = issues.filter((other) => textOf(other) !== removed)
    return left.length === issues.length || writeList(store, key, left)
  })
  return changes.every(Boolean)
}

function readList(store: ListedStore | null, key: string): StoredSiteIssue[] {
  try {
    const list: unknown = JSON.parse(readStoredText(store, key) ?? '[]')
    return Array.isArray(list) ? list.filter(isRecord) : []
  } catch {
    return []
  }
}

function writeList(store: ListedStore | null, key: string, issues: readonly StoredSiteIssue[]): boolean {
  return writeStoredText(store, key, JSON.stringify(issues))
}

/** Old issues may lack an id or share one. */
const textOf = (issue: StoredSiteIssue) => JSON.stringify(issue)
const timeOf = ({ createdAt }: StoredSiteIssue) => Date.parse(textWithin(createdAt, 40)) || 0
