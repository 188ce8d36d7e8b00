import type { Intersection, Mesh, Object3D, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { App } from '../app.ts'
import { linesNear } from '../core/edge_points.ts'
import { snapCandidate } from '../core/snap_candidates.ts'
import type { SnapCandidate } from '../records.ts'
import type { PickRay } from './pick_ray.ts'

/** The cut of the section plane, which is drawn over the model: a finger on it means the cut, not what lies before or behind. */
export function createSectionCut({ session, selection }: App, { aimRay }: PickRay) {
  const { sectionCapGroup: group } = session.display
  const shownCaps = () => (group.visible ? session.display.sectionCaps : [])

  /** Where a finger touches the filled cut, on the solid that was cut there; null also where no single solid was. */
  function cutHitAt(pointer: PointerRecord): Intersection | null {
    const context = selection.interactionContextOf(pointer)
    const surfaces = group.children.filter(({ type }) => type === 'Mesh')
    if (!context || !group.visible || surfaces.length === 0) return null
    const [hit] = aimRay(pointer, context).intersectObjects(surfaces, false)
    const cap = hit && shownCaps().find(({ surface }) => surface === (hit.object as Mesh).geometry)
    const solid = cap?.solids[hit!.faceIndex!]
    return solid ? { distance: hit!.distance, point: hit!.point, object: solid } : null
  }

  /** The sides and corners of the cut that a finger may mean. */
  function cutPointsNear(pointer: PointerRecord): SnapCandidate[] {
    const context = selection.interactionContextOf(pointer)
    const sides = shownCaps().flatMap((cap) => cap.sides)
    if (!context || sides.length === 0) return []
    const { ray } = aimRay(pointer, context)
    const isParallel = 'isOrthographicCamera' in context.camera
    const near = linesNear(ray, isParallel, sides.length, (line, from, to) => {
      from.copy(sides[line]!.from)
      to.copy(sides[line]!.to)
      return sides[line]!.solid !== null
    })
    return near.flatMap(({ line, point, ends }) => {
      const { corners, solid } = sides[line]!
      return [
        ...onCut('curve-nearest', point, solid!).map((onSide) => ({ ...onSide, step: ends })),
        ...corners.flatMap((corner) => onCut('vertex', corner, solid!)),
      ]
    })

    function onCut(type: SnapCandidate['type'], point: Vector3, object: Object3D): SnapCandidate[] {
      const hit = { object, distance: point.distanceTo(ray.origin) }
      const candidate = snapCandidate(type, point, hit, selection.projectToLayerPixels)
      return candidate ? [{ ...candidate, isOnCut: true }] : []
    }
  }

  return { cutHitAt, cutPointsNear }
}
