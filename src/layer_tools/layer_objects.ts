import type { Object3D } from 'three'
import { dataOf, isReplaced } from '../base/model/object_data.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import { collectLayerSubtreeItems } from '../open_model/core/layer_tree.ts'
import type { LayerSubtreeItems } from '../open_model/records.ts'
import type { App, Module } from './app.ts'
import { stillIsolated } from './core/layer_texts.ts'

/** What the layer actions do to the objects of a layer and its sublayers. */
export function createLayerObjects({ session, shell, selection, opened, layerTools, display }: App) {
  /** A block goes with the layer that it was placed on, whatever layers are inside it. The objects of a group go one by one. */
  function collectLayerObjects(layerIndex: number): LayerSubtreeItems<SelectionItem> {
    const present = session.opened.renderableObjects.filter(
      (object) => !isReplaced(object) && !opened.isSessionRemoved(object),
    )
    const gather = () =>
      collectLayerSubtreeItems(present, session.opened.layerTree, layerIndex, {
        layerIndicesOf: opened.layerIndicesOf,
        itemOf: itemsInOrder(selection.resolveWithoutGroup),
        isVisible: opened.isVisibleInModel,
        isLocked: (object, root) =>
          opened.isEffectivelyLocked(object) || (root !== object && opened.isEffectivelyLocked(root)),
      })
    return opened.withSelectAllCache(gather)
  }

  function selectLayerObjects() {
    const index = session.layerTools.layerActionSheetIndex
    const name = opened.layerDisplayName(index)
    const { selectableItems, stats } = collectLayerObjects(index)
    const { skippedHidden: hidden, skippedLocked: locked } = stats
    if (selectableItems.length === 0) {
      const skipped = [hidden && `${hidden} 个当前隐藏`, locked && `${locked} 个已锁定`].filter(Boolean)
      shell.showToast(`“${name}”没有可选物件${skipped.length > 0 ? `（${skipped.join('，')}）` : ''}`)
      layerTools.closeLayerActionSheet({ restoreFocus: true })
      return
    }
    selection.selectItems(selectableItems, 'mixed')
    layerTools.closeLayerActionSheet()
    shell.closeLayersAndFieldPanels()
    shell.vibrate(28)
    const skipped = [hidden && `跳过 ${hidden} 个隐藏项`, locked && `跳过 ${locked} 个锁定项`].filter(Boolean)
    const note = skipped.length > 0 ? `；${skipped.join('，')}` : ''
    shell.showToast(`已选中“${name}”内 ${selection.selectedObjectCount()} 个物件${note}`, 4800)
    selection.finishPendingCommand()
  }

  function isolateLayerSubtree() {
    const index = session.layerTools.layerActionSheetIndex
    if (!opened.layerNodeAt(index)) return
    const { stats } = collectLayerObjects(index)
    opened.showLayerAlone(index)
    layerTools.renderLayerPanel()
    // Else the picture would be empty, as when a panel of another layer is still shown alone.
    const isEmpty = () => stats.total > 0 && !session.opened.renderableObjects.some(opened.isVisibleInModel)
    if (isEmpty()) display.clearFilters()
    if (isEmpty() && opened.isHideIsolationActive()) layerTools.setIsolationMode('normal')
    layerTools.deselectHidden()
    layerTools.closeLayerActionSheet()
    shell.closeLayersAndFieldPanels()
    const shownCount = collectLayerObjects(index).items.filter(({ visible }) => visible).length
    const note = opened.isHideIsolationActive() ? stillIsolated : ''
    shell.showToast(
      `当前只显示“${opened.layerDisplayName(index)}”及其子层（${shownCount} 个显示物件）${note}`,
    )
  }

  return { collectLayerObjects, selectLayerObjects, isolateLayerSubtree } satisfies Module
}

/**
 * The parts of a placed block follow each other, and stand for the same item: only the first one needs a look at all of it. Pieces
 * of one that came apart are items of their own.
 */
function itemsInOrder(resolve: (object: Object3D) => SelectionItem | null) {
  let last: SelectionItem | null = null
  let next = 0
  return (object: Object3D): SelectionItem | null => {
    const { tavikBrepExplosionId, tavikCurveExplosionId } = dataOf(object)
    if (last && !tavikBrepExplosionId && !tavikCurveExplosionId) {
      const { members } = last
      while (next < members.length && members[next] !== object) next++
      if (next < members.length) return last
    }
    last = resolve(object)
    next = 0
    return last
  }
}
