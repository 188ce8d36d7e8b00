/*
 * Checks how long the first picture of a model is held back while its edges are built, and what
 * ends that wait early. `startHold` sets up the session state that the hold depends on, starts the
 * preparation and returns it still pending. Each test then changes one thing or feeds edge steps,
 * and looks at whether frames are held and whether the frame was prepared. The visible state of
 * the page is a shared stub, reset before each test.
 */
import { Group } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createEdgeTaskTracker } from '../display/core/edge_tasks.ts'
import { buildModelPerformanceProfile } from '../open_model/core/size_tiers.ts'
import { createModelLoadTask, pause } from './core/load_task.ts'
import { createInitialDisplay } from './initial_display.ts'
import type { LoadingScreen } from './loading_screen.ts'

/**
 * Stays one object for all tests: a test can hide the page by changing this property, with no new
 * stub.
 */
const page = { visibilityState: 'visible' }

beforeEach(() => {
  page.visibilityState = 'visible'
  vi.stubGlobal('document', page)
})
afterEach(() => vi.unstubAllGlobals())

/** A large model that has just entered the scene, with its edges being built. */
async function startHold({ tier = 'large' } = {}) {
  const { app, calls } = createRecordingApp()
  const { opened, opening, display, views } = app.session
  const model = new Group()
  const edgeTaskTracker = createEdgeTaskTracker()
  edgeTaskTracker.bindOwner(model)
  edgeTaskTracker.begin(model)
  Object.assign(app.display, {
    edgeTaskTracker,
    modelEdgesRequired: () => true,
  })
  Object.assign(app.views, { isOrbitIdle: () => true })

  const task = createModelLoadTask(
    { name: '', size: 1, lastModified: 0, type: '' },
    { createLoader: vi.fn() },
  )
  opened.currentModel = model
  opening.activeModelLoad = task
  opening.loadingProgress.startedAt = 1
  // 60 million bytes stand for the large tier, a single byte for the normal one.
  opened.modelPerformancePolicy = buildModelPerformanceProfile({ fileBytes: tier === 'large' ? 6e7 : 1 })
  display.edgeBatchRunning = true
  const steps: (() => void)[] = []
  // Edge work advances only by the steps a test has queued; an empty queue does nothing and leaves
  // the batch running.
  app.display.runEdgeStepNow = () => steps.shift()?.()

  // Any property of this screen is a function that does nothing, so whatever the preparation
  // reports is swallowed.
  const screen = new Proxy({}, { get: () => () => {} }) as LoadingScreen
  const held = createInitialDisplay(app, screen)
  const isHeld = () => held.isInitialDisplayHeld(views.activeCamera)
  const waiting = held.awaitInitialDisplayPreparation(task)
  // Gives the preparation a turn of the event loop before a test looks at the hold.
  await pause(0)
  const isPrepared = () => calls.some(([name]) => name === 'display.prepareFrameInSteps')
  // `waiting` must travel inside an object. Returned on its own, this async function would adopt
  // the promise, and `await startHold()` would not finish before the wait itself did.
  return { app, calls, model, task, waiting, steps, isHeld, isPrepared }
}

test('the first picture of a large model waits for its edges, but for no frame', async () => {
  const { app, waiting, steps, isHeld, isPrepared } = await startHold()
  const found: boolean[] = []
  // Notes true only while frames are held and the preparation has not begun. Both steps must find
  // that, hence two entries.
  const note = () => found.push(isHeld() && !isPrepared())
  steps.push(note, () => {
    note()
    app.session.display.edgeBatchRunning = false
  })
  await waiting
  expect(found).toEqual([true, true])
  expect(isPrepared()).toBe(true)
  expect(isHeld()).toBe(false)
})

test('a small model does not wait', async () => {
  const small = await startHold({ tier: 'normal' })
  await small.waiting
  expect(small.isPrepared()).toBe(true)
})

test('while the picture is made ready nobody draws it, whatever happens', async () => {
  const { app, task, waiting, isHeld } = await startHold()
  const held: boolean[] = []
  // Looks at the hold before and after a pause. The revision raised in between would end the wait
  // for the edges, but must not release the frames once the preparation is under way.
  app.display.prepareFrameInSteps = function* () {
    held.push(isHeld())
    yield
    app.session.display.nonEdgeRenderRevision++
    held.push(isHeld())
  }
  // Ends the wait for the edges, which no queued step would finish here; the preparation runs all
  // the same.
  task.cancel()
  await waiting
  expect(held).toEqual([true, true])
  expect(isHeld()).toBe(false)
})

test.each<[string, (hold: Awaited<ReturnType<typeof startHold>>) => void]>([
  ['the camera moved', ({ app }) => app.session.views.activeCamera.position.set(1, 2, 3)],
  ['the scene changed', ({ app }) => app.session.display.nonEdgeRenderRevision++],
  ['it was cancelled', ({ task }) => task.cancel()],
  ['something was selected', ({ app }) => (app.session.opened.selectionItems = [{} as never])],
  ['the app went to the background', () => Object.assign(page, { visibilityState: 'hidden' })],
])('the wait for the edges is given up when %s', async (_case, change) => {
  const hold = await startHold()
  expect(hold.isHeld()).toBe(true)
  // The hold has to drop at once, without a turn of the event loop in between. The frame is still
  // prepared afterwards, so giving up the wait does not skip that work.
  change(hold)
  expect(hold.isHeld()).toBe(false)
  await hold.waiting
  expect(hold.isPrepared()).toBe(true)
})

test('a model for whose picture the memory is too small goes, so that another one can be opened', async () => {
  const { app, calls, task, waiting } = await startHold()
  // Fails after the first yield, so the error comes from the middle of the preparation and not
  // from its start.
  app.display.prepareFrameInSteps = function* () {
    yield
    throw new RangeError('no memory')
  }
  // Even with the task cancelled, the memory error itself must reach the caller, and the model
  // must be closed.
  task.cancel()
  await expect(waiting).rejects.toThrow('no memory')
  expect(calls.map(([name]) => name)).toContain('opened.closeModel')
})
