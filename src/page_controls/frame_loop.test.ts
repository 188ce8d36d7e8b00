import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createFrameLoop } from './frame_loop.ts'

test('what the page says to a tap is shown before a model that changed with it', () => {
  const { app: recording, calls } = createRecordingApp()
  const app = { ...recording, ui: { viewport: {} } as never }
  const { runAnimationFrame, resizeViewport } = createFrameLoop(app)
  /** For each frame, whether the model is drawn after it changed or not. */
  const drawn = (...changes: boolean[]) =>
    changes.map((changes) => {
      if (changes) app.session.display.renderRevision += 1
      calls.length = 0
      runAnimationFrame(0)
      return calls.some(([name]) => name === 'display.renderMainView')
    })

  expect(drawn(false, true, false)).toEqual([true, false, true])
  // Under a slider, say.
  expect(drawn(true, true, true, true)).toEqual([false, true, true, true])

  // A canvas of a new size is blank.
  drawn(false)
  resizeViewport()
  expect(drawn(true)).toEqual([true])
})
