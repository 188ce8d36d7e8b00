import { type Object3D, Vector3 } from 'three'
import type { Point3 } from '../../src/base/geometry/points.ts'
import type { SnapResult } from '../../src/selection/records.ts'
import { createSceneApp } from './scene_app.ts'

export type Place = readonly [x: number, z: number]

/** What two taps in the front view measure, and whether they may have meant something else. */
export function tappedDistance(
  objects: readonly Object3D[],
  ...taps: readonly Place[]
): [length: number, isUnsure: boolean] {
  const { places, meaning } = tapOn(objects, 'distance', taps)
  return [Math.round(places[0]!.distanceTo(places[1]!) * 100) / 100, meaning.doubt! > 0.01]
}

/** The same for three taps, in degrees. */
export function tappedAngle(
  objects: readonly Object3D[],
  ...taps: readonly Place[]
): [angle: number, isUnsure: boolean] {
  const { places, meaning } = tapOn(objects, 'angle', taps)
  const [first, corner, second] = places
  const radians = first!.sub(corner!).angleTo(second!.sub(corner!))
  return [Math.round((radians * 1800) / Math.PI) / 10, meaning.turn! > 0.05]
}

/** Taps one after the other; answers the points that they mean in the end, and the last answer. */
function tapOn(objects: readonly Object3D[], measures: 'distance' | 'angle', taps: readonly Place[]) {
  const { app, pointerAt } = createSceneApp(...objects)
  const points: Point3[] = []
  Object.assign(app.session.shell, { runningTool: { mode: 'any', points, measures } })
  const meanings = taps.map(([x, z]) => {
    const snap = app.selection.evaluateSnap(pointerAt(x, z), 'commit') as SnapResult
    if (!snap.ok) throw new Error('Nothing to snap to')
    if (snap.last) points.splice(-1, 1, snap.last.worldPoint)
    if (snap.first) points.splice(0, 1, snap.first.worldPoint)
    points.push(snap.point)
    return snap
  })
  return { places: points.map((point) => new Vector3(...point)), meaning: meanings.at(-1)! }
}
