/*
 * Keeps the list of layers in step with the open model and turns taps on its rows into changes.
 * Folds, visibility and locks are written to `opened` first; `renderLayerPanel` then marks the
 * list as outdated, fills the rows if the panel is open and runs the visibility pass. While the
 * panel is closed only the status line and the count are renewed, and opening it lists what was
 * missed. Long lists grow over several frames. Hiding layers ends with `deselectHidden`, which
 * needs that pass to have run.
 */
import type { SelectionItem } from '../base/model/selection_item.ts'
import { newColorNote } from '../base/view/display_modes.ts'
import {
  describeLayerLockState,
  isSwitchedOn,
  layerSubtreeIndices,
  layersHiding,
  numberedLayerName,
  visibleLayerRows,
} from '../open_model/core/layer_tree.ts'
import type { CurrentLayer, LayerTreeNode } from '../open_model/records.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { describeCurrentLayer, describeLayerRow, stillIsolated } from './core/layer_texts.ts'
import { createLayerRow, type LayerRow } from './layer_row.ts'
import { installRowGestures } from './layer_row_gestures.ts'
import { refreshAfterLockChange } from './lock_refresh.ts'

/** Rows made in one go: a screen holds a tenth of them, and the rest follows while the user looks. */
const rowsPerFrame = 200

/**
 * The side panel that lists the layers. `renderLayerPanel` ends with the visibility pass, so that a change of the layers
 * reaches the scene through the panel.
 */
export function createLayerPanel(app: App) {
  const { ui, session, shell, display, opened, layerTools, navigation, selection, edit } = app
  const state = session.opened
  let rows = new Map<number, LayerRow>()
  /** The list is behind the layers: a file may have thousands, and nobody looks at a closed panel. */
  let isOutdated = false
  let scrollsToTop = false
  let listensToRows = false

  function openLayersPanel() {
    shell.closeFloatingMenus()
    edit.setTransformPanelVisible(false)
    shell.closeSidePanels()
    shell.closeLayersAndFieldPanels()
    ui.layersPanel.classList.add('open')
    navigation.makeRoomForPanel()
    listOutdatedLayers()
    requestAnimationFrame(syncLayerListScrollbar)
  }

  function renderLayerPanel(options?: { preserveScroll?: boolean }) {
    showLayers(options)
    display.runVisibilityPass()
  }

  function showLayers({ preserveScroll = true } = {}) {
    refreshCurrentLayerStatus()
    const { deletedLayerIndices } = session.opened
    // Deleted layers stay among the tree's nodes and are taken off here: 12 nodes with 2 deleted
    // give 10.
    const layerCount = (state.layerTree?.nodes.length ?? 0) - deletedLayerIndices.size
    ui.layerCount.textContent = `${layerCount} 个图层 · 长按可操作`

    isOutdated = true
    // The wish to start at the top outlives a closed panel: `listLayers` carries it out and then
    // drops it.
    if (!preserveScroll) scrollsToTop = true
    listOutdatedLayers()
    requestAnimationFrame(syncLayerListScrollbar)
  }

  function listLayers() {
    const { deletedLayerIndices } = session.opened
    const treeState = opened.layerTreeState()
    const currentLayer = opened.currentLayer()
    const listed = new Map<number, LayerRow>()
    let made = 0
    for (const node of visibleLayerRows(state.layerTree, state.collapsedLayerIds)) {
      if (deletedLayerIndices.has(node.index)) continue
      // Only rows still to be made count against the limit. With 450 new layers the first pass
      // makes 200 and stops at the next, the second refills those and makes 200 more, and the
      // third makes the last 50, which ends the chain.
      if (!rows.has(node.index) && ++made > rowsPerFrame) break
      const row = rows.get(node.index) ?? createLayerRow(node.index)
      row.fill(
        describeLayerRow(node, treeState, {
          collapsed: state.collapsedLayerIds.has(node.id),
          sessionColor: state.layerSessionColors.get(node.index),
          currentLayer,
        }),
      )
      listed.set(node.index, row)
    }
    // Rows that were folded away, deleted or not reached leave the map here and are built anew
    // when they return.
    rows = listed
    placeRows([...listed.values()].map((row) => row.element))
    if (scrollsToTop) ui.layerList.scrollTo(0, 0)
    isOutdated = made > rowsPerFrame
    scrollsToTop = false
    if (isOutdated) requestAnimationFrame(listOutdatedLayers)
  }

  function listOutdatedLayers() {
    const isOpen = ui.layersPanel.classList.contains('open')
    if (isOpen && isOutdated) listLayers()
  }

  /** Rows that stay in place keep the scroll position and the focus. */
  function placeRows(elements: HTMLElement[]) {
    const list = ui.layerList
    // The listeners sit on the list, so one set serves rows added later; a second set would run
    // each toggle twice.
    if (!listensToRows) {
      listensToRows = true
      listenToRows()
    }
    const { children } = list
    // Rows can be appended only when those on the page begin the new list: with 200 in place and
    // 400 wanted, the last 200 are added and nothing moves.
    const isBegun = children.length <= elements.length && [...children].every((row, i) => row === elements[i])
    if (isBegun) {
      list.append(...elements.slice(children.length))
      return
    }
    // Replacing the children takes them off the page for a moment, which drops the focus and can
    // shift the scroll, so both are noted beforehand.
    const focused = list.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null
    const { scrollTop, scrollLeft } = list
    list.replaceChildren(...elements)
    list.scrollTo(scrollLeft, scrollTop)
    focused?.focus({ preventScroll: true })
  }

  function listenToRows() {
    ui.layerList.addEventListener('click', ({ target }) => {
      const button = (target as Element).closest('button')
      const index = layerIndexAt(target)
      if (!button || !opened.layerNodeAt(index)) return
      if (button.matches('.layer-expander')) toggleCollapsed(index)
      else if (button.matches('.layer-visible')) toggleVisible(index)
      else if (button.matches('.layer-lock')) toggleLocked(index)
    })
    ui.layerList.addEventListener('input', ({ target }) => {
      const index = layerIndexAt(target)
      opened.setLayerColor(index, (target as HTMLInputElement).value)
      display.scheduleLayerDisplayRefresh(index)
      const note = newColorNote(session.shell.displaySettings.displayMode)
      if (note) shell.showToast(note, 4200)
    })
    installRowGestures(
      ui.layerList,
      (row) => layerTools.openLayerActionSheet(layerIndexAt(row), row),
      shell.vibrate,
    )
  }

  function toggleCollapsed(index: number) {
    opened.toggleLayerFold(opened.layerNodeAt(index)!.id)
    renderLayerPanel()
  }

  /** A tap on a dark bulb never hides a layer. */
  function toggleVisible(index: number) {
    // `show` follows the layer's own switch, while `hidingLayers` names the ancestors that hide it
    // regardless. Under a hidden parent, a tap on a layer that is switched on changes nothing and
    // tells of the parent; one that is switched off is switched on, and the same message follows.
    const show = !isSwitchedOn(index, opened.layerTreeState())
    const hidingLayers = layersHiding(index, state.layerTree, state.layerVisibilityOverrides)
    if (!show && hidingLayers.length > 0) {
      tellWhatHides(hidingLayers)
      return
    }
    for (const layer of show ? switchedOnWith(index) : [index]) opened.setLayerShown(layer, show)
    renderLayerPanel()
    // Comes after the render, whose visibility pass settles what can still be seen.
    if (!show) deselectHidden()
    if (hidingLayers.length > 0) {
      tellWhatHides(hidingLayers)
    } else if (show && opened.isHideIsolationActive()) {
      shell.showToast(`图层已显示${stillIsolated}`)
    }
  }

  function tellWhatHides(layers: readonly LayerTreeNode[]) {
    const names = layers.map(({ layer, index }) => `“${layer.name || numberedLayerName(index)}”`).join('')
    shell.showToast(`本层已设为显示，上级图层${names}仍隐藏；请手动显示上级图层`)
  }

  /**
   * A layer whose sublayers were all left out, with all others or one by one, brings them along: what it stands for is on them. Those
   * that the file hides stay hidden where it shows others.
   */
  function switchedOnWith(index: number): readonly number[] {
    const treeState = opened.layerTreeState()
    const below = [...layerSubtreeIndices(state.layerTree, index)].filter((layer) => layer !== index)
    // Say layer 4 has sublayers 5 and 6, and the file hides 6. With either switched on, the answer
    // is 4 alone; with both off it is 4 and 5; had the file hidden both, it would be 4, 5 and 6.
    if (below.some((layer) => isSwitchedOn(layer, treeState))) return [index]
    const shownByFile = below.filter((layer) => opened.layerNodeAt(layer)?.layer.visible !== false)
    return [index, ...(shownByFile.length > 0 ? shownByFile : below)]
  }

  function deselectHidden() {
    // One visible member keeps an item. With nothing selected `every` is true, so nothing is
    // cleared.
    const isSeen = ({ members }: SelectionItem) => members.some(opened.isVisibleInModel)
    if (!selection.currentSelectionItems().every(isSeen)) selection.clearSelection()
  }

  function toggleLocked(index: number) {
    const { ownLocked, inheritedOnly } = describeLayerLockState(
      index,
      state.layerTree,
      state.layerLockOverrides,
    )
    if (inheritedOnly) {
      shell.showToast('该图层受上级图层锁定，请先解锁上级图层')
      return
    }
    opened.setLayerLocked(index, !ownLocked)
    refreshAfterLockChange(app)
    renderLayerPanel()
  }

  function setAllLayersVisible(shown: boolean) {
    opened.setAllLayersShown(shown)
    // Filters go before the render so that its visibility pass no longer applies them. At most one
    // message follows, and what still hides objects is told before the cleared filters.
    const hadFilters = shown && display.clearFilters()
    renderLayerPanel()
    if (!shown) deselectHidden()
    else if (opened.isHideIsolationActive()) shell.showToast(`图层已全部显示${stillIsolated}`)
    else if (state.hiddenObjects.size > 0)
      shell.showToast('图层已全部显示；单独隐藏的物件仍隐藏，请点“恢复全部”')
    else if (hadFilters) shell.showToast('图层已全部显示，筛选已清除')
  }

  function refreshCurrentLayerStatus(): CurrentLayer {
    const current = opened.currentLayer()
    opened.setCurrentLayer(current)
    const { text, title } = describeCurrentLayer(opened.layerNodeAt(current.index), current)
    ui.layerCurrentStatus.textContent = text
    ui.layerCurrentStatus.title = title
    ui.layerCurrentStatus.classList.toggle('is-unavailable', !current.usable)
    return current
  }

  function syncLayerListScrollbar() {
    const { layerList, layerScroll, layerScrollWrap } = ui
    // A list 520 pixels wide inside 400 gives a slider range of 120, and a scroll position beyond
    // it is cut to 120. An overflow of 1 pixel does not bring up the slider.
    const overflow = Math.max(0, layerList.scrollWidth - layerList.clientWidth)
    layerScroll.max = String(overflow)
    layerScroll.value = String(Math.min(layerList.scrollLeft, overflow))
    setShown(layerScrollWrap, overflow >= 2)
  }

  return {
    openLayersPanel,
    renderLayerPanel,
    showLayers,
    deselectHidden,
    setAllLayersVisible,
    refreshCurrentLayerStatus,
    syncLayerListScrollbar,
  } satisfies Module
}

/**
 * Gives -1 for a target outside any row, an index that belongs to no layer.
 */
function layerIndexAt(target: EventTarget | null): number {
  const row = (target as Element).closest<HTMLElement>('.layer-row')
  return row ? Number(row.dataset['layerIndex']) : -1
}
