import { type Intersection, type Mesh, Plane, Vector3 } from 'three'
import { type MeasuredEdge, measureStretchOf } from '../base/geometry/edge_length.ts'
import { distanceToPath } from '../base/geometry/nearest_edge.ts'
import type { Point3 } from '../base/geometry/points.ts'
import { distanceBetween } from '../base/geometry/polyline.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { looksAtBack } from '../base/view/camera_math.ts'
import type { App } from './app.ts'
import { leastSeenPx, placesAround } from './core/finger.ts'
import { type RoundWall, roundWallAt } from './core/round_walls.ts'
import type { EdgePick, SeenLines } from './length_picks.ts'

/** Within so many pixels from its end a finger may mean the rim as well as the post. */
const nearRimPx = 18

/** How far from a finger posts are looked for, in pixels: so close together that a thin rod is found, too. */
const radii = Array.from({ length: 8 }, (_, index) => 1.25 * (index + 1))

/** A line from rim to rim. */
type Along = readonly [Point3, Point3]

/** Round posts, rods and pipes have no edge along them: a finger on one means its length, and near its end the rim. */
export function createRoundPosts(
  { selection, views }: App,
  { inView, fromFinger, shownBetween, edgePick }: SeenLines,
) {
  function postsNear(tap: PointerRecord): EdgePick[] {
    if (selection.cutFaceAt(tap)?.face.solid) return []
    const posts = new Map<RoundWall, EdgePick[]>()
    for (const place of [tap, ...radii.flatMap((radius) => placesAround(tap, radius))]) {
      const hit = selection.meshHitAt(place)
      const wall = hit && roundWallAt(hit)
      const along = wall && !posts.has(wall) && lineAlong(wall, hit, tap)
      if (along) posts.set(wall, meaningsOf(wall, along, hit, tap))
    }
    return [...posts.values()].flat()
  }

  /** Through the place that was hit; null on the inside, as of a hole. */
  function lineAlong({ rims }: RoundWall, { object, point }: Intersection, tap: PointerRecord): Along | null {
    const [start, end] = rims.map(({ center }) => object.localToWorld(center.clone())) as [Vector3, Vector3]
    const axis = end.clone().sub(start).normalize()
    const outwards = point.clone().sub(start).projectOnPlane(axis)
    const wall = new Plane().setFromNormalAndCoplanarPoint(outwards.clone().normalize(), point)
    const context = views.interactionContextOf(tap)
    if (!context || looksAtBack(wall, context.camera)) return null
    return [start.add(outwards).toArray(), end.add(outwards).toArray()]
  }

  function meaningsOf({ rims }: RoundWall, along: Along, hit: Intersection, tap: PointerRecord): EdgePick[] {
    const mesh = hit.object as Mesh
    const seenRims = rims.flatMap(({ points }, end) => {
      const [from, to] = points.map((place) => mesh.localToWorld(new Vector3(...place)))
      const measured = measureStretchOf(mesh, [from!, to!])
      const distancePx = fromFinger(tap)(views.projectToLayerPixels(along[end]!))
      const rim = measured && edgePick(mesh, measured, along[end]!, distancePx)
      return rim && rim.shownPx >= leastSeenPx ? [rim] : []
    })
    const toRim = Math.min(...seenRims.map(({ distancePx }) => distancePx))
    const nearRim = Math.max(0, Math.min(nearRimPx, shownBetween(...along) / 2) - toRim)
    const measured: MeasuredEdge = {
      value: distanceBetween(...along),
      points: [...along],
      method: 'render-feature-edge-chain-length',
      warning: '',
    }
    const distancePx = distanceToPath([...along], inView(tap)) + nearRim
    const post = { ...edgePick(mesh, measured, hit.point.toArray(), distancePx), isPost: true }
    return [post, ...seenRims.filter((rim) => rim.distancePx < nearRimPx)]
  }

  return { postsNear }
}
