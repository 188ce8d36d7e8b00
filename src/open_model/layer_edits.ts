/*
 * Adds layers to the model's list and renames them, then brings up to date what depends on it: the
 * layer tree, the isolation and the texts by which objects are found.
 */
import type { ModelLayer } from '../base/model/model_tables.ts'
import type { App, Module } from './app.ts'
import { layerSubtreeIndices, updateLayerFullPaths } from './core/layer_tree.ts'
import type { DisplayIndex } from './display_index.ts'
import type { SessionLayers } from './layer_state.ts'
import type { ObjectLookups } from './object_lookups.ts'
import type { LayerTreeNode } from './records.ts'

/** New layers, and new names of layers, for this viewing only. */
export function createLayerEdits(
  { session, notices }: App,
  { modelLayers, layerIndicesOf }: ObjectLookups,
  { changeIsolatedLayer, rebuildLayerTree }: SessionLayers,
  { baseSearchText }: DisplayIndex,
) {
  const state = session.opened

  function addLayer(layer: ModelLayer, parent: LayerTreeNode | null): number {
    // The place in the list is the layer's index, by which all the session's maps and sets know
    // it.
    const index = modelLayers().push(layer) - 1
    if (parent) state.collapsedLayerIds.delete(parent.id)
    // Comes before the rebuild, whose notice then finds the new layer already among those shown
    // alone.
    changeIsolatedLayer(index, true)
    rebuildLayerTree()
    return index
  }

  function renameLayer({ index, layer }: LayerTreeNode, name: string) {
    const tree = state.layerTree!
    Object.assign(layer, { name, tavikRenamed: true } as const)
    updateLayerFullPaths(tree, tree.nodes[index]!)
    // The layers below are included because their full paths contain the new name.
    const renamed = layerSubtreeIndices(tree, index)
    for (const record of state.objectRecords) {
      // The parts of a block are found by the layer that it was placed on, too.
      if (layerIndicesOf(record.object).some((on) => renamed.has(on)))
        record.baseCorpus = baseSearchText(record.object)
    }
    notices.tell('componentsChanged')
  }

  return { addLayer, renameLayer } satisfies Module
}
