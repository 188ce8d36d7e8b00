import {
  type ListedStore,
  readStoredText,
  removeStoredText,
  storedKeys,
  writeStoredText,
} from '../../base/storage/storage.ts'
import { textWithin } from '../../base/storage/stored_values.ts'
import {
  addViewSnapshot,
  longestFileName,
  mostSnapshots,
  readViewSessionHistory,
  type ViewSession,
  type ViewSessionHistory,
  type ViewSessionRecord,
  type ViewSessionSource,
  viewSessionKeyBegin,
  viewSessionStorageKey,
} from './view_session_format.ts'

/**
 * A file whose time nobody knows, as one that the host app hands over, has the snapshots of any. So those of one file may lie under
 * several keys. They are shown as one list; each stays where it is, and a new one goes under the key of the open file.
 */

interface StoredHistory {
  readonly key: string
  readonly history: ViewSessionHistory
}

function historiesOf(store: ListedStore | null, file: ViewSessionSource): StoredHistory[] {
  const keys = file.lastModified
    ? [viewSessionStorageKey(file), viewSessionStorageKey({ ...file, lastModified: 0 })]
    : storedKeys(store, viewSessionKeyBegin)
  return keys.flatMap((key) => {
    const history = readHistory(store, key, file)
    return history ? [{ key, history }] : []
  })
}

function readHistory(
  store: ListedStore | null,
  key: string,
  file: ViewSessionSource,
): ViewSessionHistory | null {
  const text = readStoredText(store, key)
  // Pictures make these texts long: those of other files are not worth parsing.
  if (!text?.includes(JSON.stringify(textWithin(file.name, longestFileName)))) return null
  try {
    return readViewSessionHistory(JSON.parse(text), file)
  } catch {
    return null
  }
}

/** Newest first. */
export function readSnapshots(store: ListedStore | null, file: ViewSessionSource): ViewSessionRecord[] {
  const timeOf = ({ savedAt }: ViewSessionRecord) => Date.parse(savedAt) || 0
  return historiesOf(store, file)
    .flatMap(({ history }) => history.records)
    .sort((one, other) => timeOf(other) - timeOf(one))
    .slice(0, mostSnapshots)
}

export function addSnapshot(
  store: ListedStore | null,
  file: ViewSessionSource,
  session: ViewSession,
  given: { id: string; name: string; thumbnail: string },
): boolean {
  const key = viewSessionStorageKey(file)
  return writeHistory(store, { key, history: addViewSnapshot(readHistory(store, key, file), session, given) })
}

/** Changes the histories that hold a snapshot; false when there is none, or storage refused. */
export function changeSnapshot(
  store: ListedStore | null,
  file: ViewSessionSource,
  id: string,
  change: (history: ViewSessionHistory) => ViewSessionHistory,
): boolean {
  const holding = historiesOf(store, file).filter(({ history }) =>
    history.records.some((record) => record.id === id),
  )
  const written = holding.map(({ key, history }) => writeHistory(store, { key, history: change(history) }))
  return written.length > 0 && written.every(Boolean)
}

/** Without snapshots nothing stays in the storage. */
function writeHistory(store: ListedStore | null, { key, history }: StoredHistory): boolean {
  return history.records.length > 0
    ? writeStoredText(store, key, JSON.stringify(history))
    : removeStoredText(store, key)
}
