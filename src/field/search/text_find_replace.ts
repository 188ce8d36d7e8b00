/*
 * Searches the texts of the open model, lists and locates the matches, and replaces them with one
 * step of undo. Searches read the texts afresh through `listMatches`, which fills the list and
 * leaves the status line to its callers. Replacing and undoing make a plan first and hand it to
 * `carryOut`, the one place that changes the model. The handlers share a search position, the
 * located match and the last replacement, and they update these only after `carryOut` has
 * succeeded. Listeners are attached by `createTextFindReplace`, so it has to run before the dialog
 * reacts to anything.
 */
import { isShown, setExpanded, setShown } from '../../page/elements/element_state.ts'
import { button, element } from '../../page/elements/make_element.ts'
import type { TextChange, TextRecord } from '../../session_edit/labels/text_replace_host.ts'
import type { App, Module } from '../app.ts'
import {
  type FoundTexts,
  findNextTextMatch,
  findTextMatches,
  isRefused,
  mostListed,
  mostRecords,
  type Refusal,
  type TextCursor,
  type TextMatch,
  type TextSearch,
} from '../core/text_match.ts'
import {
  planReplaceAll,
  planReplaceCurrent,
  planTextUndo,
  type ReplacePlan,
} from '../core/text_replace_plans.ts'
import { lowerCover, raiseCover } from './lowered_cover.ts'

/**
 * Keeps the list and query that the matches came from, because `recordIndex` counts within exactly
 * this list, which may lack the hidden texts.
 */
interface FoundInModel extends FoundTexts {
  readonly records: readonly TextRecord[]
  readonly search: TextSearch
}

type StatusKind = 'neutral' | 'info' | 'success' | 'warning'

const firstStatus = '打开模型后输入要查找的文字或编号。'
const resultsHint = '匹配结果会显示在这里，轻点结果即可定位。'
const nothingTyped = '请输入要查找的文字或编号。'
const nothingFound = '没有找到匹配文字。'
const onlyShownSearched = '只查找了当前显示的文字。'
const typedHint = '输入完成后点击“查找下一个”或“全选匹配项”。'

/** The dialog that finds texts of the open model, steps through them and replaces them for this viewing. */
export function createTextFindReplaceDialog({ ui, shell, edit }: App) {
  // Where the next search goes on. It outlives `currentMatch`: after a single replacement there is
  // no match to replace, but the position stays.
  let cursor: TextCursor | null = null
  /** The match that was located last. */
  let currentMatch: TextMatch | null = null
  /** The last replacement, which alone can be taken back. */
  let lastReplacement: readonly TextChange[] | null = null
  /** Replacements that were not taken back. */
  let replacementCount = 0

  function createTextFindReplace() {
    const onClick = (button: HTMLElement, run: () => void) => button.addEventListener('click', run)
    // Wrapped so that the click event isn't taken for the `query` parameter.
    onClick(ui.textFindReplaceButton, () => openTextFindReplace())
    onClick(ui.closeTextFindReplaceButton, closeTextFindReplace)
    onClick(ui.dismissTextFindReplace, closeTextFindReplace)
    onClick(ui.textFindNextButton, findNext)
    onClick(ui.textFindSelectAllButton, selectAll)
    onClick(ui.textReplaceCurrentButton, replaceCurrent)
    onClick(ui.textReplaceAllButton, replaceAll)
    onClick(ui.textFindUndoButton, undoReplacement)
    shell.wireDialogKeys(ui.textFindReplaceDialog, closeTextFindReplace)
    ui.textFindInput.addEventListener('input', () => {
      forgetMatch()
      showPlaceholder()
      showStatus([typedHint], 'neutral')
    })
    ui.textFindInput.addEventListener('keydown', (event) => {
      // While an input method is composing, Enter confirms the characters and must not start a
      // search.
      if (event.key !== 'Enter' || event.isComposing) return
      event.preventDefault()
      findNext()
    })
    for (const option of [ui.textFindMatchCase, ui.textFindWholeWord]) {
      option.addEventListener('change', () => {
        forgetMatch()
        refreshResults()
      })
    }
  }

  function openTextFindReplace(query = ui.textFindInput.value) {
    // Has to be compared before the field is overwritten. Setting the value from code fires no
    // input event, so the old match would otherwise survive a new query.
    if (query !== ui.textFindInput.value) forgetMatch()
    ui.textFindInput.value = query
    raiseCover(ui.textFindReplaceDialog)
    setShown(ui.textFindReplaceDialog, true)
    setExpanded(ui.textFindReplaceButton, true)
    refreshResults()
    ui.textFindInput.focus()
  }

  // Only hides the dialog: query, located match and undo are still there when it opens again.
  function closeTextFindReplace() {
    setShown(ui.textFindReplaceDialog, false)
    setExpanded(ui.textFindReplaceButton, false)
  }

  // Clears the dialog's own state and doesn't put replaced texts back. With the count at 0 they no
  // longer count as work.
  function resetTextFindReplace() {
    forgetMatch()
    keepReplacement(null)
    replacementCount = 0
    for (const input of [ui.textFindInput, ui.textReplaceInput]) input.value = ''
    for (const option of [ui.textFindMatchCase, ui.textFindWholeWord]) option.checked = false
    showPlaceholder()
    showStatus([firstStatus], 'neutral')
    closeTextFindReplace()
  }

  function forgetMatch() {
    cursor = null
    currentMatch = null
  }

  // Later writes to `lastReplacement` go through here, so that the undo button is enabled exactly
  // when there is something to take back.
  function keepReplacement(changes: readonly TextChange[] | null) {
    lastReplacement = changes
    ui.textFindUndoButton.disabled = changes === null
  }

  function readSearch(): TextSearch {
    return {
      query: ui.textFindInput.value.trim(),
      caseSensitive: ui.textFindMatchCase.checked,
      wholeWord: ui.textFindWholeWord.checked,
    }
  }

  /** Where a file has more texts than one search looks through, hiding layers or objects makes them fewer. */
  function searchedTexts(): { records: readonly TextRecord[]; leftOut: string } {
    const texts = edit.listTextRecords()
    // Hidden texts are left out only when the whole list is too long. The shown ones may still be
    // too many, which `findTextMatches` then refuses.
    if (texts.length <= mostRecords) return { records: texts, leftOut: '' }
    const records = texts.filter(({ hidden }) => !hidden)
    return { records, leftOut: records.length < texts.length ? onlyShownSearched : '' }
  }

  /** Looks through the texts as they are now and lists the matches, or answers why there are none. */
  function listMatches(): FoundInModel | Refusal {
    const search = readSearch()
    const { records, leftOut } = searchedTexts()
    const found = search.query ? findTextMatches(records, search) : { refusal: nothingTyped }
    // No match becomes a refusal too, so whoever gets past `isRefused` has at least one match.
    const result = isRefused(found) || found.matchCount > 0 ? found : { refusal: nothingFound + leftOut }
    if (isRefused(result)) {
      showPlaceholder()
      return result
    }
    const rows = resultRows(result, records)
    ui.textFindReplaceResults.replaceChildren(...rows)
    ui.textFindReplaceResultCount.textContent = `${result.matchCount} 处 · ${result.recordIds.length} 个对象`
    showCurrentRow()
    return { ...result, notice: result.notice + leftOut, records, search }
  }

  function refreshResults() {
    const found = listMatches()
    if (isRefused(found)) showStatus([found.refusal], 'neutral')
    else {
      const count = `找到 ${found.matchCount} 处，涉及 ${found.recordIds.length} 个对象。`
      showStatus([count, found.notice], 'info')
    }
  }

  /** One row for each text, however often it matches. Texts and layer names come from the file and go in as text. */
  function resultRows({ matches, notice }: FoundTexts, records: readonly TextRecord[]): HTMLElement[] {
    // Compares with the match before, so it relies on matches of one text standing together:
    // record indices 0, 0, 3 give rows for 0 and 3. The first match has none before it and always
    // passes.
    const isFirst = ({ recordIndex }: TextMatch, at: number) => matches[at - 1]?.recordIndex !== recordIndex
    return matches.filter(isFirst).map((first) => {
      const { text, kind, layerName, editable } = records[first.recordIndex]!
      const count = matches.filter(({ recordIndex }) => recordIndex === first.recordIndex).length
      const facts = [
        `${count} 处`,
        kind === 'textdot' ? '注解点' : '文字',
        layerName && `图层：${layerName}`,
        editable ? '' : '不可替换',
      ]
      const row = button('', () => locate(first, [notice]))
      row.className = 'text-find-result'
      // The id ties the row to its text; `showCurrentRow` finds the row by it.
      row.value = first.id
      row.append(
        element('strong', { textContent: text }),
        element('small', { textContent: facts.filter(Boolean).join(' · ') }),
      )
      return row
    })
  }

  /** Of many rows with the same text one is where the view is. It leads the list, which a lowered dialog shows little of. */
  function showCurrentRow() {
    const list = ui.textFindReplaceResults
    for (const row of list.querySelectorAll('button')) {
      const isCurrent = row.value === currentMatch?.id
      row.ariaCurrent = isCurrent ? 'true' : null
      // Scrolls by the distance between the two top edges: a row at 260 in a list at 100 adds 160,
      // which brings the row to the top of the list as far as it can scroll.
      if (isCurrent) list.scrollTop += row.getBoundingClientRect().top - list.getBoundingClientRect().top
    }
  }

  function locate(match: TextMatch, notices: readonly string[]) {
    // Set before the model answers and kept if locating fails, so the next search moves on instead
    // of trying the same text again.
    cursor = currentMatch = match
    showCurrentRow()
    makeRoomForModel()
    const answer = edit.locateTextRecord(match.id)
    if (!answer.ok) warn('定位未完成。', answer.notice, ...notices)
    else showStatus([answer.notice, ...notices], notices.some(Boolean) ? 'info' : 'success')
  }

  /** Dialog and panel lie over the middle of the view. They sink until only the step to the next match is left. */
  function makeRoomForModel() {
    // A focused text field would keep the keyboard open.
    ui.textFindNextButton.focus()
    lowerCover(ui.textFindReplaceDialog, ui.textFindNextButton.parentElement!)
    lowerCover(ui.fieldPanel)
  }

  function findNext() {
    const found = listMatches()
    if (isRefused(found)) {
      warn(found.refusal)
      return
    }
    // Can't be null: `listMatches` has just found a match with the same records and search.
    const next = findNextTextMatch(found.records, found.search, cursor)!
    locate(next.match, [next.wrapped ? '已从第一处匹配继续查找。' : '', found.notice])
  }

  function selectAll() {
    const found = listMatches()
    if (isRefused(found)) {
      warn(found.refusal)
      return
    }
    const { recordIds, notice } = found
    // The limit is on text objects, not matches: a text that matches three times counts once.
    if (recordIds.length > mostListed) {
      warn(
        `共有 ${recordIds.length} 个文字对象匹配，超过单次全选上限 ${mostListed} 个；请先按图层或选择范围分批处理。`,
      )
      return
    }
    makeRoomForModel()
    const answer = edit.selectTextRecords(recordIds)
    if (!answer.ok) warn('全选未完成。', answer.notice, notice)
    else {
      const count = answer.selectedCount ?? recordIds.length
      showStatus([`已选择 ${count} 个匹配对象。`, answer.notice, notice], 'success')
    }
  }

  /** Null for a text that can't stand in a label, which the user is told. */
  function readReplacement(): string | null {
    const replacement = ui.textReplaceInput.value
    // Refuses outer spaces instead of trimming them, since the user should see exactly what will
    // be written. Spaces inside are fine.
    if (replacement && replacement === replacement.trim()) return replacement
    warn(replacement ? '替换内容的开头和结尾不能有空格或换行。' : '替换内容不能为空。')
    return null
  }

  function replaceCurrent() {
    const match = currentMatch
    if (!match) {
      warn('请先使用“查找下一个”或轻点一个查找结果。')
      return
    }
    const replacement = readReplacement()
    if (replacement === null) return
    const plan = planReplaceCurrent(edit.listTextRecords(), match, replacement)
    if (!carryOut(plan, '已完成 1 处会话内替换。')) return
    replacementCount++
    // The search goes on behind the new text, which may hold what was searched for.
    currentMatch = null
    // Points at the last character of the new text: a match at 4 replaced by three characters
    // gives 4 + 3 - 1 = 6. Left at 4, the search could find the query again inside its own
    // replacement.
    cursor = { recordIndex: match.recordIndex, start: match.start + replacement.length - 1 }
  }

  function replaceAll() {
    const replacement = readReplacement()
    if (replacement === null) return
    const search = readSearch()
    const { records, leftOut } = searchedTexts()
    const plan = search.query ? planReplaceAll(records, search, replacement) : { refusal: nothingTyped }
    // A refused plan skips the question and goes on to `carryOut`, which shows the reason. The
    // question also says when hidden texts are left out.
    if (!isRefused(plan) && !edit.confirmTextReplacement(plan.preview + leftOut)) {
      showStatus(['已取消全部替换。', plan.preview], 'neutral')
      return
    }
    const done = isRefused(plan) ? '' : `已完成 ${plan.changedCount} 处会话内替换。`
    if (!carryOut(plan, done)) return
    // One confirmed run counts once, however many places it changes, because one undo takes it all
    // back.
    replacementCount++
    forgetMatch()
  }

  function undoReplacement() {
    if (!lastReplacement) return
    const plan = planTextUndo(edit.listTextRecords(), lastReplacement)
    // The message is built before `carryOut` runs, which overwrites `lastReplacement`.
    if (!carryOut(plan, `已撤销 ${lastReplacement.length} 个文字对象的上次替换。`)) return
    // `carryOut` has just stored the undo itself as the last replacement. Without clearing it, a
    // second click would bring the replaced texts back.
    keepReplacement(null)
    replacementCount--
    forgetMatch()
  }

  /** False when the plan or the model refuses; the texts are then as before, and the last replacement can be taken back. */
  function carryOut(plan: ReplacePlan | Refusal, done: string): boolean {
    if (isRefused(plan)) {
      warn(plan.refusal)
      return false
    }
    const answer = edit.replaceTexts(plan.changes)
    if (!answer.ok) {
      warn('修改未应用。', answer.notice)
      return false
    }
    keepReplacement(plan.changes)
    // Called for the refreshed list alone. A refusal is normal here, as after replacing every
    // match, and the success status follows.
    listMatches()
    showStatus([done, answer.notice, plan.notice], 'success')
    shell.showToast(done)
    return true
  }

  function showPlaceholder() {
    ui.textFindReplaceResults.replaceChildren(element('p', { textContent: resultsHint }))
    ui.textFindReplaceResultCount.textContent = '0 项'
  }

  function showStatus(parts: readonly string[], kind: StatusKind): string {
    // Empty parts drop out, and a notice that both the model and the search give appears once.
    const text = [...new Set(parts.filter(Boolean))].join(' ')
    ui.textFindReplaceStatus.textContent = text
    ui.textFindReplaceStatus.dataset['state'] = kind
    return text
  }

  function warn(...parts: string[]) {
    shell.showToast(showStatus(parts, 'warning'))
  }

  // The count is read when asked, not now. After two replacements and one undo it is 1, so there
  // is still work to lose.
  shell.countAsWork({ 模型修改: () => replacementCount > 0 })
  return {
    createTextFindReplace,
    openTextFindReplace,
    closeTextFindReplace,
    resetTextFindReplace,
    isTextFindReplaceOpen: () => isShown(ui.textFindReplaceDialog),
  } satisfies Module
}
