/*
 * Runs the edit commands on small made-up models and checks how exploding, joining, grouping and
 * undoing work on each other. A test selects objects, runs a command, then compares the selected
 * roots, the objects shown or the messages. Reading the messages also empties their list, so a
 * bare call of toasts() drops what earlier steps said. Much depends on order: an explosion leaves
 * its parts selected, and the next command works on that selection.
 */
import type { Object3D } from 'three'
import { expect, test } from 'vitest'
import { lockedMode } from '../../../tests/support/decoded_records.ts'
import { blockOf, joinedCurve, openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'
import type { App } from '../../app.ts'

// Four faces and two curve sides make the 6 parts of the first message.
test('what was exploded and not moved comes back when it is joined, also by one of its parts', () => {
  const surface = polysurface(4)
  const curve = joinedCurve(2)
  const { app, select, selectedRoots, shown, toasts } = openEditedModel(surface, curve)
  select(surface, curve)
  app.edit.explodeSelection()
  expect(toasts()).toEqual([
    '已将1 个多重曲面、1 条多段曲线炸开为 6 个独立部分（仅本次查看）；点“组合”可复原',
  ])
  app.edit.joinSelection()
  expect(toasts()).toEqual(['已将 6 个部分恢复为炸开前的 2 个物件（仅本次查看）'])
  expect(selectedRoots()).toEqual([surface, curve])

  app.edit.explodeSelection()
  const parts = selectedRoots()
  expect(shown()).toEqual(parts)
  toasts()
  // Parts come in the order of the selection, so the first four are the faces of the surface and
  // the last two are the sides of the curve.
  select(...parts.slice(0, 4))
  app.edit.joinSelection()
  expect(toasts()).toEqual(['已将 4 个原始面恢复为多重曲面（仅本次查看）'])
  expect(selectedRoots()).toEqual([surface])
  expect(shown()).toEqual([surface, ...parts.slice(4)])

  // The selection is now the restored surface, which has nothing left to come back to. One side of
  // the curve is enough to bring back the whole curve, though its other side is not selected.
  expect(app.edit.canJoinSelection()).toBe(false)
  select(parts[5]!)
  expect(app.edit.canJoinSelection()).toBe(true)
  app.edit.joinSelection()
  expect(shown()).toEqual([surface, curve])
})

test('a part that is seen brings the whole back, also when others are hidden, but no deleted ones', async () => {
  const surface = polysurface(3)
  const { app, select, selectedRoots, shown } = openEditedModel(surface)
  select(surface)
  app.edit.explodeSelection()
  // The first face gets hidden and the last one is used to join. The whole must then stand alone
  // in view, with no face left beside it.
  const [first, , last] = selectedRoots()
  select(first!)
  app.layerTools.hideCurrentComponent()
  select(last!)
  app.edit.joinSelection()
  expect([shown(), selectedRoots()]).toEqual([[surface], [surface]])

  app.edit.explodeSelection()
  const [, deleted, left] = selectedRoots()
  // Answers yes in place of the user. The answer is a promise, so the deletion has to be awaited
  // before the next selection is made.
  app.shell.askUser = async () => true
  select(deleted!)
  await app.edit.deleteSelectionForSession()
  select(left!)
  expect(app.edit.canJoinSelection()).toBe(false)
})

// Each row changes one face after the explosion. The whole could no longer stand for such faces,
// so joining ties them together as they are, and picking one of them yields both.
test.each([
  ['moved', (face: Object3D) => face.position.setX(5)],
  [
    'put on another layer',
    (_: Object3D, { edit }: App) => {
      edit.assignSelectionToLayer(1, false)
    },
  ],
])(
  'a face that was %s is only selected as one with the others, until they are exploded again',
  (_, change) => {
    const { app, select, selectedRoots, toasts } = openEditedModel(polysurface(2))
    select(...app.session.opened.renderableObjects)
    app.edit.explodeSelection()
    const faces = selectedRoots()
    // The move acts on the face it is given, but the layer change acts on the selection, so the
    // face has to be selected first.
    select(faces[0]!)
    change(faces[0]!, app)
    select(...faces)
    app.edit.joinSelection()
    select(faces[1]!)
    expect(app.selection.transformableRoots()).toEqual(faces)
    toasts()
    // Exploding now only loosens the tie: the same two faces stay, and the changed one keeps its
    // change.
    app.edit.explodeSelection()
    expect(toasts()).toEqual(['已解散本次查看中的组合曲面；原3DM文件不变'])
    expect(selectedRoots()).toEqual(faces)
  },
)

// The copy is made by the layer change, whose second argument is true here and false in the tests
// that make no copy. The model shows the original and the two faces of the copy, so 3. Undo takes
// back the copy together with its faces and leaves 1; had the original come apart instead, its two
// faces would remain. Redo brings back the faces, not the copy as a whole.
test('a copy comes apart like its original, and undo takes its pieces along', () => {
  const surface = polysurface(2)
  const { app, select, selectedRoots } = openEditedModel(surface)
  const count = () => app.session.opened.renderableObjects.filter(app.opened.isVisibleInModel).length
  select(surface)
  app.edit.assignSelectionToLayer(1, true)
  app.edit.explodeSelection()
  expect(selectedRoots()).toHaveLength(2)
  expect(count()).toBe(3)
  app.edit.runHistoryStep('undo')
  expect(count()).toBe(1)
  app.edit.runHistoryStep('redo')
  expect(count()).toBe(3)
  expect(selectedRoots()).toHaveLength(2)
})

// The group is made of a face and a whole object. Picking the face alone must reach both, and
// dissolving the group leaves both selected.
test('a part of an exploded object can be grouped with other things', () => {
  const other = polysurface(1)
  const { app, select, selectedRoots } = openEditedModel(polysurface(2), other)
  select(app.session.opened.renderableObjects[0]!)
  app.edit.explodeSelection()
  const [face] = selectedRoots()
  select(face!, other)
  app.edit.groupSelectionTemporarily()
  select(face!)
  expect(app.edit.isGroupSelection()).toBe(true)
  expect(app.selection.transformableRoots()).toEqual([face, other])
  app.edit.dissolveSelectedGroup()
  expect(selectedRoots()).toEqual([face, other])
})

// The layer change is made while the panel is grouped with the curve, and the panel gets a new
// group with its mate afterwards. Undo has to select by the groups of now, not by those at the
// time of the edit.
test('objects that were grouped after an edit are selected as their group when it is undone', () => {
  const [panel, mate, curve] = [polysurface(1), polysurface(1), joinedCurve(1)]
  const { app, select } = openEditedModel(panel, mate, curve)
  select(panel, curve)
  app.edit.groupSelectionTemporarily()
  app.selection.selectByType('surface')
  app.edit.assignSelectionToLayer(1, false)
  select(curve)
  app.edit.dissolveSelectedGroup()
  select(panel, mate)
  app.edit.groupSelectionTemporarily()
  // The curve is in no group by now, so a group selection after undo can only come from what undo
  // selects.
  select(curve)
  app.edit.runHistoryStep('undo')
  expect(app.edit.isGroupSelection()).toBe(true)
})

// The member is reached through its mate, as the two are grouped. Once its faces have replaced it,
// it must leave the group, or picking the mate would still yield an object that is out of view.
test('a member of a group that comes apart leaves no hidden object in the group', () => {
  const [member, mate, other] = [polysurface(2), polysurface(1), polysurface(2)]
  const { app, select } = openEditedModel(member, mate, other)
  select(member, mate)
  app.edit.groupSelectionTemporarily()
  select(mate, other)
  app.edit.explodeSelection()
  select(mate)
  expect(app.selection.transformableRoots()).toEqual([mate])
})

// Picking something inside a block selects the block. The first explosion opens the block and
// leaves the picked member selected, without the second one; the next explosion splits that member
// into its 2 faces. A block mixed with a loose object is refused.
test('a block comes apart before what is in it', () => {
  const [first, second, loose] = [polysurface(2), polysurface(1), polysurface(1)]
  const block = blockOf(first, second)
  const { app, select, selectedRoots, toasts } = openEditedModel(block, loose)
  select(first, loose)
  app.edit.explodeSelection()
  expect(toasts()[0]).toContain('图块/原始群组与普通物件请分开炸开')
  select(first)
  expect(selectedRoots()).toEqual([block])
  app.edit.explodeSelection()
  expect(selectedRoots()).toEqual([first])
  app.edit.explodeSelection()
  expect(selectedRoots()).toHaveLength(2)
})

// No single member was picked here, so all of them are selected afterwards.
test('a block selected by its type comes apart into all its members', () => {
  const members = [polysurface(1), polysurface(1)]
  const { app, selectedRoots } = openEditedModel(blockOf(...members))
  app.selection.selectByType('block')
  app.edit.explodeSelection()
  expect(selectedRoots()).toEqual(members)
})

// Only one level is opened: the member with two faces stays whole, and the members follow the
// order of their blocks.
test('all blocks at once come apart into all their members', () => {
  const [left, right] = [[polysurface(2), polysurface(1)], [polysurface(1)]] as const
  const { app, selectedRoots } = openEditedModel(blockOf(...left), blockOf(...right))
  app.selection.selectAllVisible()
  app.edit.explodeSelection()
  expect(selectedRoots()).toEqual([...left, ...right])
})

// Each surface alone is within or just at the edge of the limit of 100000, but the sum counts:
// 50000 and 50001 make 100001, one too many. The check comes before any change, so both surfaces
// stay selected.
test('more parts than a phone can hold are refused, and nothing changes', () => {
  const surfaces = [polysurface(50_000), polysurface(50_001)]
  const { app, select, selectedRoots, toasts } = openEditedModel(...surfaces)
  select(...surfaces)
  app.edit.explodeSelection()
  expect(toasts().at(-1)).toBe('炸开所选物件会产生 100001 个部分，一次最多 100000 个；请分批选择')
  expect(selectedRoots()).toEqual(surfaces)
})

// The layer change was made with the block selected, through one of its members. That block is
// gone as a unit when undo runs, so both members are selected in its place.
test('a step before a block came apart selects its members again, not the block', () => {
  const members = [polysurface(2), polysurface(1)]
  const { app, select, selectedRoots } = openEditedModel(blockOf(...members))
  select(members[0]!)
  app.edit.assignSelectionToLayer(1, false)
  app.edit.explodeSelection()
  app.edit.runHistoryStep('undo')
  expect(selectedRoots()).toEqual(members)
})

// The record says locked, and the override set below says otherwise. The faces have to take over
// both the override and the place in the isolated view, or they would be locked or hidden as soon
// as they appear.
test('an unlocked object in an isolated view stays unlocked and shown when it comes apart', () => {
  const surface = polysurface(2, { attributes: { id: 'locked', layerIndex: 0, mode: lockedMode } })
  const { app, select, selectedRoots, shown } = openEditedModel(surface, polysurface(1))
  app.session.opened.objectLockOverrides.set(surface, false)
  select(surface)
  app.layerTools.setIsolationMode('hide')
  app.edit.explodeSelection()
  expect(shown()).toEqual(selectedRoots())
  expect(app.selection.transformableRoots()).toHaveLength(2)
})

// Only the faces were isolated, not the whole they came from. The whole must take their place in
// view while the other surface stays hidden.
test('parts that were isolated are shown as the whole that they are joined to', () => {
  const surface = polysurface(2)
  const { app, select, shown, selectedRoots } = openEditedModel(surface, polysurface(1))
  select(surface)
  app.edit.explodeSelection()
  app.layerTools.setIsolationMode('hide')
  app.edit.joinSelection()
  expect([shown(), selectedRoots()]).toEqual([[surface], [surface]])
})

// Each row gives a selection and the one message that refuses it. In the last row two curves would
// match by type, so the lock alone stands in the way, and the message quotes the name of the
// locked one.
test.each([
  [
    'a mesh and a curve',
    () => [polysurface(1, { objectType: 'Mesh' }), joinedCurve(2)],
    '曲线、曲面、网格与图块请按同一类型分别组合',
  ],
  ['one object', () => [joinedCurve(2)], '请至少选择两个同类物件再组合'],
  [
    'a text',
    () => [joinedCurve(2), polysurface(1, { objectType: 'Light' })],
    '当前选择包含不支持组合的物件类型',
  ],
  [
    'a locked one',
    () => [joinedCurve(2), joinedCurve(2, { attributes: { name: 'rail', mode: lockedMode } })],
    '“rail”已锁定，请先解锁',
  ],
])('%s cannot be joined', (_, objects, message) => {
  const given = objects()
  const { app, select, toasts } = openEditedModel(...given)
  select(...given)
  toasts()
  app.edit.joinSelection()
  expect(toasts()).toEqual([message])
})

// The mate brings its whole group into the selection. Joining is refused as a whole, so the loose
// surface must not end up in a group either.
test('surfaces in a group of the user are not joined to others: none of them would become one with those', () => {
  const [member, mate, other] = [polysurface(1), polysurface(1), polysurface(1)]
  const { app, select, toasts } = openEditedModel(member, mate, other)
  select(member, mate)
  app.edit.groupSelectionTemporarily()
  select(mate, other)
  toasts()
  app.edit.joinSelection()
  expect(toasts()).toEqual(['请先炸开现有组合或临时群组，再重新组合'])
  select(other)
  expect(app.edit.isGroupSelection()).toBe(false)
})

// Picking the second curve alone finds the join. Exploding undoes the join first and leaves both
// curves whole.
test('joined curves are selected as one until they are exploded', () => {
  const curves = [joinedCurve(1), joinedCurve(1)]
  const { app, select, selectedRoots, toasts } = openEditedModel(...curves)
  select(...curves)
  app.edit.joinSelection()
  select(curves[1]!)
  expect(app.session.opened.selectionKind).toBe('session-join')
  toasts()
  app.edit.explodeSelection()
  expect(toasts()).toEqual(['已炸开本次组合的曲线；物件仍保留，原3DM文件不变'])
  expect(selectedRoots()).toEqual(curves)
})
