/*
 * Picks the box or points to frame, moves the camera of the single view or of one quad view to
 * them, and tells the caller whether that worked. Boxes go to the navigation or the quad cameras,
 * while marks are fitted here point by point. Marks and selection come from callbacks that are
 * handed in later and asked at each framing. Automatic motion is stopped only once there is
 * something to frame, so a call in vain leaves the view as it was.
 */
import { Box3, Vector3 } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { FramingTarget } from '../base/interaction/double_tap.ts'
import type { PicturePart } from '../base/view/picture_parts.ts'
import { viewDirections } from '../base/view/view_directions.ts'
import type { ViewKey, ViewportKey } from '../base/view/view_keys.ts'
import type { ViewCamera } from '../views/records.ts'
import { cameraOf, controlsOf } from '../views/view_cameras.ts'
import type { App, Module } from './app.ts'
import { fitCameraToPoints } from './core/camera_fit.ts'
import { moveToFit } from './core/fitted_camera.ts'
import type { FramedViews } from './framed_views.ts'
import type { FreeView } from './free_view.ts'
import type { createMainView } from './main_view.ts'
import type { QuadCameras } from './quad_cameras.ts'
import type { MarkFocus } from './records.ts'
import type { Uncovering } from './uncovering.ts'

/**
 * Brings what the user works on into the middle of a view: selected marks with their labels, the selected section plane, the
 * selected objects, or everything.
 */
export function createFocusFraming(
  { session, display, navigation }: App,
  mainView: ReturnType<typeof createMainView>,
  quadCameras: QuadCameras,
  freeView: FreeView,
  { uncoverFocus }: Uncovering,
  { noteFraming }: FramedViews,
) {
  const state = session.navigation

  // Until the callbacks are set, these stand for nothing selected, so framing falls through to
  // everything or reports an empty result.
  let selectionBounds = (): Box3 | null => null
  let marks: MarkFocus = { areSelected: () => false, bounds: () => null, framingPoints: () => [] }

  // The section plane goes before marks, and marks before objects. Selected marks without bounds
  // give null, not the box of the objects. Callers that frame marks exactly ask for them before
  // they come here, so there marks win over the plane.
  function focusTargetBox(): Box3 | null {
    const slab = sectionPlaneSlab()
    if (slab) return slab
    return marks.areSelected() ? marks.bounds() : selectionBounds()
  }

  /** A flat box cannot be framed from its side. */
  function sectionPlaneSlab(): Box3 | null {
    const { sectionPlanePlaced, sectionPlaneSelected, sectionPlaneHandle: handle } = session.display
    if (!sectionPlanePlaced || !sectionPlaneSelected) return null
    const box = new Box3().setFromObject(handle)
    if (box.isEmpty()) return null
    // Each side gets 1.5% of the diagonal: a plane with a diagonal of 10 grows by 0.15 both ways
    // along its normal. The lower limit keeps some depth on a tiny plane.
    const thickness = Math.max(0.015 * box.min.distanceTo(box.max), 1e-6)
    const center = handle.getWorldPosition(new Vector3())
    const normal = handle.getWorldDirection(new Vector3())
    // The center is cloned here because `addScaledVector` changes it in place, and the next line
    // still starts from it.
    box.expandByPoint(center.clone().addScaledVector(normal, thickness))
    return box.expandByPoint(center.addScaledVector(normal, -thickness))
  }

  // Returns what was framed, or an empty string when nothing was. A selection that is missing does
  // not fall back to everything.
  function frameForDoubleTap(target: FramingTarget | '' = ''): FramingTarget | '' {
    if (target === 'selection' && marks.areSelected()) return frameMeasurements('single') ? 'selection' : ''
    const box = target === 'selection' ? focusTargetBox() : display.currentVisibleBounds()
    if (!box || box.isEmpty()) return ''
    navigation.stopAutoOrbit()
    mainView.stopMainOrbitMotion()
    navigation.frameCameraToBox(box)
    mainView.keepFixedViewAligned()
    return target === 'selection' ? 'selection' : 'all'
  }

  // Tries the selection first, then everything. `selectionOnly` drops the second step and
  // `allOnly` the first. A selection that is there but cannot be fitted gives an empty string, and
  // everything is not tried.
  function frameQuadView(
    view: ViewKey,
    { selectionOnly = false, allOnly = false }: { selectionOnly?: boolean; allOnly?: boolean } = {},
  ): FramingTarget | '' {
    if (!allOnly) {
      if (marks.areSelected()) return frameMeasurements(view) ? 'selection' : ''
      const box = focusTargetBox()
      if (box && !box.isEmpty()) return fitQuadView(view, box) ? 'selection' : ''
    }
    return !selectionOnly && fitQuadView(view, display.currentVisibleBounds()) ? 'all' : ''
  }

  // Frames a box from a given side, which only a freely turning view can take. So the quad layout
  // uses its iso view, and the single view leaves a fixed preset before it is framed.
  function frameFreeView(box: Box3, side: Vector3) {
    if (session.views.quadViewActive) {
      if (fitQuadView('iso', box, side)) navigation.syncLinkedQuadViews('iso')
      return
    }
    navigation.stopAutoOrbit()
    mainView.stopMainOrbitMotion()
    if (session.views.singleViewPreset !== 'iso') mainView.applyViewPreset('iso')
    navigation.frameCameraToBox(box, side)
  }

  function fitQuadView(view: ViewKey, box: Box3, side?: Vector3): boolean {
    if (box.isEmpty()) return false
    navigation.stopAutoOrbit()
    // The fit runs with the controls of this view, and its result decides whether the display
    // hears of a moved camera.
    const fitted = quadCameras.runWithQuadViewControls(view, () =>
      quadCameras.fitQuadViewToBounds(view, box, side),
    )
    if (fitted) display.cameraMoved()
    return fitted
  }

  // Marks are framed exactly: a box around them would leave their labels outside of the picture, or small in it.

  function frameMeasurements(view: ViewportKey): boolean {
    const framed = viewToFrame(view)
    const { direction, up } = framed
    // Marks need the axes of the picture to place their labels. Seen along z with y up, right is
    // (0, 1, 0) x (0, 0, 1) = (1, 0, 0). The second product makes `upward` square to the view even
    // where the camera's up vector leans.
    const right = new Vector3().crossVectors(up, direction).normalize()
    const upward = new Vector3().crossVectors(direction, right)
    return framePoints(view, marks.framingPoints(right, upward), framed)
  }

  // The fit is worked out before anything moves, so points that cannot be fitted return false and
  // change nothing.
  function framePoints(view: ViewportKey, points: Vector3[], framed = viewToFrame(view)): boolean {
    const fit = fitCameraToPoints(points, framed.camera, framed)
    if (!fit) return false

    navigation.stopAutoOrbit()
    // Leaves out `framed`, so a later call reads the aspect and direction of that moment. The
    // points stay those of the first call.
    const fitAgain = () => framePoints(view, points)
    const bounds = new Box3().setFromPoints(points)
    if (view === 'single') {
      mainView.stopMainOrbitMotion()
      // The camera has to stand at its fit before the focus is uncovered and the clip range is
      // taken from its new place.
      moveToFit(framed.camera, framed.controls, fit, framed)
      uncoverFocus('single', bounds)
      display.setWorkingBounds(bounds)
      session.views.orbitControls.update()
      navigation.updateCameraClipRange()
      mainView.keepFixedViewAligned()
      noteFraming(view, fitAgain)
      return true
    }
    quadCameras.runWithQuadViewControls(view, () => {
      moveToFit(framed.camera, framed.controls, fit, framed)
      // Keeps the input size that this fit belongs to, and marks the view as set up.
      Object.assign(state.quadViewStates[view], { initialized: true, ...quadCameras.inputSize(view) })
      uncoverFocus(view, bounds)
      quadCameras.updateQuadViewClipRange(view)
      return true
    })
    noteFraming(view, fitAgain)
    display.cameraMoved()
    return true
  }

  function viewToFrame(view: ViewportKey): FramedView {
    const isSingle = view === 'single'
    const camera = cameraOf(session.views, view)
    const controls = controlsOf(session.views, view)
    const preset = viewDirections[isSingle ? session.views.singleViewPreset : view]
    // Compares the objects themselves, not their values: whatever is not the iso preset has a
    // fixed direction.
    const isFixed = preset !== viewDirections.iso
    // A camera on its target leaves a vector of length 0 after `normalize`, otherwise the length
    // is 1. The test against 0.99 below tells them apart and takes the preset's direction for the
    // former.
    const current = camera.position.clone().sub(controls.target).normalize()
    return {
      camera,
      controls,
      aspect: isSingle ? mainView.viewportAspect() : aspectOf(quadCameras.inputSize(view)),
      direction: isFixed || current.lengthSq() < 0.99 ? preset.direction : current,
      up: isFixed ? preset.up : camera.up.clone(),
      parts: freeView.freeViewParts(view),
    }
  }

  return {
    // A later call replaces the former callbacks; there is one source of marks and one of
    // selection.
    focusOnMarks: (focus: MarkFocus) => {
      marks = focus
    },
    focusOnSelection: (bounds: typeof selectionBounds) => {
      selectionBounds = bounds
    },
    focusTargetBox,
    frameForDoubleTap,
    frameQuadView,
    frameFreeView,
  } satisfies Module
}

const aspectOf = ({ width, height }: { width: number; height: number }) => width / height

/**
 * One reading of a view, shared by the fit and the move so that both go by the same direction,
 * aspect and free parts.
 */
interface FramedView {
  readonly camera: ViewCamera
  readonly controls: OrbitControls
  readonly aspect: number
  /** From the target to the camera. */
  readonly direction: Readonly<Vector3>
  readonly up: Readonly<Vector3>
  readonly parts: readonly PicturePart[]
}
