import { type MarkupRecord, soundMarkups } from '../../base/markup/markup_record.ts'
import { type FileFacts, isSameFile } from '../../base/storage/file_facts.ts'
import {
  copyAsJson,
  fieldsOf,
  isRecord,
  listOf,
  numberOr,
  textWithin,
} from '../../base/storage/stored_values.ts'
import { textHash } from '../../base/storage/text_hash.ts'
import { type NamedViewRecord, normalizeNamedView } from '../../base/view/named_view_record.ts'
import { readSectionSnapshot, type SectionSnapshot } from '../../base/view/section_snapshot.ts'
import type { LayerState } from '../../open_model/records.ts'

/**
 * Snapshots of how the user looked at a file, as they lie in the web view's storage: one JSON text for each model file, under
 * a key made of its name, size and time. Names of fields, limits and the form of the key must stay as they are, or what the
 * users saved is lost.
 */

export const mostSnapshots = 5
const mostMarkups = 500
const mostNamedViews = 80
const longestFileName = 240
const longestThumbnail = 180_000

const sessionSchema = 'tavik-view-session'
const historySchema = 'tavik-view-session-history'

export interface ViewSession {
  readonly schema: typeof sessionSchema
  readonly version: 1
  /** ISO 8601, in UTC. */
  readonly savedAt: string
  readonly source: FileFacts
  readonly camera: NamedViewRecord
  readonly display: Readonly<Record<string, unknown>>
  readonly layers: readonly LayerState[]
  readonly section: SectionSnapshot
  readonly markups: readonly MarkupRecord[]
  readonly namedViews: readonly NamedViewRecord[]
}

export interface ViewSessionRecord {
  readonly id: string
  readonly name: string
  readonly savedAt: string
  /** A picture as a data address; empty when there is none. */
  readonly thumbnail: string
  readonly session: ViewSession
}

export interface ViewSessionHistory {
  readonly schema: typeof historySchema
  readonly version: 1
  readonly source: FileFacts
  /** Newest first. */
  readonly records: readonly ViewSessionRecord[]
}

export const viewSessionKeyBegin = 'tavik-view-session-v1:'

export function viewSessionStorageKey(source: unknown): string {
  const { name, size, lastModified } = normalizeSource(source)
  return `${viewSessionKeyBegin}${textHash(`${name}\n${size}\n${lastModified}`)}`
}

const wholeNumber = (value: unknown) => Math.max(0, Math.floor(numberOr(value, 0)))

function normalizeSource(source: unknown): FileFacts {
  const fields = fieldsOf(source)
  return {
    name: textWithin(fields['name'], longestFileName),
    size: wholeNumber(fields['size']),
    lastModified: wholeNumber(fields['lastModified']),
  }
}

function isSameModelSource(one: unknown, other: unknown): boolean {
  const source = normalizeSource(one)
  return source.name !== '' && isSameFile(source, normalizeSource(other))
}

/** Missing parts get their default, so that a restore never meets a hole. */
export function buildViewSession(input: unknown): ViewSession {
  const fields = fieldsOf(input)
  return {
    schema: sessionSchema,
    version: 1,
    savedAt: textWithin(fields['savedAt'], 40, new Date().toISOString()),
    source: normalizeSource(fields['source']),
    camera: normalizeNamedView({
      ...fieldsOf(fields['camera']),
      name: '当前视图',
      id: 'current-camera',
    }),
    display: copyAsJson(fieldsOf(fields['display']), {}),
    layers: readRecords(fields['layers'], Number.POSITIVE_INFINITY, normalizeLayerState),
    section: readSectionSnapshot(fields['section']),
    markups: copyAsJson(soundMarkups(fields['markups']).slice(0, mostMarkups), []),
    namedViews: readRecords(fields['namedViews'], mostNamedViews, normalizeNamedView),
  }
}

/** What is damaged beyond being a record is left out; the others keep their position in the list. */
function readRecords<Item>(list: unknown, most: number, read: (record: unknown, position: number) => Item) {
  return listOf(list)
    .slice(0, most)
    .flatMap((record, position) => (isRecord(record) ? [read(record, position)] : []))
}

function normalizeLayerState(layer: unknown, position: number): LayerState {
  const fields = fieldsOf(layer)
  const color = textWithin(fields['color'], 8).toLowerCase()
  return {
    index: Number.isInteger(fields['index']) ? (fields['index'] as number) : position,
    id: textWithin(fields['id'], 160),
    name: textWithin(fields['name'], 240),
    visible: fields['visible'] !== false,
    locked: fields['locked'] === true,
    collapsed: fields['collapsed'] === true,
    color: /^#[0-9a-f]{6}$/.test(color) ? color : '',
    ...(typeof fields['isolated'] === 'boolean' && { isolated: fields['isolated'] }),
  }
}

const isSession = (value: unknown) => fieldsOf(value)['schema'] === sessionSchema

function normalizeViewSessionRecord(record: unknown, position: number): ViewSessionRecord {
  const fields = fieldsOf(record)
  // An earlier version kept the session itself where now its record stands.
  const session = buildViewSession(isSession(fields['session']) ? fields['session'] : record)
  const savedAt = textWithin(fields['savedAt'], 40, session.savedAt)
  return {
    id: textWithin(fields['id'], 120, `snapshot-${textHash(`${savedAt}\n${position}`)}`),
    name: textWithin(fields['name'], 60, `查看快照 ${position + 1}`),
    savedAt,
    thumbnail: pictureAddress(fields['thumbnail']),
    session: { ...session, savedAt },
  }
}

/** It becomes the address of an image on the page, so nothing but a picture passes. */
function pictureAddress(value: unknown): string {
  const isPicture =
    typeof value === 'string' &&
    value.length <= longestThumbnail &&
    /^data:image\/(jpeg|png|webp);base64,[a-z0-9+/=]+$/i.test(value)
  return isPicture ? value : ''
}

function normalizeViewSessionHistory(value: unknown, fallbackSource: unknown = {}): ViewSessionHistory {
  const fields = fieldsOf(value)
  const records = isSession(value) ? [recordOfBareSession(fields)] : listOf(fields['records'])
  return {
    schema: historySchema,
    version: 1,
    source: normalizeSource(fields['source'] ?? fallbackSource),
    records: readRecords(records, mostSnapshots, normalizeViewSessionRecord),
  }
}

/** The first version stored a single session. */
function recordOfBareSession(session: Readonly<Record<string, unknown>>) {
  const savedAt = textWithin(session['savedAt'], 40)
  return { id: `legacy-${textHash(savedAt || 'saved')}`, name: '原查看记录', savedAt, session }
}

function isSessionOf(session: unknown, source: unknown): boolean {
  const fields = fieldsOf(session)
  return isSession(session) && fields['version'] === 1 && isSameModelSource(fields['source'], source)
}

/** The snapshots of this file in a stored value; null when it holds something else. */
export function readViewSessionHistory(value: unknown, source: unknown): ViewSessionHistory | null {
  if (isSession(value)) return isSessionOf(value, source) ? normalizeViewSessionHistory(value, source) : null
  const { schema, version, source: storedSource } = fieldsOf(value)
  if (schema !== historySchema || version !== 1 || !isSameModelSource(storedSource, source)) return null
  const history = normalizeViewSessionHistory(value, source)
  return { ...history, records: history.records.filter(({ session }) => isSessionOf(session, source)) }
}

/** Puts a snapshot first; the oldest one beyond the limit falls off. */
export function addViewSnapshot(
  history: ViewSessionHistory | null,
  session: ViewSession,
  { id, name, thumbnail }: { id: string; name: string; thumbnail: string },
): ViewSessionHistory {
  // A clock that was set back has put them into another order.
  const others = (history?.records ?? []).filter((record) => record.id !== id).sort(newestFirst)
  const added = { id, name, thumbnail, savedAt: session.savedAt, session }
  return normalizeViewSessionHistory({ source: session.source, records: [added, ...others] })
}

/** Those of another version come in at their time; the oldest ones beyond the limit fall off. */
export function takeOverSnapshots(
  history: ViewSessionHistory | null,
  records: readonly ViewSessionRecord[],
  source: FileFacts,
): ViewSessionHistory {
  const taken = records.map((record) => ({ ...record, session: { ...record.session, source } }))
  const all = [...(history?.records ?? []), ...taken].sort(newestFirst)
  return normalizeViewSessionHistory({ source, records: all })
}

export const newestFirst = (one: ViewSessionRecord, other: ViewSessionRecord) =>
  (Date.parse(other.savedAt) || 0) - (Date.parse(one.savedAt) || 0)

/** Of which file a stored value holds snapshots. */
export const sourceOfHistory = (value: unknown): FileFacts => normalizeSource(fieldsOf(value)['source'])

/** An empty name changes nothing. */
export function renameSnapshotRecord(
  history: ViewSessionHistory,
  id: string,
  name: string,
): ViewSessionHistory {
  const records = history.records.map((record) =>
    record.id === id ? { ...record, name: textWithin(name, 60, record.name) } : record,
  )
  return { ...history, records }
}

export function removeSnapshotRecord(history: ViewSessionHistory, id: string): ViewSessionHistory {
  return { ...history, records: history.records.filter((record) => record.id !== id) }
}
