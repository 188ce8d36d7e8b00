import type { Intersection, Mesh, Object3D, Ray, Vector3 } from 'three'
import { bendAt } from '../../base/geometry/bends.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { looksAtBack } from '../../base/view/camera_math.ts'
import type { SectionSide } from '../../display/records.ts'
import type { PickRay } from '../../navigation/pick_ray.ts'
import type { InteractionContext } from '../../views/records.ts'
import type { App, Module } from '../app.ts'
import { linesNear, type NearLine } from '../core/edge_points.ts'
import { snapCandidate } from '../core/snap_candidates.ts'
import type { CutEdge, CutFaceHit, CutSide, SnapCandidate } from '../records.ts'
import { createSight } from './sight.ts'

/** In radians. What turns more around a cut is a corner, and no step of a round line. */
const mostBend = (15.5 * Math.PI) / 180

/** The cut of the section plane: a finger on it means the cut, not what lies behind it, or what was cut away before it. */
export function createSectionCut(app: App, ray: PickRay) {
  const { session, views } = app
  const { aimRay } = ray
  const { isInSight, isSeenThrough, hidesWhatIsBehind } = createSight(app, ray)
  const { sectionCapGroup: group } = session.display

  /** From the other side the solids hide their cut, but not always the lines around it. */
  function capsSeenFrom(side: CutSide) {
    const { sectionCaps, sectionClippingPlanes: planes } = session.display
    const context = views.activeInteractionContext()
    if (!context || !group.visible) return []
    const isFront = (index: number) => isSeenThrough(context) || looksAtBack(planes[index]!, context.camera)
    return sectionCaps.filter((_, index) => isFront(index) === (side === 'front'))
  }

  /** What a finger touches of the filled cut. */
  function cutFaceAt(pointer: PointerRecord): CutFaceHit | null {
    const context = views.interactionContextOf(pointer)
    const surfaces = group.children.filter(({ type }) => type === 'Mesh')
    if (!context || !group.visible || surfaces.length === 0) return null
    const hit = innermost(aimRay(pointer, context).intersectObjects(surfaces, false))
    const cap = hit && capsSeenFrom('front').find(({ surface }) => surface === (hit.object as Mesh).geometry)
    const face = cap?.faces[hit!.faceIndex!]
    return face && !isCovered(hit!, pointer, context)
      ? { face, point: hit!.point, normal: hit!.face!.normal, distance: hit!.distance }
      : null
  }

  /** Only what is not cut itself can stand before the cut. */
  const canBeCovered = () => session.display.sectionPlaneState.scope !== 'all'

  function isCovered({ distance }: Intersection, pointer: PointerRecord, context: InteractionContext) {
    if (!canBeCovered() || isSeenThrough(context)) return false
    const [nearest] = ray.modelHits(pointer, context, 0, hidesWhatIsBehind)
    return nearest !== undefined && nearest.distance < distance * (1 - samePlaceShare)
  }

  /** The same, as a place on the solid that was cut there; null also where no single solid was. */
  function cutHitAt(pointer: PointerRecord): Intersection | null {
    const hit = cutFaceAt(pointer)
    return hit?.face.solid ? { distance: hit.distance, point: hit.point, object: hit.face.solid } : null
  }

  const isInView = (point: Vector3, object: Object3D, pointer: PointerRecord) =>
    isInSight({ worldPoint: point.toArray(), object }, pointer)

  const seenFrom = (side: CutSide): typeof isInView =>
    side === 'front' && !canBeCovered() ? () => true : isInView

  /** The sides of a cut that pass a pointer, where they are seen. */
  function sidesNear(
    pointer: PointerRecord,
    sides: readonly SectionSide[],
    isSeen: typeof isInView,
  ): { near: NearLine[]; ray: Ray } | null {
    const context = views.interactionContextOf(pointer)
    if (!context || sides.length === 0) return null
    const { ray } = aimRay(pointer, context)
    const isParallel = 'isOrthographicCamera' in context.camera
    const near = linesNear(ray, isParallel, sides.length, (line, from, to) => {
      from.copy(sides[line]!.from)
      to.copy(sides[line]!.to)
      return sides[line]!.solid !== null
    })
    return { near: near.filter(({ line, point }) => isSeen(point, sides[line]!.solid!, pointer)), ray }
  }

  const sidesSeenFrom = (side: CutSide) => capsSeenFrom(side).flatMap((cap) => cap.sides)

  /** The sides and corners of the cut that a finger may mean. From its back they are seen where a solid widens towards its cut. */
  function cutPointsNear(pointer: PointerRecord, side: CutSide): SnapCandidate[] {
    const sides = sidesSeenFrom(side)
    const isSeen = seenFrom(side)
    const { near, ray } = sidesNear(pointer, sides, isSeen) ?? { near: [] }
    return near.flatMap(({ line, point, ends }) => {
      const { corners, solid } = sides[line]!
      return [
        ...onCut('curve-nearest', point, solid!).map((onSide) => ({ ...onSide, step: ends })),
        ...corners
          .filter((corner) => isSeen(corner, solid!, pointer))
          .flatMap((corner) => onCut('vertex', corner, solid!)),
      ]
    })

    function onCut(type: SnapCandidate['type'], point: Vector3, object: Object3D): SnapCandidate[] {
      const hit = { object, distance: point.distanceTo(ray!.origin) }
      const candidate = snapCandidate(type, point, hit, views.projectToLayerPixels)
      return candidate ? [{ ...candidate, isOnCut: true }] : []
    }
  }

  /** The lines around the cut that pass a pointer. */
  function cutEdgesNear(pointer: PointerRecord, side: CutSide): CutEdge[] {
    const sides = sidesSeenFrom(side)
    return (sidesNear(pointer, sides, seenFrom(side))?.near ?? []).map(({ line, point }) => ({
      solid: sides[line]!.solid!,
      point,
      ...stretchAlong(sides, line),
    }))
  }

  return { cutFaceAt, cutHitAt, cutPointsNear, cutEdgesNear } satisfies Module
}

/**
 * The way around a cut on which a side lies, from one sharp corner to the next. Sides that follow each other share the point between
 * them.
 */
function stretchAlong(sides: readonly SectionSide[], line: number): { points: Vector3[]; step: number } {
  let [first, last] = [line, line]
  while (sides[first - 1]?.to === sides[first]!.from) first--
  while (sides[last + 1]?.from === sides[last]!.to) last++
  const loop = sides.slice(first, last + 1)
  const sideAt = (at: number) => loop[(at + loop.length) % loop.length]!
  const isSharp = (at: number) => {
    const [before, after] = [sideAt(at - 1), sideAt(at)]
    return bendAt(before.from, after.from, after.to) > mostBend
  }
  let start = line - first
  for (let steps = 1; steps < loop.length && !isSharp(start); steps++) start--
  const points = [sideAt(start).from]
  do points.push(sideAt(start + points.length - 1).to)
  while (points.length <= loop.length && !isSharp(start + points.length - 1))
  return { points, step: line - first - start }
}

/** A solid inside another one is cut in the same place; the smaller areas come last. */
function innermost([first, ...others]: readonly Intersection[]): Intersection | undefined {
  const isInPlace = ({ object, distance }: Intersection) =>
    object === first!.object && distance <= first!.distance * (1 + samePlaceShare)
  return others
    .filter(isInPlace)
    .reduce((last, hit) => (hit.faceIndex! > last!.faceIndex! ? hit : last), first)
}

/** Of the distance, by which rounding may tell apart what lies in one plane. */
const samePlaceShare = 1e-6
