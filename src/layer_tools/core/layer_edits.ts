import type { ColorRecord } from '../../base/model/decoded_objects.ts'
import type { ModelLayer } from '../../base/model/model_tables.ts'
import { childLayerPath } from '../../open_model/core/layer_tree.ts'
import type { LayerTree, LayerTreeNode } from '../../open_model/records.ts'

/** Where a new layer goes: below the chosen one or beside it. Null is the root level. */
export function newLayerParent(
  tree: LayerTree,
  node: LayerTreeNode,
  position: 'sibling' | 'child',
): LayerTreeNode | null {
  if (position === 'child') return node
  return node.parentIndex === null ? null : tree.nodes[node.parentIndex]!
}

/** Whether a layer under the same parent has this name, in any letter case. */
export function hasSiblingLayerNamed(
  tree: LayerTree,
  deletedIndices: ReadonlySet<number>,
  name: string,
  parentIndex: number | null,
  renamedIndex = -1,
): boolean {
  const wanted = comparableName(name)
  return tree.nodes.some(
    (node) =>
      node.index !== renamedIndex &&
      node.parentIndex === parentIndex &&
      !deletedIndices.has(node.index) &&
      comparableName(node.layer.name) === wanted,
  )
}

/** A layer that exists in this viewing only. */
export function sessionLayerRecord(name: string, parent: ModelLayer | null, color: ColorRecord): ModelLayer {
  const random = Math.random().toString(36).slice(2, 8).padEnd(6, '0')
  return {
    id: `__tavik_session_layer_${Date.now()}_${random}`,
    name,
    fullPath: childLayerPath(parent, name),
    // Without an id the tree finds the parent through the path.
    parentLayerId: parent?.id || '',
    visible: true,
    locked: false,
    expanded: true,
    color,
    renderMaterialIndex: -1,
    tavikSessionOnly: true,
  }
}

function comparableName(name: string): string {
  return name.trim().toLocaleLowerCase()
}
