/*
 * Runs the real start-up against an app whose services only record their calls, then reads the
 * order from that record. One table checks pairs of calls that depend on each other, and two tests
 * follow the privacy choice on the first screen. Fake timers and stubbed browser globals let this
 * run without a page.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createFakeUi } from '../tests/support/fake_elements.ts'
import { createRecordingApp } from '../tests/support/recording_app.ts'
import { startUp } from './start_up.ts'

function start(prepare: (app: ReturnType<typeof createRecordingApp>['app']) => void = () => {}) {
  const { app, calls } = createRecordingApp()
  const viewer = { ...app, ui: createFakeUi() }
  viewer.session.shell.renderer = { setAnimationLoop: () => calls.push(['setAnimationLoop']) } as never
  // Runs before start-up, so a test can still replace a service method or change the session.
  prepare(viewer)
  startUp(viewer)
  // `names` is a function because timers add calls later; each use reads the record afresh.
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
  // An empty list is enough: start-up only loops over the bars it finds.
  vi.stubGlobal('document', { querySelectorAll: () => [] })
  // Vitest runs the returned function after each test, so the fakes do not leak into the next one.
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

/** Each row: what must have happened before what, and why it would break otherwise. */
test.each([
  ['pageControls.readStoredState', 'shell.createRenderer', 'the renderer takes its settings from the record'],
  ['shell.createRenderer', 'navigation.createMainControls', 'controls watch the canvas'],
  ['navigation.createMainControls', 'edit.createTransformGizmo', 'a gizmo switches the controls off'],
  [
    'pageControls.installPressGuards',
    'edit.installGizmoListeners',
    'a press that closes a panel never reaches a gizmo',
  ],
  [
    'navigation.createQuadControls',
    'pageControls.installPointerListeners',
    'controls stand before who watches them',
  ],
  ['edit.installGizmoListeners', 'pageControls.installPointerListeners', 'a gizmo drag is no tap'],
  ['pageControls.wireControls', 'setAnimationLoop', 'frames begin when everything is wired'],
  ['shell.setToolMode', 'display.applyDisplaySettings', 'the view is routed before it is drawn'],
  ['pageControls.syncPrivacyChoice', 'pageControls.openPrivacyChoice', 'the host may know of a consent'],
])('%s comes before %s: %s', (first, second) => {
  const names = start().names()
  // Needed before the comparison: indexOf gives -1 for a missing call, which would pass as earlier
  // than any other.
  expect(names).toContain(first)
  expect(names.indexOf(first)).toBeLessThan(names.indexOf(second))
})

describe('the first screen', () => {
  test('without consent the privacy choice opens and nothing is checked online', () => {
    const { names } = start()
    vi.advanceTimersByTime(60_000)
    expect(names()).toContain('pageControls.openPrivacyChoice')
    expect(names()).not.toContain('pageControls.openTutorial')
    expect(names()).not.toContain('pageControls.runAutomaticNoticeCheck')
  })

  test('a consent that only the host knows counts, and the check comes 800 ms later', () => {
    const { names } = start((app) => {
      // Takes the place of the host's answer. Start-up reads the choice only after this call, so
      // the tutorial opens instead of the question.
      app.pageControls.syncPrivacyChoice = () => {
        app.session.pageControls.privacyChoice = 'accepted'
      }
    })
    expect(names()).not.toContain('pageControls.openPrivacyChoice')
    expect(names()).toContain('pageControls.openTutorial')
    vi.advanceTimersByTime(799)
    expect(names()).not.toContain('pageControls.runAutomaticNoticeCheck')
    vi.advanceTimersByTime(1)
    expect(names()).toContain('pageControls.runAutomaticNoticeCheck')
  })
})
