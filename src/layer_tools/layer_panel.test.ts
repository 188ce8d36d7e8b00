/*
 * Checks, with a lone mesh and a block of two parts, what `deselectHidden` makes of hidden
 * objects. An item goes on counting as seen while one member is, and a single unseen item empties
 * the whole selection.
 */
import { Group, Mesh } from 'three'
import { expect, test } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import { createLayerPanel } from './layer_panel.ts'

test('a selection ends when something of it is hidden altogether, not for a part of a block', () => {
  const [panel, bracket, profile] = [new Mesh(), new Mesh(), new Mesh()]
  const block = new Group().add(bracket, profile)
  block.userData['isRhinoInstance'] = true
  const { app } = createSceneApp(panel, block)
  const { selection } = app
  const { deselectHidden } = createLayerPanel(app)
  const selectedAfterHiding = (hidden: Mesh) => {
    selection.selectItems([panel, block].map((object) => selection.resolveSelectionItem(object)))
    hidden.visible = false
    deselectHidden()
    return selection.currentSelectionItems().map(({ root }) => root)
  }
  expect(selectedAfterHiding(bracket)).toEqual([panel, block])
  // The bracket is still hidden from the call above; the lone panel has no other member to keep it
  // seen.
  expect(selectedAfterHiding(panel)).toEqual([])
})
