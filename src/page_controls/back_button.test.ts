/*
 * Presses the back button against a recording app and fake elements, and checks which service each
 * press calls and whether it is kept from the host. The recorded services change nothing, so a
 * test must itself put the page into the state that a real closer would leave. Steps are looked up
 * anew at each press, which lets a test change session, elements or stubs between presses.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { setShown } from '../page/elements/element_state.ts'
import { createBackButton } from './back_button.ts'

// Without this the replaced requestAnimationFrame would leak into the tests that follow.
afterEach(() => vi.unstubAllGlobals())

/**
 * Builds a phone with nothing open. The questions that the steps ask get plain stubs, so asking
 * them leaves no entry in calls and only the closing actions appear there.
 */
function createPhone() {
  const { app, calls } = createRecordingApp()
  const ui = createFakeUi()
  app.shell.anyFloatingMenuOpen = () => false
  app.shell.isSidePanelOpen = () => false
  app.field.isTextFindReplaceOpen = () => false
  app.shell.unsavedWork = () => ''
  app.opening.isLoadNoticeOpen = () => false
  // Reads the session at each call, so a test selects or clears markups by replacing the records.
  app.markList.selectedMarkups = () => app.session.markList.markupRecords
  app.opening.isRecentFileAwaited = () => false
  const { handleBack } = createBackButton({ ...app, ui })
  return { app, session: app.session, shell: app.shell, ui, calls, press: handleBack }
}

test('with nothing to close the press goes back to the host app', () => {
  const { press, calls } = createPhone()
  expect(press()).toBe(false)
  expect(calls).toEqual([])
})

test('with unsaved work the first press warns, and the second one leaves', () => {
  const { press, calls, shell } = createPhone()
  shell.unsavedWork = () => '标记和测量'
  const frames: (() => void)[] = []
  // Frames are collected instead of run, so the test decides when the warning counts as shown.
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => frames.push(frame))
  // A busy page hears both presses of an impatient thumb before it shows the warning.
  expect([press(), press()]).toEqual([true, true])
  // Running the frames starts the three seconds in which the warning step counts as closed; the
  // next press therefore finds no step and returns false.
  for (const frame of frames) frame()
  expect(press()).toBe(false)
  expect(calls[0]).toEqual(['shell.showToast', expect.stringContaining('标记和测量'), 3000])
})

test('each press closes the innermost thing, and only that', () => {
  // Ten things are opened at once, in an order unlike that of closing, so the result can come only
  // from the order of the steps.
  const { session, shell, ui, calls, press } = createPhone()
  session.selection.pendingCommand = {
    label: '组合',
    execute() {},
    minimum: 2,
    isReady: () => false,
    notReadyMessage: '',
    inSelectMenu: false,
  }
  session.views.quadViewActive = true
  session.shell.toolMode = 'distance'
  let isMenuOpen = true
  shell.anyFloatingMenuOpen = () => isMenuOpen
  for (const id of [
    'colorPickerDialog',
    'objectSnapDialog',
    'sectionClippingPanel',
    'markupTextDialog',
  ] as const)
    setShown(ui[id], true)
  ui.settingsPanel.classList.add('open')
  session.markList.markupRecords = [{ id: 'a', type: 'arrow', color: '' }]

  /** What would happen on the real page when the step has closed its thing. */
  const afterwards: (() => void)[] = [
    () => setShown(ui.colorPickerDialog, false),
    () => setShown(ui.objectSnapDialog, false),
    () => setShown(ui.markupTextDialog, false),
    () => ui.settingsPanel.classList.remove('open'),
    () => (isMenuOpen = false),
    () => setShown(ui.sectionClippingPanel, false),
    () => (session.selection.pendingCommand = null),
    () => (session.shell.toolMode = 'select'),
    () => (session.markList.markupRecords = []),
    () => (session.views.quadViewActive = false),
  ]
  // For each entry the log is emptied, one press is made, and the closed state is then set by
  // hand. Without that last part the next press would find the same step again.
  const closers = afterwards.map((settle) => {
    calls.length = 0
    expect(press()).toBe(true)
    settle()
    // Only the first call is compared, because a step may make several: the markup step also
    // redraws its layer.
    return calls[0]![0]
  })
  expect(closers).toEqual([
    'shell.closeColorPicker',
    'shell.setDialogOpen',
    'shell.leaveDialog',
    'shell.closeSidePanels',
    'shell.closeFloatingMenus',
    'planeTools.closeSectionPanel',
    'selection.cancelPendingCommand',
    'shell.setToolMode',
    'markList.clearMarkupSelection',
    'navigation.setQuadViewEnabled',
  ])
  // Once all ten are closed and no work is unsaved, the press is handed back.
  expect(press()).toBe(false)
})

test('while a file is opened the press does not reach the host app, and cancels where that can be done', () => {
  const { ui, calls, press } = createPhone()
  setShown(ui.loading, true)
  setShown(ui.cancelModelLoad, false)
  // With the cancel button hidden the press is swallowed: it returns true, yet no service is
  // called.
  expect([press(), calls]).toEqual([true, []])
  setShown(ui.cancelModelLoad, true)
  // The question lies over the loading screen, so it is answered first, with false; the load is
  // cancelled by the next press, once the question is hidden.
  setShown(ui.largeModelReleaseDialog, true)
  press()
  setShown(ui.largeModelReleaseDialog, false)
  press()
  expect(calls).toEqual([['opening.resolveReleaseDialog', false], ['opening.cancelModelLoad']])
})

test('a dialog of a tool closes before the tool ends', () => {
  const { session, ui, calls, press } = createPhone()
  session.shell.toolMode = 'rotate3d'
  setShown(ui.rotate3dDialog, true)
  press()
  // The tool mode is still rotate3d, so an exact match of the log proves that the tool step was
  // not reached.
  expect(calls).toEqual([['edit.hideRotate3dDialog', { cancelled: true }]])
})

test('the privacy choice stays until the user has chosen', () => {
  const { ui, calls, press } = createPhone()
  setShown(ui.privacyChoicePanel, true)
  // This step only shows a reminder and leaves the panel open, so the second press meets it again.
  expect([press(), press()]).toEqual([true, true])
  expect(calls.map(([name]) => name)).toEqual(['shell.showToast', 'shell.showToast'])
})

test('the app is not left while a recent file is on its way, and menus close as always', () => {
  const { press, calls, shell, app } = createPhone()
  app.opening.isRecentFileAwaited = () => true
  let isMenuOpen = true
  Object.assign(shell, {
    anyFloatingMenuOpen: () => isMenuOpen,
    closeFloatingMenus: () => (isMenuOpen = false),
  })
  // The array is evaluated from left to right: the first press closes the menu, the flag is read,
  // and only the second press reaches the awaited file.
  expect([press(), isMenuOpen, press()]).toEqual([true, false, true])
  expect(calls).toEqual([['opening.tellAwaited']])
})
