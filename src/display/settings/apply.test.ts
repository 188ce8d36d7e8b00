/*
 * Checks which services a change of the display settings calls, and in what order. A recording app
 * notes each call by name; `followUpsOf` applies the changes to it through `changeSettings` and
 * returns the names that remain once the closing steps and the requests for a frame are taken off.
 * The table compares that list for single settings, and the tests after it look at settings that
 * cost nothing, at the arguments of a call and at many changes at once.
 */
import { Line, Mesh, type Vector2 } from 'three'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeUi } from '../../../tests/support/fake_elements.ts'
import { hearAllNotices } from '../../../tests/support/heard_notices.ts'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import { type DisplaySettings, defaultDisplaySettings } from '../../base/view/settings_record.ts'
import { createGizmoSettings } from '../../session_edit/gizmo/gizmo_settings.ts'
import { createSettingsApplication } from './apply.ts'

/**
 * Shared by all tests as the style of the page's root element, so its recorded calls have to be
 * cleared before each one.
 */
const page = { setProperty: vi.fn() }

beforeEach(() => {
  vi.stubGlobal('document', { documentElement: { style: page } })
  vi.stubGlobal('window', { devicePixelRatio: 1, innerWidth: 400, innerHeight: 800 })
  page.setProperty.mockClear()
  // Vitest runs a function returned from `beforeEach` after the test, so the stubbed globals don't
  // outlive it.
  return () => vi.unstubAllGlobals()
})

/** The services that a change calls; requests for a frame are left out. */
function followUpsOf(changes: Partial<DisplaySettings>, before: Partial<DisplaySettings> = {}) {
  const { app: recording, calls } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  Object.assign(app.ui.viewport, { style: {} })
  // Goes in before the change, so a case can start from settings other than the usual ones.
  Object.assign(app.session.shell.displaySettings, before)
  app.session.shell.renderer = {
    setClearColor: () => calls.push(['clear colour']),
    getSize: (size: Vector2) => size.set(1, 1),
    setDrawingBufferSize: () => calls.push(['canvas']),
    // No real canvas has a ratio of 0, so whatever ratio is wanted differs from this one.
    getPixelRatio: () => 0,
    getContext: () => ({ getParameter: () => 4096 }),
  } as never
  Object.assign(app.display, {
    navigationActivity: { clear: () => calls.push(['stand still']) },
  })
  // `push` returns the new length, so this notes the call and answers true in one expression.
  app.shell.saveDisplaySettings = () => calls.push(['saveDisplaySettings']) > 0
  app.session.views.quadViewActive = true
  hearAllNotices(app)
  // The real gizmo settings take the place of the recorded ones, so the list shows the calls they
  // make in turn.
  Object.assign(app.edit, createGizmoSettings(app))
  createSettingsApplication(app).changeSettings(changes)
  expect(app.session.shell.displaySettings).toMatchObject(changes)
  // Drops the service's prefix: `display.runPassFor` becomes `runPassFor`, while `clear colour`
  // has none and stays as it is.
  const names = calls.map(([name]) => name.replace(/^\w+\./, ''))
  // Whatever changed, the controls are brought in line and then the settings are saved, as the
  // last two calls. They are checked here once for every case and cut off below, so a change
  // without further work gives an empty list.
  expect(names.slice(-2)).toEqual(['syncSettingsControls', 'saveDisplaySettings'])
  return names.slice(0, -2).filter((name) => name !== 'requestRedraw' && name !== 'overlayChanged')
}

/**
 * The expected lists are compared with their order and length: a pass that comes too early, too
 * often or in addition fails the case.
 */
const rebuild = ['runDisplayModePass', 'runAnnotationLabelPass']
const relit = ['runDisplayModePass', 'applyDisplayModeLights', 'runAnnotationLabelPass']
const layOutLabels = ['runAnnotationLabelPass', 'scheduleAnnotationLodUpdate', 'runMaterialPass']
const rotationSnap = ['hasGizmoGesture', 'setGizmoRotationSnap', 'refreshTransformPanel']

test.each<[Partial<DisplaySettings>, string[]]>([
  [
    { displayMode: 'wireframe' },
    [
      'runDisplayModePass',
      'applyDisplayModeLights',
      'runAnnotationLabelPass',
      'setModelEdgesEnabled',
      'updateSingleViewTitle',
    ],
  ],
  [{ backgroundColor: '#ffffff' }, ['clear colour', 'runPassFor', 'runAnnotationLabelPass']],
  [{ faceColorsEnabled: false }, rebuild],
  [{ backFaceColor: '#ffffff' }, rebuild],
  [{ darkObjectEnhancement: false }, rebuild],
  [{ darkObjectColor: '#ff0000' }, rebuild],
  [{ selectedObjectColor: '#ffffff' }, ['runMaterialPass']],
  [{ lockedObjectColor: '#ffffff' }, ['runMaterialPass']],
  [{ quality: 'high' }, ['canvas', 'resizeViewport']],
  [{ annotationsEnabled: false }, ['runVisibilityPass', 'deselectHidden']],
  [{ curveObjectsEnabled: false }, ['runVisibilityPass', 'deselectHidden']],
  [{ textDotScale: 2 }, ['runAnnotationLabelPass', 'runMaterialPass']],
  [{ annotationDisplayOptimizationMode: 'rhino' }, layOutLabels],
  [{ annotationModelSpaceScalingEnabled: false }, layOutLabels],
  [{ annotationFacingMode: 'camera' }, layOutLabels],
  [{ modelEdgesEnabled: false }, ['setModelEdgesEnabled']],
  [{ meshFrameEnabled: true }, ['setModelEdgesEnabled', 'runMaterialPass']],
  [{ modelEdgeFollowLayerColor: false }, ['refreshEdgeMaterials']],
  [{ modelEdgeColor: '#ffffff' }, ['refreshEdgeMaterials']],
  [{ modelEdgeWidth: 2 }, ['refreshEdgeMaterials']],
  [{ nakedEdgeColor: '#ffffff' }, ['refreshEdgeMaterials']],
  [{ axisGizmoLength: 100 }, ['applyAxisGizmoSettings']],
  [{ axisGizmoLineWidth: 2 }, ['applyAxisGizmoSettings']],
  [{ axisGizmoPosition: 'top-right' }, ['applyAxisGizmoSettings']],
  [{ axisGizmoEnabled: false }, ['applyAxisGizmoSettings']],
  [{ transformGizmoSize: 1 }, ['setGizmoSize']],
  [{ orthogonalRotationSnapEnabled: false }, rotationSnap],
  [{ worldGridEnabled: false }, ['rebuildWorldGrid']],
  [{ worldGridDensity: 'fine' }, ['rebuildWorldGrid']],
  [{ worldGridStyle: 'subtle' }, ['rebuildWorldGrid']],
  [{ renderFileLights: false }, relit],
  [{ renderShadows: false }, ['applyDisplayModeLights']],
  [{ renderEnvironment: false }, relit],
  [{ environmentBrightness: 200 }, ['applyDisplayModeLights']],
  [{ dynamicBoundsEnabled: true }, ['stand still']],
  [{ quadViewsLinked: true }, ['syncLinkedQuadViews']],
  [{ outputMarkupSliderMaximum: 300 }, []],
])('%o asks for its own work and no other', (changes, expected) => {
  expect(followUpsOf(changes)).toEqual(expected)
})

// The same colour asks for `rebuild` in the table; here face colours are off beforehand, and only
// the closing two calls are left.
test('a colour that shows nowhere costs nothing', () => {
  expect(followUpsOf({ backFaceColor: '#ffffff' }, { faceColorsEnabled: false })).toEqual([])
})

// Needs its own app because `followUpsOf` returns names alone, and here the first argument of
// `runPassFor` counts: of a line and a mesh, it must hold just the line.
test('a new background changes the materials of lines, and not of every panel', () => {
  const { app, calls } = createRecordingApp()
  const [curve, panel] = [new Line(), new Mesh()]
  app.session.opened.renderableObjects = [curve, panel]
  app.session.shell.renderer = { setClearColor() {} } as never
  const viewport = { style: {}, classList: { toggle() {} } }
  createSettingsApplication({ ...app, ui: { viewport } as never }).changeSettings({
    backgroundColor: '#ffffff',
  })
  expect(calls.find(([name]) => name === 'display.runPassFor')?.[1]).toEqual([curve])
})

// The percentage reaches the style sheet as a fraction with two decimals: 60 becomes `0.60`.
test('menus and panels take their look from the page, without a frame of the model', () => {
  expect(followUpsOf({ glassPanelOpacity: 60 })).toEqual([])
  expect(page.setProperty).toHaveBeenCalledWith('--glass-menu-opacity', '0.60')
})

test('however much changes at once, nothing runs twice, and new materials come first', () => {
  const names = followUpsOf(defaultDisplaySettings)
  // A set keeps one of each name, so the lengths differ as soon as a call is repeated.
  expect(names).toHaveLength(new Set(names).size)
  // A selection colour alone asks for this pass, but it must not be added when the display mode
  // pass is due as well.
  expect(names).not.toContain('runMaterialPass')
  expect(names.indexOf('runDisplayModePass')).toBeLessThan(names.indexOf('runAnnotationLabelPass'))
  expect(names.indexOf('setModelEdgesEnabled')).toBeLessThan(names.indexOf('runVisibilityPass'))
})
