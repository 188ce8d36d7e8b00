/*
 * Keeps named views of the open model in page storage and brings them back on request. Saving,
 * renaming and deleting read the stored history, derive a new one from it and write that back, so
 * no copy is held here between calls. The storage key comes from the open file, and without an
 * open model there is nothing to read or write. A successful write also refreshes the save and
 * restore buttons, so callers need not do it.
 */
import type { App } from '../app.ts'
import { setExpanded } from '../shell/core/element_state.ts'
import { pageStorage, readStoredText, removeStoredText, writeStoredText } from '../shell/core/storage.ts'
import { randomId } from './core/random_id.ts'
import { defaultSnapshotName, formatSnapshotTime } from './core/snapshot_texts.ts'
import {
  addViewSnapshot,
  mostSnapshots,
  readViewSessionHistory,
  removeSnapshotRecord,
  renameSnapshotRecord,
  type ViewSessionHistory,
  viewSessionStorageKey,
} from './core/view_session_format.ts'
import type { ViewSessionState } from './view_session.ts'

/**
 * A thumbnail fits inside this box and keeps the proportions of the canvas, so it may be smaller
 * than the box on one side.
 */
const thumbnailWidth = 320
const thumbnailHeight = 180
const thumbnailQuality = 0.68

/** Snapshots of the open file in the web view's storage; the file itself is never touched. */
export function createViewSnapshots(
  { ui, session, shell, navigation }: App,
  { captureViewSession, applyViewSession }: ViewSessionState,
) {
  // File info without a current model counts as no open file, so nothing is read or stored under
  // its key.
  const openFile = () => (session.loading.currentModel ? session.loading.openFileInfo : null)

  function loadViewSessionHistory(): ViewSessionHistory | null {
    const file = openFile()
    const text = file && readStoredText(pageStorage(), viewSessionStorageKey(file))
    if (!text) return null
    // Damaged text gives the same null as no text, and the next save then starts a new history.
    try {
      return readViewSessionHistory(JSON.parse(text), file)
    } catch {
      return null
    }
  }

  /** Without snapshots nothing stays in the storage. */
  function writeViewSessionHistory(
    history: ViewSessionHistory,
    { announceError = true }: { announceError?: boolean } = {},
  ): boolean {
    const file = openFile()
    if (!file) return false
    const key = viewSessionStorageKey(file)
    // An empty history removes the key, so deleting the last snapshot also comes through here.
    const written =
      history.records.length > 0
        ? writeStoredText(pageStorage(), key, JSON.stringify(history))
        : removeStoredText(pageStorage(), key)
    if (written) updateViewSessionButtons()
    else if (announceError) shell.showToast('本机存储空间不足，查看记录未保存', 5000)
    return written
  }

  function saveViewSnapshot({ announce = true }: { announce?: boolean } = {}): boolean {
    if (!openFile()) {
      if (announce) shell.showToast('请先打开3DM模型')
      return false
    }
    // Captured once, so that both attempts below store the same view under the same id and name.
    const captured = captureViewSession()
    const id = randomId('snapshot')
    const name = defaultSnapshotName(captured.savedAt)
    // The second attempt builds on this history again, not on the one with the picture, or the
    // snapshot would be added twice.
    const former = loadViewSessionHistory()
    const withPicture = addViewSnapshot(former, captured, {
      id,
      name,
      thumbnail: shell.captureViewSessionThumbnailSafely(),
    })
    // A storage that is full may still take the view without its picture.
    const saved =
      writeViewSessionHistory(withPicture, { announceError: false }) ||
      writeViewSessionHistory(addViewSnapshot(former, captured, { id, name, thumbnail: '' }), {
        announceError: announce,
      })
    if (!saved) return false
    // Counts what the storage holds now, read back after the write.
    const count = loadViewSessionHistory()?.records.length ?? 0
    if (announce) shell.showToast(`已保存“${name}” · ${count}/${mostSnapshots} 个本机快照`)
    return true
  }

  /** An unknown id stands for the newest snapshot. */
  function restoreViewSnapshot(id = ''): boolean {
    if (!openFile()) {
      shell.showToast('请先打开3DM模型')
      return false
    }
    const records = loadViewSessionHistory()?.records ?? []
    // The default empty id finds no record and so leads to the first one, which is the newest.
    const record = records.find((candidate) => candidate.id === id) ?? records[0]
    if (!record) {
      shell.showToast('当前模型没有可恢复的查看记录')
      // The restore button may still be enabled from an earlier reading of the storage.
      updateViewSessionButtons()
      return false
    }
    applyViewSession(record.session)
    shell.closeFloatingMenus()
    navigation.closeViewSessionHistoryPanel()
    shell.showToast(`已恢复“${record.name}” · ${formatSnapshotTime(record.savedAt)}`)
    return true
  }

  function renameViewSnapshot(id: string, name: string): boolean {
    const history = loadViewSessionHistory()
    if (!history || !writeViewSessionHistory(renameSnapshotRecord(history, id, name))) return false
    shell.showToast('查看快照已重命名')
    return true
  }

  function deleteViewSnapshot(id: string): boolean {
    const history = loadViewSessionHistory()
    const record = history?.records.find((candidate) => candidate.id === id)
    // Unlike restoring, an unknown id must not fall back to the newest snapshot here, or the wrong
    // one would be deleted.
    if (!history || !record) return false
    const question = `确定删除“${record.name}”吗？\n只删除本机查看快照，不会删除或修改3DM文件。`
    // The question comes first: a refusal skips the write and leaves the history as it was.
    if (!window.confirm(question) || !writeViewSessionHistory(removeSnapshotRecord(history, id))) return false
    shell.showToast('本机查看快照已删除')
    return true
  }

  /** Reads the whole stored value, which may be large. */
  function updateViewSessionButtons() {
    const records = loadViewSessionHistory()?.records ?? []
    const newest = records[0]
    ui.saveViewSessionButton.disabled = !openFile()
    ui.restoreViewSessionButton.disabled = !newest
    ui.restoreViewSessionButton.title = newest
      ? `打开 ${records.length} 个本机查看快照；最近保存于 ${formatSnapshotTime(newest.savedAt)}`
      : '当前模型还没有本机查看记录'
    // A disabled button must not go on announcing an open panel. Expanding it is left to others.
    if (!newest) setExpanded(ui.restoreViewSessionButton, false)
  }

  function captureViewSessionThumbnail(): string {
    const { width, height } = ui.canvas
    // Drawing from a canvas without area throws, and the scale below would divide by zero.
    if (width === 0 || height === 0) return ''
    // A canvas of 1600 × 1200 gives min(1, 0.2, 0.15) = 0.15 and a picture of 240 × 180. The 1
    // keeps small canvases from being enlarged.
    const scale = Math.min(1, thumbnailWidth / width, thumbnailHeight / height)
    // A very flat canvas could round down to nothing: 4000 × 5 scales by 0.08 to a height of 0.4,
    // which becomes 1.
    const small = Object.assign(document.createElement('canvas'), {
      width: Math.max(1, Math.floor(width * scale)),
      height: Math.max(1, Math.floor(height * scale)),
    })
    // JPEG has no transparency, so the small canvas needs none either.
    const pen = small.getContext('2d', { alpha: false })
    if (!pen) return ''
    pen.drawImage(ui.canvas, 0, 0, small.width, small.height)
    return small.toDataURL('image/jpeg', thumbnailQuality)
  }

  return {
    loadViewSessionHistory,
    saveViewSnapshot,
    restoreViewSnapshot,
    renameViewSnapshot,
    deleteViewSnapshot,
    updateViewSessionButtons,
    captureViewSessionThumbnail,
  }
}

export type ViewSnapshots = ReturnType<typeof createViewSnapshots>
