import { isReplaced } from '../../base/model/object_data.ts'
import { button, element } from '../../page/elements/make_element.ts'
import type { App, Module } from '../app.ts'
import { searchPattern } from '../core/text_match.ts'
import { reveal } from '../selected_component.ts'
import { createComponentSearch, type FieldSearchResult } from './component_search.ts'
import { lowerCover, raiseCover } from './lowered_cover.ts'
import { createSearchIndex } from './search_index.ts'

const searchHint = '模型打开后，可搜索对象名、图层名和自定义属性。'
const stillLooking = '板号索引正在建立，稍后自动列出结果…'
const nothingFound = '没有找到。请检查板号是否写在对象名、图层名、UserText或附近文字中。'

/** The panel for work on site: search, filters, markups, issues and pictures. */
export function createFieldPanel(app: App) {
  const { ui, session, shell, display, opened, layerTools, selection, field, edit } = app
  const { scheduleSearchIndexBuild, renumberMoved, cancelSearchIndexBuild, isIndexPending } =
    createSearchIndex(app, searchAgain)
  const { searchFieldComponents } = createComponentSearch(app)
  const filters = () => [ui.floorFilter, ui.areaFilter, ui.elevationFilter]
  /** A search that a large model answered by names and layers alone, before its index stood. */
  let earlySearch = ''

  function openFieldPanel() {
    shell.closeFloatingMenus()
    edit.setTransformPanelVisible(false)
    shell.closeSidePanels()
    shell.closeLayersAndFieldPanels()
    raiseCover(ui.fieldPanel)
    ui.fieldPanel.classList.add('open')
    scrollToTop()
    selection.renderSelectionDetails()
  }

  function runFieldSearch() {
    if (isIndexPending() && !session.field.searchIndexNoticeShown) {
      session.field.searchIndexNoticeShown = true
      shell.showToast('大模型现场索引正在后台建立，当前先使用名称与图层基础搜索')
    }
    // The keyboard would lie over the results.
    ui.boardSearch.blur()
    raiseCover(ui.fieldPanel)
    const typed = ui.boardSearch.value.trim()
    const results = listResults(typed)
    earlySearch = isIndexPending() ? typed : ''
    if (results.length === 1) showResult(results[0]!, ui.selectedDetails)
  }

  function listResults(typed: string): readonly FieldSearchResult[] {
    const { results, count } = searchFieldComponents(typed)
    const rows = results.length > 0 ? results.map(resultButton) : leadToTexts(typed)
    const isCut = count > results.length
    if (isCut) rows.push(hint(`共找到 ${count} 个，仅列出前 ${results.length} 个；请输入更完整的板号。`))
    ui.searchResults.replaceChildren(...rows)
    return results
  }

  /** Now that the index stands. The user may be doing something else by now: what is selected and seen stays. */
  function searchAgain() {
    if (earlySearch) listResults(earlySearch)
    earlySearch = ''
  }

  /** What stands in a drawing is no component, and has a search of its own. */
  function leadToTexts(typed: string): HTMLElement[] {
    const nothing = [hint(typed && isIndexPending() ? stillLooking : nothingFound)]
    if (!typed) return nothing
    const pattern = searchPattern({ query: typed, caseSensitive: false, wholeWord: false })
    const found = edit.listTextRecords().filter(({ text }) => text.search(pattern) >= 0)
    if (found.length === 0) return nothing
    const row = button(`模型文字中有 ${found.length} 处“${typed}”`, () => field.openTextFindReplace(typed))
    row.className = 'search-result'
    row.append(hint('逐个查看'))
    return [row]
  }

  /** Names and layers come from the file and go in as text. */
  function resultButton(result: FieldSearchResult): HTMLElement {
    const name = result.isNearLabel ? `${result.name}（附近板块）` : result.name
    // The next one of the list stays within reach.
    const row: HTMLElement = button(name, () => showResult(result, row))
    row.className = 'search-result'
    row.append(hint(result.facts.join(' · ')))
    return row
  }

  /** On a phone the panel lies over the middle of the view: it sinks until little more than what is `inSight` is left. */
  function showResult({ object, name, component }: FieldSearchResult, inSight: HTMLElement) {
    if (!opened.isDescendantOf(object, session.opened.currentModel)) {
      shell.showToast('该定位结果属于上一份文件，请重新搜索')
    } else if (isReplaced(object) || opened.isSessionRemoved(object)) {
      shell.showToast('该构件已在本次查看中删除或炸开，请重新搜索')
    } else {
      const { unsavedIssues } = session.field
      // Of a panel with locked parts the others are looked for.
      const parts = selection.resolveWhole(object)?.members ?? []
      const free = parts.filter((part) => !opened.isEffectivelyLocked(part))
      const note = reveal(app, free.length > 0 ? free : parts)
      const item = selection.resolveSelectionItem(object, component)
      const isLocked = opened.isEffectivelyLocked(item?.hitObject)
      // Whatever was typed to find it, a component keeps its name.
      if (!isLocked) selection.selectObject(object, component ? '' : name, component)
      const members = item?.members ?? []
      // The selection filter refused it with a message.
      if (!isLocked && !members.some((member) => session.opened.selectedMembers.has(member))) return
      lowerCover(ui.fieldPanel, inSight)
      if (['Text', 'TextDot'].includes(opened.objectTypeOf(object))) {
        const { notice } = edit.locateTextRecord(object.uuid)
        shell.showToast(note || notice)
        return
      }
      const roots = item?.roots ?? []
      const isHidden = free.length > 0 && !free.some(opened.isVisibleInModel)
      const refusal = isLocked
        ? `已定位${isHidden ? '隐藏' : '锁定'}的构件，${selection.leaveSelectionFor(roots)}`
        : ''
      const isSeen = isLocked ? selection.showLocked(roots) : selection.showSelection()
      if (!isLocked) field.followSelection()
      const hint = note || (isSeen ? '' : '该构件被其他构件挡住，点“其他半透明”即可看到')
      // What was noted for the former one has left the field just now.
      const isPutAside = session.field.unsavedIssues.some((issue) => !unsavedIssues.includes(issue))
      const rest = isPutAside ? '上一个问题已收起，见问题列表' : ''
      if (refusal || hint) shell.showToast([refusal, hint, rest].filter(Boolean).join('；'))
    }
  }

  function applyFilters() {
    const formerFilters = session.opened.filterTerms
    opened.filterBy(filters().map(({ value }) => value.trim().toLowerCase()))
    display.runVisibilityPass()
    const records = session.opened.objectRecords.filter(({ object }) => object.visible)
    if (records.length === 0 && session.opened.filterTerms.length > 0) {
      opened.filterBy(formerFilters)
      display.runVisibilityPass()
      shell.showToast('没有可见对象符合这些关键词，显示未改变')
      return
    }
    layerTools.deselectHidden()
    const shown = new Set(records.map(({ object }) => opened.componentBlockOf(object) ?? object))
    lowerCover(ui.fieldPanel, ui.applyFilters, 'center')
    shell.showToast(`筛选完成：${shown.size} 个对象可见`)
  }

  function emptyFilterFields() {
    for (const filter of filters()) filter.value = ''
  }

  function resetFieldPanel() {
    for (const field of [ui.boardSearch, ...filters(), ui.issueNote]) field.value = ''
    opened.filterBy([])
    earlySearch = ''
    ui.searchResults.replaceChildren(hint(searchHint))
    scrollToTop()
  }

  function scrollToTop() {
    ui.boardSearch.closest('.panel-body')!.scrollTop = 0
  }

  return {
    openFieldPanel,
    runFieldSearch,
    scheduleSearchIndexBuild,
    renumberMoved,
    cancelSearchIndexBuild,
    applyFilters,
    emptyFilterFields,
    resetFieldPanel,
  } satisfies Module
}

const hint = (text: string) => element('small', { textContent: text })
