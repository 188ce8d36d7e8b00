/*
 * Shows the named views of the 3DM file together with those the user saved in this viewing, and
 * lets the user apply, save and delete them. The file's views are read anew at each rendering,
 * while the user's own lie in the session state. Each change goes to that state first and then
 * renders the whole list again. Nothing here writes snapshots: a view saved here is kept in the
 * session state.
 */
import { textWithin } from '../base/storage/stored_values.ts'
import type { NamedViewRecord } from '../base/view/named_view_record.ts'
import type { NamedViews } from '../navigation/named_views.ts'
import { focusOpener, setExpanded, setShown } from '../page/elements/element_state.ts'
import { button, element } from '../page/elements/make_element.ts'
import type { App, Module } from './app.ts'
import type { VersionViews } from './version_views.ts'

/** The list of named views. Their names come from the file and from the user and reach the page as text only. */
export function createNamedViewsPanel(
  { ui, session, shell, notices, planeTools, savedViews }: App,
  { readFileNamedViews, currentCameraAsNamedView, applyNamedView }: NamedViews,
  { viewOfferRows, settleViews }: VersionViews,
) {
  const state = session.savedViews

  function openNamedViewsPanel() {
    if (!session.opened.currentModel) {
      shell.showToast('请先打开3DM模型')
      return
    }
    // Told before this panel is shown, so that listeners can close what is theirs first.
    notices.tell('sheetOpened', 'views')
    shell.closeFloatingMenus()
    planeTools.closeSectionPanel()
    savedViews.closeViewSessionHistoryPanel()
    renderNamedViewsList()
    setShown(ui.namedViewsPanel, true)
    setExpanded(ui.namedViewsButton, true)
  }

  function closeNamedViewsPanel({ restoreFocus = false }: { restoreFocus?: boolean } = {}) {
    setShown(ui.namedViewsPanel, false)
    setExpanded(ui.namedViewsButton, false)
    // Focus goes back only on request; when another panel takes over, it must not jump to this
    // button.
    if (restoreFocus) focusOpener(ui.namedViewsButton)
  }

  function renderNamedViewsList() {
    const fileViews = readFileNamedViews()
    const rows = [...fileViews, ...state.namedViews].map(createRow)
    const empty = element('li', {
      className: 'named-view-empty',
      textContent: '当前3DM没有命名视图，可把当前镜头保存为查看视图。',
    })
    // Offers from other versions stand on top and get this function to redraw the list once
    // answered. The hint for an empty list appears even below an offer.
    ui.namedViewsList.replaceChildren(
      ...viewOfferRows(renderNamedViewsList),
      ...(rows.length > 0 ? rows : [empty]),
    )
    ui.namedViewsStatus.textContent = `3DM命名视图 ${fileViews.length} 个 · 本次保存 ${state.namedViews.length} 个`
  }

  function createRow(view: NamedViewRecord): HTMLElement {
    const row = element('li', { className: 'named-view-row' })
    const source = view.source === 'rhino' ? '3DM原视图' : '本次查看'
    const projection = view.projection === 'orthographic' ? '平行投影' : '透视投影'
    const texts = element('div')
    texts.append(
      element('strong', { textContent: view.name }),
      element('small', { textContent: `${source} · ${projection}` }),
    )
    row.append(
      texts,
      button('查看', () => applyNamedView(view)),
    )
    // Views of the file have no delete button: they are not in the session state, so the next
    // rendering would bring them back.
    if (view.source === 'session') {
      const remove = button('删除', () => void deleteNamedView(view))
      remove.className = 'named-view-delete'
      remove.setAttribute('aria-label', `删除命名视图 ${view.name}`)
      row.append(remove)
    }
    return row
  }

  async function deleteNamedView(view: NamedViewRecord) {
    const question = {
      title: '删除命名视图',
      hint: '删除后不能恢复',
      text: `确定删除“${view.name}”吗？它还没有随“保存查看”保存在本机。`,
      confirmLabel: '确认删除',
      cancelName: '取消删除命名视图',
    }
    // The question comes only when no snapshot holds the view, because then it would be lost for
    // good.
    if (savedViews.hasUnsavedViews([view]) && !(await shell.askUser(question))) return
    state.namedViews = state.namedViews.filter(({ id }) => id !== view.id)
    // The view is passed explicitly, since the default covers only views that a snapshot holds.
    // This has to precede the rendering, or a view taken from another version could be offered
    // again at once.
    settleViews([view])
    renderNamedViewsList()
    shell.showToast('本次命名视图已删除；如需保留变化请重新保存查看记录')
  }

  /** Where some were deleted, the next number may be taken. */
  function freeName(): string {
    const names = new Set(state.namedViews.map((view) => view.name))
    // With 查看视图 2 and 查看视图 3 left, the count gives 3, which is taken, so the result is 4.
    let number = names.size + 1
    while (names.has(`查看视图 ${number}`)) number++
    return `查看视图 ${number}`
  }

  /** The same name again updates the view of that name. */
  function saveNamedView() {
    if (!session.opened.currentModel) return
    const name = textWithin(ui.namedViewName.value, 60, freeName())
    const index = state.namedViews.findIndex((view) => view.name === name)
    // Without a match the index is -1 and the id undefined; with one, the view keeps its id and
    // its place in the list.
    const saved = currentCameraAsNamedView(name, state.namedViews[index]?.id)
    if (index >= 0) state.namedViews[index] = saved
    else state.namedViews.push(saved)
    // An emptied field lets the next save get a free name instead of overwriting this view.
    ui.namedViewName.value = ''
    renderNamedViewsList()
    shell.showToast(`${index >= 0 ? '已更新' : '已保存'}命名视图：${name}`)
  }

  return { openNamedViewsPanel, closeNamedViewsPanel, saveNamedView } satisfies Module
}
