/*
 * Moves a text to a layer with a session colour and checks that its picture is drawn anew in that
 * colour, then that undo brings the old colour back. It also follows which pictures are disposed
 * on the way.
 */
import { Group, Sprite, SpriteMaterial, Texture } from 'three'
import { expect, test, vi } from 'vitest'
import { openEditedModel } from '../../tests/support/edited_model.ts'
import type { ColorRecord, LabelOptions } from '../model_loading/records.ts'

const grey = { r: 90, g: 90, b: 90, a: 255 }

/**
 * Takes the place of the app's own label drawing. It stores the recipe on the new sprite, because
 * the recolouring copies it from there and colorOf reads it.
 */
function drawLabel(text: string, drawColor: ColorRecord, options: LabelOptions = {}): Sprite {
  const label = new Sprite(new SpriteMaterial({ map: new Texture() }))
  label.userData = { tavikLabelRecipe: { rawText: text, drawColor, options }, tavikLabelMode: 'screen' }
  return label
}

test('a text takes the colour of its new layer, and its old one back', () => {
  const owner = new Group()
  const attributes = { id: 'text', layerIndex: 0, drawColor: grey }
  const label = drawLabel('1200', grey, { fontHeight: 24 })
  // Owner and label hold the same attributes object, so both start on layer 0 with the grey
  // colour.
  Object.assign(owner.userData, { objectType: 'Text', annotation: { text: '1200' }, attributes })
  Object.assign(label.userData, { objectType: 'Text', attributes })
  const { app, select } = openEditedModel(owner.add(label))
  app.loading.createLabelSprite = vi.fn(drawLabel)
  const freed = vi.fn()
  label.material.map!.addEventListener('dispose', () => freed('picture of the file'))
  const colorOf = () => label.userData.tavikLabelRecipe.drawColor

  select(owner)
  app.session.loading.layerSessionColors.set(1, '#ff0000')
  // The assignment takes its target from this index, so it must be set first.
  app.session.loading.layerActionSheetIndex = 1
  app.edit.assignSelectionToLayer(false)
  expect(app.loading.createLabelSprite).toHaveBeenCalledWith(
    '1200',
    { r: 255, g: 0, b: 0, a: 255 },
    { fontHeight: 24 },
  )
  expect(colorOf()).toEqual({ r: 255, g: 0, b: 0, a: 255 })
  // The red picture exists only after the assignment, so its listener cannot be attached earlier.
  label.material.map!.addEventListener('dispose', () => freed('red picture'))

  app.edit.runHistoryStep('undo')
  expect(colorOf()).toEqual(grey)
  // Only the picture drawn in the session is disposed. The file's picture may be shared with other
  // labels and has to survive both steps.
  expect(freed.mock.calls).toEqual([['red picture']])
})
