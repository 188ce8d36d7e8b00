import { type Mesh, type Object3D, Vector3 } from 'three'
import { edgesOf } from '../../base/geometry/known_edges.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'
import { waysFromCorner } from '../core/edge_steps.ts'
import { isOutermost } from '../core/outermost.ts'
import { farthestPoints, joinParts } from '../core/touching_parts.ts'
import type { SnapCandidate } from '../records.ts'
import { isOfSurface } from './snap_points.ts'

/** What people see as one panel may be made of many parts, as a frame and its glass. */
export function createTappedPanels({ session, opened }: App) {
  /** Sorts the solids that some fingers covered into panels. */
  function panelsAmong(solids: readonly Object3D[]) {
    const panelOf = joinParts([...new Set(solids)], (solid) => opened.componentBlockOf(solid) ?? solid)
    const knownPoints = new Map<readonly Object3D[], readonly Vector3[]>()
    const knownAnswers = new Map<SnapCandidate, boolean>()
    const knownWays = new Map<SnapCandidate, readonly Vector3[]>()

    const areOne = (one: Object3D, other: Object3D) =>
      one === other || (panelOf.has(one) && panelOf.get(one) === panelOf.get(other))

    /** With those that no finger covered, as far as they are known. */
    function partsOf(solid: Object3D): readonly Object3D[] {
      const block = opened.componentBlockOf(solid)
      return block ? opened.collectDrawableObjects(block).filter(isMesh) : panelOf.get(solid)!
    }

    /** The world points that say how far the panel reaches that a part belongs to. */
    function pointsOf(part: Object3D): readonly Vector3[] {
      const panel = panelOf.get(part)!
      const points = knownPoints.get(panel) ?? farthestPoints(partsOf(part))
      knownPoints.set(panel, points)
      return points
    }

    /** Whether a corner or an edge belongs to the outline of its panel: a glass has inner ones. True for lines, which have no panel. */
    function isOuter(point: SnapCandidate): boolean {
      const { object, worldPoint, step, isOnCut } = point
      if (!isOfSurface(point)) return true
      // A corner of a cut is an edge that one looks along.
      const [plane] = isOnCut ? session.display.sectionClippingPlanes : []
      const along = step?.[1].clone().sub(step[0]) ?? plane?.normal
      const answer =
        knownAnswers.get(point) ?? isOutermost(new Vector3(...worldPoint), pointsOf(object), along)
      knownAnswers.set(point, answer)
      return answer
    }

    const isOneSolid = (part: Object3D) => partsOf(part).length === 1

    /** Whether one straight edge leads from corner to corner of a panel that is one solid: nobody counts the edges of its parts. */
    function areOnOneEdge(one: SnapCandidate, other: SnapCandidate): boolean {
      if (one.object !== other.object || !isOneSolid(one.object)) return false
      const way = new Vector3(...other.worldPoint).sub(new Vector3(...one.worldPoint)).normalize()
      const leads = (corner: SnapCandidate, way: Vector3) =>
        waysFrom(corner).some((edge) => edge.dot(way) > 1 - 1e-6)
      return leads(one, way) && leads(other, way.negate())
    }

    function waysFrom(corner: SnapCandidate): readonly Vector3[] {
      const mesh = corner.object as Mesh
      const ways = knownWays.get(corner) ?? waysFromCorner(mesh, edgesOf(mesh), corner.worldPoint)
      knownWays.set(corner, ways)
      return ways
    }

    return { areOne, pointsOf, isOuter, isOneSolid, areOnOneEdge }
  }

  return { panelsAmong }
}

export type TappedPanels = ReturnType<ReturnType<typeof createTappedPanels>['panelsAmong']>

const isMesh = (object: Object3D) => kindFlags(object).isMesh === true
