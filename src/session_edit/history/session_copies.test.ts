/*
 * Checks that what an edit updates piecemeal equals what a full rebuild finds. A mixed model of
 * loose objects, block placements and a group is opened, everything is copied or moved to a fourth
 * layer, and undo and redo run over it. After each step the recorded looks, flags, index records
 * and boxes are compared with those after a rebuild of the index and both display passes. A second
 * test follows one transparent material through copying, exploding and two display modes.
 */
import { Group, type Mesh, MeshPhysicalMaterial, type MeshStandardMaterial, type Object3D } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { someObjects } from '../../../tests/support/any_objects.ts'
import { lockedMode } from '../../../tests/support/decoded_records.ts'
import { blockOf, editedLayers, openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../../tests/support/whole_app.ts'
import { finish } from '../../base/interaction/steps.ts'
import { materialsOf } from '../../base/model/material_slots.ts'
import { dataOf } from '../../base/model/object_data.ts'
import type { DisplayMode } from '../../base/view/display_modes.ts'

beforeEach(stubPage)
// Timers and stubbed globals outlive a test unless they are put back, and openMixedModel works on
// fake ones.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Placements of one block share the records of its parts, one of which the file locks. */
function placements(): Object3D[] {
  // What is in more comes last, so it can override the id, the layer or the colour.
  const inLayer = (layerIndex: number, more: object = {}) => ({
    attributes: { id: `part-${layerIndex}`, layerIndex, drawColor: editedLayers[layerIndex]!.color, ...more },
  })
  // One part for each case: a colour of its own, a colour taken from the parent, and an object
  // locked by its own mode.
  const parts = [
    polysurface(1, inLayer(0)),
    polysurface(2, inLayer(1, { colorSource: { name: 'parent', value: 3 } })),
    polysurface(1, inLayer(2, { mode: lockedMode })),
  ]
  return [0, 1, 2].map((at) => {
    // In three, clone copies userData through JSON. The shallow copy puts the very same attributes
    // object back into each placement, so the three blocks share their records.
    const members = parts.map((part) => Object.assign(part.clone(), { userData: { ...part.userData } }))
    return blockOf(...members).translateX(20 + 5 * at)
  })
}

function openMixedModel(displayMode: DisplayMode) {
  const { app, openModel } = createWholeApp(() => {})
  const { session, display, opened, selection, edit } = app
  openModel([...editedLayers, newLayer], ...someObjects(), ...placements(), new Group().add(polysurface(1)))
  // The parts locked in the file get an override of false, otherwise the later count of twice as
  // many objects after copying could not hold.
  for (const object of session.opened.renderableObjects)
    if (opened.isObjectLocked(object)) opened.setLockOverride(object, false)
  display.changeSettings({ displayMode })
  // Work that the opening and the settings put off has to be done before the first state is taken.
  vi.runAllTimers()

  // Looks are compared by value, so another material instance with the same settings counts as
  // equal. Not each material type has a colour or an emissive, hence the optional calls.
  const looksOf = (object: Object3D) =>
    materialsOf((object as Mesh).material).map((material) => {
      const { type, color, emissive, opacity, transparent, side, depthTest, visible } =
        material as MeshStandardMaterial
      return [type, color?.getHex(), emissive?.getHex(), opacity, transparent, side, depthTest, visible]
    })
  /** What the index and the display keep of each object. */
  const kept = () =>
    session.opened.renderableObjects.map((object) => {
      // An object without a record gives undefined here and still appears in the list, so a record
      // missing on one side only shows up as a difference.
      const record = opened.objectRecordOf(object)
      const { tavikBaseVisible, tavikBaseRenderOrder } = dataOf(object)
      return {
        id: object.id,
        looks: looksOf(object),
        shown: [object.visible, tavikBaseVisible, opened.isVisibleInModel(object)],
        order: [object.renderOrder, tavikBaseRenderOrder],
        record: record && [record.name, record.layerName, record.type, record.baseCorpus],
        box: record && [...record.box.min, ...record.box.max].map((value) => Math.round(value * 1e6)),
      }
    })
  // A rebuild may list the objects in another order. Sorting by id leaves only real differences to
  // compare.
  const byId = (one: { id: number }, other: { id: number }) => one.id - other.id
  /** The same after a look at the whole model. */
  function keptAnew() {
    // The index is built to its end before the two passes run. This changes the app itself, so the
    // next step starts from the rebuilt state.
    display.restoreBaseMaterials()
    finish(opened.buildDisplayObjectIndexInSteps())
    display.runDisplayModePass()
    display.runVisibilityPass()
    return kept().sort(byId)
  }
  const assignAll = (layer: number, copy: boolean) => {
    // Each step leaves another selection behind, so everything visible is selected anew before
    // each assignment.
    selection.selectAllVisible()
    edit.assignSelectionToLayer(layer, copy)
  }
  return { app, kept: () => kept().sort(byId), keptAnew, assignAll }
}

const newLayer = { id: 'layer-3', name: 'new', fullPath: 'new', color: { r: 200, g: 20, b: 20, a: 255 } }
/**
 * The index of newLayer in the list given to openModel; it holds as long as editedLayers has
 * exactly three entries.
 */
const target = 3

/**
 * Each entry changes the target layer before the first step. The keys are also the names in the
 * table of cases.
 */
const switches: Readonly<Record<string, (app: ReturnType<typeof openMixedModel>['app']) => void>> = {
  'another layer': () => {},
  'a layer with a colour of the session': ({ session }) =>
    session.opened.layerSessionColors.set(target, '#00ff00'),
  'a hidden layer': ({ session }) => session.opened.layerVisibilityOverrides.set(target, false),
  'a locked layer': ({ session }) => session.opened.layerLockOverrides.set(target, true),
}

test.each([
  ['another layer', 'shaded'],
  ['another layer', 'rendered'],
  ['another layer', 'transparent'],
  ['another layer', 'wireframe'],
  ['a layer with a colour of the session', 'shaded'],
  ['a hidden layer', 'shaded'],
  ['a locked layer', 'shaded'],
  ['a locked layer', 'rendered'],
] as const)('what goes to %s is kept as a look at the whole model would find it (%s)', (name, mode) => {
  const { app, kept, keptAnew, assignAll } = openMixedModel(mode)
  switches[name]!(app)
  app.layerTools.renderLayerPanel()
  app.display.runDisplayModePass()
  const count = kept().length
  const steps = [
    () => assignAll(target, true),
    () => app.edit.runHistoryStep('undo'),
    () => app.edit.runHistoryStep('redo'),
    () => assignAll(target, false),
    () => app.edit.runHistoryStep('undo'),
  ]
  // The quick state must be read before keptAnew runs, as that replaces the very state under test.
  const counts = steps.map((step) => {
    step()
    const quick = kept()
    expect(quick).toEqual(keptAnew())
    return quick.length
  })
  // With 10 objects the counts are 20 after copying, 10 after undo and 20 after redo. The last two
  // steps are held only against the rebuilt state.
  expect(counts.slice(0, 3)).toEqual([2 * count, count, 2 * count])
})

test('copies and exploded parts keep the material of the file from one display mode to the next', () => {
  const glass = new MeshPhysicalMaterial({ opacity: 0.4, transparent: true })
  const materialSource = { name: 'ObjectMaterialSource_MaterialFromObject', value: 1 }
  const panel = polysurface(2)
  panel.material = glass
  // The attributes say that the material comes from the object itself, and are set before the
  // model opens.
  Object.assign(dataOf(panel).attributes!, { materialSource, materialIndex: 0 })
  const { app, model, select } = openEditedModel(panel)
  select(panel)
  app.edit.assignSelectionToLayer(1, true)
  // After copying, the copy is what is selected, so the original has to be picked again to be the
  // one that is exploded.
  select(panel)
  app.edit.explodeSelection()
  app.selection.clearSelection()
  for (const displayMode of ['shaded', 'rendered'] as const) {
    app.session.shell.displaySettings = { ...app.session.shell.displaySettings, displayMode }
    app.display.runDisplayModePass()
  }
  // The original is left out by identity; what remains is the copy and the exploded parts, each
  // still expected at opacity 0.4 after both modes.
  const drawn = app.session.opened.renderableObjects.filter((object) => object !== panel) as Mesh[]
  expect(model.children).toHaveLength(3)
  expect(drawn.map(({ material }) => (material as MeshPhysicalMaterial).opacity)).toEqual([0.4, 0.4, 0.4])
})
