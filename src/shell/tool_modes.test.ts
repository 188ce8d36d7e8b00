/*
 * Checks what a change of tool sets off, by reading the calls that a recording app has noted and
 * the state left in the session. `createTools` builds the switch on that app. The switch itself
 * calls only a few shell services and tells notices, so effects such as a stopped turntable reach
 * the record through `hearAllNotices`. Reading the names empties the record, so an expectation
 * sees just what came after the previous read.
 */
import { describe, expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { hearAllNotices } from '../../tests/support/heard_notices.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import {
  allowsNavigationWhilePicking,
  isPickTool,
  type RunningTool,
} from '../base/interaction/running_tool.ts'
import { createToolModes } from './tool_modes.ts'

function createTools() {
  const { app, calls } = createRecordingApp()
  hearAllNotices(app)
  const ui = createFakeUi()
  const { startTool, setToolMode } = createToolModes({ ...app, ui })
  // `more` is spread last and so wins over these defaults. The mode in the recorded text tells two
  // tools apart in the one record.
  const tool = (mode: string, more: Partial<RunningTool> = {}): RunningTool => ({
    mode,
    takeTap() {},
    showGuide: () => calls.push([`${mode} shows its guide`]),
    cancel() {},
    drop: () => calls.push([`${mode} is dropped`]),
    ...more,
  })
  const start = (mode: string, more?: Partial<RunningTool>) => startTool(tool(mode, more))
  // `splice(0)` takes out what it returns; two reads in a row give the second one an empty list.
  const names = () => calls.splice(0).map(([name]) => name)
  return { session: app.session, ui, calls, names, start, setToolMode }
}

test.each<[what: string, tool: Partial<RunningTool> | null, picks: boolean, oneFingerNavigates: boolean]>([
  ['no tool', null, false, false],
  ['a tool on the canvas', { onCanvas: true }, false, false],
  ['a tool that draws with one finger', { drag: 'stroke' }, true, false],
  ['any other tool', {}, true, true],
])('who has the pointers with %s', (_, tool, picks, oneFingerNavigates) => {
  expect(isPickTool(tool as RunningTool | null)).toBe(picks)
  expect(allowsNavigationWhilePicking(tool as RunningTool | null)).toBe(oneFingerNavigates)
})

describe('a switch', () => {
  test('drops the tool that ran, also when the same one starts again, before the new one shows its guide', () => {
    const { session, names, start, setToolMode } = createTools()
    start('distance')
    // Throws away the entries of the first start, so that the order checked below belongs to the
    // restart alone.
    names()
    start('distance')
    expect(names().filter((name) => name.startsWith('distance'))).toEqual([
      'distance is dropped',
      'distance shows its guide',
    ])
    setToolMode('select')
    expect(names()).toContain('distance is dropped')
    expect([session.shell.toolMode, session.shell.runningTool]).toEqual(['select', null])
  })

  test('to a tool stops the turntable', () => {
    const { names, start, setToolMode } = createTools()
    setToolMode('select')
    expect(names()).not.toContain('navigation.stopAutoOrbit')
    start('distance')
    expect(names()).toContain('navigation.stopAutoOrbit')
  })

  test('takes the guide of the old tool and its snap along, and then draws the marks anew', () => {
    const { names, start, setToolMode } = createTools()
    start('distance')
    names()
    setToolMode('zoom-window')
    // `filter` keeps the order of the calls, so `toEqual` checks the sequence too and not just
    // that all three happened.
    const steps = ['shell.hideToolGuide', 'selection.dropSnapPreview', 'markupTools.redrawMarkupLayer']
    expect(names().filter((name) => steps.includes(name))).toEqual(steps)
  })

  test('leaves a command waiting in "select" only', () => {
    const { names, start, setToolMode } = createTools()
    setToolMode('select')
    expect(names()).not.toContain('selection.cancelPendingCommand')
    start('distance')
    expect(names()).toContain('selection.cancelPendingCommand')
  })

  test('to "select" in "select" keeps the first half of a double tap', () => {
    const { names, start, setToolMode } = createTools()
    // No tool is left and the mode stays the same, so `switchTo` skips `endPress`, `endDoubleTap`
    // and the `pressDropped` notice.
    setToolMode('select')
    expect(names()).not.toContain('shell.endDoubleTap')
    start('distance')
    expect(names()).toContain('shell.endDoubleTap')
  })
})

test.each<[mode: 'select' | 'zoom-window' | 'distance', waitingCommand: boolean, goesOn: boolean]>([
  ['zoom-window', false, true],
  ['select', false, true],
  ['select', true, false],
  ['distance', false, false],
])('picking a workplane when "%s" starts, a command waiting: %s', (mode, waitingCommand, goesOn) => {
  const { session, names, start, setToolMode } = createTools()
  session.selection.workplanePickMode = 'three-point'
  // Only the presence of a command matters here, so an empty object will do.
  if (waitingCommand) session.selection.pendingCommand = {} as never
  if (mode === 'distance') start(mode)
  else setToolMode(mode)
  // The pick goes on exactly when nobody closed its panel.
  expect(!names().includes('planeTools.closeWorkplanePanel')).toBe(goesOn)
})

test('the gizmo works in "select" and steps back for every tool', () => {
  const { session, names, start, setToolMode } = createTools()
  session.edit.transformGizmoEnabled = true
  start('distance')
  expect(names()).toContain('edit.detachTransformGizmo')
  setToolMode('select')
  expect(names()).toContain('edit.attachTransformGizmo')
})

// One flag for each of the four switches: nothing to "distance" gives false, "distance" to "angle"
// false because another picking tool follows, "angle" to "select" true, and "select" to "select"
// false because no tool was left.
test('the controls are freed of a finger that they may have lost only when a picking tool ends', () => {
  const { calls, start, setToolMode } = createTools()
  start('distance')
  start('angle')
  setToolMode('select')
  setToolMode('select')
  const recoveries = calls
    .filter(([name]) => name === 'navigation.applyViewPreset')
    .map((call) => (call[2] as { recoverOrbitInput: boolean }).recoverOrbitInput)
  expect(recoveries).toEqual([false, false, true, false])
})
