/*
 * Compares what an object takes over from its ancestors with and without a cache. Small trees with
 * hand-written metadata go through ancestorStateOf and inheritedFactsOf, and the walk without a
 * cache sets what the cached one must give. Other tests settle who counts as owner or block
 * instance, how lock overrides pass down, and when a cache doesn't apply.
 */
import { Object3D } from 'three'
import { expect, test } from 'vitest'
import { lockedMode } from '../../../tests/support/decoded_records.ts'
import {
  type AncestorState,
  ancestorStateOf,
  createRenderPassCache,
  inheritedFactsOf,
  memoisedLayerAnswer,
} from './ancestor_cache.ts'

/** A chain of nodes from the model root down, each with its metadata. */
function chain(...metadata: Record<string, unknown>[]): Object3D[] {
  const nodes = metadata.map((userData) => Object.assign(new Object3D(), { userData }))
  nodes.forEach((node, index) => {
    nodes[index - 1]?.add(node)
  })
  return nodes
}

const attributes = (values: object) => ({ attributes: values })

test.each<[string, Record<string, unknown>[], Partial<AncestorState>]>([
  ['a plain object', [{}], { annotation: false, layer: -1, layers: [], visible: true, locked: false }],
  [
    'the nearest layer comes first, each once',
    [attributes({ layerIndex: 2 }), attributes({ layerIndex: 5 }), {}, attributes({ layerIndex: 2 })],
    { layer: 2, layers: [2, 5] },
  ],
  ['hidden above', [attributes({ mode: { name: 'ObjectMode_Hidden', value: 1 } }), {}], { visible: false }],
  ['locked above', [attributes({ mode: lockedMode }), {}], { visible: true, locked: true }],
  ['part of a dimension', [{ objectType: 'DimLinear' }, {}], { annotation: true }],
])('%s', (_name, metadata, expected) => {
  // The root has layer 9 of its own, yet a plain object below it expects -1: the walk stops at the
  // model and doesn't read it.
  const [model, ...nodes] = chain({ attributes: { layerIndex: 9 } }, ...metadata)
  const object = nodes.at(-1)!
  const cache = createRenderPassCache(model!)
  const direct = ancestorStateOf(object, model!, new Map(), null)
  expect(direct).toMatchObject(expected)
  expect(ancestorStateOf(object, model!, new Map(), cache)).toEqual(direct)
  // The call before this one filled the cache; now the answer comes from the kept node.
  expect(ancestorStateOf(object, model!, new Map(), cache)).toEqual(direct)
})

test('the owner is the nearest annotation record, else the outermost part of an annotation', () => {
  const [model, outer, record, inner] = chain(
    {},
    { objectType: 'Text' },
    { annotation: {} },
    { objectType: 'Text' },
  )
  const ownerOf = (object: Object3D) => ancestorStateOf(object, model!, new Map(), null).owner
  // The outer text finds no owner above it and owns itself. The record replaces it, and the inner
  // text, having no record of its own, keeps that owner.
  expect([ownerOf(outer!), ownerOf(record!), ownerOf(inner!)]).toEqual([outer, record, record])
})

test('the block instance is the outermost one', () => {
  const [model, outer, inner, part] = chain(
    {},
    { isRhinoInstance: true },
    { objectType: 'InstanceReference' },
    {},
  )
  expect(ancestorStateOf(part!, model!, new Map(), null).instance).toBe(outer)
  expect(ancestorStateOf(inner!, model!, new Map(), null).instance).toBe(outer)
})

test('a lock lifted by the user also frees what lies below, until something there is locked again', () => {
  const [model, locked, freed, part, lockedAgain] = chain(
    {},
    attributes({ mode: lockedMode }),
    {},
    {},
    attributes({ mode: lockedMode }),
  )
  // False is an answer, not a missing one, so it beats the inherited lock. The part below inherits
  // it, and the last node's own mode locks again.
  const overrides = new Map([[freed!, false]])
  const cache = createRenderPassCache(model!)
  const locks = [locked, freed, part, lockedAgain].map(
    (object) => ancestorStateOf(object!, model!, overrides, cache).locked,
  )
  expect(locks).toEqual([true, false, false, true])
})

test('what objects share in a cache is told apart by layer, mode, locks and what stands above them', () => {
  const model = new Object3D()
  const below = (parent: Object3D, userData: object) => {
    const object = Object.assign(new Object3D(), { userData })
    parent.add(object)
    return object
  }
  const kinds = [{}, { layerIndex: 0 }, { layerIndex: 1 }, { mode: lockedMode }, { visible: false }]
  const parents = [
    model,
    below(model, attributes({ layerIndex: 7 })),
    below(model, { isRhinoInstance: true }),
  ]
  // Five kinds under three parents give 15 objects. Right in the model, a plain one has the key 32
  // * -2 = -64, a locked one -64 + 8 = -56 and a hidden one -64 + 1 = -63, so none gets another's
  // facts.
  const objects = parents.flatMap((parent) => kinds.map((kind) => below(parent, attributes(kind))))
  const overrides = new Map([
    [below(model, {}), true],
    [below(model, attributes({ mode: lockedMode })), false],
  ])
  const cache = createRenderPassCache(model)
  for (const object of [...objects, ...overrides.keys()]) {
    const { owner, instance, ...facts } = ancestorStateOf(object, model, overrides, null)
    const expected = { ...facts, inBlock: instance !== null }
    expect(inheritedFactsOf(object, model, overrides, null)).toEqual(expected)
    expect(inheritedFactsOf(object, model, overrides, cache)).toEqual(expected)
  }
})

test('a cache of another model is not used, and outside of the model the walk goes to the top', () => {
  const [stranger, hidden, part] = chain({}, attributes({ visible: false }), {})
  const cache = createRenderPassCache(new Object3D())
  expect(ancestorStateOf(part!, stranger!, new Map(), cache).visible).toBe(false)
  expect(cache.nodes.get(hidden!)).toBeUndefined()
  // Here the model is no ancestor of the part, so the walk ends only where a node has no parent.
  expect(ancestorStateOf(part!, new Object3D(), new Map(), cache).visible).toBe(false)
})

test('layer answers are kept for one tree and one set of overrides', () => {
  const cache = createRenderPassCache(new Object3D())
  const [tree, overrides, otherOverrides] = [{}, {}, {}]
  const ask = (state: object, answer: boolean) =>
    memoisedLayerAnswer(cache, 'layerLocks', tree, state, 3, () => answer)
  // The second call would compute false but gets the kept true. The other overrides are just as
  // empty, but the memo compares identity, so the third computes anew.
  expect([ask(overrides, true), ask(overrides, false), ask(otherOverrides, false)]).toEqual([
    true,
    true,
    false,
  ])
})
