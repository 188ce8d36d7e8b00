/*
 * Edits, converts, deletes or clears markups in the list that the whole session shares. Editing
 * and converting need exactly one selected markup and otherwise answer with a toast; deleting
 * takes any number. After changing the list, the commands redraw the layer themselves. Only
 * deletion is recorded for undo here.
 */
import { isMeasurement, offsetBesidePoint } from '../../base/markup/markup_record.ts'
import { markupFontSizePx } from '../../base/markup/size_scale.ts'
import type { App } from '../app.ts'
import { convertMarkup, markupConversionOf } from '../core/markup_conversion.ts'
import type { MarkupPlaces } from './markup_places.ts'

/** What the buttons beside the selected markups do, and the one that clears them all. */
export function createMarkupCommands({ session, shell, field, edit }: App, places: MarkupPlaces) {
  const state = session.field

  function onlySelected() {
    const selected = field.selectedMarkups()
    return selected.length === 1 ? selected[0] : null
  }

  function editSelectedMarkup() {
    const markup = onlySelected()
    if (markup && markup.type !== 'arrow') field.openMarkupTextDialog({ markup })
    else shell.showToast('请选择一个可编辑的文字、引线或测量结果')
  }

  function convertSelectedMarkup() {
    const markup = onlySelected()
    const conversion = markup && markupConversionOf(markup)
    if (!conversion) {
      shell.showToast('请选择一个本次添加的文字或注解点')
      return
    }
    const textOffset = offsetBesidePoint('text', markupFontSizePx(markup), places.layerView())
    // The converted record takes the slot of the old one, so the order of the list stays.
    state.markupRecords[state.markupRecords.indexOf(markup)] = convertMarkup(markup, conversion, textOffset)
    field.redrawMarkupLayer()
    shell.vibrate(18)
    shell.showToast(`已转为${conversion.resultLabel}（仅本次查看，源文件不变）`, 4200)
  }

  function deleteSelectedMarkups() {
    const selected = field.selectedMarkups()
    if (selected.length === 0) return
    // The view in which they point right is known as long as they are on the screen.
    field.claimMarks()
    const kind = selected.every(isMeasurement) ? '测量标注' : '截图标记'
    const counted = `${selected.length} 个${kind}`
    const ids = new Set(selected.map(({ id }) => id))
    // An issue or a snapshot may have brought them back, or taken them along.
    const present = () => state.markupRecords.filter(({ id }) => ids.has(id))
    // Answers whether the number of these marks on the page changed. Of two deleted marks with one
    // already back, undo goes from 1 to 2 and answers true; with both back it stays at 2 and
    // answers false.
    const change = (makeChange: () => void) => {
      const before = present().length
      makeChange()
      field.redrawMarkupLayer()
      return present().length !== before
    }
    let removed = selected
    const remove = () =>
      change(() => {
        // Taken anew on each redo, because the same ids may belong to other objects by then; the
        // next undo returns exactly these.
        removed = present()
        field.removeMarkups(removed)
      })
    const bringBack = () =>
      change(() => {
        field.returnMarkups(removed.filter(({ id }) => !field.findMarkup(id)))
        // Returned marks may wait in the list of unsaved issues instead, so the selection goes by
        // what is present now.
        field.selectMarkups(present().map(({ id }) => id))
      })
    remove()
    edit.recordSessionEdit({ label: `删除 ${counted}`, undo: bringBack, redo: remove, sparesModel: true })
    shell.showToast(`${selected.length > 1 ? `已删除 ${counted}` : `已删除选中的${kind}`}，可撤销`)
  }

  function clearAllMarkups() {
    shell.replaceWork('清空标记', ['标记和测量'], () => {
      field.removeMarkups(state.markupRecords)
      field.redrawMarkupLayer()
      shell.showToast('截图标记已清空')
    })
  }

  return { editSelectedMarkup, convertSelectedMarkup, deleteSelectedMarkups, clearAllMarkups }
}
