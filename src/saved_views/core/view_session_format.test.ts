/*
 * Tests how view snapshots of a model file are kept: the storage key, adding, renaming and
 * removing records, the limit of five, and which stored data is accepted, repaired or refused on
 * reading.
 */
import { expect, test } from 'vitest'
import {
  addViewSnapshot,
  buildViewSession,
  readViewSessionHistory,
  removeSnapshotRecord,
  renameSnapshotRecord,
  viewSessionStorageKey,
} from './view_session_format.ts'

const source = { name: '幕墙.3dm', size: 1200, lastModified: 5000 }
const snapshot = (name: string) => ({ id: name, name, thumbnail: '' })
/**
 * The detour through JSON gives the reader what a text storage would return: fresh objects,
 * without undefined fields.
 */
const stored = (value: unknown) => readViewSessionHistory(JSON.parse(JSON.stringify(value)), source)

test('the key of a file stays what it was in earlier versions', () => {
  // FNV-1a of "a\n1\n2", as users have it in their storage.
  expect(viewSessionStorageKey({ name: 'a', size: 1, lastModified: 2 })).toBe('tavik-view-session-v1:mecu0x')
  // A different modification time alone is enough for another key.
  expect(viewSessionStorageKey(source)).not.toBe(viewSessionStorageKey({ ...source, lastModified: 5001 }))
})

test('the sixth snapshot pushes the oldest out', () => {
  let history = addViewSnapshot(null, buildViewSession({ source }), snapshot('1'))
  for (const name of ['2', '3', '4', '5', '6'])
    history = addViewSnapshot(history, buildViewSession({ source }), snapshot(name))
  // The newest record comes first, and the sixth has pushed out '1'.
  expect(stored(history)!.records.map(({ id }) => id)).toEqual(['6', '5', '4', '3', '2'])

  const renamed = renameSnapshotRecord(history, '4', '  大厅  ')
  expect(renamed.records[2]!.name).toBe('大厅')
  // A name of blanks is ignored and the former one stays.
  expect(renameSnapshotRecord(renamed, '4', '  ').records[2]!.name).toBe('大厅')
  expect(removeSnapshotRecord(renamed, '4').records).toHaveLength(4)
})

test('the snapshot with the earliest time falls off, though the clock was set back before it was saved', () => {
  const savedOn = (day: number) => buildViewSession({ source, savedAt: `2026-09-0${day}T08:00:00.000Z` })
  let history = addViewSnapshot(null, savedOn(3), snapshot('3'))
  // When day 2 is added, the list holds 1, 6, 5, 4, 3. Day 1 goes because its time is the
  // earliest, although day 3 was added first; the rest keep the order in which they were added.
  for (const day of [4, 5, 6, 1, 2]) history = addViewSnapshot(history, savedOn(day), snapshot(`${day}`))
  expect(history.records.map(({ id }) => id)).toEqual(['2', '6', '5', '4', '3'])
})

test.each([
  ['another file', { ...source, name: '楼梯.3dm' }, null],
  ['another version of the file', { ...source, size: 1300 }, null],
  ['a copy of the file', { ...source, name: '幕墙(2).3dm', lastModified: 6000 }, 1],
])('snapshots of %s', (_whose, storedSource, count) => {
  const history = addViewSnapshot(null, buildViewSession({ source: storedSource }), snapshot('1'))
  // A refused history is null, and ?? null turns the undefined from the optional chain into the
  // expected value.
  expect(stored(history)?.records.length ?? null).toBe(count)
})

test('a single session of the first version counts as one snapshot', () => {
  const session = buildViewSession({ source, savedAt: '2025-01-01T00:00:00.000Z' })
  expect(stored(session)!.records).toMatchObject([{ name: '原查看记录', savedAt: session.savedAt }])
  expect(stored({ ...session, version: 2 })).toBeNull()
  // This is a string that merely looks like JSON; after the round trip it is still a string, not
  // an object.
  expect(stored('{}')).toBeNull()
})

test('what else lies in the storage becomes harmless', () => {
  const session = {
    schema: 'tavik-view-session',
    version: 1,
    source,
    camera: { position: ['x', null, 3], fov: 500, projection: 'fisheye' },
    layers: [{ color: '#FFAA00', visible: 'no' }, { color: 'red' }, null],
    markups: [null, { id: 'a', type: 'arrow' }, { id: 'b', type: 'measurement' }, 'x'],
    namedViews: [null],
  }
  const history = stored({
    schema: 'tavik-view-session-history',
    version: 1,
    source,
    records: [{ thumbnail: 'https://example.com/track.png', session }],
  })!
  const [record] = history.records
  // The record had no name and gets a numbered one; a web address is not accepted as a thumbnail.
  expect(record).toMatchObject({ name: '查看快照 1', thumbnail: '' })
  // Unusable coordinates become 0 one by one while the 3 stays, the angle of 500 is held at 100,
  // and the unknown projection falls back.
  expect(record!.session.camera).toMatchObject({ position: [0, 0, 3], fov: 100, projection: 'perspective' })
  // The null layer is dropped. 'no' is not a boolean, so the layer counts as visible; 'red' is not
  // a hex colour and becomes empty, while the valid one is written in lower case.
  expect(record!.session.layers.map(({ color, visible }) => [color, visible])).toEqual([
    ['#ffaa00', true],
    ['', true],
  ])
  // The measurement is dropped along with null and the plain string, although it has an id and a
  // type.
  expect(record!.session.markups).toEqual([{ id: 'a', type: 'arrow' }])
  expect(record!.session.namedViews).toEqual([])
})
