/*
 * Runs the real open flow with played parts around it, from the file's bytes to the closing toast.
 * It checks two things that depend on order: what a cancel during the set-up leaves on the screen,
 * and which failed files the next successful open still names. The tests read the result from the
 * returned boolean, the session's current model and the last toast.
 */
import { Group } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { decodeStatistics } from '../../tests/support/decoded_records.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { countLeftOut, countMissingObjects, type OpenedModelFacts } from './core/open_messages.ts'
import { createOpenFlow } from './open_flow.ts'

beforeEach(() => {
  // With each look at the clock so much time has passed that the set-up pauses.
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 30))
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw))
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const facts = {
  tier: 'normal',
  displayCount: 1,
  surfaceCount: 0,
  meshCount: 1,
  annotationCount: 0,
  hiddenBy: null,
  leftOut: countLeftOut(decodeStatistics()),
  missingObjects: countMissingObjects([], 0),
} as OpenedModelFacts

/** Reading and setting up are played; `duringSetUp` happens once the open model has gone. */
function openApp(duringSetUp = () => {}) {
  const { app: recording, calls } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  const { opened } = app.session
  app.navigation.lookThroughModel = () => [].values() as never
  app.savedViews.offeredSnapshots = () => []
  // Whatever is called on it does nothing and returns undefined. So `notice.isViewLost()` reads as
  // no, and the open goes on.
  const quiet = () => new Proxy({}, { get: () => () => {} }) as never
  const loader = { setDisplayQuality: () => loader, decodeObjects: async () => new Group(), dispose() {} }
  const { openModel } = createOpenFlow(app, {
    loadingScreen: quiet(),
    admission: {
      // Gives the task its loader, without which there would be nothing to parse with.
      applyParserMemoryPolicy: async (task) => task.configureParser({} as never),
      resolveReleaseDialog() {},
    },
    sceneSetup: {
      *installModel(model) {
        // The same order as the flow expects of a set-up: the former model goes first, then come
        // pauses, and the new one is put in at the end. At the `yield` the flow looks for a
        // cancel, and if it throws there, the lines below never run.
        opened.currentModel = null
        duringSetUp()
        yield
        opened.currentModel = model
        return facts
      },
    },
    initialDisplay: quiet(),
    journal: quiet(),
    notice: quiet(),
    createParser: () => loader as never,
    askBeforeReplacing: () => null,
    onEnd() {},
  })
  const open = (readBuffer: () => ArrayBuffer, name = 'a.3dm') =>
    openModel({ file: { name, size: 1 }, readBuffer })
  const toast = () => calls.findLast(([name]) => name === 'shell.showToast')?.[1]
  return { app, open, toast }
}

/**
 * One byte is enough, but an empty buffer would be refused as an incomplete file.
 */
const sound = () => new ArrayBuffer(1)

test.each([
  ['once the open model has gone gets the new one', new Group(), true, '已打开'],
  ['while a first model is set up gets none', null, false, '已取消'],
])('who cancels %s', async (_case, openModel, isShown, told) => {
  const { app, open, toast } = openApp(() => app.session.opening.activeModelLoad!.cancel())
  const { opened } = app.session
  opened.currentModel = openModel
  // With a model open before, the cancel comes too late and the open succeeds. Without one, the
  // flow throws at the next pause, and no model is left.
  expect(await open(sound)).toBe(isShown)
  expect(opened.currentModel !== null).toBe(isShown)
  expect(toast()).toContain(told)
})

test('the next file that opens names each that failed a moment ago once, unless it is one of them', async () => {
  // The flow logs a failed read to the console, which would clutter the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { open, toast } = openApp()
  const broken = () => {
    throw new Error('broken')
  }
  // `b.txt` fails by its ending, before anything is read, and twice gives one name. The clock
  // moves 30 ms a look, so the failures stay younger than the 3000 ms after which they are
  // forgotten.
  for (const name of ['a.3dm', 'b.txt', 'b.txt', 'c.3dm']) expect(await open(broken, name)).toBe(false)
  expect(await open(sound, 'c.3dm')).toBe(true)
  // `c.3dm` failed too, but its name was dropped when the same file was opened again.
  expect(toast()).toContain('；“a.3dm”、“b.txt”未能打开')
})
