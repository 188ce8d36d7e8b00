/*
 * Checks where the orbit target goes when two fingers come down, and that a pinch survives the end
 * of a third finger. Hits on the model come from a depth function, and the fingers are written
 * straight into the internals of the controls, so neither a scene nor real touches are needed.
 */
import { Vector2, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { internalsOf, isOrbitIdle } from '../views/orbit_internals.ts'
import { createZoomHold } from './zoom_hold.ts'

// Installing the hold adds listeners to the window, so there has to be one.
vi.stubGlobal('window', new EventTarget())

/** Two fingers 100 px apart come down on a view along +Y whose target lies 10 units away; things lie below some places. */
function holdWithTwoFingers(depthAt: (x: number, y: number) => number | null) {
  const { app: recording } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  const { orbitControls, perspectiveCamera: camera } = app.session.views
  Object.assign(app.navigation, {
    modelHitsAt({ clientX, clientY }: { clientX: number; clientY: number }) {
      const depth = depthAt(clientX, clientY)
      // The camera stands at y = −10, so depth 3 is y = −7. The offsets 1 and 2 lie sideways and
      // must not count.
      return depth === null ? [] : [{ point: new Vector3(1, depth - 10, 2) }]
    },
  })
  camera.position.set(0, -10, 0)
  camera.up.set(0, 0, 1)
  camera.lookAt(0, 0, 0)
  orbitControls.target.set(0, 0, 0)
  createZoomHold(app).installZoomHold()
  const internals = internalsOf(orbitControls)
  internals._pointers.push(1, 2)
  internals._pointerPositions = { 1: { x: 150, y: 300 }, 2: { x: 250, y: 300 } }
  orbitControls.dispatchEvent({ type: 'start' })
  // Only the target may move; a moved camera would change the picture.
  expect(camera.position.toArray()).toEqual([0, -10, 0])
  // Adding 0 turns −0 into 0, which toEqual tells apart.
  return orbitControls.target.toArray().map((value) => Math.round(value * 1e6) / 1e6 + 0)
}

// Places are tried in order: the middle (200, 300) with a ring of 12 px, then the fingers, then
// wider rings. In the third case x stays within 188 to 212, so 40 wins over the 2 under the
// fingers.
test.each<[string, (x: number, y: number) => number | null, depth: number]>([
  ['a surface before the middle of the model', () => 3, 3],
  ['a surface far behind it', () => 500, 500],
  ['what lies between them, not what one of them touches', (x) => (Math.abs(x - 200) < 20 ? 40 : 2), 40],
  ['the panels beside a joint, not the wall behind it', (x) => (x === 200 ? 90 : 30), 30],
  ['what one finger touches when there is a gap between them', (x) => (x === 250 ? 7 : null), 7],
  ['the nearest thing beside them', (x, y) => (Math.hypot(x - 200, y - 300) > 100 ? 60 : null), 60],
  ['nothing: the view zooms where it did before', () => null, 10],
])('two fingers hold %s', (_, depthAt, depth) => {
  expect(holdWithTwoFingers(depthAt)).toEqual([0, depth - 10, 0])
})

test.each(['pointerup', 'pointercancel'])(
  'after the %s of a third finger the other two go on zooming',
  (end) => {
    const page = new EventTarget()
    // A new window for each case keeps listeners of earlier tests out of it.
    vi.stubGlobal('window', page)
    const { app } = createRecordingApp()
    const { orbitControls } = app.session.views
    app.navigation.modelHitsAt = () => []
    createZoomHold({ ...app, ui: createFakeUi() }).installZoomHold()
    const internals = internalsOf(orbitControls)
    // Only the two remaining fingers are listed, as the controls have already let go of the third.
    internals._pointers.push(1, 2)
    internals._pointerPositions = { 1: new Vector2(150, 300), 2: new Vector2(250, 300) }
    page.dispatchEvent(new Event(end))
    expect(isOrbitIdle(orbitControls)).toBe(false)
  },
)
