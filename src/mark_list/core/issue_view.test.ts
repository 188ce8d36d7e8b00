/*
 * Checks reshaping and comparing of views with one perspective and one parallel camera, since
 * distance matters to the first and visible height to the second.
 */
import { expect, test } from 'vitest'
import { isSameView, reshapeView } from './issue_view.ts'

const free = {
  position: [0, -10, 5] as [number, number, number],
  target: [0, 0, 5] as [number, number, number],
  up: [0, 0, 1] as [number, number, number],
  fov: 45,
  projection: 'perspective' as const,
  orthographicVisibleHeight: null,
  aspect: 0.5,
  view: 'iso',
}
const plan = { ...free, projection: 'orthographic' as const, orthographicVisibleHeight: 8, view: 'front' }

test.each([free, plan])('turning the phone and back changes no view, moving or zooming does', (view) => {
  const turned = reshapeView(view, 2)
  expect(isSameView(turned, view)).toBe(false)
  expect(isSameView(reshapeView(turned, 0.5), view)).toBe(true)
  expect(isSameView({ ...view, position: [1, -10, 5], target: [1, 0, 5] }, view)).toBe(false)
  // For the parallel camera the step forward counts for nothing; the height of 7 instead of 8
  // makes the difference.
  expect(isSameView({ ...view, position: [0, -9, 5], orthographicVisibleHeight: 7 }, view)).toBe(false)
})

test('it is the same view wherever its point of turning lies, and however far back a parallel camera stands', () => {
  expect(isSameView(free, { ...free, target: [0, 3, 5] })).toBe(true)
  expect(isSameView(plan, { ...plan, position: [0, -90, 5], fov: 30 })).toBe(true)
  // The direction is the same, but the camera stands 20 further back, twice its reach of 10 and
  // far above the tolerance.
  expect(isSameView(free, { ...free, position: [0, -30, 5], target: [0, -20, 5] })).toBe(false)
})
