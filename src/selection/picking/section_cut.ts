import type { Intersection, Mesh, Object3D, Ray, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { SectionSide } from '../../display/records.ts'
import type { App } from '../app.ts'
import { linesNear, type NearLine } from '../core/edge_points.ts'
import { snapCandidate } from '../core/snap_candidates.ts'
import type { CutEdge, CutFaceHit, SnapCandidate } from '../records.ts'
import type { PickRay } from './pick_ray.ts'

/** The cut of the section plane, which is drawn over the model: a finger on it means the cut, not what lies before or behind. */
export function createSectionCut({ session, selection }: App, { aimRay }: PickRay) {
  const { sectionCapGroup: group } = session.display
  const shownCaps = () => (group.visible ? session.display.sectionCaps : [])

  /** What a finger touches of the filled cut. */
  function cutFaceAt(pointer: PointerRecord): CutFaceHit | null {
    const context = selection.interactionContextOf(pointer)
    const surfaces = group.children.filter(({ type }) => type === 'Mesh')
    if (!context || !group.visible || surfaces.length === 0) return null
    const [hit] = aimRay(pointer, context).intersectObjects(surfaces, false)
    const cap = hit && shownCaps().find(({ surface }) => surface === (hit.object as Mesh).geometry)
    const face = cap?.faces[hit!.faceIndex!]
    return face ? { face, point: hit!.point, distance: hit!.distance } : null
  }

  /** The same, as a place on the solid that was cut there; null also where no single solid was. */
  function cutHitAt(pointer: PointerRecord): Intersection | null {
    const hit = cutFaceAt(pointer)
    return hit?.face.solid ? { distance: hit.distance, point: hit.point, object: hit.face.solid } : null
  }

  /** The sides of the cut that pass a pointer. */
  function sidesNear(pointer: PointerRecord): { near: NearLine[]; ray: Ray } | null {
    const context = selection.interactionContextOf(pointer)
    const sides = allSides()
    if (!context || sides.length === 0) return null
    const { ray } = aimRay(pointer, context)
    const isParallel = 'isOrthographicCamera' in context.camera
    const near = linesNear(ray, isParallel, sides.length, (line, from, to) => {
      from.copy(sides[line]!.from)
      to.copy(sides[line]!.to)
      return sides[line]!.solid !== null
    })
    return { near, ray }
  }

  const allSides = () => shownCaps().flatMap((cap) => cap.sides)

  /** The sides and corners of the cut that a finger may mean. */
  function cutPointsNear(pointer: PointerRecord): SnapCandidate[] {
    const { near, ray } = sidesNear(pointer) ?? { near: [] }
    const sides = allSides()
    return near.flatMap(({ line, point, ends }) => {
      const { corners, solid } = sides[line]!
      return [
        ...onCut('curve-nearest', point, solid!).map((onSide) => ({ ...onSide, step: ends })),
        ...corners.flatMap((corner) => onCut('vertex', corner, solid!)),
      ]
    })

    function onCut(type: SnapCandidate['type'], point: Vector3, object: Object3D): SnapCandidate[] {
      const hit = { object, distance: point.distanceTo(ray!.origin) }
      const candidate = snapCandidate(type, point, hit, selection.projectToLayerPixels)
      return candidate ? [{ ...candidate, isOnCut: true }] : []
    }
  }

  /** The lines around the cut that pass a pointer, each from corner to corner. */
  function cutEdgesNear(pointer: PointerRecord): CutEdge[] {
    const sides = allSides()
    const edges = new Map<Vector3, CutEdge>()
    for (const { line, point } of sidesNear(pointer)?.near ?? []) {
      const points = stretchOf(sides, line)
      const { solid } = sides[line]!
      // Of a round one many steps lie below a finger; they come nearest first.
      if (!edges.has(points[0]!)) edges.set(points[0]!, { solid: solid!, point, points })
    }
    return [...edges.values()]
  }

  return { cutFaceAt, cutHitAt, cutPointsNear, cutEdgesNear }
}

/** Sides that follow each other around one area share the point between them. */
function stretchOf(sides: readonly SectionSide[], line: number): Vector3[] {
  const follows = (before: SectionSide | undefined, after: SectionSide | undefined) =>
    before !== undefined && before.to === after?.from
  let first = line
  while (follows(sides[first - 1], sides[first])) first--
  let last = line
  while (follows(sides[last], sides[last + 1])) last++
  const loop = sides.slice(first, last + 1)
  const isBend = (side: SectionSide) => !side.corners.includes(side.to)
  // Begins behind the corner before the side; a round one has none, and is a whole loop.
  let start = line - first
  let steps = 0
  while (isBend(loop.at(start - 1)!) && steps < loop.length) {
    start = (start + loop.length - 1) % loop.length
    steps++
  }
  const points = [loop[start]!.from]
  for (let at = start; points.length <= loop.length; at = (at + 1) % loop.length) {
    points.push(loop[at]!.to)
    if (!isBend(loop[at]!)) break
  }
  return points
}
