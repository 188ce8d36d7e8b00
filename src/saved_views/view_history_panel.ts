/*
 * Shows the snapshots of the open file in a panel that is redrawn from storage after each change
 * instead of being patched. Opening first checks that there is a model and something to list,
 * closes the other panels, and then shows and fills this one. The buttons of a row call the
 * snapshot store and redraw the list when the store reports success. Which row is being renamed is
 * not kept anywhere: it travels as an argument of the redraw, so a redraw without an id ends the
 * editing.
 */
import { formatSnapshotTime } from '../base/storage/snapshot_texts.ts'
import { focusOpener, isShown, setExpanded, setShown } from '../page/elements/element_state.ts'
import { button, element } from '../page/elements/make_element.ts'
import type { App, Module } from './app.ts'
import { mostSnapshots, type ViewSessionRecord } from './core/view_session_format.ts'
import type { VersionViews } from './version_views.ts'
import type { ViewSnapshots } from './view_snapshots.ts'

/** The list of the open file's snapshots, where they are restored, renamed and deleted. */
export function createViewHistoryPanel(
  { ui, session, shell, notices, planeTools, savedViews }: App,
  snapshots: ViewSnapshots,
  { offeredSnapshots, snapshotOfferRows, settleViews }: VersionViews,
) {
  function openViewSessionHistoryPanel() {
    if (!session.opened.currentModel) {
      shell.showToast('请先打开3DM模型')
      return
    }
    // Snapshots offered from another version are enough to open the panel, even when the open file
    // has none of its own.
    if (snapshots.savedSnapshots().length === 0 && offeredSnapshots().length === 0) {
      shell.showToast('当前模型还没有本机查看记录')
      return
    }
    notices.tell('sheetOpened', 'views')
    shell.closeFloatingMenus()
    planeTools.closeSectionPanel()
    savedViews.closeNamedViewsPanel()
    planeTools.closeWorkplanePanel()
    // Has to come before the list is drawn, since drawing returns at once while the panel is
    // hidden.
    setShown(ui.viewSessionHistoryPanel, true)
    setExpanded(ui.restoreViewSessionButton, true)
    renderViewSessionHistory()
  }

  function closeViewSessionHistoryPanel({ restoreFocus = false }: { restoreFocus?: boolean } = {}) {
    setShown(ui.viewSessionHistoryPanel, false)
    setExpanded(ui.restoreViewSessionButton, false)
    if (restoreFocus) focusOpener(ui.restoreViewSessionButton)
  }

  /** The snapshot of `editingId` shows its name in a field. */
  function renderViewSessionHistory(editingId = '') {
    // Callers need not know whether the panel is open: saving a snapshot asks for a redraw either
    // way.
    if (!isShown(ui.viewSessionHistoryPanel)) return
    const records = snapshots.savedSnapshots()
    const newest = records[0]
    ui.viewSessionHistoryStatus.textContent = newest
      ? `本机快照 ${records.length}/${mostSnapshots} · 最近 ${formatSnapshotTime(newest.savedAt)}`
      : '当前模型暂无快照 · 最多保留 5 个'
    const empty = element('li', {
      className: 'view-session-history-empty',
      textContent: '请先在“视图”菜单点击“保存查看”，建立第一个时间点。',
    })
    // Without records this is an empty array, and the hint is put in its place below.
    const rows = records.map((record) => createRow(record, record.id === editingId))
    ui.viewSessionHistoryList.replaceChildren(
      ...snapshotOfferRows(renderViewSessionHistory),
      ...(newest ? rows : [empty]),
    )
  }

  function createRow(record: ViewSessionRecord, editing: boolean): HTMLElement {
    const { layers, markups } = record.session
    const row = element('li', { className: 'view-session-history-row' })
    const texts = element('div', { className: 'view-session-copy' })
    const actions = element('div', { className: 'view-session-actions' })
    const facts = `${formatSnapshotTime(record.savedAt)} · ${layers.length} 个图层状态 · ${markups.length} 条标记`
    if (editing) {
      const field = createNameField(record)
      texts.append(field)
      actions.append(
        button('保存名称', () => saveName(record.id, field)),
        button('取消', () => renderViewSessionHistory()),
      )
    } else {
      texts.append(element('strong', { textContent: record.name, title: record.name }))
      actions.append(
        button('恢复', () => snapshots.restoreViewSnapshot(record.id)),
        button('重命名', () => renderViewSessionHistory(record.id)),
        Object.assign(
          button('删除', () => deleteRecord(record.id)),
          { className: 'view-session-delete' },
        ),
      )
    }
    texts.append(element('span', { textContent: facts }))
    row.append(createThumbnail(record.thumbnail), texts, actions)
    return row
  }

  function createNameField(record: ViewSessionRecord): HTMLInputElement {
    const field = element('input', { type: 'text', maxLength: 60, value: record.name })
    field.setAttribute('aria-label', '查看快照名称')
    field.addEventListener('keydown', (event) => {
      // While an input method is composing, Enter and Escape belong to it. Without this check, the
      // Enter that accepts a Chinese word would already save the half-typed name.
      if (event.isComposing) return
      if (event.key === 'Enter') saveName(record.id, field)
      if (event.key === 'Escape') renderViewSessionHistory()
    })
    // The field is not in the document yet: its row is attached after this method returns, and a
    // detached element cannot take focus. The next frame comes after that.
    requestAnimationFrame(() => {
      field.focus()
      field.select()
    })
    return field
  }

  function saveName(id: string, field: HTMLInputElement) {
    // A name of blanks counts as empty. The row stays in editing, so the user can go on typing.
    if (field.value.trim() === '') {
      shell.showToast('请输入快照名称')
      field.focus()
      return
    }
    // After a failed rename the list is not redrawn, which keeps the field and the typed text.
    if (snapshots.renameViewSnapshot(id, field.value)) renderViewSessionHistory()
  }

  function deleteRecord(id: string) {
    if (snapshots.deleteViewSnapshot(id)) renderViewSessionHistory()
  }

  async function saveViewSnapshot() {
    // False covers both a missing model and a snapshot that was not stored; in either case nothing
    // is settled or redrawn.
    if (!(await snapshots.storeView())) return
    settleViews()
    renderViewSessionHistory()
  }

  return { openViewSessionHistoryPanel, closeViewSessionHistoryPanel, saveViewSnapshot } satisfies Module
}

function createThumbnail(address: string): HTMLElement {
  const frame = element('div', { className: 'view-session-thumbnail' })
  // An empty address is how a snapshot without a picture is stored, so it gets a text instead of a
  // broken image.
  if (address) frame.append(element('img', { loading: 'lazy', draggable: false, alt: '', src: address }))
  else frame.textContent = '无缩略图'
  return frame
}
