import type { Line, Object3D } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { PickRay } from '../../navigation/pick_ray.ts'
import type { App, Module } from '../app.ts'
import type { CurveHit } from '../records.ts'
import type { Sight } from './sight.ts'

/** How far from a finger curves are looked for, in pixels. */
const curveReachPx = 30

/** Where there are more, the nearest ones are enough. */
const mostCurves = 60

/** What lies behind a glass is not meant: so many times as far away as the surface below the finger. */
const throughSurface = 1.05

/** Finds the curves that a finger may mean, by where they show: in a tilted view some of them are much farther away than others. */
export function createNearCurves({ opened, selection, views }: App, ray: PickRay, { isInSight }: Sight) {
  /** The nearest curves, each with the steps of it that pass the pointer, the nearest first; some are hidden. */
  function curveHitsNear(pointer: PointerRecord): [Line, CurveHit[]][] {
    const isCurve = (object: Object3D) =>
      kindFlags(object).isLine === true &&
      opened.isCurveObject(object) &&
      !opened.isAnnotationObject(object) &&
      !opened.isEffectivelyLocked(object)
    const farthest = throughSurface * (selection.meshHitAt(pointer)?.distance ?? Number.POSITIVE_INFINITY)
    const at = views.pointerLayerPoint(pointer)
    const hits = ray
      .modelHitsAt(pointer, curveReachPx, isCurve)
      .filter(({ distance }) => distance <= farthest)
      .map(({ object, point, index }) => {
        const place = views.projectToLayerPixels(point)
        return {
          object: object as Line,
          point: point.toArray(),
          step: index!,
          distancePx: place ? Math.hypot(place.x - at.x, place.y - at.y) : Number.POSITIVE_INFINITY,
        }
      })
      .sort(byDistance)
    const curves = new Map<Line, CurveHit[]>()
    for (const hit of hits) {
      const own = curves.get(hit.object)
      if (own) own.push(hit)
      else if (curves.size < mostCurves) curves.set(hit.object, [hit])
    }
    return [...curves]
  }

  function seenCurvesNear(pointer: PointerRecord): CurveHit[] {
    const isSeen = ({ object, point }: CurveHit) => isInSight({ object, worldPoint: point }, pointer)
    return curveHitsNear(pointer)
      .flatMap(([, hits]) => hits.find(isSeen) ?? [])
      .sort(byDistance)
  }

  return { curveHitsNear, seenCurvesNear } satisfies Module
}

const byDistance = (one: CurveHit, other: CurveHit) => one.distancePx - other.distancePx
