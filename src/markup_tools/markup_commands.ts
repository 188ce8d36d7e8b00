/*
 * Looks up the selection and edits or converts the single markup in it, or empties the whole list.
 * Editing and converting need exactly one selected markup and otherwise end in a toast. Records
 * change first and the layer is redrawn after, since the drawing is made from the records.
 */
import { offsetBesidePoint } from '../base/markup/markup_record.ts'
import { markupFontSizePx } from '../base/markup/size_scale.ts'
import type { MarkupPlaces } from '../mark_list/markup_places.ts'
import type { App, Module } from './app.ts'
import { convertMarkup, markupConversionOf } from './core/markup_conversion.ts'

/** What the buttons beside the selected markups do, and the one that clears them all. */
export function createMarkupCommands({ session, shell, markList, markupTools }: App, places: MarkupPlaces) {
  function onlySelected() {
    const selected = markList.selectedMarkups()
    return selected.length === 1 ? selected[0] : null
  }

  function editSelectedMarkup() {
    const markup = onlySelected()
    if (markup && markup.type !== 'arrow') markupTools.openMarkupTextDialog({ markup })
    else shell.showToast('请选择一个可编辑的文字、引线或测量结果')
  }

  function convertSelectedMarkup() {
    const markup = onlySelected()
    const conversion = markup && markupConversionOf(markup)
    if (!conversion) {
      shell.showToast('请选择一个本次添加的文字或注解点')
      return
    }
    // Taken from the old markup's font size and the present view, before that record is replaced.
    const textOffset = offsetBesidePoint('text', markupFontSizePx(markup), places.layerView())
    markList.replaceMarkup(markup, convertMarkup(markup, conversion, textOffset))
    markupTools.redrawMarkupLayer()
    shell.vibrate(18)
    shell.showToast(`已转为${conversion.resultLabel}（仅本次查看，源文件不变）`, 4200)
  }

  function clearAllMarkups() {
    // The removal runs only when replaceWork calls back; until then the list is untouched.
    shell.replaceWork('清空标记', ['标记和测量'], () => {
      markList.removeMarkups(session.markList.markupRecords)
      markupTools.redrawMarkupLayer()
      shell.showToast('截图标记已清空')
    })
  }

  return { editSelectedMarkup, convertSelectedMarkup, clearAllMarkups } satisfies Module
}
