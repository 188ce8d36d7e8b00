/*
 * Checks how a flat layer list becomes a tree and what is derived from it: inherited hiding and
 * locks, row order, full paths, the layer for new objects and the items below a layer. A layer's
 * index is its position in the list, and the override maps and the deleted and isolated sets are
 * keyed by it. Layers are built afresh for the tests, because some of them change the records that
 * the tree nodes point to.
 */
import { Object3D } from 'three'
import { describe, expect, test } from 'vitest'
import { layerRecord } from '../../../tests/support/decoded_records.ts'
import type { ModelLayer } from '../../base/model/model_tables.ts'
import type { LayerTreeState } from '../records.ts'
import {
  buildLayerTree,
  collectLayerSubtreeItems,
  describeLayerLockState,
  evaluateLayerUsability,
  isLayerLocked,
  isLayerVisible,
  layerSubtreeIndices,
  resolveSessionCurrentLayer,
  updateLayerFullPaths,
  visibleLayerRows,
} from './layer_tree.ts'

const nilId = '00000000-0000-0000-0000-000000000000'

/**
 * One entry per layer in input order, read after self-references and rings have been cut, so null
 * stands for any kind of root.
 */
function parentsOf(layers: Partial<ModelLayer>[]) {
  return buildLayerTree(layers.map(layerRecord)).nodes.map((node) => node.parentIndex)
}

function stateOf(layers: ModelLayer[], change: Partial<LayerTreeState> = {}): LayerTreeState {
  // The change is spread last and replaces whole fields. Null for the isolated indices means no
  // isolation, while an empty set would put every layer outside it.
  return {
    tree: buildLayerTree(layers),
    visibility: new Map(),
    locked: new Map(),
    deletedIndices: new Set(),
    isolatedIndices: null,
    ...change,
  }
}

describe('finding a layer’s parent', () => {
  // In the ring case the walk from 0 goes 0, 1, 2 and meets 1 again. Only the part from 1 onwards
  // is cut, so 1 and 2 become roots and 0 keeps its parent 1.
  test.each<[string, Partial<ModelLayer>[], (number | null)[]]>([
    ['by id in any letter case', [{ id: 'AB' }, { id: 'c', parentLayerId: ' ab ' }], [null, 0]],
    [
      'not itself, not an unknown id',
      [{ id: 'a', parentLayerId: 'a' }, { parentLayerId: 'x' }],
      [null, null],
    ],
    [
      'nil id: a root, whatever its path',
      [{ fullPath: 'a' }, { fullPath: 'a::b', parentLayerId: nilId }],
      [null, null],
    ],
    [
      'by path without an id',
      [{ fullPath: 'a' }, { fullPath: 'a::b' }, { fullPath: 'a::b::c' }],
      [null, 0, 1],
    ],
    ['paths in their letter case', [{ fullPath: 'A' }, { fullPath: 'a::b' }], [null, null]],
    [
      'the first of two with the same id',
      [{ id: 'a' }, { id: 'a' }, { parentLayerId: 'a' }],
      [null, null, 0],
    ],
    [
      'a ring becomes roots, what hangs below it stays',
      [
        { id: 'below', parentLayerId: 'x' },
        { id: 'x', parentLayerId: 'y' },
        { id: 'y', parentLayerId: 'x' },
      ],
      [1, null, null],
    ],
  ])('%s', (_, layers, expected) => {
    expect(parentsOf(layers)).toEqual(expected)
  })
})

// site ─ steel ─ bolts, and a second root
const siteLayers = (): ModelLayer[] =>
  [
    { id: 's', name: 'site', fullPath: 'site' },
    { id: 'x', name: 'steel', fullPath: 'site::steel', parentLayerId: 's' },
    { id: 'b', name: 'bolts', fullPath: 'site::steel::bolts', parentLayerId: 'x' },
    { id: 'g', name: 'glass', fullPath: 'glass' },
  ].map(layerRecord)

test('a layer takes hiding and locks over from its ancestors, and the session wins over the file', () => {
  const layers = siteLayers()
  layers[0]!.visible = false
  layers[1]!.locked = true
  const tree = buildLayerTree(layers)
  expect(isLayerVisible(2, tree, new Map())).toBe(false)
  expect(isLayerVisible(2, tree, new Map([[0, true]]))).toBe(true)
  // Unlocking 2 in the session does not help while 1 above it is still locked by its record; the
  // next check overrides that very lock.
  expect(isLayerLocked(2, tree, new Map([[2, false]]))).toBe(true)
  expect(isLayerLocked(2, tree, new Map([[1, false]]))).toBe(false)
  // No node has index 99, so there are no ancestors to walk and the defaults hold: shown and
  // unlocked.
  expect(isLayerVisible(99, tree, new Map())).toBe(true)
  expect(isLayerLocked(99, tree, new Map())).toBe(false)
  expect(describeLayerLockState(2, tree, new Map())).toMatchObject({
    inheritedOnly: true,
    label: 'site::steel::bolts：已被上级图层锁定，请先解锁上级图层',
  })
})

test('rows come in tree order and stop at a collapsed layer', () => {
  const tree = buildLayerTree([...siteLayers(), layerRecord({ name: 'late', parentLayerId: 's' })])
  const order = (collapsed: string[]) => visibleLayerRows(tree, new Set(collapsed)).map((node) => node.index)
  // "late" is index 4 but a child of "site", so it comes after the whole steel branch and before
  // the root 3.
  expect(order([])).toEqual([0, 1, 2, 4, 3])
  // Collapsing goes by id, not index: "steel" itself stays listed and only 2 drops out.
  expect(order(['x'])).toEqual([0, 1, 4, 3])
  expect(tree.nodes[2]!.depth).toBe(2)
  expect([...layerSubtreeIndices(tree, 1)]).toEqual([1, 2])
  expect(layerSubtreeIndices(tree, 99).size).toBe(0)
})

test('a renamed layer gives everything below it a new path', () => {
  const layers = siteLayers()
  const tree = buildLayerTree(layers)
  layers[0]!.name = ' yard '
  // Parents are written before their children, since each path is built from the parent's new one.
  // The name is trimmed for the path.
  updateLayerFullPaths(tree, tree.nodes[0]!)
  expect(layers.map((layer) => layer.fullPath)).toEqual([
    'yard',
    'yard::steel',
    'yard::steel::bolts',
    'glass',
  ])
})

describe('the layer for new objects', () => {
  // All cases ask about layer 2. Hiding, locks and deletion reach it from above, but isolation
  // looks for its own index only.
  test.each<[string, Partial<LayerTreeState>, string]>([
    ['usable', {}, ''],
    ['hidden by its parent', { visibility: new Map([[0, false]]) }, 'layer-hidden'],
    ['locked', { locked: new Map([[2, true]]) }, 'layer-locked'],
    [
      'hidden and locked',
      { visibility: new Map([[2, false]]), locked: new Map([[0, true]]) },
      'layer-hidden-and-locked',
    ],
    ['outside the isolated ones', { isolatedIndices: new Set([3]) }, 'layer-isolated'],
    ['deleted with its parent', { deletedIndices: new Set([1]) }, 'deleted-layer'],
  ])('%s', (_, change, reason) => {
    expect(evaluateLayerUsability(2, stateOf(siteLayers(), change)).reason).toBe(reason)
  })

  test('stays when hidden, and gives way to the first usable one when deleted', () => {
    // The id is matched without regard to letter case and takes precedence, so the index of -1 is
    // not used.
    const current = { currentLayerId: 'B', currentLayerIndex: -1 }
    const hidden = stateOf(siteLayers(), { visibility: new Map([[2, false]]) })
    expect(resolveSessionCurrentLayer(current, hidden)).toMatchObject({
      index: 2,
      usable: false,
      source: 'session',
    })
    // With "site" locked, 0 and 1 are locked as well, which leaves 3 as the first usable layer.
    const deleted = stateOf(siteLayers(), { deletedIndices: new Set([2]), locked: new Map([[0, true]]) })
    expect(resolveSessionCurrentLayer(current, deleted)).toMatchObject({ index: 3, source: 'fallback' })
    const allHidden = stateOf([layerRecord({ visible: false })])
    expect(
      resolveSessionCurrentLayer({ currentLayerId: '', currentLayerIndex: -1 }, allHidden),
    ).toMatchObject({
      index: -1,
      reason: 'no-usable-layer',
    })
  })
})

test('objects of one item count once; one locked object locks the item, one visible object shows it', () => {
  const tree = buildLayerTree(siteLayers())
  const block = new Object3D()
  // Objects 1 and 2 lie on different layers but share one block; 3 and 4 are on "glass", outside
  // the subtree of 0.
  const objects = [0, 1, 2, 3, 3].map((layer, id) =>
    Object.assign(new Object3D(), { userData: { layer, id, inBlock: id === 1 || id === 2 } }),
  )
  const result = collectLayerSubtreeItems(objects, tree, 0, {
    layerIndicesOf: (object) => [object.userData['layer']],
    itemOf: (object) => (object.userData['inBlock'] ? { key: 'block', root: block } : { root: object }),
    isVisible: (object) => object.userData['id'] !== 1,
    isLocked: (object) => object.userData['id'] === 2,
  })
  // Objects 0, 1 and 2 match. Object 2 joins the block that 1 opened, which gives one duplicate
  // and two items. The block is locked through 2, so only object 0 is selected.
  expect(result.stats).toEqual({
    matchedSources: 3,
    total: 2,
    selected: 1,
    skippedHidden: 0,
    skippedLocked: 1,
    duplicates: 1,
  })
  expect(result.items[1]).toMatchObject({ visible: true, locked: true, sources: [objects[1], objects[2]] })
})
