import { isMeasurement } from '../../base/markup/markup_record.ts'
import type { HistoryEntry } from '../../session_edit/records.ts'
import type { App, Module } from '../app.ts'

/** Deleting marks is a step of the history; what comes back with it goes where it belongs by then. */
export function createMarksDeletion({ session, shell, markList, markupTools, field, edit }: App) {
  const state = session.markList

  function deleteSelectedMarkups() {
    const selected = markList.selectedMarkups()
    if (selected.length === 0) return
    // The view in which they point right is known as long as they are on the screen.
    field.claimMarks()
    const kind = selected.every(isMeasurement) ? '测量标注' : '截图标记'
    const counted = `${selected.length} 个${kind}`
    const ids = new Set(selected.map(({ id }) => id))
    // An issue or a snapshot may have brought them back, or taken them along.
    const present = () => state.markupRecords.filter(({ id }) => ids.has(id))
    const change = (makeChange: () => void) => {
      const before = present().length
      makeChange()
      markupTools.redrawMarkupLayer()
      return present().length !== before
    }
    let removed = selected
    const remove = () => change(() => markList.removeMarkups(present()))
    const bringBack = () =>
      change(() => {
        field.returnMarkups(removed.filter(({ id }) => !markList.findMarkup(id)))
        markList.selectMarkups(present().map(({ id }) => id))
      })
    const entry: HistoryEntry = {
      label: `删除 ${counted}`,
      undo: bringBack,
      redo: remove,
      keepFor(wayBack) {
        if (wayBack === 'undo') removed = present()
      },
      sparesModel: true,
    }
    if (edit.performEdit(entry)) return
    shell.showToast(`${selected.length > 1 ? `已删除 ${counted}` : `已删除选中的${kind}`}，可撤销`)
  }

  return { deleteSelectedMarkups } satisfies Module
}
