/*
 * Supplies the planes on which markups are drawn and turns a pointer into a point on such a plane.
 * The planes come from the active view, while the pick uses the view to which the pointer belongs.
 */
import { Raycaster, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { MarkupPlane, PlaneFrame } from '../../base/markup/markup_record.ts'
import { isSeenEdgeOn } from '../../base/view/facing_plane.ts'
import type { App } from '../app.ts'
import { intersectMarkupPlane, viewMarkupPlane, workplaneMarkupPlane } from '../core/markup_plane.ts'
import type { MarkupPlanePick } from '../records.ts'

/** Planes seen through the active view. */
export function createMarkupPlanes({ session, selection }: App) {
  const raycaster = new Raycaster()

  // Null when no view is active. Turning the y axis by the rotation of the camera gives its own up
  // direction, also when it looks straight down.
  function currentViewMarkupPlane(): MarkupPlane | null {
    const context = selection.activeInteractionContext()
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
    const context = selection.activeInteractionContext()
    // The plane of a free view lies aslant to the walls: nothing would be in line along it.
    if (!context || context.view === 'iso') return workplane
    // A pointer ray hardly meets a plane seen edge-on. In the front view that is so for a
    // horizontal workplane: its normal (0, 0, 1) is square to the line of sight (0, 1, 0).
    const isSeen = !isSeenEdgeOn(
      new Vector3(...workplane.zAxis),
      context.camera.getWorldDirection(new Vector3()),
    )
    return isSeen ? workplane : currentViewMarkupPlane()!
  }

  function pickMarkupPlanePoint(pointer: PointerRecord, plane: PlaneFrame | null): MarkupPlanePick {
    const context = selection.interactionContextOf(pointer)
    if (!context || !plane) return { ok: false, reason: 'plane_unavailable' }
    // A camera moved since the last drawn frame still has its former matrices, and the ray would
    // start from there.
    context.camera.updateMatrixWorld()
    raycaster.setFromCamera(selection.pointerToNdc(pointer, context), context.camera)
    return intersectMarkupPlane(plane, raycaster.ray)
  }

  return { currentViewMarkupPlane, drawingPlane, pickMarkupPlanePoint }
}
