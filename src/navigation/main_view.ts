import { isPickTool, pickToolNavigationMode } from '../base/interaction/running_tool.ts'
import {
  aimCameraAlongDirection,
  distanceForHeight,
  heightAfterReshape,
  orthographicVisibleHeight,
  setOrthographicVisibleHeight,
  updateOrthographicAspect,
  visibleHeightAtDistance,
} from '../base/view/camera_math.ts'
import { viewDirections } from '../base/view/view_directions.ts'
import { axisAlignedViews, type ViewKey } from '../base/view/view_keys.ts'
import { resetOrbitPointerState, setOrbitControlsUpAxis, stopOrbitMotion } from '../views/orbit_internals.ts'
import type { ViewCamera } from '../views/records.ts'
import type { App, Module } from './app.ts'
import { placeFreeCamera, viewControlMapping } from './core/view_math.ts'
import { setOneFingerAction } from './finger_actions.ts'

/** For each frame at 60 frames per second: what the view makes up of the way that it lags behind the finger. */
const dampingFactor = 0.08
const frameMs = 1000 / 60
/** After a pause the view does not jump. */
const longestFrameMs = 250

/** The cameras of the single view, its presets, and which element feeds its controls. */
export function createMainView(app: App) {
  const { ui, session, display, navigation, notices, views } = app
  const state = session.navigation
  const { perspectiveCamera, orthographicCamera, orbitControls } = session.views

  /** Only the latest request to move the controls to another element is carried out. */
  let orbitRebindGeneration = 0
  let isRebinding = false
  let lastFrameTime = 0

  function createMainControls() {
    orbitControls.connect(ui.canvas)
    orbitControls.dampingFactor = dampingFactor
    orbitControls.screenSpacePanning = true
    orbitControls.zoomToCursor = true
    orbitControls.minDistance = 0.00001
    orbitControls.maxDistance = Number.POSITIVE_INFINITY
    orbitControls.autoRotate = false
    applyMapping('iso')
    display.navigationActivity.bind(orbitControls)
    orbitControls.addEventListener('change', () => {
      keepFixedViewAligned()
      notices.tell('viewMoved')
      display.scheduleAnnotationLodUpdate()
    })
  }

  /** The library counts frames: where a large model is drawn slowly, the view would follow the finger for seconds. */
  function stepOrbit(frameTime: number) {
    const frames = Math.min(frameTime - lastFrameTime, longestFrameMs) / frameMs
    lastFrameTime = frameTime
    orbitControls.dampingFactor = 1 - (1 - dampingFactor) ** Math.max(1, frames)
    orbitControls.update()
  }

  function viewportAspect(): number {
    return Math.max(1, ui.viewport.clientWidth) / Math.max(1, ui.viewport.clientHeight)
  }

  function resizeMainCameras(aspect: number) {
    const growth = heightAfterReshape(perspectiveCamera.aspect, aspect)
    const { activeCamera: camera } = session.views
    const { target } = orbitControls
    if (camera === perspectiveCamera) camera.position.sub(target).multiplyScalar(growth).add(target)
    else setOrthographicVisibleHeight(camera, (orthographicVisibleHeight(camera) ?? 2) * growth, aspect)
    perspectiveCamera.aspect = aspect
    perspectiveCamera.updateProjectionMatrix()
    updateOrthographicAspect(orthographicCamera, aspect)
  }

  function setActiveCamera(camera: ViewCamera) {
    views.showWith(camera)
    navigation.bindGizmosToActiveView()
    state.lastAxisGizmoSignature = ''
  }

  /** Swaps the camera kind when the preset needs the other one, keeping the size of what is seen. */
  function matchCameraTypeToView(preset: ViewKey) {
    const fixed = axisAlignedViews.has(preset)
    if (fixed && session.views.activeCamera !== orthographicCamera) showParallel()
    if (!fixed && session.views.activeCamera !== perspectiveCamera) showPerspective()
  }

  function showParallel() {
    const distance = perspectiveCamera.position.distanceTo(orbitControls.target)
    const height = visibleHeightAtDistance(
      Math.max(distance, orbitControls.minDistance, 1e-6),
      perspectiveCamera.fov,
      perspectiveCamera.zoom,
    )
    orthographicCamera.position.copy(perspectiveCamera.position)
    orthographicCamera.quaternion.copy(perspectiveCamera.quaternion)
    orthographicCamera.up.copy(perspectiveCamera.up)
    orthographicCamera.near = perspectiveCamera.near
    orthographicCamera.far = perspectiveCamera.far
    setOrthographicVisibleHeight(orthographicCamera, height ?? 2, viewportAspect())
    setActiveCamera(orthographicCamera)
  }

  function showPerspective() {
    const height = orthographicVisibleHeight(orthographicCamera) ?? 2
    const { target, minDistance } = orbitControls
    const distance = Math.max(distanceForHeight(height, perspectiveCamera), minDistance, 1e-6)
    placeFreeCamera(perspectiveCamera, target, orthographicCamera.position, distance)
    perspectiveCamera.near = orthographicCamera.near
    perspectiveCamera.far = orthographicCamera.far
    setActiveCamera(perspectiveCamera)
  }

  /** Runs without a preset on every change of the tool: then only the fingers' part changes, and the camera stays. */
  function applyViewPreset(
    preset?: ViewKey,
    { recoverOrbitInput = false }: { recoverOrbitInput?: boolean } = {},
  ) {
    const { view } = viewControlMapping(preset ?? session.views.singleViewPreset)
    const changed = views.showPreset(view)
    if (preset) applyPresetCamera(view)
    applyMapping(view)
    routeOrbitInputForTool({ recoverOrbitInput })
    if (!changed) return
    display.refreshDisplayModeOverrides()
    notices.tell('viewsChanged')
  }

  function applyPresetCamera(preset: ViewKey) {
    matchCameraTypeToView(preset)
    const { direction, up } = viewDirections[preset]
    state.fixedViewDirection.copy(direction)
    state.fixedViewUp.copy(up)
    session.views.activeCamera.up.copy(up)
    setOrbitControlsUpAxis(orbitControls, up)
  }

  function applyMapping(view: ViewKey) {
    const mapping = viewControlMapping(view, { drawing: isPickTool(session.shell.runningTool) })
    orbitControls.enableDamping = mapping.enableDamping
    orbitControls.enableRotate = mapping.enableRotate
    orbitControls.enablePan = true
    orbitControls.enableZoom = true
    setOneFingerAction(orbitControls, mapping.oneFingerAction)
  }

  /** Damping or a stray rotation must never tilt a view along an axis; pans and zooms carry over. */
  function keepFixedViewAligned() {
    if (!axisAlignedViews.has(session.views.singleViewPreset) || state.fixedViewDirection.lengthSq() < 0.99)
      return
    aimCameraAlongDirection(
      session.views.activeCamera,
      orbitControls.target,
      state.fixedViewDirection,
      state.fixedViewUp,
      orbitControls.minDistance,
    )
  }

  function stopMainOrbitMotion() {
    stopOrbitMotion(orbitControls)
  }

  function canEnableMainOrbitControls(): boolean {
    return (
      !isRebinding &&
      !session.display.gizmoIsDragged &&
      !session.views.quadViewActive &&
      ui.markupTextDialog.classList.contains('hidden') &&
      session.shell.toolMode !== 'zoom-window'
    )
  }

  /** While a tool takes points the markup layer covers the canvas, so the controls must listen there. */
  function routeOrbitInputForTool({ recoverOrbitInput = false }: { recoverOrbitInput?: boolean } = {}) {
    const tool = session.shell.runningTool
    const picking = isPickTool(tool)
    rebindOrbitControls(picking ? ui.markupLayer : ui.canvas, recoverOrbitInput)
    orbitControls.enabled = canEnableMainOrbitControls()
    if (picking)
      setOneFingerAction(orbitControls, pickToolNavigationMode(tool, session.views.singleViewPreset))
  }

  /**
   * Moves the controls to another element, or frees them from lost pointers. They stay off until the event that is being
   * handled is over, or its later listeners would start a gesture on them.
   */
  function rebindOrbitControls(element: HTMLElement | SVGElement, recoverPointers: boolean) {
    orbitRebindGeneration += 1
    isRebinding = orbitControls.domElement !== element || recoverPointers
    if (!isRebinding) return
    const generation = orbitRebindGeneration
    queueMicrotask(() => {
      if (generation !== orbitRebindGeneration) return
      resetOrbitPointerState(orbitControls)
      orbitControls.connect(element)
      resetOrbitPointerState(orbitControls)
      requestAnimationFrame(() => {
        if (generation !== orbitRebindGeneration) return
        isRebinding = false
        orbitControls.enabled = canEnableMainOrbitControls()
        orbitControls.update()
      })
    })
  }

  return {
    createMainControls,
    stepOrbit,
    viewportAspect,
    resizeMainCameras,
    applyViewPreset,
    keepFixedViewAligned,
    stopMainOrbitMotion,
    canEnableMainOrbitControls,
    setActiveCamera,
    routeOrbitInputForTool,
  } satisfies Module
}
