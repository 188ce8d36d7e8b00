/*
 * Follows the layer commands through an edited model: what they collect, select, isolate and
 * delete, and what undo brings back. Apart from the first test, which calls the collector on a
 * bare scene, the commands run with the tools around them and are judged by the objects shown, the
 * selection and the toasts. The index of the action sheet says which layer a command means, so the
 * tests set it beforehand.
 */
import { Mesh } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { layerRecord } from '../../tests/support/decoded_records.ts'
import { blockOf, joinedCurve, openEditedModel, polysurface } from '../../tests/support/edited_model.ts'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import { buildLayerTree } from '../open_model/core/layer_tree.ts'
import { createLayerObjects } from './layer_objects.ts'

afterEach(() => vi.unstubAllGlobals())

test('what was deleted or taken apart does not count among the objects of its layer', () => {
  const [wall, deleted, takenApart, hidden] = Array.from({ length: 4 }, () => {
    const mesh = new Mesh()
    mesh.userData['attributes'] = { layerIndex: 0 }
    return mesh
  })
  // An object taken apart stays in the scene beside its pieces, and this mark keeps it out of the
  // count.
  takenApart!.userData['tavikSessionBrepExploded'] = true
  hidden!.visible = false
  const { app } = createSceneApp(wall!, deleted!, takenApart!, hidden!)
  app.opened.isSessionRemoved = (object) => object === deleted
  app.session.opened.layerTree = buildLayerTree([layerRecord({ name: 'walls' })])
  const { stats, selectableItems } = createLayerObjects(app).collectLayerObjects(0)
  // Of four objects the deleted one and the one taken apart drop out. Wall and hidden make 2, and
  // the hidden one is counted as skipped, which leaves the wall to select.
  expect(stats).toMatchObject({ total: 2, skippedHidden: 1 })
  expect(selectableItems.map(({ root }) => root)).toEqual([wall])
})

test('selecting a layer marks what the next command takes: a block as a whole, of a group the objects on the layer', async () => {
  const onLayer = (layerIndex: number) => {
    const object = polysurface(1)
    object.userData['attributes'].layerIndex = layerIndex
    return object
  }
  const [glass, frame, pane, beside] = [onLayer(1), onLayer(0), onLayer(1), onLayer(0)]
  const { app, select, shown } = openEditedModel(blockOf(glass, frame), pane, beside)
  // Answers any question with yes, so the deletion below is not held up.
  app.shell.askUser = async () => true
  select(pane, beside)
  app.edit.groupSelectionTemporarily()
  app.session.layerTools.layerActionSheetIndex = 1
  app.layerTools.selectLayerObjects()
  // The frame is on layer 0 but comes along with its block. The object beside the pane shares its
  // group, yet stays out because it is not on layer 1.
  expect([...app.session.opened.selectedMembers]).toEqual([glass, frame, pane])
  await app.edit.deleteSelectionForSession()
  expect(shown()).toEqual([beside])
})

test('the segments of a curve in a block that came apart count one by one, as they are tapped', () => {
  const [single, other, block] = [polysurface(1), polysurface(1), blockOf(polysurface(1), joinedCurve(2))]
  const { app, select } = openEditedModel(single, other, block)
  select(block, single)
  app.edit.groupSelectionTemporarily()
  select(block, other)
  app.edit.explodeSelection()
  // The two loose objects give 2, the block's own polysurface 1 and the two curve segments 2.
  expect(app.layerTools.collectLayerObjects(0).stats.total).toBe(5)
})

test('a block is found by the new name of the layer that it was placed on', () => {
  const part = polysurface(1)
  const block = blockOf(part)
  block.userData['attributes'].layerIndex = 2
  const { app } = openEditedModel(block)
  app.session.layerTools.layerActionSheetIndex = 2
  Object.assign(app.session.layerTools, { layerEditAction: 'rename' })
  app.ui.layerEditName.value = 'roof'
  app.layerTools.applyLayerEdit()
  // The corpus is the text of the object's record, so the rename must have reached it through the
  // block's layer.
  expect(app.session.opened.objectRecords[0]!.corpus).toContain('roof')
})

test('a layer that is shown alone is shown with its sublayers, also when something else was shown alone', () => {
  const [onParent, onChild, elsewhere] = [0, 1, 2].map((layerIndex) => {
    const object = polysurface(1)
    object.userData['attributes'].layerIndex = layerIndex
    return object
  })
  const { app, model, select, shown, toasts } = openEditedModel(onParent!, onChild!, elsewhere!)
  // Makes layer 1 a sublayer of layer 0; the tree has to be rebuilt before the commands know of
  // it.
  model.userData['layers'][1].parentLayerId = model.userData['layers'][0].id
  app.opened.rebuildLayerTreeFromModel()
  select(elsewhere!)
  app.layerTools.setIsolationMode('hide')
  app.session.layerTools.layerActionSheetIndex = 0
  // The object shown alone is not on this layer, so both restrictions together would show nothing.
  // The command then ends the isolation of the object.
  app.layerTools.isolateLayerSubtree()
  expect(shown()).toEqual([onParent, onChild])
  // One of its own objects stays alone, and the user is told.
  select(onChild!)
  app.layerTools.setIsolationMode('hide')
  app.session.layerTools.layerActionSheetIndex = 0
  app.layerTools.isolateLayerSubtree()
  // Here the isolated object lies on the sublayer. Something is visible, so that isolation stays
  // and the toast counts 1.
  expect(shown()).toEqual([onChild])
  expect(toasts().at(-1)).toContain('（1 个显示物件）；“隐藏其他”仍有效')
})

test('a layer that was shown alone comes back with its blocks whole when its deletion is undone', () => {
  vi.stubGlobal('requestAnimationFrame', () => 0)
  const [frame, elsewhere] = [polysurface(1), polysurface(1)]
  const block = blockOf(frame)
  block.userData['attributes'].layerIndex = 2
  const { app, shown } = openEditedModel(block, elsewhere)
  app.session.layerTools.layerActionSheetIndex = 2
  app.layerTools.isolateLayerSubtree()
  // Set again because isolating closes the sheet that holds the index.
  app.session.layerTools.layerActionSheetIndex = 2
  Object.assign(app.session.layerTools, { layerEditAction: 'delete' })
  app.layerTools.applyLayerEdit()
  // The block is deleted and the other object is still hidden by the layer shown alone. That
  // restriction outlasts the undo, which is why the frame alone comes back.
  expect(shown()).toEqual([])
  app.edit.runHistoryStep('undo')
  expect(shown()).toEqual([frame])
})

test('layers that were switched on one by one hide their blocks again', () => {
  vi.stubGlobal('requestAnimationFrame', () => 0)
  const frame = polysurface(1)
  const block = blockOf(frame)
  block.userData['attributes'].layerIndex = 2
  const { app, shown } = openEditedModel(block)
  const switchLayer = (layer: number, isOn: boolean) => {
    app.opened.setLayerShown(layer, isOn)
    app.display.runVisibilityPass()
  }
  app.layerTools.setAllLayersVisible(false)
  switchLayer(2, true)
  // Layer 2, where the block was placed, is enough to show its part while the other layers are
  // still off.
  expect(shown()).toEqual([frame])
  switchLayer(0, true)
  switchLayer(1, true)
  // By now the rest is on again, and switching off the block's layer must still hide it.
  switchLayer(2, false)
  expect(shown()).toEqual([])
})

test('a layer with something locked on it is not deleted', () => {
  vi.stubGlobal('requestAnimationFrame', () => 0)
  const [locked, free] = [polysurface(1), polysurface(1)]
  const { app, shown, toasts } = openEditedModel(locked, free)
  app.opened.setLockOverride(locked, true)
  app.session.layerTools.layerActionSheetIndex = 0
  Object.assign(app.session.layerTools, { layerEditAction: 'delete' })
  app.layerTools.applyLayerEdit()
  // One locked object stops the whole deletion; the free one on the same layer is kept as well.
  expect([shown(), toasts().at(-1)]).toEqual([[locked, free], '检测到锁定图层或物件，本次没有删除；请先解锁'])
  app.opened.setLockOverride(locked, undefined)
  // The refusal left the delete action pending, so applying again is enough once the lock is
  // lifted.
  app.layerTools.applyLayerEdit()
  expect(shown()).toEqual([])
})
