/*
 * Moves the single view's camera so that a box fits its picture, and keeps near and far around
 * what is drawn. A preset first chooses the box, the camera kind and the direction, then hands
 * over to the framing of a plain box. That step sets the working bounds, moves the camera, refits
 * the clip range and notes how the same framing can be repeated later.
 */
import type { Box3, Vector3 } from 'three'
import { boxDepthRange } from '../base/view/camera_math.ts'
import { viewDirections } from '../base/view/view_directions.ts'
import { axisAlignedViews, isViewKey, type ViewKey } from '../base/view/view_keys.ts'
import type { App, Module } from './app.ts'
import { fitCameraToBox } from './core/camera_fit.ts'
import { clipRange, isClipRangeWorthApplying } from './core/clip_range.ts'
import { moveToFit } from './core/fitted_camera.ts'
import { normalizeViewDirection } from './core/view_math.ts'
import type { FramedViews } from './framed_views.ts'
import type { FreeView } from './free_view.ts'
import type { createMainView } from './main_view.ts'
import type { Uncovering } from './uncovering.ts'

/** Near and far of the single view's camera, and the place from which it shows a box. */
export function createFraming(
  { session, display, shell, navigation, opened }: App,
  mainView: ReturnType<typeof createMainView>,
  freeView: FreeView,
  { uncoverFocus, stepOutOfModel }: Uncovering,
  { noteFraming }: FramedViews,
) {
  const state = session.navigation
  const { orbitControls } = session.views

  /** Runs on every frame: eight corners of one box, and a new projection only when it matters. */
  const updateCameraClipRange = () => opened.withPassCache(fitClipRange)

  function fitClipRange() {
    const box = boxToClip()
    if (!box) return
    // Comes before distance and depth are read, because both must describe the camera as it stands
    // afterwards.
    stepOutOfModel('single', box)
    const camera = session.views.activeCamera
    const distance = camera.position.distanceTo(orbitControls.target)
    // A box that is a single point has no diagonal; the small floor keeps the size above zero.
    const size = Math.max(box.min.distanceTo(box.max), 1e-6)
    const range = clipRange(boxDepthRange(box, camera), size, distance)
    if (!isClipRangeWorthApplying(camera, range, size)) return
    camera.near = range.near
    camera.far = range.far
    camera.updateProjectionMatrix()
  }

  // Where hiding has left nothing to clip to, the working bounds stand in. Null means that near
  // and far stay as they are.
  function boxToClip(): Box3 | null {
    const box = display.boundsToClip(session.views.activeCamera)
    if (!box.isEmpty()) return box
    const onlyHidden = session.opened.isolationMode === 'hide' && !session.display.workingBounds.isEmpty()
    return onlyHidden ? session.display.workingBounds : null
  }

  function frameCameraToBox(box: Box3 | null, direction: Readonly<Vector3> | null = null) {
    if (!box || box.isEmpty()) return
    const camera = session.views.activeCamera
    const side = normalizeViewDirection(direction ?? currentDirection())
    const picture = {
      aspect: mainView.viewportAspect(),
      direction: side,
      up: camera.up.clone(),
      parts: freeView.freeViewParts('single'),
    }
    display.setWorkingBounds(box)
    moveToFit(camera, orbitControls, fitCameraToBox(box, camera, picture), picture)
    uncoverFocus('single', box)
    orbitControls.update()
    navigation.updateCameraClipRange()
    // The repeat needs its own copy, as the caller's box may be a shared one that changes before
    // the next fit.
    const framed = box.clone()
    // Stays last: noteFraming records the present sight, and a camera moved after that would count
    // as moved by the user. The repeat looks from the same side and notes itself again.
    noteFraming('single', () => frameCameraToBox(framed, side))
  }

  // Points from the target towards the camera. Along an axis the stored direction is taken, so a
  // slight tilt of the camera does not get into the framing.
  function currentDirection(): Vector3 {
    return axisAlignedViews.has(session.views.singleViewPreset)
      ? state.fixedViewDirection
      : session.views.activeCamera.position.clone().sub(orbitControls.target)
  }

  // Everything is meant only when the box is the very modelBounds object; an equal copy is framed
  // as it was given, without looking at what is visible.
  function frameViewPreset(preset: ViewKey = 'iso', box: Box3 = session.display.modelBounds) {
    navigation.stopAutoOrbit()
    // The whole model stands for what can be seen of it.
    const everything = box === session.display.modelBounds
    const framed = everything ? display.currentVisibleBounds() : box
    if (!session.opened.currentModel) return
    if (framed.isEmpty()) {
      if (everything) shell.showToast(opened.describeEmptyView() || '当前没有可见物件可供显示全部')
      return
    }
    const view = isViewKey(preset) ? preset : 'iso'
    if (view !== session.views.singleViewPreset) navigation.leaveEnlargedView()
    mainView.stopMainOrbitMotion()
    // Has to precede the framing, which reads the active camera and its up vector: a change from
    // iso to front swaps the perspective camera for the parallel one.
    mainView.applyViewPreset(view)
    frameCameraToBox(framed, viewDirections[view].direction)
    mainView.keepFixedViewAligned()
  }

  return { updateCameraClipRange, frameCameraToBox, frameViewPreset } satisfies Module
}
