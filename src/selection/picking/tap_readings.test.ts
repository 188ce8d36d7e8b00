/*
 * Checks when `inFront` drops a point that another of the same object and type covers on the
 * screen, with a stubbed sight that compares depths alone.
 */
import { Object3D } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import type { SnapCandidate } from '../records.ts'
import type { Sight } from './sight.ts'
import type { SnapPoints } from './snap_points.ts'
import { createTapReadings } from './tap_readings.ts'

test.each([
  ['the top of a wall covers its foot, though only that is a corner of the whole house', 0, ['top']],
  ['a corner of a panel that shows beside one of its glass is not hidden by it', 1, ['top', 'foot']],
])('%s', (_case, apartPx, left) => {
  const wall = new Object3D()
  const corner = (label: string, x: number, depth: number) =>
    ({ label, object: wall, type: 'vertex', screenPoint: { x, y: 0 }, depth }) as SnapCandidate
  const readings = [corner('foot', apartPx, 3), corner('top', 0, 0)].map((point) => ({ point, miss: 0 }))
  const standsBehind: Sight['standsBehind'] = (point, other) => point.depth > other.depth
  const { inFront } = createTapReadings(createRecordingApp().app, { standsBehind } as Sight, {} as SnapPoints)
  // Only the foot is outer, so the top hides it just within `samePixelPx`, 0.2: at 0 px apart the
  // foot goes, at 1 px it stays. The top stays in both cases, as its depth is the smaller.
  const seen = inFront(readings, {} as never, ({ label }) => label === 'foot')
  expect(seen.map(({ point }) => point.label).sort()).toEqual([...left].sort())
})
