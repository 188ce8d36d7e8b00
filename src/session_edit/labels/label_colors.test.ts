/*
 * Checks that the picture of a text follows the colour its object gets from a layer or from its
 * properties, and that undo brings the former colour back. The tests work on one selected text
 * whose sprites come from a stub, and read the colour from the recipe on the label.
 */
import { Group, type Object3D, Sprite, SpriteMaterial, Texture } from 'three'
import { expect, test, vi } from 'vitest'
import { openEditedModel } from '../../../tests/support/edited_model.ts'
import type { ColorRecord } from '../../base/model/decoded_objects.ts'
import type { LabelOptions } from '../../base/model/object_data.ts'

const grey = { r: 90, g: 90, b: 90, a: 255 }

function drawLabel(text: string, drawColor: ColorRecord, options: LabelOptions = {}): Sprite {
  const label = new Sprite(new SpriteMaterial({ map: new Texture() }))
  // paintLabel copies the recipe from the drawn sprite, and followColor does nothing for a label
  // without one, so the stub has to carry it.
  label.userData = { tavikLabelRecipe: { rawText: text, drawColor, options }, tavikLabelMode: 'screen' }
  return label
}

/** A grey text of the first layer, selected. */
function openText(painted = grey) {
  // The object itself is grey in both tests, while `painted` is the colour of the picture. When
  // the two differ, the text counts as coloured by itself.
  const owner = new Group()
  const attributes = { id: 'text', layerIndex: 0, drawColor: grey }
  const label = drawLabel('1200', painted, { fontHeight: 24 })
  Object.assign(owner.userData, { objectType: 'Text', annotation: { text: '1200' }, attributes })
  Object.assign(label.userData, { objectType: 'Text', attributes })
  const { app, model, select } = openEditedModel(owner.add(label))
  app.opened.createLabelSprite = vi.fn(drawLabel)
  select(owner)
  const colorOf = (text: Object3D = owner) => text.children[0]!.userData.tavikLabelRecipe.drawColor
  return { app, model, label, colorOf }
}

test('a text takes the colour of its new layer, and its old one back', () => {
  const { app, label, colorOf } = openText()
  const freed = vi.fn()
  // This must stay silent: the first picture is not the session's own, so just its material is
  // disposed of.
  label.material.map!.addEventListener('dispose', () => freed('picture of the file'))
  app.session.opened.layerSessionColors.set(1, '#ff0000')
  app.edit.assignSelectionToLayer(1, false)
  expect(app.opened.createLabelSprite).toHaveBeenCalledWith(
    '1200',
    { r: 255, g: 0, b: 0, a: 255 },
    { fontHeight: 24 },
  )
  expect(colorOf()).toEqual({ r: 255, g: 0, b: 0, a: 255 })
  // By now the label wears the red material, which was marked as owned, so undo frees its picture.
  label.material.map!.addEventListener('dispose', () => freed('red picture'))

  app.edit.runHistoryStep('undo')
  expect(colorOf()).toEqual(grey)
  expect(freed.mock.calls).toEqual([['red picture']])
})

test('a text shows the colour chosen in its properties; one that it was given as a text stays otherwise', () => {
  const red = { r: 255, g: 0, b: 0, a: 255 }
  const { app, model, colorOf } = openText(red)
  const { ui, edit } = app
  const submit = (colorSource: string) => {
    Object.assign(ui.objectPropertiesColorSource, { value: colorSource })
    edit.submitObjectProperties({ preventDefault() {} } as Event)
  }
  for (const field of [ui.objectPropertiesName, ui.objectPropertiesUserStrings]) field.value = ''
  Object.assign(ui.objectPropertiesLayer, { value: '0' })
  Object.assign(ui.objectPropertiesVisible, { checked: true })
  Object.assign(ui.objectPropertiesColor, { value: '#0000ff' })

  // The picture is red and the object grey, so what the layer brings does not reach the text.
  submit('layer')
  expect(colorOf()).toEqual(red)
  // A colour chosen for the object itself does replace the red.
  submit('object')
  expect(colorOf()).toEqual({ r: 0, g: 0, b: 255, a: 255 })
  edit.runHistoryStep('undo')
  expect(colorOf()).toEqual(red)

  // With true the text is copied, and both the original and the copy have to keep the red.
  edit.assignSelectionToLayer(1, true)
  expect(model.children.map(colorOf)).toEqual([red, red])
  edit.runHistoryStep('undo')
  expect(colorOf()).toEqual(red)
})
