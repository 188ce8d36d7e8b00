/*
 * Chooses the plane to draw on and casts a pointer's ray onto a plane. The choice starts from the
 * workplane in the display state and falls back to a plane built from the active camera. Picking
 * takes its plane from the caller, so choosing and hitting stay separate steps.
 */
import { Raycaster, Vector3 } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { MarkupPlane, PlaneFrame } from '../base/markup/markup_record.ts'
import { isSeenEdgeOn } from '../base/view/facing_plane.ts'
import {
  intersectMarkupPlane,
  viewMarkupPlane,
  workplaneMarkupPlane,
} from '../mark_list/core/markup_plane.ts'
import type { MarkupPlanePick } from '../mark_list/records.ts'
import type { App, Module } from './app.ts'

/** Planes seen through the active view. */
export function createMarkupPlanes({ session, views }: App) {
  const raycaster = new Raycaster()

  function currentViewMarkupPlane(): MarkupPlane | null {
    const context = views.activeInteractionContext()
    if (!context) return null
    const { view, camera, controls } = context
    return viewMarkupPlane(view, {
      target: controls.target,
      direction: camera.getWorldDirection(new Vector3()),
      up: new Vector3(0, 1, 0).applyQuaternion(camera.quaternion),
    })
  }

  function drawingPlane(): MarkupPlane {
    const workplane = workplaneMarkupPlane(session.display.workplane)!
    const context = views.activeInteractionContext()
    // The plane of a free view lies aslant to the walls: nothing would be in line along it.
    if (!context || context.view === 'iso') return workplane
    // A level workplane has the normal [0, 0, 1]; a camera looking along [0, 1, 0] is at right
    // angles to it and sees just its edge.
    const isSeen = !isSeenEdgeOn(
      new Vector3(...workplane.zAxis),
      context.camera.getWorldDirection(new Vector3()),
    )
    return isSeen ? workplane : currentViewMarkupPlane()!
  }

  function pickMarkupPlanePoint(pointer: PointerRecord, plane: PlaneFrame | null): MarkupPlanePick {
    const context = views.interactionContextOf(pointer)
    if (!context || !plane) return { ok: false, reason: 'plane_unavailable' }
    // A ray is cast from the camera's world matrix, which is otherwise refreshed on rendering;
    // without this a camera moved since the last frame would give an old ray.
    context.camera.updateMatrixWorld()
    raycaster.setFromCamera(views.pointerToNdc(pointer, context), context.camera)
    return intersectMarkupPlane(plane, raycaster.ray)
  }

  return { currentViewMarkupPlane, drawingPlane, pickMarkupPlanePoint } satisfies Module
}
