import { Vector3 } from 'three'
import type { App } from '../app.ts'
import { normalizeDisplayMode } from '../display/core/display_modes.ts'
import { orthographicVisibleHeight, setOrthographicVisibleHeight } from './core/camera_math.ts'
import { normalizeNamedView } from './core/named_view_record.ts'
import { randomId } from './core/random_id.ts'
import { numbersOr } from './core/stored_values.ts'
import { worldUp } from './core/view_math.ts'
import type { SetGlobalDisplayMode } from './display_mode_switch.ts'
import type { createMainView } from './main_view.ts'
import { setOrbitControlsUpAxis } from './orbit_internals.ts'
import type { NamedViewRecord } from './records.ts'

interface FileNamedView extends FileViewport {
  name?: string
  viewport?: FileViewport
}

interface FileViewport {
  cameraLocation?: number[]
  targetPoint?: number[]
  cameraUp?: number[]
  /** Half the angle of the lens, in radians. */
  cameraAngle?: number
  isPerspectiveProjection?: boolean
}

/** Cameras with a name: those of the file, and those that the user saves for this viewing. */
export function createNamedViews(
  { session, shell, display, navigation }: App,
  mainView: ReturnType<typeof createMainView>,
  setGlobalDisplayMode: SetGlobalDisplayMode,
) {
  const state = session.navigation
  const { perspectiveCamera, orthographicCamera, orbitControls } = state

  /** Ids count all views of the file, also those that are left out. */
  function readFileNamedViews(): NamedViewRecord[] {
    const views: (FileNamedView | null)[] = session.loading.currentModel?.userData.namedViews ?? []
    return views
      .map((view, index) => normalizeNamedView(recordOfFileView(view ?? {}, index), index))
      .filter(hasDirection)
  }

  function currentCameraAsNamedView(name = '当前视图', id = ''): NamedViewRecord {
    const camera = state.activeCamera
    return normalizeNamedView({
      id: id || randomId('view'),
      name,
      source: 'session',
      projection: camera === orthographicCamera ? 'orthographic' : 'perspective',
      position: camera.position.toArray(),
      target: orbitControls.target.toArray(),
      up: camera.up.toArray(),
      fov: perspectiveCamera.fov,
      orthographicVisibleHeight: orthographicVisibleHeight(camera),
      displayMode: normalizeDisplayMode(session.shell.displaySettings.displayMode),
    })
  }

  function applyNamedView(
    record: NamedViewRecord,
    { announce = true, applyMode = true }: { announce?: boolean; applyMode?: boolean } = {},
  ): boolean {
    const view = normalizeNamedView(record)
    if (!session.loading.currentModel || !hasDirection(view)) return false
    if (state.quadViewActive) navigation.setQuadViewEnabled(false)
    mainView.stopMainOrbitMotion()
    // Every named view turns freely, also a parallel one.
    mainView.applyViewPreset('iso')
    placeCamera(view)
    state.workingBounds.copy(state.primaryBounds.isEmpty() ? state.modelBounds : state.primaryBounds)
    shell.runClipRangePass()
    if (applyMode && view.displayMode) setGlobalDisplayMode(normalizeDisplayMode(view.displayMode))
    navigation.updateSingleViewTitle()
    display.requestRedraw({ markup: true, fullFrame: true })
    if (announce) shell.showToast(`已切换到命名视图：${view.name}`)
    return true
  }

  function placeCamera(view: NamedViewRecord) {
    const isParallel = view.projection === 'orthographic'
    const camera = isParallel ? orthographicCamera : perspectiveCamera
    if (isParallel) {
      orthographicCamera.near = perspectiveCamera.near
      orthographicCamera.far = perspectiveCamera.far
      setOrthographicVisibleHeight(camera, view.orthographicVisibleHeight ?? 2, mainView.viewportAspect())
    } else {
      Object.assign(perspectiveCamera, { fov: view.fov, zoom: 1 })
    }
    orbitControls.target.fromArray(view.target)
    camera.position.fromArray(view.position)
    camera.up.fromArray(view.up).normalize()
    if (camera.up.lengthSq() < 0.5) camera.up.copy(worldUp)
    mainView.setActiveCamera(camera)
    camera.lookAt(orbitControls.target)
    camera.updateMatrixWorld()
    setOrbitControlsUpAxis(orbitControls, camera.up)
    orbitControls.update()
  }

  return { readFileNamedViews, currentCameraAsNamedView, applyNamedView }
}

export type NamedViews = ReturnType<typeof createNamedViews>

function recordOfFileView(view: FileNamedView, index: number): object {
  const viewport = view.viewport ?? view
  const position = pointOr(viewport.cameraLocation, [0, 0, 0])
  const target = pointOr(viewport.targetPoint, [0, 0, 0])
  const distance = new Vector3(...position).distanceTo(new Vector3(...target))
  const angle = viewport.cameraAngle ?? 0
  const hasLens = angle > 0 && Number.isFinite(angle)
  return {
    id: `rhino-view-${index}`,
    name: view.name || `Rhino命名视图 ${index + 1}`,
    source: 'rhino',
    projection: viewport.isPerspectiveProjection === false ? 'orthographic' : 'perspective',
    position,
    target,
    up: pointOr(viewport.cameraUp, [0, 0, 1]),
    fov: hasLens ? (2 * angle * 180) / Math.PI : 45,
    orthographicVisibleHeight: hasLens
      ? Math.max(2 * distance * Math.tan(angle), 1e-6)
      : Math.max(distance, 2),
  }
}

/** A point counts only whole. */
function pointOr(value: unknown, fallback: [number, number, number]): [number, number, number] {
  const point = numbersOr(value, [Number.NaN, Number.NaN, Number.NaN])
  return point.every(Number.isFinite) ? (point as [number, number, number]) : fallback
}

function hasDirection({ position, target }: NamedViewRecord): boolean {
  return new Vector3(...position).distanceToSquared(new Vector3(...target)) > 1e-16
}
