import { type Object3D, Vector3 } from 'three'
import type { Point3 } from '../../src/base/geometry/points.ts'
import type { SnapResult } from '../../src/selection/records.ts'
import { createSceneApp } from './scene_app.ts'

export type Place = readonly [x: number, z: number]

/**
 * Fingers come down one after the other while a tool takes points, at places of the front view. Answers the points that they mean in
 * the end, and what was said to the last one.
 */
export function tapOn(objects: readonly Object3D[], tool: object, taps: readonly Place[]) {
  const { app, pointerAt } = createSceneApp(...objects)
  const points: Point3[] = []
  Object.assign(app.session.shell, { runningTool: { mode: 'any', points, ...tool } })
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
