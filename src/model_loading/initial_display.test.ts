/*
 * Checks how long the first picture of a freshly loaded model is held back while its edges are
 * built. Animation frames and the document are stubbed, so time moves only when a test calls
 * nextFrame. Each test starts a hold, changes the session state that the hold watches, and then
 * reads whether it still holds, what its promise gives and whether a frame was drawn.
 */
import { Group } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createEdgeTaskTracker } from '../display/core/edge_tasks.ts'
import { createModelLoadTask } from './core/load_task.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'
import { createInitialDisplay } from './initial_display.ts'
import type { LoadingScreen } from './loading_screen.ts'

let frames: (() => void)[] = []
/**
 * Shared by all tests, hence the reset of its visibility before each one.
 */
const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })

beforeEach(() => {
  frames = []
  page.visibilityState = 'visible'
  vi.stubGlobal('document', page)
  // The new length of the list serves as the frame handle, so it is never zero.
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => frames.push(frame))
  // Does nothing: a cancelled frame stays in the list and still runs at the next step.
  vi.stubGlobal('cancelAnimationFrame', () => {})
})
afterEach(() => vi.unstubAllGlobals())

function nextFrame() {
  // Empties the list before running it, so a frame requested meanwhile waits for the next call.
  for (const frame of frames.splice(0)) frame()
}

/** A large model that has just entered the scene, with its edges being built. */
function startHold({ tier = 'large' } = {}) {
  const { app, calls } = createRecordingApp()
  const { loading, display, navigation } = app.session
  const model = new Group()
  const edgeTaskTracker = createEdgeTaskTracker()
  edgeTaskTracker.bindOwner(model)
  edgeTaskTracker.begin(model)
  Object.assign(app.display, {
    edgeTaskTracker,
    modelEdgesRequired: () => true,
    mergeAhead: () => [][Symbol.iterator](),
  })
  Object.assign(app.navigation, { isOrbitIdle: () => true })

  const task = createModelLoadTask(
    { name: '', size: 1, lastModified: 0, type: '' },
    { createLoader: vi.fn() },
  )
  loading.currentModel = model
  loading.activeModelLoad = task
  loading.loadingProgress.startedAt = 1
  // Only the file size sets the tier here: 60 million bytes for the large model, a single byte for
  // any other.
  loading.modelPerformancePolicy = buildModelPerformanceProfile({ fileBytes: tier === 'large' ? 6e7 : 1 })
  // Together with the frame handle below, this stands for an edge pass under way.
  display.edgeBatchRunning = true
  display.edgeBuildFrame = 7

  // Answers every property with a function that does nothing, so any call on the screen succeeds.
  const screen = new Proxy({}, { get: () => () => {} }) as LoadingScreen
  const held = createInitialDisplay(app, screen)
  const isHeld = () => held.isInitialDisplayHeld(navigation.activeCamera)
  // The wait starts here, so a test finds the hold in place before its first frame.
  const waiting = held.awaitInitialDisplayPreparation(task)
  const drawn = () => calls.some(([name]) => name === 'display.renderMainFrame')
  return { app, model, task, waiting, isHeld, drawn }
}

test('the first picture of a large model waits for its edges', async () => {
  const { app, model, waiting, isHeld, drawn } = startHold()
  nextFrame()
  expect(isHeld()).toBe(true)
  app.session.display.edgeBatchRunning = false
  app.session.display.edgeBuildFrame = 0
  // Tells a finished pass from one that merely stopped; the last test leaves this unset and gets
  // an error.
  app.session.display.edgeBatchCompletedModel = model
  nextFrame()
  expect(await waiting).toBe(true)
  expect(drawn()).toBe(true)
  expect(isHeld()).toBe(false)
})

test('a small model does not wait', async () => {
  expect(await startHold({ tier: 'normal' }).waiting).toBe(false)
})

test.each<[string, (hold: ReturnType<typeof startHold>) => void]>([
  ['the camera moved', ({ app }) => app.session.navigation.activeCamera.position.set(1, 2, 3)],
  ['the scene changed', ({ app }) => app.session.display.nonEdgeRenderRevision++],
  ['it was cancelled', ({ task }) => task.cancel()],
  ['something was selected', ({ app }) => app.session.selection.selectionItems.push({} as never)],
  [
    'the app went to the background',
    () => {
      // Set before the event, so that a listener reading the state already finds it hidden.
      page.visibilityState = 'hidden'
      page.dispatchEvent(new Event('visibilitychange'))
    },
  ],
])('the wait is given up when %s', async (_case, change) => {
  const hold = startHold()
  expect(hold.isHeld()).toBe(true)
  change(hold)
  // The hold must end at once with the change, before another frame runs; the promise is read
  // after that frame.
  expect(hold.isHeld()).toBe(false)
  nextFrame()
  expect(await hold.waiting).toBe(false)
  expect(hold.drawn()).toBe(false)
})

test('an edge pass that stopped ends the wait', async () => {
  const stopped = startHold()
  // No frame is pending and no model is marked as completed, so waiting longer would bring
  // nothing.
  stopped.app.session.display.edgeBuildFrame = 0
  nextFrame()
  await expect(stopped.waiting).rejects.toThrow('stopped before completion')
})
