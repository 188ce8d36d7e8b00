import type { Object3D } from 'three'
import { worldNormalOf } from '../../base/model/drawn_geometry.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'
import type { FindSurface } from '../core/surface_curve.ts'

/** Finds the surface that a curve between two taps runs on, also where nobody tapped. */
export function createSurfaceFinder({ opened, navigation }: App) {
  const isSurface = (object: Object3D) =>
    kindFlags(object).isMesh === true &&
    !opened.isAnnotationObject(object) &&
    !opened.isEffectivelyLocked(object)

  /** From inside of a solid one comes out at its front, from elsewhere to the nearest front. */
  const findSurface: FindSurface = ({ point, normal }, reach) => {
    const [above, below] = [reach, -reach].map((height) => point.clone().addScaledVector(normal, height))
    const hits = navigation.ray.modelHitsBetween(above!, below!, isSurface).map((hit) => {
      const own = worldNormalOf(hit)
      return { ...hit, height: reach - hit.distance, own, facing: Math.sign(own.dot(normal)) }
    })
    // Some solids were drawn inside out: what one meets first of an object is its front.
    const fronts = hits.filter(
      ({ object, facing }) => facing === hits.find((first) => first.object === object)!.facing,
    )
    const next = hits.findLast(({ height }) => height > 0)
    const [nearest] = fronts.toSorted((one, other) => Math.abs(one.height) - Math.abs(other.height))
    const found = next && fronts.includes(next) ? next : nearest
    return found ? { point: found.point, normal: found.own.multiplyScalar(found.facing) } : null
  }

  return { findSurface }
}
