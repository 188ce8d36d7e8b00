import type { Object3D } from 'three'
import { dataOf, isReplaced } from '../../base/model/object_data.ts'
import type { SelectionItem } from '../../selection/records.ts'
import type { App } from '../app.ts'
import { stillIsolated } from '../core/layer_texts.ts'
import { collectLayerSubtreeItems } from '../core/layer_tree.ts'
import type { LayerSubtreeItems } from '../records.ts'

/** What the layer actions do to the objects of a layer and its sublayers. */
export function createLayerObjects({ session, shell, loading, selection, field, edit }: App) {
  const state = session.loading

  /** A block goes with the layer that it was placed on, whatever layers are inside it. The objects of a group go one by one. */
  function collectLayerObjects(layerIndex: number): LayerSubtreeItems<SelectionItem> {
    const present = state.renderableObjects.filter(
      (object) => !isReplaced(object) && !edit.isSessionRemoved(object),
    )
    const gather = () =>
      collectLayerSubtreeItems(present, state.layerTree, layerIndex, {
        layerIndicesOf: loading.layerIndicesOf,
        itemOf: itemsInOrder(selection.resolveWithoutGroup),
        isVisible: loading.isVisibleInModel,
        isLocked: (object, root) =>
          loading.isEffectivelyLocked(object) || (root !== object && loading.isEffectivelyLocked(root)),
      })
    return shell.withSelectAllCache(gather)
  }

  function selectLayerObjects() {
    const index = state.layerActionSheetIndex
    const name = loading.layerDisplayName(index)
    const { selectableItems, stats } = collectLayerObjects(index)
    const { skippedHidden: hidden, skippedLocked: locked } = stats
    if (selectableItems.length === 0) {
      const skipped = [hidden && `${hidden} 个当前隐藏`, locked && `${locked} 个已锁定`].filter(Boolean)
      shell.showToast(`“${name}”没有可选物件${skipped.length > 0 ? `（${skipped.join('，')}）` : ''}`)
      loading.closeLayerActionSheet({ restoreFocus: true })
      return
    }
    selection.selectItems(selectableItems, 'mixed')
    loading.closeLayerActionSheet()
    shell.closeLayersAndFieldPanels()
    shell.vibrate(28)
    const skipped = [hidden && `跳过 ${hidden} 个隐藏项`, locked && `跳过 ${locked} 个锁定项`].filter(Boolean)
    const note = skipped.length > 0 ? `；${skipped.join('，')}` : ''
    shell.showToast(`已选中“${name}”内 ${selection.selectedObjectCount()} 个物件${note}`, 4800)
    shell.finishPendingCommand()
  }

  function isolateLayerSubtree() {
    const index = state.layerActionSheetIndex
    const node = loading.layerNodeAt(index)
    if (!node || !state.layerTree) return
    const { subtree, stats } = collectLayerObjects(index)
    const shown = new Set(subtree)
    for (let above = node.parentIndex; above !== null; above = state.layerTree.nodes[above]!.parentIndex) {
      shown.add(above)
    }
    for (const other of state.layerTree.nodes) {
      if (shown.has(other.index) || !session.edit.deletedLayerIndices.has(other.index)) {
        state.layerVisibilityOverrides.set(other.index, shown.has(other.index))
      }
    }
    state.isolatedLayerIndices = subtree
    loading.renderLayerPanel()
    // Else the picture would be empty, as when a panel of another layer is still shown alone.
    const isEmpty = () => stats.total > 0 && !state.renderableObjects.some(loading.isVisibleInModel)
    if (isEmpty()) field.clearFilters()
    if (isEmpty() && loading.isHideIsolationActive()) loading.setIsolationMode('normal')
    loading.deselectHidden()
    loading.closeLayerActionSheet()
    shell.closeLayersAndFieldPanels()
    const shownCount = collectLayerObjects(index).items.filter(({ visible }) => visible).length
    const note = loading.isHideIsolationActive() ? stillIsolated : ''
    shell.showToast(
      `当前只显示“${loading.layerDisplayName(index)}”及其子层（${shownCount} 个显示物件）${note}`,
    )
  }

  return { collectLayerObjects, selectLayerObjects, isolateLayerSubtree }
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
