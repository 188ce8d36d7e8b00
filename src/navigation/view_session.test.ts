/*
 * Checks that a view survives being stored and brought back. The first test captures a snapshot
 * from an app with real navigation, layer state, section and markups, sends it through JSON,
 * changes the live state and applies the snapshot. The second does the same for layer states
 * alone, in a model of 2500 layers. Calls to the remaining parts are recorded, which lets the
 * first test compare their order too.
 */
import { Group } from 'three'
import { expect, test, vi } from 'vitest'
import { layerRecord } from '../../tests/support/decoded_records.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createSection } from '../display/section/section.ts'
import { createViewModes } from '../display/view_modes.ts'
import { createMarkedViews } from '../field/markup/marked_views.ts'
import { buildLayerTree } from '../model_loading/core/layer_tree.ts'
import { createLayerState } from '../model_loading/layers/layer_state.ts'
import { createObjectLookups } from '../model_loading/model_index/object_lookups.ts'
import { buildViewSession } from './core/view_session_format.ts'
import { createNavigation } from './index.ts'
import { createViewSession } from './view_session.ts'

vi.stubGlobal('cancelAnimationFrame', () => {})

test('a snapshot brings back settings, layers, section plane, marks and camera', () => {
  const { app: recording, calls } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  Object.assign(app.navigation, createNavigation(app))
  // Besides being logged for the order check below, the changes have to be merged for real, or the
  // restored settings could not be read back.
  app.shell.changeSettings = (changes) => {
    calls.push(['shell.changeSettings'])
    Object.assign(app.session.shell.displaySettings, changes)
  }
  Object.assign(app.loading, createLayerState(app, createObjectLookups(app)))
  Object.assign(app.display, createSection(app, createViewModes(app)))
  Object.assign(app.field, createMarkedViews(app))
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  const { navigation, loading, display, field, shell } = app.session
  navigation.orbitControls.domElement = app.ui.canvas
  const { captureViewSession, applyViewSession } = createViewSession(app)
  loading.currentModel = new Group()
  loading.openFileInfo = { name: 'a.3dm', size: 1, lastModified: 2 }
  loading.layerTree = buildLayerTree([layerRecord({ name: '面板', id: 'p' }), layerRecord({ name: '龙骨' })])

  shell.displaySettings.backgroundColor = '#112233'
  // Layer 0 is hidden and layer 1 shown on purpose, so both values of an override are covered.
  loading.layerVisibilityOverrides.set(0, false).set(1, true)
  loading.layerSessionColors.set(1, '#abcdef')
  display.sectionPlanePlaced = true
  display.sectionPlaneState.label = '三层'
  display.sectionPlaneHandle.position.set(1, 2, 3)
  field.markupRecords = [{ id: 'm', type: 'text', color: '#ff0000', rotation: 0 }]
  navigation.perspectiveCamera.position.set(30, -40, 50)
  // The trip through text shows that the snapshot holds only what JSON can carry; a Map or Set
  // would come back as an empty object. It also cuts the ties to live objects, so the changes
  // below cannot reach it.
  const saved = JSON.parse(JSON.stringify(captureViewSession()))

  // From here the live state is moved away from the snapshot, so that a restore that did nothing
  // would be noticed.
  shell.displaySettings.backgroundColor = '#ffffff'
  loading.layerVisibilityOverrides.set(0, true)
  loading.isolatedLayerIndices = new Set([0])
  loading.layerSessionColors.clear()
  display.sectionPlanePlaced = false
  display.sectionPlaneHandle.position.set(0, 0, 0)
  field.markupRecords = []
  navigation.perspectiveCamera.position.set(1, 1, 1)
  // Only known settings are taken from a stored record, and only in their own type.
  Object.assign(saved.display, { quality: 'ultra', annotationsEnabled: 'false' })
  applyViewSession(saved)

  // 'ultra' is dropped because quality is not among the restored settings, and 'false' because it
  // is a string where a boolean is held. Both settings keep the value they had.
  expect(shell.displaySettings).toMatchObject({
    backgroundColor: '#112233',
    quality: 'balanced',
    annotationsEnabled: true,
  })
  expect([...loading.layerVisibilityOverrides]).toEqual([
    [0, false],
    [1, true],
  ])
  expect(loading.isolatedLayerIndices).toBeNull()
  // Layer 0 had no colour of its own. It is stored as an empty string, which must not become an
  // entry.
  expect([...loading.layerSessionColors]).toEqual([[1, '#abcdef']])
  expect(display.sectionPlaneState.label).toBe('三层')
  expect(display.sectionPlaneHandle.position.toArray()).toEqual([1, 2, 3])
  expect(field.markupRecords).toEqual([{ id: 'm', type: 'text', color: '#ff0000', rotation: 0 }])
  // Compared by distance, as the camera is placed by calculation and may differ in the last
  // digits.
  expect(navigation.perspectiveCamera.position.distanceTo({ x: 30, y: -40, z: 50 })).toBeLessThan(1e-9)
  const order = calls.map(([name]) => name)
  expect(order).toEqual(expect.arrayContaining(['loading.endIsolation', 'field.clearFilters']))
  // The layer panel has to be drawn after the settings, since a new display mode brings new
  // materials and with them the layers' colours.
  expect(order.indexOf('shell.changeSettings')).toBeLessThan(order.indexOf('loading.renderLayerPanel'))
})

test.each([
  ['layers that were shown alone', [2400]],
  ['no layers, with all of them hidden', []],
])('a view of %s comes back as it was', (_, alone) => {
  const { app } = createRecordingApp()
  const { loading } = app.session
  loading.currentModel = new Group()
  // Layers 2400 and 2401, used below, lie far back in the list, so a snapshot that kept only its
  // beginning would lose them.
  loading.layerTree = buildLayerTree(
    Array.from({ length: 2500 }, (_, index) => layerRecord({ name: `${index}F` })),
  )
  const { layerStates, restoreLayerStates } = createLayerState(app, createObjectLookups(app))
  // An empty set is not the same as null: it isolates nothing and so hides every layer, while null
  // means that there is no isolation.
  loading.isolatedLayerIndices = new Set(alone)
  loading.layerVisibilityOverrides.set(2400, true).set(2401, false)
  // Passes the same format builder as a whole snapshot, so what it drops or changes would show
  // here as well.
  const { layers } = buildViewSession(JSON.parse(JSON.stringify({ layers: layerStates() })))

  loading.isolatedLayerIndices = null
  loading.layerVisibilityOverrides.clear()
  restoreLayerStates(layers)
  // For the second row this demands an empty set, and null would fail.
  expect(loading.isolatedLayerIndices).toEqual(new Set(alone))
  expect([2400, 2401].map((layer) => loading.layerVisibilityOverrides.get(layer))).toEqual([true, false])
})
