/*
 * Checks which marks and revisions each kind of change raises, and that changes made during a draw
 * raise none. Both tests start from a state with nothing left to draw, so whatever is marked
 * afterwards comes from the call under test.
 */
import { Matrix4, Object3D } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createRedraw } from './redraw.ts'

/** After a frame that left nothing to do. */
function standingView() {
  const { app, calls } = createRecordingApp()
  const state = app.session.display
  Object.assign(state, { pictureIsStale: false, quadMarkupDirty: false, quadFrameInitialized: true })
  state.dirtyQuadViews.clear()
  return { state, calls, redraw: createRedraw(app) }
}

// Only `requestRedraw` makes the next frame clear the whole canvas, and only `modelChanged` raises
// the revisions.
test.each([
  ['modelChanged', 1, false],
  ['overlayChanged', 0, false],
  ['cameraMoved', 0, false],
  ['objectsDragged', 0, false],
  ['requestRedraw', 0, true],
] as const)('%s: every view is drawn again; objects are looked through %i times', (name, looks, cleared) => {
  const { state, calls, redraw } = standingView()
  // `objectsDragged` needs both arguments; the other methods ignore them.
  redraw[name]([new Object3D()], new Matrix4())
  expect(state).toMatchObject({ pictureIsStale: true, quadMarkupDirty: true, quadFrameInitialized: !cleared })
  expect(state.dirtyQuadViews.size).toBe(4)
  expect([state.renderRevision, state.nonEdgeRenderRevision]).toEqual([looks, looks])
  // Whatever moved the camera, there is room for other text dots.
  const arranges = calls.some(([call]) => call === 'display.scheduleAnnotationLodUpdate')
  expect(arranges).toBe(name === 'cameraMoved')
})

test('what changes only for the drawing of a view asks for no other frame, also when the drawing fails', () => {
  const { state, redraw } = standingView()
  const draw = () => {
    redraw.modelChanged()
    throw new Error('lost')
  }
  expect(() => redraw.drawWithoutTrace(draw)).toThrow('lost')
  expect(state).toMatchObject({ renderRevision: 0, pictureIsStale: false })
  // The same call counts now, which proves that the failed draw lowered the pass depth again;
  // otherwise the revision would stay 0.
  redraw.modelChanged()
  expect(state).toMatchObject({ renderRevision: 1, pictureIsStale: true })
})
