/*
 * Fits, reshapes, clips and straightens the cameras of the four views and sets up their orbit
 * controls. A gesture arrives as a change event of the active view's controls; the camera is put
 * back on its axis where it has one, then linked views follow or the display is told. Camera
 * changes made by code run under one guard flag in the session, which makes such events pass
 * unanswered. The size last seen and whether a view was fitted are kept in quadViewStates, from
 * which a resize chooses between fitting again, reshaping and a first fit.
 */
import { type Box3, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'
import { isPickTool, pickToolNavigationMode } from '../base/interaction/running_tool.ts'
import {
  aimCameraAlongDirection,
  boxDepthRange,
  distanceForHeight,
  heightAfterReshape,
  orthographicVisibleHeight,
  setOrthographicVisibleHeight,
  visibleHeightAtDistance,
} from '../base/view/camera_math.ts'
import { viewDirections } from '../base/view/view_directions.ts'
import { axisAlignedViews, VIEW_KEYS, type ViewKey } from '../base/view/view_keys.ts'
import { setOrbitControlsUpAxis, stopOrbitMotion } from '../views/orbit_internals.ts'
import type { ViewCamera } from '../views/records.ts'
import type { App, Module } from './app.ts'
import { fitCameraToBox, fitCameraToPoints } from './core/camera_fit.ts'
import { clipRange, quadViewMargins } from './core/clip_range.ts'
import { moveToFit } from './core/fitted_camera.ts'
import { type OneFingerAction, placeFreeCamera } from './core/view_math.ts'
import { setOneFingerAction } from './finger_actions.ts'
import type { FramedViews } from './framed_views.ts'
import type { FreeView } from './free_view.ts'
import type { createMainView } from './main_view.ts'
import type { Uncovering } from './uncovering.ts'

/** The free view never looks straight down or up, where it would lose its sense of direction. */
const polarMargin = (0.5 * Math.PI) / 180
/** Air around a fitted box in parallel views, and around the sphere that holds it in the perspective one. */
const parallelMargin = 1.14
const sphereMargin = 1.21

/** Camera and orbit controls of each of the four views. */
export function createQuadCameras(
  { session, display, navigation, views, notices }: App,
  mainView: ReturnType<typeof createMainView>,
  freeView: FreeView,
  { stepOutOfModel, isFocusUncovered, uncoverFocus, keepUncovered }: Uncovering,
  { noteFraming, isAsFramed, fitAgain }: FramedViews,
) {
  const state = session.navigation
  const { quadViewCameras: cameras, quadViewControls: controls } = session.views,
    { quadViewStates: states } = state

  /** In CSS pixels; of a hidden view, as it was seen last. */
  function inputSize(view: ViewKey): { width: number; height: number } {
    // An element without layout reports 0, so || falls through to the stored size and, after a
    // reset, to 1. No caller gets a zero to divide by.
    const element = views.quadViewInputElement(view)
    const { width, height } = states[view]
    return { width: element?.clientWidth || width || 1, height: element?.clientHeight || height || 1 }
  }

  function createQuadControls() {
    for (const view of VIEW_KEYS) {
      const element = views.quadViewInputElement(view)
      if (!element) continue
      controls[view].connect(element)
      display.navigationActivity.bind(controls[view])
      configureQuadViewControls(view)
      // Off until refreshViewControls switches on those of the active view.
      controls[view].enabled = false
      controls[view].addEventListener('change', () => followControls(view))
    }
  }

  /** The program's own camera changes run in here, or linked views would answer each other without end. */
  function withSyncGuard<T>(change: () => T): T {
    // The former value is put back, not false: the inner guard in updateQuadViewClipRange must not
    // lift the one that syncLinkedQuadViews still holds. The finally does so even when the change
    // throws.
    const outer = state.quadViewSyncGuard
    state.quadViewSyncGuard = true
    try {
      return change()
    } finally {
      state.quadViewSyncGuard = outer
    }
  }

  function followControls(view: ViewKey) {
    if (state.quadViewSyncGuard || !session.views.quadViewActive || view !== session.views.activeQuadView)
      return
    // Comes first, so that linked views and the display start from the straightened camera.
    keepOnAxis(view)
    if (session.shell.displaySettings.quadViewsLinked) navigation.syncLinkedQuadViews(view)
    else display.cameraMoved()
  }

  /** Panning and zooming must never tilt a view along an axis. The turntable may. */
  function keepOnAxis(view: ViewKey) {
    const turns =
      session.views.quadViewActive && session.views.autoOrbitRunning && view === session.views.activeQuadView
    if (!axisAlignedViews.has(view) || turns) return
    const { direction, up } = viewDirections[view]
    aimCameraAlongDirection(cameras[view], controls[view].target, direction, up, controls[view].minDistance)
  }

  function configureQuadViewControls(view: ViewKey) {
    const own = controls[view]
    cameras[view].up.copy(viewDirections[view].up)
    // OrbitControls work out their turning axis from the camera's up vector when they are
    // constructed, so a later change of it has to be handed on, after the copy above.
    setOrbitControlsUpAxis(own, cameras[view].up)
    if (view === 'iso') {
      own.minPolarAngle = polarMargin
      own.maxPolarAngle = Math.PI - polarMargin
    }
    // The tool is read at the moment of the call. Nothing in here listens for a change of tool, so
    // this has to run again after one.
    const action = oneFingerAction(view)
    own.enableDamping = false
    own.screenSpacePanning = true
    own.enableRotate = action === 'rotate'
    own.enablePan = true
    own.enableZoom = true
    // Zooming toward the cursor moves the target too, so a zoom changes the place looked at as
    // well as the scale.
    own.zoomToCursor = true
    own.minDistance = 1e-6
    own.maxDistance = Number.POSITIVE_INFINITY
    own.minZoom = 1e-6
    own.maxZoom = Number.POSITIVE_INFINITY
    setOneFingerAction(own, action)
  }

  function oneFingerAction(view: ViewKey): OneFingerAction {
    const { toolMode, runningTool } = session.shell
    // A running pick tool decides before the zoom window does. Without either, one finger pans a
    // view along an axis and turns the free one.
    if (isPickTool(runningTool)) return pickToolNavigationMode(runningTool, view)
    if (toolMode === 'zoom-window') return 'none'
    return axisAlignedViews.has(view) ? 'pan' : 'rotate'
  }

  /** Changes a view's camera from outside of its controls, which then carry on from there. */
  function runWithQuadViewControls(view: ViewKey, change: () => boolean): boolean {
    return withSyncGuard(() => {
      // Motion left over from a gesture would be added to the new camera by the update below. That
      // update also fires a change event, which followControls ignores because of the guard.
      stopOrbitMotion(controls[view])
      const changed = change()
      if (changed) controls[view].update()
      return changed
    })
  }

  // What a view shows

  function quadViewWorldHeight(view: ViewKey): number | null {
    const camera = cameras[view]
    if (camera instanceof OrthographicCamera) return orthographicVisibleHeight(camera)
    // With perspective the scale depends on depth; the height at the target's distance stands for
    // the whole view.
    return visibleHeightAtDistance(camera.position.distanceTo(controls[view].target), camera.fov, camera.zoom)
  }

  function setQuadViewWorldHeight(view: ViewKey, height: number) {
    // Written this way round, the test turns away NaN as well as zero and negative heights.
    if (!(height > 0)) return
    const camera = cameras[view]
    const { target, minDistance } = controls[view]
    if (camera instanceof PerspectiveCamera) {
      // A very small height would put the camera onto its target; at minDistance the view shows
      // more than was asked for instead.
      const distance = Math.max(distanceForHeight(height, camera), minDistance)
      placeFreeCamera(camera, target, camera.position, distance)
    } else {
      // The aspect comes from the stored size, so a new size must be in quadViewStates before this
      // is called. The distance set below has no influence on the scale of a parallel view.
      setOrthographicVisibleHeight(camera, height, cellAspect(states[view]))
      const { direction, up } = viewDirections[view]
      aimCameraAlongDirection(camera, target, direction, up, Math.max(minDistance, 1))
    }
    refreshMatrices(camera)
  }

  // With nothing visible, a cube from -0.5 to 0.5 around the origin takes the place of the model,
  // so a fit without a given box still has something to frame.
  function boundsToFit(): Box3 {
    const box = display.currentVisibleBounds()
    return box.isEmpty() ? box.setFromCenterAndSize(new Vector3(), unitSize) : box
  }

  function updateQuadViewClipRange(view: ViewKey) {
    const camera = cameras[view]
    const box = display.boundsToClip(camera)
    if (box.isEmpty()) return
    // Stepping out moves the camera behind the back of its controls; the update brings them into
    // agreement before distance and depth are measured.
    if (stepOutOfModel(view, box)) withSyncGuard(() => controls[view].update())
    camera.updateMatrixWorld()
    const size = Math.max(box.min.distanceTo(box.max), 1e-6)
    const distance = Math.max(camera.position.distanceTo(controls[view].target), 1e-6)
    // Writes the clip planes onto the camera, which take effect only with the new projection
    // matrix below.
    Object.assign(camera, clipRange(boxDepthRange(box, camera), size, distance, quadViewMargins))
    camera.updateProjectionMatrix()
  }

  function fitQuadViewToBounds(
    view: ViewKey,
    box: Box3 = boundsToFit(),
    direction: Readonly<Vector3> = fittingDirection(view),
  ): boolean {
    if (box.isEmpty()) return false
    const camera = cameras[view]
    const size = inputSize(view)
    const picture = {
      aspect: cellAspect(size),
      direction,
      up: viewDirections[view].up,
      margin: camera instanceof PerspectiveCamera ? sphereMargin : parallelMargin,
      parts: freeView.freeViewParts(view),
    }
    moveToFit(camera, controls[view], fitCameraToBox(box, camera, picture), picture)
    // The view counts as fitted from here on, and fittingDirection will keep the side it is turned
    // to.
    Object.assign(states[view], size, { initialized: true })
    uncoverFocus(view, box)
    updateQuadViewClipRange(view)
    // Copies, because the caller may go on to change its box or direction. The stored function
    // frames the same box from the same side at whatever size the view has by then, and in doing
    // so notes itself anew.
    const [framed, side] = [box.clone(), direction.clone()]
    noteFraming(view, () => fitQuadViewToBounds(view, framed, side))
    return true
  }

  /** From the target to the camera. The free view keeps the side that it was turned to. */
  function fittingDirection(view: ViewKey): Readonly<Vector3> {
    const preset = viewDirections[view].direction
    if (view !== 'iso' || !states[view].initialized) return preset
    const current = cameras[view].position.clone().sub(controls[view].target).normalize()
    // A camera that sits on its target gives a zero vector, which normalize leaves at length 0, so
    // the preset is taken. Any real direction has a squared length of about 1 and passes.
    return current.lengthSq() < 0.99 ? preset : current
  }

  function resizeQuadViewCamera(view: ViewKey, width: number, height: number) {
    const camera = cameras[view]
    const own = states[view]
    const size = { width: Math.max(1, width), height: Math.max(1, height) }
    // Only a new width counts here. A change of height alone goes to reshapeCamera, even if the
    // view still is as it was framed.
    const isTurned = own.initialized && size.width !== own.width
    if (isTurned && isAsFramed(view)) {
      // Stored before fitting again, since inputSize falls back on it when the element has no
      // layout.
      Object.assign(own, size)
      runWithQuadViewControls(view, () => {
        fitAgain(view)
        return true
      })
    } else if (own.initialized) {
      reshapeCamera(view, size)
    } else {
      Object.assign(own, size)
      if (!fitQuadViewToBounds(view)) return camera
    }
    // A fit stores the size that inputSize measured; the size passed in has the last word.
    Object.assign(own, size)
    keepOnAxis(view)
    updateQuadViewClipRange(view)
    refreshMatrices(camera)
    return camera
  }

  /** The shorter side goes on showing the same. */
  function reshapeCamera(view: ViewKey, size: { readonly width: number; readonly height: number }) {
    const camera = cameras[view]
    const own = states[view]
    // Height and growth have to be taken while the old size is still stored, and the new size must
    // be stored before the height is set, which reads its aspect from there.
    const worldHeight = quadViewWorldHeight(view)
    const isResized = size.width !== own.width || size.height !== own.height
    const growth = heightAfterReshape(cellAspect(own), cellAspect(size))
    notices.tell('viewReshaped', cellAspect(own), cellAspect(size), view)
    Object.assign(own, size)
    if (camera instanceof PerspectiveCamera) camera.aspect = cellAspect(size)
    if (isResized && worldHeight) setQuadViewWorldHeight(view, worldHeight * growth)
  }

  // Coming and going

  /** Back to four views that were never fitted. */
  function resetQuadViews() {
    withSyncGuard(() => {
      views.workInQuadView('iso')
      for (const view of VIEW_KEYS) {
        // With initialized off, the next resize fits the view from scratch and the free one starts
        // from its preset side again.
        Object.assign(states[view], { initialized: false, width: 0, height: 0 })
        controls[view].target.set(0, 0, 0)
        stopOrbitMotion(controls[view])
        controls[view].enabled = false
      }
    })
    display.cameraMoved()
  }

  /** The single view goes on where this one was, with all that was to be seen in it. */
  function carryQuadCameraToMainView(view: ViewKey) {
    const height = quadViewWorldHeight(view)
    if (!states[view].initialized || !height) return
    notices.tell('viewReplaced')
    const from = cameras[view]
    const direction = fittingDirection(view)
    const { up } = viewDirections[view]
    // Half the width and half the height of what is visible, as vectors across the line of sight.
    // A height of 10 at an aspect of 2 gives 10 sideward and 5 upward; adding and subtracting both
    // at the target yields the four corners that the single view must hold.
    const sideward = new Vector3()
      .crossVectors(up, direction)
      .setLength((height * cellAspect(states[view])) / 2)
    const upward = new Vector3().crossVectors(direction, sideward).setLength(height / 2)
    const corners = [upward, upward.clone().negate()].flatMap((edge) =>
      [1, -1].map((side) => controls[view].target.clone().add(edge).addScaledVector(sideward, side)),
    )

    mainView.applyViewPreset(view, { recoverOrbitInput: true })
    // Read only after the preset has been applied, which may put another camera in charge.
    const camera = session.views.activeCamera
    if (from instanceof PerspectiveCamera) Object.assign(camera, { fov: from.fov, zoom: from.zoom })
    // What was drawn over this view keeps its place in the picture, and so must the panel that it points at.
    notices.tell('viewEnlarged', view, cellAspect(states[view]))
    // A margin of 1 adds no air, or the picture would shrink each time a view is enlarged.
    const picture = { aspect: mainView.viewportAspect(), direction, up, margin: 1 }
    const fit = fitCameraToPoints(corners, camera, picture)
    if (!fit) return
    moveToFit(camera, session.views.orbitControls, fit, picture)
    // Moving a parallel camera along its line of sight does not alter the scale, so it can stand
    // where the old one stood.
    if (from instanceof OrthographicCamera) camera.position.copy(from.position)
    session.views.orbitControls.update()
    mainView.keepFixedViewAligned()
    if (isFocusUncovered(view)) keepUncovered('single')
    navigation.updateCameraClipRange()
  }

  return {
    createQuadControls,
    inputSize,
    configureQuadViewControls,
    withSyncGuard,
    runWithQuadViewControls,
    keepOnAxis,
    quadViewWorldHeight,
    setQuadViewWorldHeight,
    updateQuadViewClipRange,
    fitQuadViewToBounds,
    resizeQuadViewCamera,
    resetQuadViews,
    carryQuadCameraToMainView,
  } satisfies Module
}

export type QuadCameras = ReturnType<typeof createQuadCameras>

const unitSize = new Vector3(1, 1, 1)

function cellAspect({ width, height }: { width: number; height: number }): number {
  // A width of 800 and a height of 400 give 2. The limits keep a collapsed cell usable: 0 by 0
  // gives 0.1, as does 50 by 1000.
  return Math.max(0.1, width / Math.max(1, height))
}

function refreshMatrices(camera: ViewCamera) {
  // Three.js does not renew the projection by itself after a change of zoom, aspect or frustum.
  // The world matrix is brought up to date as well for code that measures before the next frame.
  camera.updateProjectionMatrix()
  camera.updateMatrixWorld()
}
