/*
 * Runs the snapshot store against a test store whose raw texts can be inspected, so the tests
 * check the lists read back as well as the number of keys in use. Each test starts with a store of
 * its own, and the steps within a test build on each other.
 */
import { expect, test } from 'vitest'
import { createTextStore } from '../../../tests/support/text_store.ts'
import {
  addViewSnapshot,
  buildViewSession,
  removeSnapshotRecord,
  renameSnapshotRecord,
  viewSessionStorageKey,
} from './view_session_format.ts'
import {
  addSnapshot,
  addSnapshotsOfOtherVersions,
  changeSnapshot,
  readSnapshots,
  snapshotsOfOtherVersions,
} from './view_snapshot_store.ts'

/**
 * The same size under a copy number and another time: the key made from each differs, yet both
 * must count as one file.
 */
const file = { name: '幕墙.3dm', size: 1200, lastModified: 5000 }
const copy = { name: '幕墙(1).3dm', size: 1200, lastModified: 0 }

const given = (name: string) => ({ id: name, name, thumbnail: '' })
/**
 * The day goes behind a fixed 0, so it has to be a single digit.
 */
const savedOn = (day: number, source = file) =>
  buildViewSession({ source, savedAt: `2026-09-0${day}T08:00:00.000Z` })

test('the snapshots of a file come back with every copy of it, and one history goes on for all', () => {
  const store = createTextStore()
  const names = (source: typeof file) => readSnapshots(store, source).map(({ name }) => name)
  addSnapshot(store, file, savedOn(1), given('一'))
  addSnapshot(store, copy, savedOn(2, copy), given('二'))
  // The second snapshot joins the history found for the first, so the copy gets no key of its own.
  expect([...store.texts.keys()]).toEqual([viewSessionStorageKey(file)])
  expect([names(file), names(copy)]).toEqual([
    ['二', '一'],
    ['二', '一'],
  ])
  // Each of these still shares the name or the size with the stored text, so it is parsed, and the
  // comparison of sources turns it away.
  for (const other of [{ size: 1300 }, { name: '幕墙节点.3dm' }])
    expect(names({ ...file, ...other })).toEqual([])

  changeSnapshot(store, copy, '一', (history) => renameSnapshotRecord(history, '一', '大厅'))
  changeSnapshot(store, file, '二', (history) => removeSnapshotRecord(history, '二'))
  expect(names(copy)).toEqual(['大厅'])
  // Snapshot 二 is gone, so no history holds it and nothing is written.
  expect(changeSnapshot(store, file, '二', (history) => history)).toBe(false)
  changeSnapshot(store, file, '一', (history) => removeSnapshotRecord(history, '一'))
  expect(store.texts.size).toBe(0)
})

test('histories that an earlier version made for each time of a file are one list', () => {
  // Written past addSnapshot, which would have put both into one history.
  const historyOf = (source: typeof file, day: number) =>
    [
      viewSessionStorageKey(source),
      JSON.stringify(addViewSnapshot(null, savedOn(day, source), given(`${day}`))),
    ] as const
  const store = createTextStore(
    Object.fromEntries([historyOf(file, 1), historyOf({ ...file, lastModified: 6 }, 2)]),
  )
  expect(readSnapshots(store, file).map(({ name }) => name)).toEqual(['2', '1'])
  addSnapshot(store, file, savedOn(3), given('3'))
  // Snapshot 3 goes into one of the two histories; no third key appears.
  expect(store.texts.size).toBe(2)
  expect(readSnapshots(store, copy).map(({ name }) => name)).toEqual(['3', '2', '1'])
  changeSnapshot(store, copy, '2', (history) => removeSnapshotRecord(history, '2'))
  expect(readSnapshots(store, copy).map(({ name }) => name)).toEqual(['3', '1'])
})

test('a damaged history is left where it lies', () => {
  const key = viewSessionStorageKey(file)
  const store = createTextStore({ [key]: '{"schema":' })
  addSnapshot(store, file, savedOn(1), given('一'))
  expect(store.texts.get(key)).toBe('{"schema":')
  expect(readSnapshots(store, file)).toHaveLength(1)
})

test('snapshots of other versions are offered, and come in at their time', () => {
  const store = createTextStore()
  const [former, next] = [file, { ...file, size: 1300, lastModified: 6000 }]
  addSnapshot(store, former, savedOn(1, former), given('一'))
  addSnapshot(store, former, savedOn(3, former), given('三'))
  addSnapshot(store, next, savedOn(2, next), given('二'))
  expect(snapshotsOfOtherVersions(store, { name: 'x.3dm', size: 1200, lastModified: 5000 })).toHaveLength(2)
  // Under a foreign name, one millisecond of difference is enough to offer nothing.
  expect(snapshotsOfOtherVersions(store, { name: 'x.3dm', size: 1200, lastModified: 5001 })).toEqual([])
  // With a time of 0 the equal size is enough, even under a foreign name.
  const fromHost = { name: '0815.3dm', size: 1200, lastModified: 0 }
  expect(snapshotsOfOtherVersions(store, fromHost)).toHaveLength(2)
  const offers = snapshotsOfOtherVersions(store, next)
  expect(offers.map(({ id, file: { size } }) => [id, size])).toEqual([
    ['三', 1200],
    ['一', 1200],
  ])
  addSnapshotsOfOtherVersions(
    store,
    next,
    offers.map(({ item }) => item),
  )
  // Taken snapshots get the source of the new file, or reading would filter them out; the former
  // file keeps its own.
  expect(readSnapshots(store, next).map(({ id }) => id)).toEqual(['三', '二', '一'])
  expect(readSnapshots(store, former)).toHaveLength(2)
})
