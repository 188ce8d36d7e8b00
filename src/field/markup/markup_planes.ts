import { Raycaster, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { MarkupPlane, PlaneFrame } from '../../base/markup/markup_record.ts'
import type { App } from '../app.ts'
import { intersectMarkupPlane, viewMarkupPlane } from '../core/markup_plane.ts'
import type { MarkupPlanePick } from '../records.ts'

/** Planes seen through the active view. */
export function createMarkupPlanes({ selection }: App) {
  const raycaster = new Raycaster()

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

  function pickMarkupPlanePoint(pointer: PointerRecord, plane: PlaneFrame | null): MarkupPlanePick {
    const context = selection.interactionContextOf(pointer)
    if (!context || !plane) return { ok: false, reason: 'plane_unavailable' }
    context.camera.updateMatrixWorld()
    raycaster.setFromCamera(selection.pointerToNdc(pointer, context), context.camera)
    return intersectMarkupPlane(plane, raycaster.ray)
  }

  return { currentViewMarkupPlane, pickMarkupPlanePoint }
}
