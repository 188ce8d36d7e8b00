import { type FileFacts, freeKeyFor, nameWithoutCopyNumber } from '../../base/storage/file_facts.ts'
import {
  type ListedStore,
  readStoredText,
  removeStoredText,
  storedKeys,
  writeStoredText,
} from '../../base/storage/storage.ts'
import {
  addViewSnapshot,
  mostSnapshots,
  readViewSessionHistory,
  type ViewSession,
  type ViewSessionHistory,
  type ViewSessionRecord,
  viewSessionKeyBegin,
  viewSessionStorageKey,
} from './view_session_format.ts'

/**
 * A file is known again under another time or copy number, so its history stays under the key that it first got. Earlier versions
 * made one for each time: those are read as one, and become one with the next change.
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
  const text = readStoredText(store, key)
  // Pictures make these texts long: those of other files are not worth parsing.
  const beginOfName = nameWithoutCopyNumber(file.name)
    .replace(/\.\w+$/, '')
    .slice(0, 100)
    .trim()
  if (!text?.includes(JSON.stringify(beginOfName).slice(0, -1))) return null
  try {
    return readViewSessionHistory(JSON.parse(text), file)
  } catch {
    return null
  }
}

/** Newest first. */
export function readSnapshots(store: ListedStore | null, file: FileFacts): ViewSessionRecord[] {
  return recordsOf(historiesOf(store, file))
}

function recordsOf(histories: readonly StoredHistory[]): ViewSessionRecord[] {
  const timeOf = ({ savedAt }: ViewSessionRecord) => Date.parse(savedAt) || 0
  return histories
    .flatMap(({ history }) => history.records)
    .sort((one, other) => timeOf(other) - timeOf(one))
    .slice(0, mostSnapshots)
}

export function addSnapshot(
  store: ListedStore | null,
  file: FileFacts,
  session: ViewSession,
  given: { id: string; name: string; thumbnail: string },
): boolean {
  return changeHistory(store, file, (history) => addViewSnapshot(history, session, given))
}

/** False when there is no such snapshot, or storage refused. */
export function changeSnapshot(
  store: ListedStore | null,
  file: FileFacts,
  id: string,
  change: (history: ViewSessionHistory) => ViewSessionHistory,
): boolean {
  return changeHistory(store, file, (history) =>
    history?.records.some((record) => record.id === id) ? change(history) : null,
  )
}

function changeHistory(
  store: ListedStore | null,
  file: FileFacts,
  change: (history: ViewSessionHistory | null) => ViewSessionHistory | null,
): boolean {
  const histories = historiesOf(store, file)
  const [first, ...others] = histories
  const changed = change(first ? { ...first.history, records: recordsOf(histories) } : null)
  const key = first?.key ?? freeKeyFor(store, file, viewSessionStorageKey)
  if (!changed || !writeHistory(store, key, changed)) return false
  for (const other of others) removeStoredText(store, other.key)
  return true
}

/** Without snapshots nothing stays in the storage. */
function writeHistory(store: ListedStore | null, key: string, history: ViewSessionHistory): boolean {
  return history.records.length > 0
    ? writeStoredText(store, key, JSON.stringify(history))
    : removeStoredText(store, key)
}
