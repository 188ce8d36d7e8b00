/*
 * Keeps the session's own view of the layers: the tree, visibility and lock overrides, collapsed
 * nodes and isolation, all in the shared loading state. Both rebuilds make a tree from the model's
 * layers, seed the overrides from its nodes and then draw the panel. The lookups returned at the
 * end read that same state at the time of the call, so they follow every rebuild.
 */
import type { App } from '../app.ts'
import { buildLayerTree, layerDisplayName, layerNodeAt, requestLayerUsability } from '../core/layer_tree.ts'
import type { ObjectLookups } from '../model_index/object_lookups.ts'
import type { LayerTreeNode, LayerTreeState, RequestedLayer } from '../records.ts'

/** What the user changes about layers, for this viewing only. The file's own layer records stay as they are. */
export function createLayerState({ session, shell, loading, edit }: App, { modelLayers }: ObjectLookups) {
  const state = session.loading

  function layerTreeState(): LayerTreeState {
    return {
      tree: state.layerTree,
      visibility: state.layerVisibilityOverrides,
      locked: state.layerLockOverrides,
      deletedIndices: session.edit.deletedLayerIndices,
      isolatedIndices: state.isolatedLayerIndices,
    }
  }

  function rebuildLayerTreeFromModel() {
    // Must come before seeding: seedOverrides leaves existing entries alone, so values of a
    // previous model would stay under the same indices.
    clearLayerState()
    edit.clearSessionRemoved()
    state.layerTree = buildLayerTree(modelLayers())
    for (const node of state.layerTree.nodes) {
      seedOverrides(node)
      // Only an explicit true opens a parent; a missing value leaves it collapsed.
      if (node.children.length > 0 && node.layer.expanded !== true) state.collapsedLayerIds.add(node.id)
    }
    shell.runMaterialPass()
    loading.renderLayerPanel({ preserveScroll: false })
  }

  function rebuildLayerTree() {
    state.layerTree = buildLayerTree(modelLayers())
    // Choices already made survive here, as only indices without an entry are seeded.
    state.layerTree.nodes.forEach(seedOverrides)
    loading.renderLayerPanel()
  }

  /** From here on the session's value decides, not the file's record. */
  function seedOverrides({ index, layer }: LayerTreeNode) {
    const { layerVisibilityOverrides: visibility, layerLockOverrides: locked } = state
    // Missing values count as visible and unlocked: a record with neither field seeds true here
    // and false below.
    if (!visibility.has(index)) visibility.set(index, layer.visible !== false)
    if (!locked.has(index)) locked.set(index, layer.locked === true)
  }

  function resetLayerState() {
    clearLayerState()
    state.layerSessionColors.clear()
    loading.refreshCurrentLayerStatus()
  }

  function clearLayerState() {
    state.layerTree = null
    state.currentLayerId = ''
    state.currentLayerIndex = -1
    state.layerVisibilityOverrides.clear()
    state.layerLockOverrides.clear()
    state.collapsedLayerIds.clear()
    // Null means that no isolation is active, which differs from an empty set.
    state.isolatedLayerIndices = null
  }

  return {
    layerTreeState,
    rebuildLayerTreeFromModel,
    rebuildLayerTree,
    resetLayerState,
    requestLayer: (index: number): RequestedLayer => requestLayerUsability(index, layerTreeState()),
    layerNodeAt: (index: number) => layerNodeAt(state.layerTree, index),
    layerDisplayName: (index: number) => layerDisplayName(modelLayers()[index], index),
  }
}
