/*
 * Tests the properties dialog through the app, from typed fields to the model, the history and the
 * texts shown. The helper submit writes into the fields directly and submits them, while
 * openDialog lets the real code fill them first. The difference matters: what counts as untouched
 * is measured against the last opening of the dialog. Most undo checks run runHistoryStep and then
 * look at records, overrides and selection.
 */
import type { Object3D } from 'three'
import { expect, test, vi } from 'vitest'
import { blockOf, openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'
import type { App } from '../../app.ts'

/**
 * Each submit sends all of these, not just what a test names: { name: 'new' } also asks for layer
 * 0 and for the layer's colour. Indices are strings because field values are.
 */
const asTyped = {
  name: '',
  layerIndex: '0',
  colorSource: 'layer',
  color: '#ffffff',
  visible: true,
  locked: false,
}

/** Fills and submits the dialog. */
function submit(
  { app, toasts }: ReturnType<typeof openEditedModel>,
  typed: Partial<typeof asTyped & { userStrings: string }>,
): string[] {
  const { name, layerIndex, colorSource, color, visible, locked, userStrings = '' } = { ...asTyped, ...typed }
  const { ui } = app
  Object.assign(ui.objectPropertiesName, { value: name })
  Object.assign(ui.objectPropertiesLayer, { value: layerIndex })
  Object.assign(ui.objectPropertiesColorSource, { value: colorSource })
  Object.assign(ui.objectPropertiesColor, { value: color })
  Object.assign(ui.objectPropertiesVisible, { checked: visible })
  Object.assign(ui.objectPropertiesLocked, { checked: locked })
  Object.assign(ui.objectPropertiesUserStrings, { value: userStrings })
  // Empties the list of earlier toasts, so that the answer below holds only those of this submit.
  toasts()
  app.edit.submitObjectProperties({ preventDefault() {} } as Event)
  // The error text comes first and toasts follow. A refused form therefore gives a single entry,
  // and an accepted one starts with ''.
  return [ui.objectPropertiesError.textContent, ...toasts()]
}

const layerOf = (object: Object3D) => object.userData.attributes.layerIndex

test('everything changes as one edit, is found by search, and comes back as it was', () => {
  const surface = polysurface(1, { attributes: { id: 'a', layerIndex: 1, name: 'old' } })
  // A shallow copy: it keeps the reference to the old attributes record, so the toBe check after
  // the undo proves that the very same record is back, not an equal one.
  const data = { ...surface.userData }
  const opened = openEditedModel(surface)
  const { app, select, selectedRoots, shown } = opened
  select(surface)
  const typed = {
    name: 'GB-7',
    layerIndex: '2',
    colorSource: 'object',
    color: '#FF0000',
    userStrings: '板号=GB-7',
  }
  expect(submit(opened, typed)).toEqual(['', '物件属性已更新，可撤销；原始3DM未修改'])
  // The colour was typed as #FF0000 and is stored in lower case.
  expect(surface.userData).toMatchObject({
    tavikObjectColorOverride: '#ff0000',
    attributes: { name: 'GB-7' },
  })
  expect(layerOf(surface)).toBe(2)
  expect(app.opened.objectRecordOf(surface)?.corpus).toContain('板号 gb-7')

  // Hiding takes the object out of the view and out of the selection. The first undo has to bring
  // back both, and the second one then reverts the properties.
  submit(opened, { visible: false })
  expect([shown(), selectedRoots()]).toEqual([[], []])
  app.edit.runHistoryStep('undo')
  expect([shown(), selectedRoots()]).toEqual([[surface], [surface]])
  app.edit.runHistoryStep('undo')
  expect(surface.userData.attributes).toBe(data.attributes)
  expect(surface.userData).toMatchObject(data)
  expect(surface.userData.tavikObjectColorOverride).toBeUndefined()
  // An unticked lock must not leave an override behind, as that would replace what the file says
  // about the lock.
  expect(app.session.opened.objectLockOverrides.size).toBe(0)
})

/** Opens the dialog, and answers what it says of the colour and of what is shown. */
function openDialog({ ui, edit }: App) {
  // Opening the dialog builds Option elements and asks for an animation frame. The stubs supply
  // both; the frame callback never runs, so no focus is set. They are removed as soon as the
  // dialog is open, because submitting needs neither.
  vi.stubGlobal(
    'Option',
    class {
      constructor(
        readonly text: string,
        readonly value: string,
      ) {}
    },
  )
  vi.stubGlobal('requestAnimationFrame', () => 0)
  for (const list of [ui.objectPropertiesLayer, ui.objectPropertiesColorSource])
    Object.assign(list, { replaceChildren() {} })
  edit.openObjectPropertiesDialog()
  vi.unstubAllGlobals()
  const { objectPropertiesColorSource, objectPropertiesColor, objectPropertiesVisible } = ui
  return {
    colorSource: objectPropertiesColorSource.value,
    color: objectPropertiesColor.value,
    visible: objectPropertiesVisible.checked,
  }
}

test('several objects keep their own colours, and stay hidden, when only their name or layer changes', () => {
  const [red, plain, hidden] = [polysurface(1), polysurface(1), polysurface(1)]
  const opened = openEditedModel(red, plain, hidden)
  const { app, select } = opened
  select(red)
  submit(opened, { colorSource: 'object', color: '#ff0000' })
  select(red, plain, hidden)
  app.opened.setHidden(hidden, true)
  // The own colours are #ff0000, undefined and undefined, so the dialog offers '' for the source,
  // which leaves each as it is. One hidden object makes visible false; the form sends the same
  // false back, which counts as untouched, so the two shown objects stay shown.
  submit(opened, { ...openDialog(app), layerIndex: '2' })
  const objects = [red, plain, hidden]
  expect(objects.map(layerOf)).toEqual([2, 2, 2])
  expect(objects.map(({ userData }) => userData.tavikObjectColorOverride)).toEqual([
    '#ff0000',
    undefined,
    undefined,
  ])
  expect(objects.map((object) => app.session.opened.hiddenObjects.has(object))).toEqual([false, false, true])
})

test('in a rendered view the new colour of an object is told where to be seen', () => {
  const surface = polysurface(1)
  const opened = openEditedModel(surface)
  const { app, select } = opened
  app.session.shell.displaySettings.displayMode = 'rendered'
  select(surface)
  const chosen = { colorSource: 'object', color: '#ff0000' }
  expect(submit(opened, chosen)[1]).toContain('新颜色请在着色模式中查看')
  // Opening again records #ff0000 as the colour already shown. Sending it once more is no new
  // colour, and the toast leaves the note out.
  expect(submit(opened, { ...openDialog(app), name: 'GB-7' })[1]).not.toContain('颜色')
})

test('custom attributes that nobody touched stay, also those that could not be typed', () => {
  const userStrings = [['说明', 'a'.repeat(600)]]
  const surface = polysurface(1, { attributes: { id: 'a', layerIndex: 0, userStrings } })
  const opened = openEditedModel(surface)
  opened.select(surface)
  openDialog(opened.app)
  const { value } = opened.app.ui.objectPropertiesUserStrings
  // The text equals what the dialog showed, so it is passed on as untouched and never parsed. One
  // more letter, below, sends the whole text through the reader, which refuses it.
  expect(submit(opened, { name: 'GB-7', userStrings: value })[0]).toBe('')
  expect(surface.userData.attributes).toMatchObject({ name: 'GB-7', userStrings })
  expect(submit(opened, { userStrings: `${value}b` })[0]).toContain('每行填写一项')
})

test('an older move to a layer can still be undone after the properties were', () => {
  const surface = polysurface(1)
  const opened = openEditedModel(surface)
  const { app, select } = opened
  select(surface)
  // The layer goes from 0 to 2 here and from 2 to 1 with the form, so the undo steps must give 2
  // and then 0.
  app.edit.assignSelectionToLayer(2, false)
  submit(opened, { name: 'new', layerIndex: '1' })
  expect([app.edit.runHistoryStep('undo'), layerOf(surface)]).toEqual([true, 2])
  expect([app.edit.runHistoryStep('undo'), layerOf(surface)]).toEqual([true, 0])
})

test('undoing a new name leaves alone what was locked and hidden since', () => {
  const surface = polysurface(1)
  const opened = openEditedModel(surface)
  const { app, select } = opened
  const { hiddenObjects, objectLockOverrides } = app.session.opened
  select(surface)
  submit(opened, { name: 'new' })
  expect(objectLockOverrides.size).toBe(0)
  // Locking and hiding add no step to the history: the single undo below reaches the rename. That
  // edit changed neither state, so its undo has no business writing them.
  app.layerTools.toggleSelectionLock()
  app.layerTools.hideCurrentComponent()
  app.edit.runHistoryStep('undo')
  expect(surface.userData.attributes.name).toBeUndefined()
  expect([hiddenObjects.has(surface), objectLockOverrides.get(surface)]).toEqual([true, true])

  app.layerTools.restoreAllObjects()
  app.layerTools.clearManualLocks()
  select(surface)
  // The defaults now match the object in everything, and an empty name does not rename, so the
  // edit reports that nothing changed.
  expect(submit(opened, {})).toEqual(['', '物件属性没有改动'])
})

test('a block is renamed and moved without the layers inside it', () => {
  const member = polysurface(1, { attributes: { id: 'member', layerIndex: 1 } })
  const block = blockOf(member)
  const opened = openEditedModel(block)
  opened.select(block)
  submit(opened, { name: 'frame', layerIndex: '2', locked: true })
  // Only the block's own record gets layer 2; the member keeps 1. The lock still reaches the
  // member, through its block.
  expect([block, member].map(layerOf)).toEqual([2, 1])
  expect(block.userData.attributes.name).toBe('frame')
  expect(opened.app.opened.isEffectivelyLocked(member)).toBe(true)
})

test('a form that cannot be applied changes nothing and says why', () => {
  const surface = polysurface(1)
  const record = surface.userData.attributes
  const opened = openEditedModel(surface)
  opened.select(surface)
  // Names that differ only in case count as duplicates. The dialog stays open with the error, so
  // no toast follows.
  expect(submit(opened, { userStrings: 'a=1\nA=2' })).toEqual(['自定义属性名称不能重复。'])
  // Layer 2 is removed after the model was opened, which the plan answers with 'invalid-layer'.
  opened.app.opened.markSessionRemoved([], [2])
  expect(submit(opened, { layerIndex: '2' })).toEqual(['所选目标图层已不可用，请重新选择。'])
  expect(surface.userData.attributes).toBe(record)
})
