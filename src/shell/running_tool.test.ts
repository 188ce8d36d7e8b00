/*
 * Checks that taps, guide buttons, Escape and the back button reach a running tool through its own
 * members alone, whatever its mode is called. A made-up tool writes a word for each call it gets,
 * and the tests compare the list of words after an act. The real tool modes, guide, keyboard and
 * tap routing are wired to an app that records calls, so a tap that falls through to the selection
 * shows up there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeUi, type FakeElement } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { PointerSample } from '../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../base/interaction/running_tool.ts'
import { createBackButton } from '../page_controls/back_button.ts'
import { wireGuideButtons } from '../page_controls/guide_buttons.ts'
import { createKeyboard } from '../page_controls/keyboard.ts'
import { createTapRouting } from '../page_controls/touch/tap_routing.ts'
import { createToolGuide } from './tool_guide.ts'
import { createToolModes } from './tool_modes.ts'

const tap = { clientX: 0, clientY: 0, pointerId: 1, timeStamp: 0 } as PointerSample

let keyDown: (event: object) => void
// Keeps the handler registered last, whatever the event. The stub must stand before
// `installKeyboard` runs; the tests then call `keyDown` directly.
beforeEach(() =>
  vi.stubGlobal('document', { addEventListener: (_: string, hear: typeof keyDown) => (keyDown = hear) }),
)
afterEach(() => vi.unstubAllGlobals())

/** The page with a tool of which it knows nothing but that it runs. */
function startUnknownTool(traits: Partial<RunningTool> = {}) {
  const { app: recording, calls } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  // The order matters for the reader: these real functions replace members of the recording app,
  // and the wiring below works with them.
  Object.assign(app.shell, createToolModes(app), {
    anyFloatingMenuOpen: () => false,
    isSidePanelOpen: () => false,
  })
  Object.assign(app.field, { isTextFindReplaceOpen: () => false })
  Object.assign(app.markList, { selectedMarkups: () => [] })
  Object.assign(app.shell, createToolGuide(app))
  wireGuideButtons(app)
  createKeyboard(app).installKeyboard()

  const asked: string[] = []
  // The word is noted before the mode changes. Switching the mode drops the tool, hence 'finish'
  // followed by 'drop' in the expected lists.
  const end = (word: string) => () => {
    asked.push(word)
    app.shell.setToolMode('select')
  }
  app.shell.startTool({
    mode: 'unknown',
    takeTap: () => asked.push('tap'),
    showGuide: () => asked.push('guide'),
    undoStep: () => asked.push('undo'),
    finish: end('finish'),
    cancel: end('cancel'),
    drop: () => asked.push('drop'),
    ...traits,
  })
  // Starting the tool has already shown its guide; that word must not count as an effect of the
  // act under test.
  asked.length = 0

  const taps = createTapRouting(app)
  const click = (id: keyof typeof app.ui) => (app.ui[id] as unknown as FakeElement).send('click')
  const acts = {
    'a tap in the single view': () => taps.routeTap(tap, 'single'),
    'a tap in the active one of the four views': () => taps.routeTap(tap, app.session.views.activeQuadView),
    'the undo button of the guide': () => click('undoDrawingStep'),
    'the finish button of the guide': () => click('finishDrawingTool'),
    'the cancel button of the guide': () => click('cancelDrawingTool'),
    Escape: () => keyDown({ key: 'Escape', preventDefault() {} }),
    'the back button': () => createBackButton(app).handleBack(),
  }
  return { app, asked, acts, names: () => calls.map(([name]) => name) }
}

type Act = keyof ReturnType<typeof startUnknownTool>['acts']

// A tool that goes on after a tap or an undo shows its guide again. The back button drops it
// without asking it to cancel first.
test.each<[act: Act, asked: string[]]>([
  ['a tap in the single view', ['tap', 'guide']],
  ['a tap in the active one of the four views', ['tap', 'guide']],
  ['the undo button of the guide', ['undo', 'guide']],
  ['the finish button of the guide', ['finish', 'drop']],
  ['the cancel button of the guide', ['cancel', 'drop']],
  ['Escape', ['cancel', 'drop']],
  ['the back button', ['drop']],
])('%s reaches the tool that runs', (act, expected) => {
  const { app, asked, acts, names } = startUnknownTool()
  acts[act]()
  expect(asked).toEqual(expected)
  expect(names()).not.toContain('selection.handleSelectTap')
  // 'drop' in the expected list doubles as the sign that the tool has ended and selecting is back.
  expect(app.session.shell.toolMode).toBe(expected.includes('drop') ? 'select' : 'unknown')
})

test('once the tool has ended the same acts leave it alone, and a tap selects', () => {
  const { asked, acts, names } = startUnknownTool()
  acts.Escape()
  // Forgets 'cancel' and 'drop' from the Escape above, so that any word from here on would come
  // from an ended tool.
  asked.length = 0
  for (const act of Object.values(acts)) act()
  expect(asked).toEqual([])
  expect(names()).toContain('selection.handleSelectTap')
})

test('a tool that ends with a tap shows no guide any more', () => {
  // The override ends the tool without noting 'tap'. A 'guide' after 'drop' would mean that the
  // tap routing showed progress for a tool that is gone.
  const { app, asked, acts } = startUnknownTool({ takeTap: () => app.shell.setToolMode('select') })
  acts['a tap in the single view']()
  expect(asked).toEqual(['drop'])
})
