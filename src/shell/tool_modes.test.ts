import { describe, expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { allowsNavigationWhilePicking, isPickTool } from '../measure/core/tool_ids.ts'
import { isShown, setShown } from '../page/elements/element_state.ts'
import { type ToolMode, toolRecordOf } from './core/tool_mode_sets.ts'
import { createToolModes } from './tool_modes.ts'

function createTools(mode: ToolMode) {
  const { app, calls } = createRecordingApp()
  const ui = createFakeUi()
  app.session.shell.toolMode = mode
  const { setToolMode } = createToolModes({ ...app, ui })
  return { session: app.session, ui, calls, names: () => calls.map(([name]) => name), setToolMode }
}

test.each<[mode: ToolMode, takesMarkupLayer: boolean, picks: boolean, oneFingerNavigates: boolean]>([
  ['select', false, false, false],
  ['unlock-object', false, false, false],
  ['arrow', true, true, false],
  ['leader', true, true, false],
  ['distance', true, true, true],
  ['rotate3d', true, true, true],
  ['surface-srf-pt', true, false, false],
])('who has the pointers in "%s"', (mode, takesMarkupLayer, picks, oneFingerNavigates) => {
  expect(toolRecordOf(mode).takesMarkupLayer).toBe(takesMarkupLayer)
  expect(isPickTool(mode)).toBe(picks)
  expect(allowsNavigationWhilePicking(mode)).toBe(oneFingerNavigates)
})

describe('what a switch keeps', () => {
  test.each<[from: ToolMode, to: ToolMode, keepsSnap: boolean, keepsDraft: boolean]>([
    ['distance', 'angle', true, true],
    ['distance', 'length', false, true],
    ['distance', 'polyline', true, false],
    ['distance', 'select', false, false],
    ['polyline', 'surface-srf-pt', true, false],
  ])('%s to %s', (from, to, keepsSnap, keepsDraft) => {
    const { session, names, setToolMode } = createTools(from)
    session.measure.measurementDraft = {} as never
    setToolMode(to)
    expect(!names().includes('selection.dropSnapPreview')).toBe(keepsSnap)
    expect(session.measure.measurementDraft !== null).toBe(keepsDraft)
  })

  test('a tool keeps its label style while it is started again, and loses it when it is left', () => {
    const { session, setToolMode } = createTools('area')
    session.measure.measurementLabelStyle = 'text'
    setToolMode('area')
    expect(session.measure.measurementLabelStyle).toBe('text')
    setToolMode('select')
    expect(session.measure.measurementLabelStyle).toBe('')
  })

  test('a command waits on in "select" only', () => {
    const { names, setToolMode } = createTools('select')
    setToolMode('select')
    expect(names()).not.toContain('shell.cancelPendingCommand')
    setToolMode('distance')
    expect(names()).toContain('shell.cancelPendingCommand')
  })
})

test.each<[mode: ToolMode, waitingCommand: boolean, goesOn: boolean]>([
  ['zoom-window', false, true],
  ['select', false, true],
  ['select', true, false],
  ['distance', false, false],
])('picking a workplane when "%s" starts, a command waiting: %s', (mode, waitingCommand, goesOn) => {
  const { session, names, setToolMode } = createTools('select')
  session.display.workplanePickMode = 'three-point'
  if (waitingCommand) session.shell.pendingCommand = {} as never
  setToolMode(mode)
  expect(!names().includes('display.closeWorkplanePanel')).toBe(goesOn)
})

test('leaving the rotation takes its dialog along', () => {
  const { session, ui, setToolMode } = createTools('rotate3d')
  session.edit.rotateSession = {} as never
  setShown(ui.rotate3dDialog, true)
  setToolMode('select')
  expect([session.edit.rotateSession, isShown(ui.rotate3dDialog)]).toEqual([null, false])
})

test('a zoom window, which needs no guide, does not keep that of the measurement before', () => {
  const { names, setToolMode } = createTools('distance')
  setToolMode('zoom-window')
  expect(names()).toContain('shell.hideToolGuide')
})

test('the gizmo works in "select" and steps back for every other tool', () => {
  const { session, names, setToolMode } = createTools('select')
  session.edit.transformGizmoEnabled = true
  setToolMode('distance')
  expect(names()).toContain('edit.detachTransformGizmo')
  setToolMode('select')
  expect(names()).toContain('edit.attachTransformGizmo')
})

test('the controls are freed of a finger that they may have lost only when a picking tool ends', () => {
  const { calls, setToolMode } = createTools('distance')
  setToolMode('angle')
  setToolMode('select')
  setToolMode('select')
  const recoveries = calls
    .filter(([name]) => name === 'navigation.applyViewPreset')
    .map((call) => (call[2] as { recoverOrbitInput: boolean }).recoverOrbitInput)
  expect(recoveries).toEqual([false, true, false])
})
