/*
 * Presses the undo and cancel buttons of the tool guide on a recording app and compares the names
 * of the calls that follow, in order.
 */
import { beforeEach, expect, test } from 'vitest'
import { createFakeUi, type FakeElement } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createToolGuide } from './tool_guide.ts'

let phone: ReturnType<typeof createPhone>
beforeEach(() => {
  phone = createPhone()
})

function createPhone() {
  const { app, calls } = createRecordingApp()
  const ui = createFakeUi()
  createToolGuide({ ...app, ui }).wireToolGuide()
  // The guide got the same `edit` object, so its methods can still be replaced after the wiring.
  app.edit.clearTrimPosition = () => false
  const press = (button: 'undoDrawingStep' | 'cancelDrawingTool') => {
    // Emptied in place, because the app goes on writing to this same array.
    calls.length = 0
    ;(ui[button] as unknown as FakeElement).send('click')
    return calls.map(([name]) => name)
  }
  return { app, ui, press }
}

test('cancelling stops at the tool that runs', () => {
  const { app, press } = phone
  // Returning true reports that this tool was running, which ends the round. Being replaced, the
  // method leaves no entry in the list.
  app.edit.cancelRotateOrient = () => true
  expect(press('cancelDrawingTool')).toEqual([
    'shell.cancelPendingCommand',
    'edit.cancelPointToPoint',
    'display.cancelSectionPlaneDrawing',
  ])
})

test('cancelling a markup, which has no session of its own, clears what was begun', () => {
  const { app, press } = phone
  app.session.field.markupStrokeDraft = {} as never
  // Only the last four calls are compared; whatever was tried before them is left open.
  expect(press('cancelDrawingTool').slice(-4)).toEqual([
    'field.resetMarkupPlacement',
    'shell.setToolMode',
    'field.redrawMarkupLayer',
    'shell.showToast',
  ])
  expect(app.session.field.markupStrokeDraft).toBeNull()
})

test('while a base point is shown, undo means that point', () => {
  const { ui, press } = phone
  ui.undoDrawingStep.dataset.drawingAction = 'point-transform-base'
  expect(press('undoDrawingStep')).toEqual(['edit.clearPointToPointBase'])
})
