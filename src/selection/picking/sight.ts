import { type BufferGeometry, type Intersection, type Mesh, type Object3D, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { worldNormalOf } from '../../base/model/drawn_geometry.ts'
import { hasTransparency, materialsOf } from '../../base/model/material_slots.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import { isSeeThrough, normalizeDisplayMode } from '../../base/view/display_modes.ts'
import type { PickRay } from '../../navigation/pick_ray.ts'
import type { InteractionContext } from '../../views/records.ts'
import type { App, Module } from '../app.ts'
import type { SnapCandidate } from '../records.ts'

/**
 * How far a point may lie behind a surface and still be on it, as a part of the two objects' sizes. Curves lie on round surfaces,
 * whose triangles cut their arcs short.
 */
const cornerDepth = 1e-5
const curveDepth = 1e-3

/** Tells what can be seen in a view: a corner behind its own panel is not what a finger means. */
export function createSight({ session, opened, views }: App, { aimAtPoint, modelHitsTowards }: PickRay) {
  function isInSight(
    { worldPoint, object }: Pick<SnapCandidate, 'worldPoint' | 'object'>,
    pointer: PointerRecord,
    counts?: (object: Object3D) => boolean,
  ): boolean {
    const context = views.interactionContextOf(pointer)
    if (!context || isSeenThrough(context)) return true
    const look = () => isUncovered(worldPoint, object, context, counts)
    return counts ? look() : views.onceAtRest(`${context.view} ${object.id} ${worldPoint}`, look)
  }

  function isUncovered(
    worldPoint: Point3,
    object: Object3D,
    context: InteractionContext,
    counts: (object: Object3D) => boolean = () => true,
  ): boolean {
    const point = new Vector3(...worldPoint)
    const allowedDepth = kindFlags(object).isMesh ? cornerDepth : curveDepth
    const isCover = (other: Object3D) => hidesWhatIsBehind(other) && counts(other)
    return !modelHitsTowards(point, context, isCover).some(
      (hit) => depthBehind(hit, point) > allowedDepth * (radiusOf(hit.object) + radiusOf(object)),
    )
  }

  /** One of these objects stands between the eye and a place that belongs to none. */
  function isCoveredBy(
    isCover: (object: Object3D) => boolean,
    place: Vector3,
    pointer: PointerRecord,
  ): boolean {
    const context = views.interactionContextOf(pointer)
    if (!context || isSeenThrough(context)) return false
    return modelHitsTowards(place, context, (object) => isCover(object) && hidesWhatIsBehind(object)).some(
      (hit) => depthBehind(hit, place) > curveDepth * radiusOf(hit.object),
    )
  }

  /**
   * Behind the other point, seen from the eye, and not just beside it: also of a panel that is seen from the side. `leastSlope`: how
   * much deeper than beside it.
   */
  function standsBehind(
    point: SnapCandidate,
    other: SnapCandidate,
    pointer: PointerRecord,
    leastSlope = 0.5,
  ): boolean {
    const context = views.interactionContextOf(pointer)
    if (!context) return false
    const { direction } = aimAtPoint(new Vector3(...other.worldPoint), context).ray
    const way = new Vector3(...point.worldPoint).sub(new Vector3(...other.worldPoint))
    const depth = way.dot(direction)
    return depth > leastSlope * way.addScaledVector(direction, -depth).length()
  }

  function isSeenThrough({ view, quad }: InteractionContext): boolean {
    const modes = session.views.quadViewDisplayModes
    const mode = quad && view ? modes[view as keyof typeof modes] : session.shell.displaySettings.displayMode
    return isSeeThrough(normalizeDisplayMode(mode))
  }

  function hidesWhatIsBehind(object: Object3D): boolean {
    const isGhost = session.opened.isolationMode === 'ghost' && !session.opened.selectedMembers.has(object)
    if (isGhost || !kindFlags(object).isMesh || opened.isAnnotationObject(object)) return false
    // In four views an object wears the material of the single view, which may be another one.
    const colored = dataOf(object).tavikDisplayMaterial?.colored
    return !materialsOf(colored ?? (object as Mesh).material).some(hasTransparency)
  }

  return { isInSight, isCoveredBy, standsBehind, isSeenThrough, hidesWhatIsBehind } satisfies Module
}

export type Sight = ReturnType<typeof createSight>

/** Square to the surface: along the ray a point on a floor that is seen from the side would lie far behind it. */
function depthBehind(hit: Intersection, target: Vector3): number {
  return Math.abs(worldNormalOf(hit).dot(target.clone().sub(hit.point)))
}

function radiusOf(object: Object3D): number {
  const { boundingSphere }: BufferGeometry = (object as Mesh).geometry
  return (boundingSphere?.radius ?? 0) * object.matrixWorld.getMaxScaleOnAxis()
}
