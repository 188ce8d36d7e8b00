/*
 * Sends clicks on drawing buttons through the wired toolbar and checks which app call was recorded
 * last, first without a model and then with one.
 */
import { Group } from 'three'
import { expect, test } from 'vitest'
import { createFakeUi, type FakeElement } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createToolbar } from './toolbar.ts'

test.each([
  ['text', 'markupTools.openMarkupAnchorDialog', 'markupTools.openMarkupAnchorDialog'],
  ['distance', 'shell.showToast', 'measure'],
  ['polyline', 'shell.showToast', 'edit.startDrawingTool'],
])('the button "%s" reaches %s without a model and %s with one', (drawingTool, ...reached) => {
  for (const [index, expected] of reached.entries()) {
    const { app: recording, calls } = createRecordingApp()
    const app = { ...recording, ui: createFakeUi() }
    app.session.opened.currentModel = index === 0 ? null : new Group()
    // Accepts "distance" alone: push returns the new length, so the comparison gives true, while
    // "polyline" gets false and goes on to the drawing tool.
    app.measure.startMeasuringTool = (tool) => tool === 'distance' && calls.push(['measure']) > 0
    createToolbar(app).wireToolbar()
    const target = { closest: () => ({ dataset: { drawingTool } }) }
    ;(app.ui.toolbar as unknown as FakeElement).send('click', { target } as never)
    // Only the last call counts, since a click also closes the menus before it.
    expect(calls.at(-1)![0]).toBe(expected)
  }
})
