import { type Object3D, Vector3 } from 'three'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'
import { isOutermost } from '../core/outermost.ts'
import { farthestPoints, joinParts } from '../core/touching_parts.ts'
import type { SnapCandidate } from '../records.ts'
import { isOfSurface } from './snap_points.ts'

/** What people see as one panel may be made of many parts, as a frame and its glass. */
export function createTappedPanels({ loading }: App) {
  /** Sorts the solids that some fingers covered into panels. */
  function panelsAmong(solids: readonly Object3D[]) {
    const panelOf = joinParts([...new Set(solids)], (solid) => loading.componentBlockOf(solid) ?? solid)
    const knownPoints = new Map<readonly Object3D[], readonly Vector3[]>()
    const knownAnswers = new Map<SnapCandidate, boolean>()

    const areOne = (one: Object3D, other: Object3D) =>
      one === other || (panelOf.has(one) && panelOf.get(one) === panelOf.get(other))

    /** The world points that say how far the panel reaches that a part belongs to. */
    function pointsOf(part: Object3D): readonly Vector3[] {
      const panel = panelOf.get(part)!
      const block = loading.componentBlockOf(part)
      const points =
        knownPoints.get(panel) ??
        farthestPoints(block ? loading.collectDrawableObjects(block).filter(isMesh) : panel)
      knownPoints.set(panel, points)
      return points
    }

    /** Whether a corner or an edge belongs to the outline of its panel: a glass has inner ones. True for lines, which have no panel. */
    function isOuter(point: SnapCandidate): boolean {
      const { object, worldPoint, step } = point
      if (!isOfSurface(point)) return true
      const along = step?.[1].clone().sub(step[0])
      const answer =
        knownAnswers.get(point) ?? isOutermost(new Vector3(...worldPoint), pointsOf(object), along)
      knownAnswers.set(point, answer)
      return answer
    }

    return { areOne, pointsOf, isOuter }
  }

  return { panelsAmong }
}

export type TappedPanels = ReturnType<ReturnType<typeof createTappedPanels>['panelsAmong']>

const isMesh = (object: Object3D) => kindFlags(object).isMesh === true
