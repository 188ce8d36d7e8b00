/*
 * Keeps what a session changes about layers in maps and sets beside the file's records, by the
 * index of a layer or, for folding, by the id of its node. Building the tree fills in a visibility
 * and a lock for each node that has none, and from then on those values count. Isolation is a
 * separate state: `null` means that there is none, while an empty set means that it goes on with
 * no layer. Stored views are written from this state and read back into it.
 */
import type { App, Module } from './app.ts'
import {
  buildLayerTree,
  layerDisplayName,
  layerNodeAt,
  layerSubtreeIndices,
  requestLayerUsability,
  resolveSessionCurrentLayer,
} from './core/layer_tree.ts'
import type { ObjectLookups } from './object_lookups.ts'
import type { LayerState, LayerTreeNode, LayerTreeState, LayerUsability, RequestedLayer } from './records.ts'

/** What the user changes about layers, for this viewing only. The file's own layer records stay as they are. */
export function createLayerState({ session, notices }: App, { modelLayers }: ObjectLookups) {
  const state = session.opened

  function layerTreeState(): LayerTreeState {
    return {
      tree: state.layerTree,
      visibility: state.layerVisibilityOverrides,
      locked: state.layerLockOverrides,
      deletedIndices: session.opened.deletedLayerIndices,
      isolatedIndices: state.isolatedLayerIndices,
    }
  }

  // For a model that was just read. Clearing has to come first, since seeding leaves existing
  // values alone and those of the last model would stay. Colours are not cleared here.
  function rebuildLayerTreeFromModel() {
    clearLayerState()
    state.layerTree = buildLayerTree(modelLayers())
    for (const node of state.layerTree.nodes) {
      seedOverrides(node)
      // Branches are folded unless the file says explicitly that they are open.
      if (node.children.length > 0 && node.layer.expanded !== true) state.collapsedLayerIds.add(node.id)
    }
  }

  // After a change to the list of layers: what the user has set stays, and only new layers get
  // values from their records.
  function rebuildLayerTree() {
    state.layerTree = buildLayerTree(modelLayers())
    state.layerTree.nodes.forEach(seedOverrides)
    notices.tell('layersChanged')
  }

  /** From here on the session's value decides, not the file's record. */
  function seedOverrides({ index, layer }: LayerTreeNode) {
    const { layerVisibilityOverrides: visibility, layerLockOverrides: locked } = state
    // A record without `visible` counts as shown, and one without `locked` as not locked.
    if (!visibility.has(index)) visibility.set(index, layer.visible !== false)
    if (!locked.has(index)) locked.set(index, layer.locked === true)
  }

  /** For a view that is stored. */
  function layerStates(): LayerState[] {
    const { layerTree, layerVisibilityOverrides, layerLockOverrides, collapsedLayerIds } = state
    // `isolated` is left out altogether when there is no isolation. So a stored `false` means that
    // others were shown alone, which `restoreLayerStates` relies on.
    return (layerTree?.nodes ?? []).map(({ index, id, layer }) => ({
      index,
      id: layer.id || id,
      name: layer.fullPath || layer.name || '',
      visible: layerVisibilityOverrides.get(index) !== false,
      locked: layerLockOverrides.get(index) === true,
      collapsed: collapsedLayerIds.has(id),
      color: state.layerSessionColors.get(index) ?? '',
      ...(state.isolatedLayerIndices && { isolated: state.isolatedLayerIndices.has(index) }),
    }))
  }

  // Starts again from the file's values and lays the stored ones over them. Stored layers that are
  // not found in this model are passed over.
  function restoreLayerStates(stored: readonly LayerState[]) {
    state.layerSessionColors.clear()
    state.collapsedLayerIds.clear()
    state.isolatedLayerIndices = null
    // Layers that the stored view does not know are as the file has them.
    state.layerVisibilityOverrides.clear()
    state.layerLockOverrides.clear()
    state.layerTree?.nodes.forEach(seedOverrides)
    const isolated = new Set<number>()
    const findLayer = layerFinder(state.layerTree?.nodes ?? [])
    for (const layer of stored) {
      const node = findLayer(layer)
      if (!node) continue
      state.layerVisibilityOverrides.set(node.index, layer.visible)
      state.layerLockOverrides.set(node.index, layer.locked)
      if (layer.collapsed) state.collapsedLayerIds.add(node.id)
      if (layer.color) state.layerSessionColors.set(node.index, layer.color)
      if (layer.isolated) isolated.add(node.index)
    }
    // With all layers hidden, the isolation goes on without any.
    const isOfNone = stored.length > 0 && stored.every((layer) => layer.isolated === false)
    // `every` is true of an empty list too, hence the check of its length above: a view that
    // stored no layers must not hide them all.
    if (isolated.size > 0 || isOfNone) state.isolatedLayerIndices = isolated
  }

  /**
   * A layer joins or leaves those that are shown alone. The isolation goes on without any, since only in it the blocks on the
   * layer that is switched on next are seen whole. It ends when no layer is left out: then each hides its blocks again.
   */
  function changeIsolatedLayer(layer: number, isolated: boolean) {
    // Without an isolation there is nothing to join or leave, and none is begun here.
    if (!state.isolatedLayerIndices) return
    const changed = new Set(state.isolatedLayerIndices)
    if (isolated) changed.add(layer)
    else changed.delete(layer)
    const { deletedLayerIndices } = session.opened
    // Deleted layers do not keep the isolation going. With layers 0, 1 and 2, of which 2 is
    // deleted and 0 is alone, switching on 1 leaves none out, and the isolation ends.
    const isLeftOut = ({ index }: LayerTreeNode) => !changed.has(index) && !deletedLayerIndices.has(index)
    state.isolatedLayerIndices = state.layerTree?.nodes.some(isLeftOut) ? changed : null
  }

  // The isolation has to follow the switch; otherwise a layer that is switched on could still be
  // left out by it.
  function setLayerShown(index: number, shown: boolean) {
    changeIsolatedLayer(index, shown)
    state.layerVisibilityOverrides.set(index, shown)
  }

  function setAllLayersShown(shown: boolean) {
    // With all of them hidden, those that are switched on next are shown alone.
    state.isolatedLayerIndices = shown ? null : new Set()
    for (const { index } of state.layerTree?.nodes ?? []) state.layerVisibilityOverrides.set(index, shown)
  }

  // The layers above are switched on as well, but only the layer and those below it are isolated.
  function showLayerAlone(layer: number) {
    const { layerTree: tree, layerVisibilityOverrides: visibility, deletedLayerIndices: deleted } = state
    const subtree = layerSubtreeIndices(tree, layer)
    const shown = new Set(subtree)
    // Goes up through the parents until no node is found; a node without a parent asks for -1.
    for (let above = layerNodeAt(tree, layer); above; above = layerNodeAt(tree, above.parentIndex ?? -1))
      shown.add(above.index)
    // Deleted layers outside the branch keep the visibility that they had.
    for (const { index } of tree?.nodes ?? [])
      if (shown.has(index) || !deleted.has(index)) visibility.set(index, shown.has(index))
    state.isolatedLayerIndices = subtree
  }

  function toggleLayerFold(id: string) {
    // `delete` tells whether the id was there, so one call both unfolds and finds out whether to
    // fold.
    if (!state.collapsedLayerIds.delete(id)) state.collapsedLayerIds.add(id)
  }

  // Id and index are set together, so that they never speak of different layers; an empty id with
  // -1 stands for none.
  function setCurrentLayer({ id, index }: Pick<LayerUsability, 'id' | 'index'>) {
    state.currentLayerId = id
    state.currentLayerIndex = index
  }

  const forgetLayerColors = () => state.layerSessionColors.clear()

  function resetLayerState() {
    clearLayerState()
    forgetLayerColors()
  }

  // Leaves the session's colours alone, which `resetLayerState` drops as well.
  function clearLayerState() {
    state.layerTree = null
    setCurrentLayer({ id: '', index: -1 })
    state.layerVisibilityOverrides.clear()
    state.layerLockOverrides.clear()
    state.collapsedLayerIds.clear()
    state.isolatedLayerIndices = null
  }

  return {
    layerTreeState,
    rebuildLayerTreeFromModel,
    rebuildLayerTree,
    layerStates,
    restoreLayerStates,
    changeIsolatedLayer,
    setLayerShown,
    setAllLayersShown,
    showLayerAlone,
    toggleLayerFold,
    setLayerLocked: (index: number, locked: boolean) => void state.layerLockOverrides.set(index, locked),
    setLayerColor: (index: number, color: string) => void state.layerSessionColors.set(index, color),
    currentLayer: () => resolveSessionCurrentLayer(state, layerTreeState()),
    setCurrentLayer,
    forgetLayerColors,
    resetLayerState,
    requestLayer: (index: number): RequestedLayer => requestLayerUsability(index, layerTreeState()),
    layerNodeAt: (index: number) => layerNodeAt(state.layerTree, index),
    layerDisplayName: (index: number) => layerDisplayName(modelLayers()[index], index),
  } satisfies Module
}

export type SessionLayers = ReturnType<typeof createLayerState>

/** Layers without an id of their own are known by place and path. */
function layerFinder(nodes: readonly LayerTreeNode[]): (stored: LayerState) => LayerTreeNode | undefined {
  // The last entry of a key wins in a map, so the order is turned round: of nodes 2 and 5 with the
  // same id, 2 is found.
  const byId = new Map(nodes.toReversed().map((node) => [node.layer.id || node.id, node]))
  return ({ id, index, name }) => {
    const known = id === '' ? undefined : byId.get(id)
    const placed = nodes[index]
    // A place counts only if the path there is still the stored one; otherwise another layer that
    // has moved to this index would get the values. A match by id goes before it.
    const isPlaced = placed && name === (placed.layer.fullPath || placed.layer.name || '')
    return known ?? (isPlaced ? placed : undefined)
  }
}
