import { Box2, type Line, Vector2, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { bendsOf } from '../../base/model/curve_sides.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { bulgeOfStep } from '../../measure/core/bent_curve.ts'
import { reachBeside } from '../../measure/core/finger.ts'
import { snapTolerancePx } from '../../selection/core/snap_choice.ts'
import type { InteractionContext } from '../../views/records.ts'
import type { App } from '../app.ts'
import { type CurveStep, crossingOf, type StepCrossing } from '../core/step_crossings.ts'

/** Curves that are closer together meet, as far as they were drawn with care: parts of the model's size. */
const meetingShare = 1e-6

/** With where it shows, in pixels: a drawing of the ground has thousands of steps below a finger, and few of them cross. */
type ShownStep = CurveStep & { readonly shown: Box2 }

const everywhere = new Box2(new Vector2().setScalar(-Infinity), new Vector2().setScalar(Infinity))

/** A place that a finger may mean, and how far beside it the finger came down. */
export interface AimedPlace {
  readonly point: Vector3
  readonly missPx: number
}

/** Finds where a curve crosses others. */
export function createCurveCrossings({ views, navigation, selection }: App) {
  const { ray } = navigation

  /**
   * The crossing that a finger means. Curves at different heights cross where the view shows it, unless the finger may mean others that
   * truly meet.
   */
  const crossingNear = (curve: Line, tap: PointerRecord) =>
    views.whileViewsRest(() => crossingBelow(curve, tap))

  function crossingBelow(curve: Line, tap: PointerRecord): AimedPlace | null {
    const context = views.interactionContextOf(tap)
    if (!context) return null
    const mostGap = meetingShare * ray.workingDiagonal()
    const steps = stepsNear(curve, tap, context)
    const crossings = selection.curveHitsNear(tap).flatMap(([object]) => {
      const others = object === curve ? [] : stepsNear(object, tap, context)
      return others.flatMap((other) =>
        steps
          .filter(({ shown }) => shown.intersectsBox(other.shown))
          .flatMap((step) => {
            const crossing = crossingOf(step, other, mostGap)
            return crossing ? { ...crossing, object, missPx: missOf(crossing, tap) } : []
          }),
      )
    })
    const isSeen = ({ object, opposite }: (typeof crossings)[number]) =>
      selection.isInSight({ object, worldPoint: opposite.toArray() }, tap)
    return (
      crossings
        .filter(({ missPx }) => missPx <= snapTolerancePx(tap.pointerType))
        .sort((one, other) => one.missPx - other.missPx)
        .find(isSeen) ?? null
    )
  }

  /** The steps that a curve is drawn with where the finger covers it. */
  function stepsNear(curve: Line, tap: PointerRecord, context: InteractionContext): ShownStep[] {
    const finger = ray.aimRay(tap, context).ray.clone()
    const reachPx = snapTolerancePx(tap.pointerType)
    const below = new Vector3()
    const points = readLineWorldPoints(curve)
    const bends = bendsOf(curve)
    return points.slice(1).flatMap((end, index) => {
      const start = points[index]!
      const gap = Math.sqrt(finger.distanceSqToSegment(start, end, below))
      if (gap > ray.worldRadius(context, reachPx, below.distanceTo(finger.origin))) return []
      const sight = ray.aimAtPoint(start, context).ray.direction.clone()
      const bend = bends.find(({ start, steps }) => index >= start && index < start + steps)
      const bulge = () => (bend ? bulgeOfStep(points, bend, index) : new Vector3())
      return { start, way: end.clone().sub(start), sight, bulge, shown: boxOf(start, end) }
    })
  }

  /** A step that reaches behind the eye may show anywhere. */
  function boxOf(...ends: Vector3[]): Box2 {
    const box = new Box2()
    for (const end of ends) {
      const place = views.projectToLayerPixels(end)
      if (!place) return everywhere
      box.expandByPoint(new Vector2(place.x, place.y))
    }
    return box.expandByScalar(1)
  }

  function missOf({ point, isMet }: StepCrossing, tap: PointerRecord): number {
    const [at, place] = [views.pointerLayerPoint(tap), views.projectToLayerPixels(point)]
    const missPx = place ? Math.hypot(place.x - at.x, place.y - at.y) : Number.POSITIVE_INFINITY
    return isMet ? missPx : reachBeside(missPx)
  }

  return { crossingNear }
}
