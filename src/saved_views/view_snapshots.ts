/*
 * Keeps snapshots of how the open file is looked at, in the page's storage, and restores, renames
 * and deletes them. No list is held in memory: each operation reads the stored records anew for
 * the open file, newest first. Saving captures the session and a small picture, writes them, and
 * only then marks the markups as stored. Successful writes pass through one place that also
 * refreshes the buttons, while failed ones end in a toast. Restoring hands the recorded session to
 * the view session module, which puts the pieces back in their order.
 */
import type { FileFacts } from '../base/storage/file_facts.ts'
import { randomId } from '../base/storage/random_id.ts'
import { roomQuestion, storeWithRoom } from '../base/storage/room_question.ts'
import { defaultSnapshotName, formatSnapshotTime } from '../base/storage/snapshot_texts.ts'
import { pageStorage } from '../base/storage/storage.ts'
import type { NamedViewRecord } from '../base/view/named_view_record.ts'
import { setExpanded } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import {
  mostSnapshots,
  removeSnapshotRecord,
  renameSnapshotRecord,
  type ViewSessionHistory,
  type ViewSessionRecord,
} from './core/view_session_format.ts'
import { addSnapshot, changeSnapshot, readSnapshots } from './core/view_snapshot_store.ts'
import type { ViewSessionState } from './view_session.ts'

/**
 * Limits, not a fixed size: the picture keeps the proportions of the canvas and fits inside them.
 */
const thumbnailWidth = 320
const thumbnailHeight = 180
const thumbnailQuality = 0.68

/** Snapshots of the open file in the web view's storage; the file itself is never touched. */
export function createViewSnapshots(
  { ui, session, shell, display, savedViews, markList, navigation }: App,
  { captureViewSession, applyViewSession }: ViewSessionState,
) {
  // Null without a model, even if file facts are still set, so the callers need just one check.
  const openFile = () => (session.opened.currentModel ? session.opened.openFileInfo : null)

  function savedSnapshots(): readonly ViewSessionRecord[] {
    const file = openFile()
    return file ? readSnapshots(pageStorage(), file) : []
  }

  /** Named views last as long as the model is open, unless a snapshot took them along. */
  function hasUnsavedViews(views: readonly NamedViewRecord[] = session.savedViews.namedViews): boolean {
    if (views.length === 0) return false
    // The views may be spread over several snapshots; each has to be found in one of them. They
    // are compared as JSON text, so a view that was changed after saving counts as unsaved.
    const saved = savedSnapshots().flatMap((record) => record.session.namedViews.map(textOf))
    return !views.map(textOf).every((view) => saved.includes(view))
  }

  async function storeView(): Promise<boolean> {
    const file = openFile()
    if (!file) {
      shell.showToast('请先打开3DM模型')
      return false
    }
    return storeWithRoom(
      () => {
        // Those that must go to make room for one more. With a limit of 5 and 5 saved, the slice
        // from index 4 holds the oldest; with 4 saved it is empty.
        const leaving = savedSnapshots().slice(mostSnapshots - 1)
        return { leaving, leavingIds: leaving.map(({ id }) => id) }
      },
      ({ leaving }) =>
        shell.askUser(roomQuestion('查看快照', `${mostSnapshots} 个`, `“${leaving[0]!.name}”`)),
      () => saveView(file),
    )
  }

  // Works on the file that was open when saving began, which is why it is handed in.
  function saveView(file: FileFacts): boolean {
    const captured = captureViewSession()
    const name = defaultSnapshotName(captured.savedAt)
    const given = { id: randomId('snapshot'), name, thumbnail: captureThumbnail() }
    // A storage that is full may still take the view without its picture.
    const saved =
      addSnapshot(pageStorage(), file, captured, given) ||
      addSnapshot(pageStorage(), file, captured, { ...given, thumbnail: '' })
    if (!noteWritten(saved)) return false
    // Comes after the write is known to have succeeded; otherwise marks that were never stored
    // would count as saved.
    markList.noteStoredMarkups(captured.markups, 'snapshot')
    shell.showToast(`已保存“${name}” · ${savedSnapshots().length}/${mostSnapshots} 个本机快照`)
    return true
  }

  function noteWritten(written: boolean): boolean {
    if (written) updateViewSessionButtons()
    else shell.showToast('本机存储空间不足，查看记录未保存', 5000)
    return written
  }

  /** An unknown id stands for the newest snapshot. */
  function restoreViewSnapshot(id = '') {
    if (!openFile()) {
      shell.showToast('请先打开3DM模型')
      return
    }
    const records = savedSnapshots()
    // An empty list leaves this undefined, which is handled next.
    const record = records.find((candidate) => candidate.id === id) ?? records[0]
    if (!record) {
      shell.showToast('当前模型没有可恢复的查看记录')
      updateViewSessionButtons()
      return
    }
    shell.replaceWork('恢复快照', ['标记和测量', '命名视图'], () => {
      // The answer is empty when there is nothing to tell, and is otherwise added to the toast.
      const note = applyViewSession(record.session)
      shell.closeFloatingMenus()
      savedViews.closeViewSessionHistoryPanel()
      const done = `已恢复“${record.name}” · ${formatSnapshotTime(record.savedAt)}`
      shell.showToast(note ? `${done}；${note}` : done)
    })
  }

  function renameViewSnapshot(id: string, name: string): boolean {
    if (!changeSaved(id, (history) => renameSnapshotRecord(history, id, name))) return false
    shell.showToast('查看快照已重命名')
    return true
  }

  function deleteViewSnapshot(id: string): boolean {
    // Looked up first because the question needs the name; an id that is already gone ends here
    // without asking.
    const record = savedSnapshots().find((candidate) => candidate.id === id)
    if (!record) return false
    const question = `确定删除“${record.name}”吗？\n只删除本机查看快照，不会删除或修改3DM文件。`
    if (!window.confirm(question)) return false
    if (!changeSaved(id, (history) => removeSnapshotRecord(history, id))) return false
    // Must follow the removal, as it reads from storage what the remaining snapshots hold.
    noteMarkupsLeft()
    shell.showToast('本机查看快照已删除')
    return true
  }

  /** What only the deleted snapshot held is unsaved again. */
  function noteMarkupsLeft() {
    const held = new Set(savedSnapshots().flatMap((record) => record.session.markups.map(({ id }) => id)))
    // Keeps the marks that were stored before and are still held by some snapshot. If one snapshot
    // held a and b and the one left holds a, just a is passed on, and b counts as unsaved.
    const left = session.markList.markupRecords.filter(
      (markup) => markList.isMarkupStored(markup, 'snapshot') && held.has(markup.id),
    )
    markList.noteStoredMarkups(left, 'snapshot')
  }

  function changeSaved(id: string, change: (history: ViewSessionHistory) => ViewSessionHistory): boolean {
    const file = openFile()
    // Without an open file nothing is written and no toast is shown.
    return file !== null && noteWritten(changeSnapshot(pageStorage(), file, id, change))
  }

  /** Reads the whole stored value, which may be large. */
  function updateViewSessionButtons() {
    const records = savedSnapshots()
    const newest = records[0]
    ui.saveViewSessionButton.disabled = !openFile()
    // Snapshots of another version matter only when this one has none, so they are not asked for
    // otherwise.
    const offered = newest ? 0 : savedViews.offeredSnapshots().length
    ui.restoreViewSessionButton.disabled = !newest && offered === 0
    ui.restoreViewSessionButton.title = newest
      ? `打开 ${records.length} 个本机查看快照；最近保存于 ${formatSnapshotTime(newest.savedAt)}`
      : offered > 0
        ? `另一版本有 ${offered} 个查看快照`
        : '当前模型还没有本机查看记录'
    // A disabled button must not go on announcing an open panel.
    if (ui.restoreViewSessionButton.disabled) setExpanded(ui.restoreViewSessionButton, false)
  }

  /** From a fresh frame; empty when it failed. */
  function captureThumbnail(): string {
    try {
      navigation.endPointingOut()
      // With four views active no new main frame is drawn, and the picture is taken from the
      // canvas as it stands.
      if (!session.views.quadViewActive)
        display.renderMainFrame(session.views.activeCamera, display.isDynamicBoundsActive())
      // Read straight after drawing, in the same turn: a WebGL canvas may lose its content once
      // the browser has shown it.
      return smallPicture()
    } catch (error) {
      console.warn('The snapshot has no picture', error)
      return ''
    } finally {
      // Runs on every way out, failure included, so the screen is drawn again after the extra
      // frame.
      display.requestRedraw()
    }
  }

  function smallPicture(): string {
    const { width, height } = ui.canvas
    const isLost = session.shell.renderer.getContext().isContextLost()
    if (isLost || width === 0 || height === 0) return ''
    // The 1 keeps small canvases from being enlarged. A canvas of 1600 by 1200 gives the smaller
    // of 0.2 and 0.15, hence 240 by 180. A very flat one could round down to 0, so each side is at
    // least 1.
    const scale = Math.min(1, thumbnailWidth / width, thumbnailHeight / height)
    const small = Object.assign(document.createElement('canvas'), {
      width: Math.max(1, Math.floor(width * scale)),
      height: Math.max(1, Math.floor(height * scale)),
    })
    const pen = small.getContext('2d', { alpha: false })
    if (!pen) return ''
    pen.drawImage(ui.canvas, 0, 0, small.width, small.height)
    return small.toDataURL('image/jpeg', thumbnailQuality)
  }

  // Registered once, at creation; the count is worked out when asked for, from the named views of
  // that moment.
  shell.countAsWork({ 命名视图: () => hasUnsavedViews() })
  return {
    savedSnapshots,
    hasUnsavedViews,
    storeView,
    restoreViewSnapshot,
    renameViewSnapshot,
    deleteViewSnapshot,
    updateViewSessionButtons,
  } satisfies Module
}

const textOf = (view: NamedViewRecord) => JSON.stringify(view)

export type ViewSnapshots = ReturnType<typeof createViewSnapshots>
