import type { Object3D } from 'three'
import { NIL_GUID } from '../../base/model/guid.ts'
import type { ModelLayer } from '../../base/model/model_tables.ts'
import type {
  CurrentLayer,
  LayerOverrides,
  LayerSubtreeItem,
  LayerSubtreeItems,
  LayerTree,
  LayerTreeNode,
  LayerTreeState,
  LayerUsability,
  RequestedLayer,
} from '../records.ts'

/*
 * A file lists its layers flat. Each names its parent by id, or only through a full path ("wall::steel::bolts"). Here
 * the list becomes a tree, with the rules that a layer takes over from its ancestors: shown only when all of them are
 * shown, locked when any of them is locked.
 */

const PATH_SEPARATOR = '::'

/** While the tree is built. */
interface NewNode extends LayerTreeNode {
  parentIndex: number | null
  children: NewNode[]
  depth: number
}

export function buildLayerTree(layers: ModelLayer[]): LayerTree {
  const nodes = layers.map(
    (layer, index): NewNode => ({
      index,
      id: trimmed(layer.id) || `__layer_${index}`,
      layer,
      parentIndex: null,
      children: [],
      depth: 0,
    }),
  )
  const indexById = firstIndices(layers, (layer) => normalizedId(layer.id))
  const indexByPath = firstIndices(layers, (layer) => trimmed(layer.fullPath))
  for (const node of nodes) {
    const parent = parentIndexOf(node.layer, indexById, indexByPath)
    node.parentIndex = parent === undefined || parent === node.index ? null : parent
  }
  breakCycles(nodes)
  const roots: NewNode[] = []
  for (const node of nodes) {
    const siblings = node.parentIndex === null ? roots : nodes[node.parentIndex]!.children
    siblings.push(node)
  }
  for (const node of walk(roots)) {
    node.depth = node.parentIndex === null ? 0 : nodes[node.parentIndex]!.depth + 1
  }
  return { layers, nodes, roots, indexById }
}

/** Shown itself and through all its ancestors. A missing layer counts as shown. */
export function isLayerVisible(index: number, tree: LayerTree | null, overrides: LayerOverrides): boolean {
  for (const node of lineage(tree, index)) if (!isShownItself(node, overrides)) return false
  return true
}

/** Those above the layer that are hidden themselves, nearest first. */
export function layersHiding(
  index: number,
  tree: LayerTree | null,
  overrides: LayerOverrides,
): LayerTreeNode[] {
  return [...lineage(tree, index)].slice(1).filter((above) => !isShownItself(above, overrides))
}

function isShownItself({ index, layer }: LayerTreeNode, overrides: LayerOverrides): boolean {
  return overrides.get(index) ?? layer.visible !== false
}

/** Locked itself or through an ancestor. A missing layer counts as unlocked. */
export function isLayerLocked(index: number, tree: LayerTree | null, overrides: LayerOverrides): boolean {
  for (const node of lineage(tree, index)) {
    if (overrides.get(node.index) ?? node.layer.locked === true) return true
  }
  return false
}

/** Nodes in the order of the panel; a collapsed node is listed, what lies below it is not. */
export function visibleLayerRows(tree: LayerTree | null, collapsedIds: ReadonlySet<string>): LayerTreeNode[] {
  return tree ? [...walk(tree.roots, (node) => !collapsedIds.has(node.id))] : []
}

/** The layer and everything below it; empty for a missing layer. */
export function layerSubtreeIndices(tree: LayerTree | null, index: number): Set<number> {
  const node = layerNodeAt(tree, index)
  return new Set(node ? [...walk([node])].map((below) => below.index) : [])
}

export function layerNodeAt(tree: LayerTree | null, index: number): LayerTreeNode | null {
  return tree?.nodes[index] ?? null
}

/** Name of a layer for the user: full path, else name, else its number. */
export function layerDisplayName(layer: ModelLayer | null | undefined, index: number): string {
  return layer?.fullPath || layer?.name || numberedLayerName(index)
}

export function numberedLayerName(index: number): string {
  return `图层 ${index + 1}`
}

/** Writes the full paths of a node and of everything below it anew, after a change of its name. */
export function updateLayerFullPaths(tree: LayerTree, node: LayerTreeNode): void {
  for (const below of walk([node])) {
    const parent = below.parentIndex === null ? null : tree.nodes[below.parentIndex]!.layer
    below.layer.fullPath = childLayerPath(parent, trimmed(below.layer.name) || numberedLayerName(below.index))
  }
}

export function childLayerPath(parent: ModelLayer | null | undefined, name: string): string {
  return parent?.fullPath ? `${parent.fullPath}${PATH_SEPARATOR}${name}` : name
}

/** A name with the separator would read as a path. */
export function isLayerNameAllowed(name: string): boolean {
  return !name.includes(PATH_SEPARATOR)
}

/** Whether the layer's own switch is on. A layer above may hide it all the same. */
export function isSwitchedOn(index: number, { visibility, isolatedIndices }: LayerTreeState): boolean {
  return visibility.get(index) !== false && (isolatedIndices?.has(index) ?? true)
}

export function evaluateLayerUsability(index: number, state: LayerTreeState): LayerUsability {
  const node = layerNodeAt(state.tree, index)
  if (!node) return missingLayer('invalid-layer')
  for (const above of lineage(state.tree, index)) {
    if (state.deletedIndices.has(above.index)) return missingLayer('deleted-layer')
  }
  const switchedOn = isLayerVisible(index, state.tree, state.visibility)
  const isolatedOut = switchedOn && state.isolatedIndices !== null && !state.isolatedIndices.has(index)
  const visible = switchedOn && !isolatedOut
  const locked = isLayerLocked(index, state.tree, state.locked)
  return {
    index,
    id: node.id,
    visible,
    locked,
    usable: visible && !locked,
    reason: isolatedOut
      ? 'layer-isolated'
      : visible
        ? locked
          ? 'layer-locked'
          : ''
        : locked
          ? 'layer-hidden-and-locked'
          : 'layer-hidden',
  }
}

export function requestLayerUsability(index: number, state: LayerTreeState): RequestedLayer {
  const usability = evaluateLayerUsability(index, state)
  return { ...usability, source: 'requested', ok: usability.usable }
}

/**
 * The layer that takes new objects. It stays the current one when it becomes hidden or locked, and is then reported as
 * unusable; only a deleted one gives way to the first usable layer.
 */
export function resolveSessionCurrentLayer(
  current: { readonly currentLayerId: string; readonly currentLayerIndex: number },
  state: LayerTreeState,
): CurrentLayer {
  const nodes = state.tree?.nodes ?? []
  const id = normalizedId(current.currentLayerId)
  const index = id ? nodes.findIndex((node) => normalizedId(node.id) === id) : current.currentLayerIndex
  const chosen = evaluateLayerUsability(index, state)
  if (chosen.index >= 0) return { ...chosen, source: 'session' }
  for (const node of nodes) {
    const usability = evaluateLayerUsability(node.index, state)
    if (usability.usable) return { ...usability, source: 'fallback' }
  }
  return { ...missingLayer(nodes.length > 0 ? 'no-usable-layer' : 'no-layers'), source: 'none' }
}

/** What the lock button of a layer row shows. */
export function describeLayerLockState(index: number, tree: LayerTree | null, overrides: LayerOverrides) {
  const layer = layerNodeAt(tree, index)?.layer
  const ownLocked = overrides.get(index) ?? layer?.locked === true
  const effectiveLocked = isLayerLocked(index, tree, overrides)
  const inheritedOnly = effectiveLocked && !ownLocked
  const state = inheritedOnly
    ? '已被上级图层锁定，请先解锁上级图层'
    : ownLocked
      ? '已锁定，点击解锁本层'
      : '未锁定，点击锁定本层'
  return {
    ownLocked,
    effectiveLocked,
    inheritedOnly,
    icon: effectiveLocked ? 'object-lock' : 'object-unlock',
    label: `${layerDisplayName(layer, index)}：${state}`,
  } as const
}

/**
 * Groups the objects of a layer and its sublayers into the items that a tap on them would select. An item with several
 * objects counts as visible when any of them is, and as locked when any of them is.
 */
export function collectLayerSubtreeItems<Item extends { key?: unknown; root?: Object3D }>(
  objects: Iterable<Object3D>,
  tree: LayerTree | null,
  layerIndex: number,
  read: {
    layerIndicesOf(object: Object3D): readonly number[]
    itemOf(object: Object3D): Item | null
    isVisible(object: Object3D, root: Object3D): boolean
    isLocked(object: Object3D, root: Object3D): boolean
  },
): LayerSubtreeItems<Item> {
  const subtree = layerSubtreeIndices(tree, layerIndex)
  const byKey = new Map<unknown, LayerSubtreeItem<Item>>()
  let matchedSources = 0
  let duplicates = 0
  for (const object of objects) {
    if (!read.layerIndicesOf(object).some((index) => subtree.has(index))) continue
    matchedSources += 1
    const item = read.itemOf(object)
    if (!item) continue
    const root = item.root ?? object
    const key = item.key || root
    const visible = read.isVisible(object, root)
    const locked = read.isLocked(object, root)
    const known = byKey.get(key)
    if (known) {
      duplicates += 1
      known.sources.push(object)
      known.visible ||= visible
      known.locked ||= locked
    } else {
      byKey.set(key, { ...item, key, root, sources: [object], visible, locked })
    }
  }
  const items = [...byKey.values()]
  const selectableItems = items.filter((item) => item.visible && !item.locked)
  return {
    subtree,
    items,
    selectableItems,
    stats: {
      matchedSources,
      total: items.length,
      selected: selectableItems.length,
      skippedHidden: items.filter((item) => !item.visible && !item.locked).length,
      skippedLocked: items.filter((item) => item.locked).length,
      duplicates,
    },
  }
}

function missingLayer(reason: LayerUsability['reason']): LayerUsability {
  return { index: -1, id: '', visible: false, locked: false, usable: false, reason }
}

/** The index of the layer's parent, which may be the layer itself; undefined for a root. */
function parentIndexOf(
  layer: ModelLayer,
  indexById: ReadonlyMap<string, number>,
  indexByPath: ReadonlyMap<string, number>,
): number | undefined {
  const parentId = normalizedId(layer.parentLayerId)
  // A root layer names no parent in so many words.
  if (parentId === NIL_GUID) return undefined
  if (parentId) return indexById.get(parentId)
  const path = trimmed(layer.fullPath)
  const end = path.lastIndexOf(PATH_SEPARATOR)
  return end < 0 ? undefined : indexByPath.get(path.slice(0, end))
}

/** Every layer of a ring of parents becomes a root; what hangs below the ring keeps its parent. */
function breakCycles(nodes: readonly NewNode[]) {
  const finished = new Set<number>()
  for (const start of nodes) {
    const path: number[] = []
    const onPath = new Set<number>()
    let index: number | null = start.index
    while (index !== null && !finished.has(index) && !onPath.has(index)) {
      path.push(index)
      onPath.add(index)
      index = nodes[index]!.parentIndex
    }
    if (index !== null && onPath.has(index)) {
      for (const member of path.slice(path.indexOf(index))) nodes[member]!.parentIndex = null
    }
    for (const member of path) finished.add(member)
  }
}

/** The node and its ancestors, nearest first. The tree has no cycles. */
function* lineage(tree: LayerTree | null, index: number): Generator<LayerTreeNode> {
  for (let node = layerNodeAt(tree, index); node; ) {
    yield node
    node = node.parentIndex === null ? null : layerNodeAt(tree, node.parentIndex)
  }
}

/** Depth first, each node before its children. */
function* walk<Node extends LayerTreeNode>(
  nodes: readonly Node[],
  enter: (node: Node) => boolean = () => true,
): Generator<Node> {
  const waiting = nodes.toReversed()
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    yield node
    if (enter(node)) for (const child of (node.children as readonly Node[]).toReversed()) waiting.push(child)
  }
}

function firstIndices(
  layers: readonly ModelLayer[],
  keyOf: (layer: ModelLayer) => string,
): ReadonlyMap<string, number> {
  const indices = new Map<string, number>()
  for (const [index, layer] of layers.entries()) {
    const key = keyOf(layer)
    if (key && !indices.has(key)) indices.set(key, index)
  }
  return indices
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

function normalizedId(value: unknown): string {
  return trimmed(value).toLowerCase()
}
