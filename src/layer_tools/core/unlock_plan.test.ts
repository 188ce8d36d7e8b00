/*
 * Exercises planUnlockByHit on a small three.js tree that is built afresh before every test. The
 * helper answers the lock questions with plain functions, so a case is told by the tapped object,
 * the members a tap would select and the owner of the lock. Two tests expect a plan, and the table
 * holds one row for each reason to refuse.
 */
import { Group, Mesh, type Object3D } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { isDescendantOf } from '../../base/model/object_kinds.ts'
import { planUnlockByHit } from './unlock_plan.ts'

// model ─ outer ─ block ─ (a, b)
let model: Group
let outer: Group
let block: Group
let a: Mesh
let b: Mesh

beforeEach(() => {
  ;[model, outer, block, a, b] = [new Group(), new Group(), new Group(), new Mesh(), new Mesh()]
  model.add(outer.add(block.add(a, b)))
})

function plan(
  hitObject: Object3D,
  members: Object3D[] | null,
  { ownLock, lockedLayer = false }: { ownLock?: Object3D; lockedLayer?: boolean } = {},
) {
  return planUnlockByHit({
    model,
    hitObject,
    selectionItem: members && { root: members[0]!, roots: [members[0]!], members },
    // The owner itself and all below it count as locked; without an owner nothing is.
    isSourceLocked: (object) => isDescendantOf(object, ownLock),
    isLayerLocked: () => lockedLayer,
  })
}

test('a locked block tapped on one member is unlocked as a whole', () => {
  expect(plan(a, [block, a, b], { ownLock: block })).toEqual({
    ok: true,
    reason: '',
    objects: [block, a, b],
    layerLocked: false,
  })
})

test('the outline of a mesh unlocks the mesh', () => {
  const outline = new Mesh()
  outline.userData = { tavikEdgeOverlay: true }
  a.add(outline)
  expect(plan(outline, null, { ownLock: a })).toMatchObject({ ok: true, objects: [a] })
})

// The rows hold functions because the tree does not exist yet when the table is built.
test.each<[string, () => ReturnType<typeof plan>]>([
  ['outside-lock-owner', () => plan(a, [block, a, b], { ownLock: outer })],
  ['layer-locked', () => plan(a, null, { lockedLayer: true })],
  ['already-unlocked', () => plan(a, null)],
  ['hit-outside-item', () => plan(a, [b])],
  ['stale-target', () => plan(a, [a, new Mesh()])],
  ['target-is-model', () => plan(a, [model])],
  ['invalid-hit', () => plan(new Mesh(), null)],
])('refused: %s', (reason, run) => {
  expect(run()).toMatchObject({ ok: false, reason, objects: [] })
})
