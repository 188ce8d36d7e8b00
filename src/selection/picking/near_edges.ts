import { type Mesh, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { App, Module } from '../app.ts'
import type { EdgeStep } from '../records.ts'
import type { Sight } from './sight.ts'
import type { SnapPoints } from './snap_points.ts'

/** Finds the edges of solids that a finger may mean. */
export function createNearEdges(
  { display }: App,
  { isInSight }: Sight,
  { solidPointsNear, distanceFrom }: SnapPoints,
) {
  /** Whether one can be seen costs a ray: those that are not wanted are never asked. */
  function* seenEdgesNear(
    pointer: PointerRecord,
    isWanted: (step: EdgeStep) => boolean = () => true,
  ): Generator<EdgeStep, void> {
    const distanceTo = distanceFrom(pointer)
    const steps = solidPointsNear(pointer).flatMap((candidate) => {
      const { object, worldPoint: point, step: ends } = candidate
      return ends ? [{ object: object as Mesh, point, distancePx: distanceTo(candidate), ends }] : []
    })
    for (const step of steps.sort((one, other) => one.distancePx - other.distancePx)) {
      const { object, point: worldPoint } = step
      if (!isWanted(step) || !display.isKeptBySection(object, new Vector3(...worldPoint))) continue
      if (isInSight({ object, worldPoint }, pointer)) yield step
    }
  }

  return { seenEdgesNear } satisfies Module
}
