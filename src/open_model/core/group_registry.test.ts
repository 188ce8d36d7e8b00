/*
 * Checks which objects one pick selects and when a group is refused. A group made in the session
 * comes first, then a grouping of the file, then the object itself. The registry remembers groups
 * and dissolved groupings between calls, so the order of the steps within a test matters.
 */
import { Group, Object3D } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { createGroupRegistry, type GroupRegistry } from './group_registry.ts'

let groups: GroupRegistry
let [a, b, c] = [new Object3D(), new Object3D(), new Object3D()]
// The objects are renewed too, as some tests give them parents or children that would carry over.
beforeEach(() => {
  groups = createGroupRegistry()
  ;[a, b, c] = [new Object3D(), new Object3D(), new Object3D()]
})

const entries = (...roots: Object3D[]) => roots.map((root) => ({ roots: [root] }))

test('a group is found from everything below its members, until it is dissolved', () => {
  const inside = new Object3D()
  a.add(inside)
  const result = groups.createTemporaryGroup(entries(a, b))
  if (!result.ok) throw new Error(result.reason)
  // The inner object is no member itself; the search climbs from it to its parent a.
  expect(groups.resolveSelection(inside)).toMatchObject({ kind: 'temporary-group', roots: [a, b] })
  expect(groups.resolveSelection(c)).toMatchObject({ kind: 'object', roots: [c] })

  // The order of the objects makes no difference. With c, which has no group, the selection is
  // mixed and counts as a conflict.
  expect(groups.createTemporaryGroup(entries(b, a))).toEqual({ ok: false, reason: 'already-grouped' })
  expect(groups.createTemporaryGroup(entries(b, c))).toEqual({
    ok: false,
    reason: 'temporary-group-conflict',
  })
  expect(groups.dissolveTemporaryGroup(result.group.id)).toBe(true)
  expect(groups.dissolveTemporaryGroup(result.group.id)).toBe(false)
  expect(groups.temporaryGroupFor(inside)).toBeNull()
})

test('a group needs two objects of its own that may all be changed', () => {
  const parent = new Group().add(a)
  const canGroup = (object: Object3D) => object !== c
  expect(groups.createTemporaryGroup([])).toMatchObject({ reason: 'no-selection' })
  // Here a lies inside the parent, so only one outermost object remains.
  expect(groups.createTemporaryGroup(entries(parent, a))).toMatchObject({
    reason: 'multiple-objects-required',
  })
  expect(groups.createTemporaryGroup(entries(a, b, c), { canGroup })).toMatchObject({
    reason: 'immutable-object',
  })
  // The refused attempts above used up no number.
  expect(groups.createTemporaryGroup(entries(a, b))).toMatchObject({ group: { id: 'session-group-1' } })
})

test('a grouping of the file holds until it is dissolved for the session', () => {
  const grouping = { owner: {}, key: 'block-1', kind: 'rhino-instance', roots: [a] }
  // Every call returns a new owner, so the dissolved grouping can only be recognised by its key.
  const options = { importedGroupingOf: () => ({ ...grouping, owner: {} }) }
  expect(groups.resolveSelection(b, options)).toMatchObject({ kind: 'rhino-instance', roots: [a] })
  expect(groups.ignoreImportedGrouping(grouping)).toBe(true)
  expect(groups.ignoreImportedGrouping(grouping)).toBe(false)
  expect(groups.resolveSelection(b, options)).toMatchObject({ kind: 'object', roots: [b] })
  groups.reset()
  expect(groups.resolveSelection(b, options)).toMatchObject({ kind: 'rhino-instance' })
})
