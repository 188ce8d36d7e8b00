/*
 * Checks that a captured view survives storage and brings the viewer back to the same state. Each
 * test sets up a state, captures it, passes it through JSON as storage would, changes the live
 * state and then restores. The first test runs the whole session with real display, navigation,
 * section and markup modules laid over a recording app, so that both results and the order of
 * calls can be checked. The second looks at layer states alone, in a model with many layers.
 */
import { Group } from 'three'
import { expect, test, vi } from 'vitest'
import { layerRecord } from '../../tests/support/decoded_records.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { createSection } from '../display/section/section.ts'
import { createViewModes } from '../display/view_modes.ts'
import { createMarkedViews } from '../markup_tools/marked_views.ts'
import { createNavigation } from '../navigation/index.ts'
import { buildLayerTree } from '../open_model/core/layer_tree.ts'
import { createLayerState } from '../open_model/layer_state.ts'
import { createObjectLookups } from '../open_model/object_lookups.ts'
import { createPlaneTools } from '../plane_tools/index.ts'
import { buildViewSession } from './core/view_session_format.ts'
import { createViewSession } from './view_session.ts'

// Replaced for the whole file by a function that does nothing, so code that cancels a frame can
// run here.
vi.stubGlobal('cancelAnimationFrame', () => {})

test('a snapshot brings back settings, layers, section plane, marks and camera', () => {
  const { app: recording, calls } = createRecordingApp()
  // The copy is shallow: apart from the fake elements, the modules and the session are the
  // recording app's own objects, and the assignments below change them in place.
  const app = { ...recording, ui: createFakeUi() }
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.navigation, createNavigation(app))
  // Does two jobs: it writes the settings, so the restored values can be checked, and records its
  // call, so the order can be checked at the end.
  app.display.changeSettings = (changes) => {
    calls.push(['display.changeSettings'])
    Object.assign(app.session.shell.displaySettings, changes)
  }
  Object.assign(app.opened, createLayerState(app, createObjectLookups(app)))
  Object.assign(app.display, createSection(app, createViewModes(app)))
  Object.assign(app.planeTools, createPlaneTools(app))
  Object.assign(app.markupTools, createMarkedViews(app))
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  const { views, opened, display, markList, shell } = app.session
  views.orbitControls.domElement = app.ui.canvas
  const { captureViewSession, applyViewSession } = createViewSession(app)
  opened.currentModel = new Group()
  // Captured as the source of the view.
  opened.openFileInfo = { name: 'a.3dm', size: 1, lastModified: 2 }
  opened.layerTree = buildLayerTree([layerRecord({ name: '面板', id: 'p' }), layerRecord({ name: '龙骨' })])

  shell.displaySettings.backgroundColor = '#112233'
  opened.layerVisibilityOverrides.set(0, false).set(1, true)
  opened.layerSessionColors.set(1, '#abcdef')
  display.sectionPlanePlaced = true
  display.sectionPlaneState.label = '三层'
  display.sectionPlaneHandle.position.set(1, 2, 3)
  markList.markupRecords = [{ id: 'm', type: 'text', color: '#ff0000', rotation: 0 }]
  views.perspectiveCamera.position.set(30, -40, 50)
  // The round trip through JSON also cuts the saved view loose from the live objects. Without it,
  // the changes below could reach into the saved copy and hide a restore that does nothing.
  const saved = JSON.parse(JSON.stringify(captureViewSession()))

  shell.displaySettings.backgroundColor = '#ffffff'
  opened.layerVisibilityOverrides.set(0, true)
  // The view was captured with no layer isolated, so restoring has to end this isolation as well
  // as put the overrides back.
  opened.isolatedLayerIndices = new Set([0])
  opened.layerSessionColors.clear()
  display.sectionPlanePlaced = false
  display.sectionPlaneHandle.position.set(0, 0, 0)
  markList.markupRecords = []
  views.perspectiveCamera.position.set(1, 1, 1)
  // Only known settings are taken from a stored record, and only in their own type.
  Object.assign(saved.display, { quality: 'ultra', annotationsEnabled: 'false' })
  applyViewSession(saved)

  // The colour comes from the snapshot. The quality stays as it was because it is not among the
  // restored settings, and the annotations stay on because the stored value is the text 'false'
  // where the current one is a boolean.
  expect(shell.displaySettings).toMatchObject({
    backgroundColor: '#112233',
    quality: 'balanced',
    annotationsEnabled: true,
  })
  expect([...opened.layerVisibilityOverrides]).toEqual([
    [0, false],
    [1, true],
  ])
  expect(opened.isolatedLayerIndices).toBeNull()
  expect([...opened.layerSessionColors]).toEqual([[1, '#abcdef']])
  expect(display.sectionPlaneState.label).toBe('三层')
  expect(display.sectionPlaneHandle.position.toArray()).toEqual([1, 2, 3])
  expect(markList.markupRecords).toEqual([{ id: 'm', type: 'text', color: '#ff0000', rotation: 0 }])
  // The position is compared with a small tolerance, since camera arithmetic may round.
  expect(views.perspectiveCamera.position.distanceTo({ x: 30, y: -40, z: 50 })).toBeLessThan(1e-9)
  const order = calls.map(([name]) => name)
  expect(order).toEqual(expect.arrayContaining(['opened.isolate', 'display.clearFilters']))
  // The layer list has to be drawn after the settings, because the layers' colours come with the
  // new materials.
  expect(order.indexOf('display.changeSettings')).toBeLessThan(order.indexOf('layerTools.renderLayerPanel'))
})

// The two cases keep an empty set apart from null: an empty set means that layers are isolated and
// none is shown, while null means no isolation at all.
test.each([
  ['layers that were shown alone', [2400]],
  ['no layers, with all of them hidden', []],
])('a view of %s comes back as it was', (_, alone) => {
  const { app } = createRecordingApp()
  const { opened } = app.session
  opened.currentModel = new Group()
  opened.layerTree = buildLayerTree(
    Array.from({ length: 2500 }, (_, index) => layerRecord({ name: `${index}F` })),
  )
  const { layerStates, restoreLayerStates } = createLayerState(app, createObjectLookups(app))
  opened.isolatedLayerIndices = new Set(alone)
  opened.layerVisibilityOverrides.set(2400, true).set(2401, false)
  // Passing the states through the session format checks that it keeps them too, not just that the
  // layer module can read its own output.
  const { layers } = buildViewSession(JSON.parse(JSON.stringify({ layers: layerStates() })))

  opened.isolatedLayerIndices = null
  opened.layerVisibilityOverrides.clear()
  restoreLayerStates(layers)
  expect(opened.isolatedLayerIndices).toEqual(new Set(alone))
  // Two overrides with opposite values show that each layer gets its own back; those of the other
  // layers are not compared.
  expect([2400, 2401].map((layer) => opened.layerVisibilityOverrides.get(layer))).toEqual([true, false])
})
