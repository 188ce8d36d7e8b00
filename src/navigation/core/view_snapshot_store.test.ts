/*
 * Checks in a text store that snapshots saved for one file under differing times are listed,
 * renamed and removed together. A source with time 0 sees those of both times.
 */
import { expect, test } from 'vitest'
import { createTextStore } from '../../../tests/support/text_store.ts'
import { buildViewSession, removeSnapshotRecord, renameSnapshotRecord } from './view_session_format.ts'
import { addSnapshot, changeSnapshot, readSnapshots } from './view_snapshot_store.ts'

const file = { name: '幕墙.3dm', size: 1200, lastModified: 5000 }
const newer = { ...file, lastModified: 6000 }
/** As the host app hands it over. */
const fromChat = { ...file, lastModified: 0 }

test('snapshots come back however the file is opened, and what changes holds for every way', () => {
  const store = createTextStore()
  const names = (source: typeof file) => readSnapshots(store, source).map(({ name }) => name)
  // The day goes into the saved time, by which the lists are sorted newest first: day 2 stands
  // before day 1.
  const save = (source: typeof file, name: string, day: number) =>
    addSnapshot(store, source, buildViewSession({ source, savedAt: `2026-09-0${day}T08:00:00.000Z` }), {
      id: name,
      name,
      thumbnail: '',
    })
  save(file, '一', 1)
  save(newer, '二', 2)
  save({ ...file, name: '楼梯.3dm' }, '别的', 3)
  expect(names(fromChat)).toEqual(['二', '一'])
  save(fromChat, '三', 3)
  expect([names(fromChat), names(file), names(newer)]).toEqual([
    ['三', '二', '一'],
    ['三', '一'],
    ['三', '二'],
  ])

  // The change goes in by one time and is read back by another. At the end 三 is gone, so its
  // change function is not run and the answer is false.
  changeSnapshot(store, fromChat, '一', (history) => renameSnapshotRecord(history, '一', '大厅'))
  changeSnapshot(store, newer, '三', (history) => removeSnapshotRecord(history, '三'))
  expect([names(fromChat), names(file)]).toEqual([['二', '大厅'], ['大厅']])
  expect(changeSnapshot(store, file, '三', (history) => history)).toBe(false)
})
