/*
 * Turns a pointer position into a point in space without snapping, or into a reason why there is
 * none. The view under the pointer supplies the camera, from which a look is made: ray, direction
 * and kind of projection. With a line given, the point is sought on that line; otherwise it
 * follows from the workplane, the running tool's points, the visible bounds and the target of the
 * controls.
 */
import { type Object3D, type Ray, Vector3 } from 'three'
import { normalOfCurve } from '../../base/geometry/flat_curve.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { PickRay } from '../../navigation/pick_ray.ts'
import type { App, Module } from '../app.ts'
import { freeTap, freeTapOnLine, type Look } from '../core/free_taps.ts'
import type { NoToolPoint, ToolPoint } from '../records.ts'
import type { Sight } from './sight.ts'

/** A plane through corners that are rather in a row may lean any way. */
const narrowest = 0.05

/** Finds the place that a finger means where there is nothing to snap to. */
export function createFreePlaces(
  { session, opened, views, display }: App,
  ray: PickRay,
  { isCoveredBy }: Sight,
) {
  const isLocked = (object: Object3D) => opened.isEffectivelyLocked(object)

  function freePlaceAt(pointer: PointerRecord, line?: Ray): ToolPoint | NoToolPoint {
    const context = views.interactionContextOf(pointer)
    if (!context) return { point: null, reason: 'nowhere' }
    const { camera, controls } = context
    const look: Look = {
      ray: ray.aimRay(pointer, context).ray.clone(),
      direction: camera.getWorldDirection(new Vector3()),
      isParallel: 'isOrthographicCamera' in camera,
    }
    // A given line settles the place alone: neither the workplane nor the check for locked objects
    // further down applies to it.
    if (line) {
      const point = freeTapOnLine(look, line)
      return point ? { point, snapped: false } : { point: null, reason: 'end-on' }
    }
    const { points = [], makesPanel } = session.shell.runningTool ?? {}
    const places = points.map((point) => new Vector3(...point))
    const { origin, zAxis, source } = session.display.workplane
    // Before the first tap `last` is null. A panel's normal takes at least three places, since two
    // leave its plane open.
    const free = freeTap(look, {
      workplane: {
        origin: new Vector3(...origin),
        normal: new Vector3(...zAxis),
        isSet: source !== 'world-xy',
      },
      last: places.at(-1) ?? null,
      panelNormal: makesPanel && places.length > 2 ? normalOfCurve(places, narrowest) : null,
      box: display.currentVisibleBounds(),
      target: controls.target,
    })
    if (!free) return { point: null, reason: 'nowhere' }
    // It would lie far behind what the finger seems to touch.
    const isHidden =
      session.selection.objectSnapSettings.enabled && isCoveredBy(isLocked, free.point, pointer)
    return isHidden ? { point: null, reason: 'locked' } : { point: free.point, snapped: false, free }
  }

  return { freePlaceAt } satisfies Module
}
