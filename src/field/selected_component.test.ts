/*
 * Checks what `reveal` answers for a part inside a block when layers, isolation or its own hiding
 * keep it from view. The part is on layer 1 and its block on layer 2, so either layer can be the
 * cause.
 */
import { expect, test } from 'vitest'
import { blockOf, openEditedModel, polysurface } from '../../tests/support/edited_model.ts'
import { reveal } from './selected_component.ts'

test('who looks for a panel on a layer that is off is told which layer to switch on', () => {
  const glass = polysurface(1)
  glass.userData['attributes'].layerIndex = 1
  const panel = blockOf(glass)
  panel.userData['attributes'].layerIndex = 2
  const { app, select } = openEditedModel(panel)
  select(glass)
  const noteWithout = (...layers: number[]) => {
    // Sets both layers on each call, so no call inherits switches from the one before. Layer 0
    // isn't touched and has to be switched back by hand.
    for (const layer of [1, 2])
      app.session.opened.layerVisibilityOverrides.set(layer, !layers.includes(layer))
    app.display.runVisibilityPass()
    return reveal(app, [...app.session.opened.selectedMembers])
  }
  // With both off, the block's layer is named before the part's.
  expect(noteWithout(1, 2)).toContain('“site”')
  expect(noteWithout(1)).toContain('“glass”')
  expect(noteWithout()).toBe('')
  // Switched on below a layer that is off.
  Object.assign(app.opened.layerNodeAt(2)!, { parentIndex: 0 })
  app.session.opened.layerVisibilityOverrides.set(0, false)
  expect(noteWithout()).toContain('“steel”')
  app.session.opened.layerVisibilityOverrides.set(0, true)
  // Among the layers shown alone, the block is seen whole: no layer inside it is to blame.
  app.session.opened.isolatedLayerIndices = new Set([2])
  expect(noteWithout(1)).toBe('')
  // Now the part itself is hidden, so the answer points to showing objects, not to a layer.
  app.opened.setHidden(glass, true)
  expect(noteWithout(1)).toContain('显示物件')
})
