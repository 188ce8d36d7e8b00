/*
 * Assigns objects to layers in a small edited model, by moving or by copying, and checks the
 * records, the selection, the messages and the undo history afterwards. The cases cover blocks,
 * groups, faces of an object taken apart, locked layers, a running tool and an edit that fails
 * halfway. Most go through assign, which selects an object, runs the edit and returns the last
 * message.
 */
import { Group, type Object3D } from 'three'
import { expect, test, vi } from 'vitest'
import { blockOf, openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'
import { computePreciseWorldBox } from '../../base/model/precise_bounds.ts'

type Opened = ReturnType<typeof openEditedModel>

/**
 * Selecting comes first because the assignment works on the current selection. The message
 * returned tells whether the edit went through or why it did not.
 */
function assign({ app, select, toasts }: Opened, object: Object3D, layer: number, copy = false): string {
  select(object)
  toasts()
  app.edit.assignSelectionToLayer(layer, copy)
  return toasts().at(-1)!
}

const layerOf = (object: Object3D) => object.userData.attributes.layerIndex

test('a moved object takes the layer and its colour, and gets its own record back', () => {
  const surface = polysurface(1)
  const record = surface.userData.attributes
  const opened = openEditedModel(surface)
  const { app, selectedRoots } = opened
  app.session.opened.layerSessionColors.set(2, '#102030')
  expect(assign(opened, surface, 2)).toBe('已移动 1 个物件至图层“site”，位置不变。可撤销，仅本次查看')
  // The session colour of layer 2 ends up in the record: #102030 is 16, 32, 48 in decimal. The
  // other fields stay as they were.
  expect(surface.userData.attributes).toEqual({
    ...record,
    layerIndex: 2,
    drawColor: { r: 16, g: 32, b: 48, a: 255 },
  })
  expect(selectedRoots()).toEqual([surface])
  app.edit.runHistoryStep('undo')
  // toBe asks for the very same record object, so undo has to put the former one back and not an
  // equal copy.
  expect(surface.userData.attributes).toBe(record)
  // After the undo the surface is on layer 0 again, so this assignment has nothing to move and
  // only says so.
  expect(assign(opened, surface, 0)).toBe('所选物件已在该图层，无需移动')
})

test('a block moves as a whole and leaves the layers inside it alone; a part of it moves once it is taken apart', () => {
  const member = polysurface(1, { attributes: { id: 'member', layerIndex: 1 } })
  const block = blockOf(member)
  const opened = openEditedModel(block)
  // The member is picked, but the block around it is what moves: its record goes to layer 2 while
  // the member stays on 1.
  assign(opened, member, 2)
  expect([block, member].map(layerOf)).toEqual([2, 1])
  opened.app.edit.explodeSelection()
  // Taken apart, the member can be picked by itself. It goes to layer 0, and the block's own
  // record keeps 2.
  assign(opened, member, 0)
  expect([block, member].map(layerOf)).toEqual([2, 0])
})

test('a copy stands in the same place, is its own thing, and goes and comes back with undo and redo', () => {
  const surface = polysurface(2, { attributes: { id: 'a', layerIndex: 0, groupIds: [4] } })
  const opened = openEditedModel(surface)
  const { app, model, select, selectedRoots, shown } = opened
  expect(assign(opened, surface, 1, true)).toContain('已复制 1 个物件至图层“glass”')
  const [copy] = selectedRoots()
  expect(copy).not.toBe(surface)
  expect([surface, copy!].map(layerOf)).toEqual([0, 1])
  expect(copy!.userData.attributes.id).not.toBe('a')
  // With group 4 still in its record, the copy would belong to the original's group, and selecting
  // one could bring in the other.
  expect(copy!.userData.attributes.groupIds).not.toContain(4)
  expect(computePreciseWorldBox(copy)).toEqual(computePreciseWorldBox(surface))

  app.edit.runHistoryStep('undo')
  expect(shown()).toEqual([surface])
  expect(selectedRoots()).toEqual([surface])
  app.edit.runHistoryStep('redo')
  expect(model.children).toEqual([surface, copy])
  // Picking the original must not pick the copy along with it, which shows that the two are not
  // grouped.
  select(surface)
  expect(selectedRoots()).toEqual([surface])
})

test('the copy of a group is a group', () => {
  const [panel, joint, other] = [polysurface(1), polysurface(1), polysurface(1)]
  const { app, select, selectedRoots } = openEditedModel(panel, joint, other)
  select(panel, joint)
  app.edit.groupSelectionTemporarily()
  // Picking the panel brings its group partner along, so three objects are copied as two items:
  // the pair and the single one.
  select(panel, other)
  app.edit.assignSelectionToLayer(1, true)
  const copies = app.session.opened.selectionItems.map(({ roots }) => roots.length)
  expect(copies).toEqual([2, 1])
  // One copy is enough to select the new pair, if the grouping was carried over.
  select(selectedRoots()[0]!)
  expect(app.edit.isGroupSelection()).toBe(true)
})

test('the copy of a face outlives the joining of the faces', () => {
  const surface = polysurface(2)
  // Away from the origin, a copy that lost the placement of its parent would show in the compared
  // boxes.
  surface.position.set(5, 0, 0)
  const opened = openEditedModel(new Group().add(surface))
  const { app, select, selectedRoots, shown } = opened
  select(surface)
  app.edit.explodeSelection()
  const faces = selectedRoots()
  // A reversed face has a geometry of its own.
  select(faces[1]!)
  app.edit.reverseSelectionDirection()
  assign(opened, faces[1]!, 1, true)
  const [copy] = selectedRoots()
  const box = computePreciseWorldBox(copy)
  expect(box).toEqual(computePreciseWorldBox(faces[1]))
  select(...faces)
  // Joining does away with the separate faces. The copy must neither vanish with them nor lose its
  // geometry, so its box is measured before and after.
  app.edit.joinSelection()
  expect(shown()).toEqual([surface, copy])
  expect(computePreciseWorldBox(copy)).toEqual(box)
})

test('an edit that cannot be shown is taken back and not recorded', () => {
  const surface = polysurface(1)
  const record = surface.userData.attributes
  const opened = openEditedModel(surface)
  const { app, shown } = opened
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Moving and copying are both tried, each with a failure of its own.
  for (const copy of [false, true]) {
    let calls = 0
    const { reindexObjects } = app.opened
    app.opened.reindexObjects = (objects) => {
      // Only the first call fails. Later ones reach the real function, so that taking the edit
      // back can reindex the objects.
      if (calls++ === 0) throw new Error('broken')
      return reindexObjects(objects)
    }
    expect(assign(opened, surface, 1, copy)).toMatch(/^未能完成“.+个物件至图层“glass””，模型保持原状$/)
    expect(surface.userData.attributes).toBe(record)
    expect(shown()).toEqual([surface])
    app.opened.reindexObjects = reindexObjects
  }
  // Neither failed round may leave a step behind that undo could run.
  expect(app.session.edit.sessionHistory.snapshot().canUndo).toBe(false)
})

test('undo after the object came apart reaches its parts', () => {
  const surface = polysurface(2)
  const opened = openEditedModel(surface)
  const { app, select, selectedRoots } = opened
  assign(opened, surface, 2)
  select(surface)
  app.edit.explodeSelection()
  const faces = selectedRoots()
  // The step was recorded for the whole surface, before it came apart. Undo has to write the old
  // layer to the faces too, and they stay selected.
  app.edit.runHistoryStep('undo')
  expect(faces.map(layerOf)).toEqual([0, 0])
  expect(selectedRoots()).toEqual(faces)
})

test('what a tool is about to move stays on its layer', () => {
  const surface = polysurface(1)
  const opened = openEditedModel(surface)
  const { app, select } = opened
  select(surface)
  // The tool is started and not finished, so its move is still pending when the assignment is
  // tried.
  app.edit.startDrawingTool('move-point')
  expect(assign(opened, surface, 2)).toBe('请先完成或取消当前移动/旋转命令')
  expect(layerOf(surface)).toBe(0)
})

test('what is locked while the sheet of the layer is open stays where it is', () => {
  const surface = polysurface(1)
  const { app, select, toasts } = openEditedModel(surface)
  select(surface)
  app.edit.refreshLayerAssignmentActions(2)
  // The lock comes after the sheet's actions were refreshed, so the assignment has to check it
  // again when it runs.
  app.session.opened.layerLockOverrides.set(0, true)
  app.display.runMaterialPass()
  app.edit.assignSelectionToLayer(2, false)
  expect(toasts().at(-1)).toContain('所在图层“steel”已锁定，请先解锁')
  expect(layerOf(surface)).toBe(0)
})
