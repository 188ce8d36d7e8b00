import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createFakeUi } from '../tests/support/fake_elements.ts'
import { createRecordingApp } from '../tests/support/recording_app.ts'
import { startUp } from './start_up.ts'

function start(prepare: (app: ReturnType<typeof createRecordingApp>['app']) => void = () => {}) {
  const { app, calls } = createRecordingApp()
  const viewer = { ...app, ui: createFakeUi() }
  viewer.session.shell.renderer = { setAnimationLoop: () => calls.push(['setAnimationLoop']) } as never
  prepare(viewer)
  startUp(viewer)
  return { names: () => calls.map(([name]) => name), calls }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
    },
  )
  vi.stubGlobal('document', { querySelectorAll: () => [] })
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

/** Each row: what must have happened before what, and why it would break otherwise. */
test.each([
  ['shell.readStoredState', 'shell.createRenderer', 'the renderer takes its settings from the record'],
  ['shell.createRenderer', 'navigation.createMainControls', 'controls watch the canvas'],
  ['navigation.createMainControls', 'edit.createTransformGizmo', 'a gizmo switches the controls off'],
  [
    'shell.installPressGuards',
    'edit.installGizmoListeners',
    'a press that closes a panel never reaches a gizmo',
  ],
  [
    'navigation.createQuadControls',
    'shell.installPointerListeners',
    'controls stand before who watches them',
  ],
  ['edit.installGizmoListeners', 'shell.installPointerListeners', 'a gizmo drag is no tap'],
  ['shell.wireControls', 'setAnimationLoop', 'frames begin when everything is wired'],
  ['shell.setToolMode', 'shell.applyDisplaySettings', 'the view is routed before it is drawn'],
  ['shell.syncPrivacyChoice', 'shell.openPrivacyChoice', 'the host may know of a consent'],
])('%s comes before %s: %s', (first, second) => {
  const names = start().names()
  expect(names).toContain(first)
  expect(names.indexOf(first)).toBeLessThan(names.indexOf(second))
})

describe('the first screen', () => {
  test('without consent the privacy choice opens and nothing is checked online', () => {
    const { names } = start()
    vi.advanceTimersByTime(60_000)
    expect(names()).toContain('shell.openPrivacyChoice')
    expect(names()).not.toContain('shell.openTutorial')
    expect(names()).not.toContain('shell.runAutomaticNoticeCheck')
  })

  test('a consent that only the host knows counts, and the check comes 800 ms later', () => {
    const { names } = start((app) => {
      app.shell.syncPrivacyChoice = () => {
        app.session.shell.privacyChoice = 'accepted'
      }
    })
    expect(names()).not.toContain('shell.openPrivacyChoice')
    expect(names()).toContain('shell.openTutorial')
    vi.advanceTimersByTime(799)
    expect(names()).not.toContain('shell.runAutomaticNoticeCheck')
    vi.advanceTimersByTime(1)
    expect(names()).toContain('shell.runAutomaticNoticeCheck')
  })
})
