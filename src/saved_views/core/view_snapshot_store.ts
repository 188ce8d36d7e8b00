import {
  type FileFacts,
  freeKeyFor,
  isProbablyVersionOf,
  isSameFile,
  nameWithoutCopyNumber,
} from '../../base/storage/file_facts.ts'
import {
  type ListedStore,
  readStoredText,
  removeStoredText,
  storedKeys,
  writeStoredText,
} from '../../base/storage/storage.ts'
import type { VersionOffer } from '../../base/storage/version_offers.ts'
import {
  addViewSnapshot,
  mostSnapshots,
  newestFirst,
  readViewSessionHistory,
  sourceOfHistory,
  takeOverSnapshots,
  type ViewSession,
  type ViewSessionHistory,
  type ViewSessionRecord,
  viewSessionKeyBegin,
  viewSessionStorageKey,
} from './view_session_format.ts'

/**
 * A file is known again under another time or copy number, so its history stays under the key that it first got. Earlier versions
 * made one for each time: those are shown as one list, and each snapshot stays where it is.
 */

interface StoredHistory {
  readonly key: string
  readonly history: ViewSessionHistory
}

function historiesOf(store: ListedStore | null, file: FileFacts): StoredHistory[] {
  return storedKeys(store, viewSessionKeyBegin).flatMap((key) => {
    const history = readHistory(store, key, file)
    return history ? [{ key, history }] : []
  })
}

function readHistory(store: ListedStore | null, key: string, file: FileFacts): ViewSessionHistory | null {
  return readViewSessionHistory(readValue(store, key, file), file)
}

/** Null also for what can't be about any version of the file. */
function readValue(store: ListedStore | null, key: string, file: FileFacts): unknown {
  const text = readStoredText(store, key)
  // Pictures make these texts long: those of other files are not worth parsing.
  const beginOfName = nameWithoutCopyNumber(file.name)
    .replace(/\.\w+$/, '')
    .slice(0, 100)
    .trim()
  const hints = [JSON.stringify(beginOfName).slice(0, -1), `"size":${file.size}`]
  if (!text || !hints.some((hint) => text.includes(hint))) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Newest first. */
export function readSnapshots(store: ListedStore | null, file: FileFacts): ViewSessionRecord[] {
  return historiesOf(store, file)
    .flatMap(({ history }) => history.records)
    .sort(newestFirst)
    .slice(0, mostSnapshots)
}

export function addSnapshot(
  store: ListedStore | null,
  file: FileFacts,
  session: ViewSession,
  given: { id: string; name: string; thumbnail: string },
): boolean {
  const [stored] = historiesOf(store, file)
  const key = stored?.key ?? freeKeyFor(store, file, viewSessionStorageKey)
  return writeHistory(store, { key, history: addViewSnapshot(stored?.history ?? null, session, given) })
}

/** Of all other versions of a file, newest first. */
export function snapshotsOfOtherVersions(
  store: ListedStore | null,
  file: FileFacts,
): VersionOffer<ViewSessionRecord>[] {
  return storedKeys(store, viewSessionKeyBegin)
    .flatMap((key) => {
      const value = readValue(store, key, file)
      const other = sourceOfHistory(value)
      const isOther = !isSameFile(file, other) && isProbablyVersionOf(file, other)
      const history = isOther ? readViewSessionHistory(value, other) : null
      return (history?.records ?? []).map((item) => ({ item, id: item.id, file: other }))
    })
    .sort((one, other) => newestFirst(one.item, other.item))
}

export function addSnapshotsOfOtherVersions(
  store: ListedStore | null,
  file: FileFacts,
  records: readonly ViewSessionRecord[],
): boolean {
  const [stored] = historiesOf(store, file)
  const key = stored?.key ?? freeKeyFor(store, file, viewSessionStorageKey)
  return writeHistory(store, { key, history: takeOverSnapshots(stored?.history ?? null, records, file) })
}

/** Changes the history that holds a snapshot; false when there is none, or storage refused. */
export function changeSnapshot(
  store: ListedStore | null,
  file: FileFacts,
  id: string,
  change: (history: ViewSessionHistory) => ViewSessionHistory,
): boolean {
  const stored = historiesOf(store, file).find(({ history }) =>
    history.records.some((record) => record.id === id),
  )
  return stored !== undefined && writeHistory(store, { ...stored, history: change(stored.history) })
}

/** Without snapshots nothing stays in the storage. */
function writeHistory(store: ListedStore | null, { key, history }: StoredHistory): boolean {
  return history.records.length > 0
    ? writeStoredText(store, key, JSON.stringify(history))
    : removeStoredText(store, key)
}
