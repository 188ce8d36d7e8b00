import { Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { axisAlignedViews } from '../../base/view/view_keys.ts'
import type { App } from '../app.ts'
import type { SnapCandidate } from '../records.ts'
import { pixelsBetween, samePixelPx } from './tap_readings.ts'

/** Of the distance to the last point: as far as walls are drawn with care. */
const levelShare = 1e-5

export interface TappedPoints {
  /** What the tap would mean alone. */
  readonly nearest: SnapCandidate
  readonly candidates: readonly SnapCandidate[]
}

/**
 * From above, the corner of a roof shows where the foot of its wall does. Of such points the one is meant that is level with the last
 * point: between the others lies no distance that anybody sees.
 */
export function createLevelPoints({ session, selection }: App) {
  function levelWithLast(tapped: TappedPoints, pointer: PointerRecord): TappedPoints {
    const last = session.shell.runningTool?.points?.at(-1)
    const context = selection.interactionContextOf(pointer)
    if (!last || !context || !axisAlignedViews.has(context.view)) return tapped
    const { nearest, candidates } = tapped
    const inward = context.camera.getWorldDirection(new Vector3())
    const wayTo = ({ worldPoint }: SnapCandidate) => new Vector3(...worldPoint).sub(new Vector3(...last))
    const depthOf = (point: SnapCandidate) => wayTo(point).dot(inward)
    const isLevel = (point: SnapCandidate) => Math.abs(depthOf(point)) <= levelShare * wayTo(point).length()
    const level = candidates.filter(isLevel)
    const isSameOnScreen = (one: SnapCandidate, other: SnapCandidate) =>
      one.type === other.type && pixelsBetween(one, other) < samePixelPx
    const others = candidates.filter((point) => !level.includes(point))
    const covered = new Set<SnapCandidate>()
    const meant = level.map((point) => {
      const same = others.filter((other) => isSameOnScreen(point, other))
      for (const other of same) covered.add(other)
      const [front] = same
        .filter((other) => depthOf(other) < 0)
        .sort((one, other) => depthOf(one) - depthOf(other))
      return front ? { ...point, shownBy: front } : point
    })
    return {
      nearest: isLevel(nearest)
        ? nearest
        : (meant.find((point) => isSameOnScreen(point, nearest)) ?? nearest),
      candidates: [...meant, ...others.filter((point) => !covered.has(point))],
    }
  }

  return { levelWithLast }
}
