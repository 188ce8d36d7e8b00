import { Raycaster, Vector3 } from 'three'
import { boxCorners } from '../../base/geometry/box_corners.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { MarkupPlane, PlaneFrame } from '../../base/markup/markup_record.ts'
import type { App } from '../app.ts'
import { intersectMarkupPlane, viewMarkupPlane, workplaneMarkupPlane } from '../core/markup_plane.ts'
import type { MarkupPlanePick } from '../records.ts'

/** Of a plane that leans less than this from the view, as a sine, a finger covers far too much. */
const leastLean = 0.1

/** Planes seen through the active view. */
export function createMarkupPlanes({ session, navigation, selection }: App) {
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

  function drawingPlane(): MarkupPlane {
    const workplane = workplaneMarkupPlane(session.display.workplane)!
    const context = selection.activeInteractionContext()
    if (!context || context.view === 'iso') return workplane
    const lean = context.camera.getWorldDirection(new Vector3()).dot(new Vector3(...workplane.zAxis))
    if (Math.abs(lean) > leastLean) return workplane
    const plane = currentViewMarkupPlane()!
    const towardsEye = new Vector3(...plane.zAxis)
    const box = navigation.currentVisibleBounds({ mainOnly: true }).expandByPoint(context.controls.target)
    const [front] = boxCorners(box).sort((one, other) => other.dot(towardsEye) - one.dot(towardsEye))
    const [x, y, z] = session.shell.runningTool?.points?.at(-1) ?? front!
    return { ...plane, origin: [x, y, z] }
  }

  function pickMarkupPlanePoint(pointer: PointerRecord, plane: PlaneFrame | null): MarkupPlanePick {
    const context = selection.interactionContextOf(pointer)
    if (!context || !plane) return { ok: false, reason: 'plane_unavailable' }
    context.camera.updateMatrixWorld()
    raycaster.setFromCamera(selection.pointerToNdc(pointer, context), context.camera)
    return intersectMarkupPlane(plane, raycaster.ray)
  }

  return { currentViewMarkupPlane, drawingPlane, pickMarkupPlanePoint }
}
