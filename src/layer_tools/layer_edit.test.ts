/*
 * Deletes a layer that holds a loose object and one part of a block, and checks that warning,
 * button and toast keep the two apart.
 */
import { expect, test, vi } from 'vitest'
import { blockOf, openEditedModel, polysurface } from '../../tests/support/edited_model.ts'

// The callback is never run, so the dialog does not try to move the focus.
vi.stubGlobal('requestAnimationFrame', () => 0)

test('who deletes a layer is told of the blocks that lose parts, apart from the objects that go', () => {
  const [glass, frame, loose] = [polysurface(1), polysurface(1), polysurface(1)]
  glass.userData['attributes'].layerIndex = 1
  loose.userData['attributes'].layerIndex = 1
  frame.userData['attributes'].layerIndex = 0
  const panel = blockOf(glass, frame)
  panel.userData['attributes'].layerIndex = 2
  const { app, shown, toasts } = openEditedModel(panel, loose)
  app.session.layerTools.layerActionSheetIndex = 1
  app.layerTools.openLayerEditDialog('delete')
  // Two items touch layer 1. The block keeps its frame, so 1 block loses parts and 2 - 1 = 1
  // object goes.
  expect(app.ui.layerEditWarning.textContent).toContain('1 个图块会失去')
  expect(app.ui.confirmLayerEdit.textContent).toBe('删除图层并移除 1 个物件')
  app.layerTools.applyLayerEdit()
  expect(shown()).toEqual([frame])
  expect(toasts().at(-1)).toContain('及 1 个物件，1 个图块失去了部件')
})
