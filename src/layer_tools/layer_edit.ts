/*
 * Runs the dialog that renames, creates or deletes a layer and carries out the chosen edit on the
 * session's copy of the layers. Opening stores the action in the session and prepares the fields;
 * applying reads that action again and looks the layer up anew by the index of the action sheet,
 * so both must stay set in between. Deletion is counted by one function for the warning and for
 * the deed, and it goes through the undo history, as does bringing deleted layers back.
 */
import type { Object3D } from 'three'
import { drawColorFromHex } from '../base/view/colors.ts'
import { isLayerNameAllowed, numberedLayerName } from '../open_model/core/layer_tree.ts'
import type { LayerTree, LayerTreeNode } from '../open_model/records.ts'
import { openWithText, setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { hasSiblingLayerNamed, newLayerParent, sessionLayerRecord } from './core/layer_edits.ts'

/**
 * The same colour as the fallback in createLayer: ff, 7a and 1a are 255, 122 and 26. Change both
 * together.
 */
const DEFAULT_COLOR = '#ff7a1a'

/** Renaming, creating and deleting layers, for this viewing only. */
export function createLayerEdit({
  ui,
  session,
  shell,
  opened,
  layerTools,
  selection,
  markupTools,
  edit,
}: App) {
  const state = session.layerTools

  // Null when no tree is loaded, when the index has no node or when the layer was deleted in this
  // session. Callers must handle that, since the layer can go while the sheet is open.
  function editedLayer(): { node: LayerTreeNode; tree: LayerTree } | null {
    const { layerTree: tree } = session.opened
    const { layerActionSheetIndex: index } = state
    const node = session.opened.deletedLayerIndices.has(index) ? null : opened.layerNodeAt(index)
    return tree && node ? { node, tree } : null
  }

  /** Layers that were made, renamed or deleted. One that was made and deleted again is none. */
  shell.countAsWork({ 模型修改: hasEditedLayers })

  // Positions in modelLayers are compared with the deleted layer indices, so the two must keep the
  // same numbering. A layer that was renamed and then deleted counts through its deletion.
  function hasEditedLayers(): boolean {
    const { deletedLayerIndices: deleted } = session.opened
    return opened
      .modelLayers()
      .some(({ tavikSessionOnly: isNew, tavikRenamed }, index) =>
        deleted.has(index) ? !isNew : isNew || tavikRenamed,
      )
  }

  function openLayerEditDialog(action: 'rename' | 'create' | 'delete') {
    const edited = editedLayer()
    if (!edited) return
    const deleting = action === 'delete'
    state.layerEditAction = action
    setShown(ui.layerActionSheet, false)
    setShown(ui.layerEditDialog, true)
    setShown(ui.layerEditFields, !deleting)
    setShown(ui.layerCreatePositionRow, action === 'create')
    setShown(ui.layerEditColorRow, action === 'create')
    ui.layerEditWarning.classList.toggle('danger', deleting)
    ui.confirmLayerEdit.classList.toggle('danger', deleting)
    ui.confirmLayerEdit.classList.toggle('primary', !deleting)
    // Undoes what a blocked deletion may have left behind. It must come before the prepare step,
    // which can disable the button again.
    ui.confirmLayerEdit.disabled = false
    // The chosen function fills in the texts and returns the element that should get the focus.
    const focusTarget = { rename: prepareRename, create: prepareCreate, delete: prepareDelete }[action](
      edited.node,
    )
    // Waits a frame so that the dialog just shown can take the focus. For a rename the old name is
    // selected, and typing replaces it.
    requestAnimationFrame(() => {
      focusTarget.focus()
      if (action === 'rename') ui.layerEditName.select()
    })
  }

  function prepareRename({ layer }: LayerTreeNode): HTMLElement {
    ui.layerEditTitle.textContent = '重新命名图层'
    openWithText(ui.layerEditName, layer.name ?? '')
    ui.layerEditWarning.textContent = '名称及其子图层路径只在本次查看中更新，不会保存回原始3DM文件。'
    ui.confirmLayerEdit.textContent = '应用会话名称'
    return ui.layerEditName
  }

  function prepareCreate(): HTMLElement {
    ui.layerEditTitle.textContent = '新建图层'
    openWithText(ui.layerEditName, '')
    ui.layerCreatePosition.value = 'sibling'
    ui.layerEditColor.value = DEFAULT_COLOR
    ui.confirmLayerEdit.textContent = '创建空白图层'
    describeLayerCreatePlacement()
    return ui.layerEditName
  }

  // With 3 items of which 1 is a block that stays, the button speaks of removing 2 objects. With
  // that block alone it says only that the layer is deleted, and with no items that the layer is
  // empty. A blocked deletion overrides the warning, disables the button and sends the focus to
  // cancel.
  function prepareDelete({ index }: LayerTreeNode): HTMLElement {
    const { total, blockCount, objectCount, lockedItems, blocked } = deletionOf(index)
    const inBlocks = blockCount > 0 ? `${blockCount} 个图块会失去在这些图层上的部件；` : ''
    const counted = objectCount > 0 ? `该图层及子图层共含 ${objectCount} 个显示物件。` : ''
    const removed = objectCount > 0 ? `并移除全部 ${objectCount} 个物件` : ''
    ui.layerEditTitle.textContent = '确认删除图层'
    ui.confirmLayerEdit.textContent =
      objectCount > 0 ? `删除图层并移除 ${objectCount} 个物件` : blockCount > 0 ? '删除图层' : '删除空图层'
    ui.confirmLayerEdit.disabled = blocked
    ui.layerEditWarning.textContent = blocked
      ? `该图层子树含 ${total} 个显示物件，其中 ${lockedItems} 个物件或相关图层已锁定。为避免误删，请先解锁；本次没有删除任何内容。`
      : total > 0
        ? `${counted}再次确认后，将在本次查看中删除这些图层${removed}；${inBlocks}原始3DM文件不会改变。`
        : '这是空图层。再次确认后只从本次查看的图层树中删除，原始3DM文件不会改变。'
    return blocked ? ui.cancelLayerEditButton : ui.confirmLayerEdit
  }

  // Does nothing unless a layer is being created, so it can be called whenever the position choice
  // changes. prepareCreate calls it after resetting that choice to sibling.
  function describeLayerCreatePlacement() {
    const edited = editedLayer()
    if (state.layerEditAction !== 'create' || !edited) return
    const { node } = edited
    const name = node.layer.name || numberedLayerName(node.index)
    // The same call decides the parent in createLayer, which keeps the announced place and the
    // real one alike. The node itself means a sublayer, null means the root level.
    const parent = newLayerParent(edited.tree, node, createPosition())
    ui.layerEditWarning.textContent =
      parent === node
        ? `将在“${name}”下创建空白子图层，仅存在于本次查看会话。`
        : parent?.layer.name
          ? `将在主图层“${parent.layer.name}”下创建与“${name}”平级的子图层，仅存在于本次查看会话。`
          : `将在根层级创建与“${name}”同级的空白图层，仅存在于本次查看会话。`
  }

  function createPosition(): 'sibling' | 'child' {
    return ui.layerCreatePosition.value === 'child' ? 'child' : 'sibling'
  }

  // The layer is looked up again here. If it has gone since the dialog opened, the sheet is just
  // closed.
  function applyLayerEdit() {
    const edited = editedLayer()
    if (!edited) layerTools.closeLayerActionSheet()
    else if (state.layerEditAction === 'rename') renameLayer(edited.node, edited.tree)
    else if (state.layerEditAction === 'create') createLayer(edited.node, edited.tree)
    else if (state.layerEditAction === 'delete') deleteLayer(edited.node)
  }

  /** The typed name, or null after saying what is wrong with it. */
  function readName(tree: LayerTree, parentIndex: number | null, renamedIndex?: number): string | null {
    // Trimming comes first, so a name of spaces counts as empty and spaces around a name do not
    // hide a duplicate. The first problem found is the one reported.
    const name = ui.layerEditName.value.trim()
    const { deletedLayerIndices } = session.opened
    const problem = !name
      ? '请输入图层名称'
      : !isLayerNameAllowed(name)
        ? '图层名称不能包含“::”层级分隔符'
        : hasSiblingLayerNamed(tree, deletedLayerIndices, name, parentIndex, renamedIndex)
          ? '同一父层下已有同名图层，请换一个名称'
          : ''
    if (!problem) return name
    shell.showToast(problem)
    ui.layerEditName.focus()
    return null
  }

  function renameLayer(node: LayerTreeNode, tree: LayerTree) {
    const name = readName(tree, node.parentIndex, node.index)
    if (name === null) return
    // Read before the rename, because the toast quotes the old name. An unnamed layer goes by its
    // number.
    const oldName = node.layer.name || numberedLayerName(node.index)
    opened.renameLayer(node, name)
    selection.refreshSelectedNames()
    layerTools.renderLayerPanel()
    selection.renderSelectionDetails()
    layerTools.closeLayerActionSheet()
    shell.showToast(`已将“${oldName}”改为“${name}”（仅本次查看）`)
  }

  function createLayer(node: LayerTreeNode, tree: LayerTree) {
    const parent = newLayerParent(tree, node, createPosition())
    const name = readName(tree, parent?.index ?? null)
    // The dialog stays open with the name field focused, so the user can correct the name.
    if (name === null) return
    // The fallback serves a colour text that cannot be read.
    const color = drawColorFromHex(ui.layerEditColor.value, { r: 255, g: 122, b: 26, a: 255 })
    const newIndex = opened.addLayer(sessionLayerRecord(name, parent?.layer ?? null, color), parent)
    layerTools.closeLayerActionSheet()
    const kind = parent === node ? '子图层' : '同级图层'
    shell.showToast(`已新建${kind}“${name}”（仅本次查看，不写回3DM）`, 4800)
    // Waits a frame before looking for the new row. If the list does not show it, nothing scrolls.
    requestAnimationFrame(() => {
      const row = ui.layerList.querySelector(`.layer-row[data-layer-index="${newIndex}"]`)
      row?.scrollIntoView({ block: 'nearest' })
    })
  }

  // Counts afresh on every call, so the warning and the deletion each reflect the locks and
  // objects of their moment.
  function deletionOf(layerIndex: number) {
    const { subtree, items, stats } = layerTools.collectLayerObjects(layerIndex)
    // An object can have several layer indices; one inside the subtree is enough.
    const isOnLayers = (object: Object3D) => opened.layerIndicesOf(object).some((layer) => subtree.has(layer))
    // An item with at least one drawable object off these layers stays as a block that lost parts.
    // If all its objects are on them, it goes as a whole.
    const blockCount = items.filter(
      ({ root }) => !opened.collectDrawableObjects(root).every(isOnLayers),
    ).length
    // A locked layer blocks the deletion even when no object on it was skipped as locked.
    const blocked = stats.skippedLocked > 0 || [...subtree].some(opened.isLayerLocked)
    return {
      subtree,
      total: stats.total,
      /** Of these: blocks that stay, without what they have on the layers. */
      blockCount,
      objectCount: stats.total - blockCount,
      lockedItems: stats.skippedLocked,
      blocked,
    }
  }

  function deleteLayer({ index }: LayerTreeNode) {
    // Taken before anything is deleted, since the toast reports these counts and removed objects
    // are no longer collected afterwards.
    const { subtree, blockCount, objectCount, blocked } = deletionOf(index)
    if (blocked) {
      shell.showToast('检测到锁定图层或物件，本次没有删除；请先解锁')
      // Opens the dialog again so that it shows the current reason and a disabled button.
      openLayerEditDialog('delete')
      return
    }
    const name = opened.layerDisplayName(index)
    const { deletedLayerIndices } = session.opened
    // Layers deleted earlier belong to their own step. If 3, 4 and 5 form the subtree and 4 is
    // already gone, undoing this step brings back 3 and 5 only.
    const layers = [...subtree].filter((layer) => !deletedLayerIndices.has(layer))
    // A non-empty answer is a refusal: the dialog stays as it is and no success is announced.
    if (setLayersDeleted(layers, true, `删除图层“${name}”`)) return
    layerTools.closeLayerActionSheet()
    const objects = objectCount > 0 ? `及 ${objectCount} 个物件` : ''
    const blocks = blockCount > 0 ? `，${blockCount} 个图块失去了部件` : ''
    // Looked at after the deletion: if the layer shown alone was the one deleted, the view is now
    // empty and the toast tells how to get the others back.
    const isAnythingSeen = session.opened.renderableObjects.some(opened.isVisibleInModel)
    const others =
      session.opened.isolatedLayerIndices && !isAnythingSeen ? '；其他图层仍隐藏，请点“全部显示”' : ''
    shell.showToast(`已删除“${name}”${objects}${blocks}（仅本次查看）${others}`, 5200)
  }

  function restoreDeletedLayers() {
    const layers = [...session.opened.deletedLayerIndices]
    // With nothing deleted no step enters the history.
    if (layers.length > 0) setLayersDeleted(layers, false, `恢复 ${layers.length} 个删除图层`)
  }

  /** Layers go and come back with all that is on them, as a step of the undo history. Empty, or why not. */
  function setLayersDeleted(layers: readonly number[], isDeleted: boolean, label: string) {
    // Builds the function for one direction, so undo and redo differ by a flag and refresh the
    // same things.
    const change = (deleted: boolean) => () => {
      if (deleted) opened.markSessionRemoved([], layers)
      else opened.unmarkSessionRemoved([], layers)
      layerTools.renderLayerPanel()
      // Must precede deselectHidden: leaving an isolation makes objects visible again, and they
      // should not be deselected for having been hidden.
      layerTools.endIsolationOfNothing()
      layerTools.deselectHidden()
      // Of a group fewer may be left.
      selection.renderSelectionDetails()
      markupTools.scheduleMarkupRedraw()
      return true
    }
    return edit.performEdit({ label, undo: change(!isDeleted), redo: change(isDeleted) })
  }

  return {
    openLayerEditDialog,
    describeLayerCreatePlacement,
    applyLayerEdit,
    restoreDeletedLayers,
  } satisfies Module
}
