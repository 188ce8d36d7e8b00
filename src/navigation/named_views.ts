/*
 * Turns the camera of the single view or of one of the four into a named view record, and places
 * the main camera as such a record says. Both ways pass through normalizeNamedView, so saved and
 * applied views have the same form. Applying first leaves the quad view and stops the orbit
 * motion, then sets a preset, then places the camera over it, and measures what is visible after
 * that. Reading the views of the file is left to createFileNamedViews.
 */
import { OrthographicCamera, Vector3 } from 'three'
import { randomId } from '../base/storage/random_id.ts'
import { orthographicVisibleHeight, setOrthographicVisibleHeight } from '../base/view/camera_math.ts'
import { normalizeDisplayMode } from '../base/view/display_modes.ts'
import { hasViewDirection, type NamedViewRecord, normalizeNamedView } from '../base/view/named_view_record.ts'
import { worldUp } from '../base/view/view_directions.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import { setOrbitControlsUpAxis } from '../views/orbit_internals.ts'
import type { App, Module } from './app.ts'
import { planOf, standUpright } from './core/view_math.ts'
import { createFileNamedViews } from './file_named_views.ts'
import type { createMainView } from './main_view.ts'
import type { Uncovering } from './uncovering.ts'

/** Cameras with a name: those of the file, and those that the user saves for this viewing. */
export function createNamedViews(
  app: App,
  mainView: ReturnType<typeof createMainView>,
  { keepUncovered, isFocusUncovered }: Uncovering,
) {
  const { session, display, shell, navigation, notices } = app
  const state = session.navigation
  // Taken once, so these have to stay the same objects for the life of the module. The active
  // camera does change, and is read from the session at each call.
  const { perspectiveCamera, orthographicCamera, orbitControls } = session.views

  /** The single view, or one of the four. */
  function lookInto(view: ViewKey | '') {
    const { quadViewCameras, quadViewControls } = session.views,
      { quadViewStates } = state
    if (!view) {
      const { displayMode } = session.shell.displaySettings
      return {
        camera: session.views.activeCamera,
        controls: orbitControls,
        aspect: mainView.viewportAspect(),
        displayMode,
      }
    }
    // The aspect is that of the cell, not of the viewport: a cell of 200 by 300 gives 2 / 3.
    const { width, height } = quadViewStates[view]
    return {
      camera: quadViewCameras[view],
      controls: quadViewControls[view],
      aspect: width / height,
      displayMode: session.views.quadViewDisplayModes[view],
    }
  }

  // Without a view it takes the active one of the four while they show, otherwise the single view.
  // An empty id gets a fresh random one; a given id is kept.
  function currentCameraAsNamedView(
    name = '当前视图',
    id = '',
    view: ViewKey | '' = session.views.quadViewActive ? session.views.activeQuadView : '',
  ): NamedViewRecord {
    const { camera, controls, aspect, displayMode } = lookInto(view)
    // A parallel camera has no field of view, so the record then takes that of the perspective
    // camera.
    const isParallel = camera instanceof OrthographicCamera
    return normalizeNamedView({
      id: id || randomId('view'),
      name,
      source: 'session',
      projection: isParallel ? 'orthographic' : 'perspective',
      position: camera.position.toArray(),
      target: controls.target.toArray(),
      up: camera.up.toArray(),
      fov: (isParallel ? perspectiveCamera : camera).fov,
      orthographicVisibleHeight: orthographicVisibleHeight(camera),
      aspect,
      isFocusUncovered: isFocusUncovered(view || 'single'),
      displayMode: normalizeDisplayMode(displayMode),
    })
  }

  // Returns false, with nothing changed, when no model is open or the view has no direction to
  // look in. Without announce the toast is left out, and without applyMode the display mode stays
  // as it is.
  function applyNamedView(
    record: NamedViewRecord,
    { announce = true, applyMode = true }: { announce?: boolean; applyMode?: boolean } = {},
  ): boolean {
    const view = normalizeNamedView(record)
    if (!session.opened.currentModel || !hasViewDirection(view)) return false
    if (session.views.quadViewActive) navigation.setQuadViewEnabled(false)
    mainView.stopMainOrbitMotion()
    const plan = planOf(view)
    // Has to come before placeCamera: a view that is no plan gets the iso preset, which makes the
    // perspective camera active, and a parallel one would lose its camera if the order were turned
    // round.
    mainView.applyViewPreset(plan?.preset ?? 'iso')
    placeCamera(view, plan?.up)
    if (view.isFocusUncovered) keepUncovered('single')
    // The tools go by these bounds: with a slab of 10 units showing out of a site of 5000, the
    // size is that of the slab.
    display.setWorkingBounds(display.currentVisibleBounds())
    navigation.updateCameraClipRange()
    if (applyMode && view.displayMode)
      display.changeSettings({ displayMode: normalizeDisplayMode(view.displayMode) }, { forThisModel: true })
    notices.tell('viewsChanged')
    if (announce) shell.showToast(`已切换到命名视图：${view.name}`)
    return true
  }

  /** A plan, which has its own up on the screen, stays on its axis; every other view turns freely, also a parallel one. */
  function placeCamera(view: NamedViewRecord, planUp?: Vector3) {
    const isParallel = view.projection === 'orthographic'
    const camera = isParallel ? orthographicCamera : perspectiveCamera
    const target = new Vector3(...view.target)
    const position = new Vector3(...view.position)
    // The phone may be held upright now: what was in sight at the sides stays there.
    const shrinking = Math.max(1, view.aspect / mainView.viewportAspect())
    // A view of aspect 2 in a viewport of 0.5 gives a factor of 4: a height of 40 becomes 160,
    // which is 80 wide as before. The factor never falls below 1, so a wider viewport cuts nothing
    // off the height.
    if (isParallel) {
      const height = (view.orthographicVisibleHeight ?? 2) * shrinking
      setOrthographicVisibleHeight(camera, height, mainView.viewportAspect())
    } else {
      // A zoom left over from before would narrow what the field of view shows.
      Object.assign(perspectiveCamera, { fov: view.fov, zoom: 1 })
      // Backs away along the line of sight, from 50 to 200 units at a factor of 4, so the
      // direction stays the same.
      position.sub(target).multiplyScalar(shrinking).add(target)
    }
    // A zero vector stays zero when normalized and any other gets length 1, so the test against
    // 0.5 below finds a missing up and puts the world's in its place.
    const up = new Vector3(...view.up).normalize()
    const placed = planUp
      ? { position, up: planUp }
      : standUpright(position, target, up.lengthSq() < 0.5 ? worldUp : up)
    orbitControls.target.copy(target)
    camera.position.copy(placed.position)
    camera.up.copy(placed.up)
    state.fixedViewUp.copy(placed.up)
    mainView.setActiveCamera(camera)
    // Works from the position and the up set above, so both must be there first.
    camera.lookAt(target)
    camera.updateMatrixWorld()
    // OrbitControls derives its turning axis from the camera's up when it is constructed. A
    // changed up has to be handed over before update(), or the controls would go on turning around
    // the old axis.
    setOrbitControlsUpAxis(orbitControls, camera.up)
    orbitControls.update()
    mainView.keepFixedViewAligned()
  }

  return {
    readFileNamedViews: createFileNamedViews(app),
    currentCameraAsNamedView,
    applyNamedView,
  } satisfies Module
}

export type NamedViews = ReturnType<typeof createNamedViews>
