import { Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { axisAlignedViews } from '../../base/view/view_keys.ts'
import type { App } from '../app.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import { createTapMemory } from './tap_memory.ts'
import { samePixelPx } from './tap_readings.ts'

/** Of the distance between two points: as far as walls are drawn with care. */
const levelShare = 1e-5

export interface TappedPoints {
  /** What the tap would mean alone. */
  readonly nearest: SnapCandidate
  readonly candidates: readonly SnapCandidate[]
}

/**
 * From above, the corner of a roof shows where the foot of its wall does. Of such points those are meant that are level with each
 * other: between the others lies no distance that anybody sees.
 */
export function createLevelPoints(app: App) {
  const { session, views } = app
  /** All that shows where the point does that was taken. */
  const { keepTap, tapBehind } = createTapMemory<readonly SnapCandidate[]>(app)

  /** How much farther from the eye one point lies than another; null where one looks at an angle. */
  function depthIn(pointer: PointerRecord) {
    const context = views.interactionContextOf(pointer)
    if (!context || !axisAlignedViews.has(context.view)) return null
    const inward = context.camera.getWorldDirection(new Vector3())
    return (from: Place, to: Place) => wayBetween(from, to).dot(inward)
  }

  /** Leaves of the points that show at one place only the one that is level with the last point. */
  function levelWithLast(tapped: TappedPoints, pointer: PointerRecord): TappedPoints {
    const last = session.shell.runningTool?.points?.at(-1)
    const depth = depthIn(pointer)
    if (!last || !depth) return tapped
    const depthOf = ({ worldPoint }: SnapCandidate) => depth(last, worldPoint)
    const level = new Map<string, SnapCandidate>()
    for (const point of tapped.candidates)
      if (isLevel(depthOf(point), last, point.worldPoint)) level.set(placeOnScreen(point), point)
    const fronts = new Map<SnapCandidate, SnapCandidate>()
    const others = tapped.candidates.filter((point) => {
      const same = level.get(placeOnScreen(point))
      if (!same || isLevel(depthOf(point), last, point.worldPoint)) return true
      const front = fronts.get(same)
      if (depthOf(point) < (front ? depthOf(front) : 0)) fronts.set(same, point)
      return false
    })
    const seen = (point: SnapCandidate) => {
      const front = fronts.get(level.get(placeOnScreen(point)) ?? point)
      return front ? { ...point, shownBy: front } : point
    }
    return {
      nearest: seen(level.get(placeOnScreen(tapped.nearest)) ?? tapped.nearest),
      candidates: others.map(seen),
    }
  }

  /** Where the second point has no such neighbour, the first one may have one. */
  function levelFirst(meaning: TapMeaning, { candidates }: TappedPoints, pointer: PointerRecord): TapMeaning {
    const { points = [] } = session.shell.runningTool ?? {}
    const { worldPoint } = meaning.point
    const place = placeOnScreen(meaning.point)
    keepTap(
      points.length,
      worldPoint,
      candidates.filter((point) => placeOnScreen(point) === place),
    )
    const depth = depthIn(pointer)
    const last = points.at(-1)
    const isMoved = last && meaning.last && wayBetween(last, meaning.last.worldPoint).lengthSq() > 0
    if (!last || !depth || isMoved) return meaning
    const isLevelWithEnd = (from: Place) => isLevel(depth(from, worldPoint), from, worldPoint)
    const first = isLevelWithEnd(last)
      ? null
      : tapBehind(points.length - 1)?.find((point) => isLevelWithEnd(point.worldPoint))
    return first ? { ...meaning, last: first } : meaning
  }

  return { levelWithLast, levelFirst }
}

type Place = Vector3 | Point3

const wayBetween = ([x, y, z]: Place, [toX, toY, toZ]: Place) => new Vector3(toX - x, toY - y, toZ - z)

const isLevel = (depth: number, from: Place, to: Place) =>
  Math.abs(depth) <= levelShare * wayBetween(from, to).length()

/** Corners of one kind that show at the same place have the same one; thousands of them may lie below a finger. */
const placeOnScreen = ({ type, screenPoint: { x, y } }: SnapCandidate) =>
  `${type} ${Math.round(x / samePixelPx)} ${Math.round(y / samePixelPx)}`
