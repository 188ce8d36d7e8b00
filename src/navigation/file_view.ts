import { type Box3, type Mesh, PerspectiveCamera, Vector3 } from 'three'
import { boxCorners } from '../base/geometry/box_corners.ts'
import type { ViewportRecord, ViewRecord } from '../base/model/decoded_document.ts'
import { drawnRange, vertexAt, worldVertex } from '../base/model/drawn_geometry.ts'
import { tablesOf } from '../base/model/model_tables.ts'
import type { ObjectSearchRecord } from '../base/model/object_search_record.ts'
import { standardFov } from '../base/view/camera_math.ts'
import { viewDirections, worldUp } from '../base/view/view_directions.ts'
import { viewKeyOfName } from '../base/view/view_keys.ts'
import { diagonalOf } from '../display/scene_bounds.ts'
import type { App, Module } from './app.ts'
import { viewCoverage } from './core/view_coverage.ts'
import { fileLensAngleToFov, standUpright, toPoint, viewFromTwoPoints } from './core/view_math.ts'
import type { FramedViews } from './framed_views.ts'
import type { FreeView } from './free_view.ts'
import type { createMainView } from './main_view.ts'

/** A picture with less of the model than this cuts it off. */
const enoughInPicture = 0.98
/** An object at least so large beside the whole model is never cut off for the sake of many small ones. */
const largePart = 0.5
/** Of an object with more, some stand for the others. */
const mostPoints = 5000
/** A model smaller than this share of the picture is lost in it. */
const enoughFilled = 0.6

/** What is thinner than this share of its length is flat. */
const flatShare = 0.01
/** Sine of the angle to its sheet below which a flat drawing is seen as a line. */
const edgeOnSlope = 0.15

/** The view with which a file was saved. */
export function createFileView(
  { session, display, opened, navigation }: App,
  mainView: ReturnType<typeof createMainView>,
  freeView: FreeView,
  { noteFraming }: FramedViews,
) {
  const state = session.views
  const { perspectiveCamera, orbitControls } = state

  /**
   * The file's camera belongs to a wide screen, and to people who may have left it looking at a detail or past everything.
   * Where it does not show the model well on this screen, the model fills the view from the same side.
   */
  function applyFilePerspectiveView(): boolean {
    resetLens()
    const { views = [] } = tablesOf(session.opened.currentModel)
    const viewport = perspectiveViewOf(views)?.viewport
    const line = viewFromTwoPoints(viewport?.cameraLocation, viewport?.targetPoint)
    if (!viewport || !line) return false
    const location = levelLocation(line, toPoint(viewport.cameraUp) ?? worldUp)

    mainView.stopMainOrbitMotion()
    mainView.applyViewPreset('iso')
    const box = display.currentVisibleBounds()
    const shown = session.opened.objectRecords.filter(
      (record) => record.box.intersectsBox(box) && opened.isVisibleInModel(record.object),
    )
    const show = () => showFrom(location, line.target, viewport, box, shown)
    show()
    noteFraming('single', show)
    display.setWorkingBounds(box)
    return true
  }

  /** The former model may have been left with a lens of its own. */
  function resetLens() {
    Object.assign(perspectiveCamera, { fov: standardFov, zoom: 1 })
    perspectiveCamera.updateProjectionMatrix()
  }

  function showFrom(
    location: Vector3,
    target: Vector3,
    viewport: ViewportRecord,
    box: Box3,
    shown: readonly ObjectSearchRecord[],
  ) {
    resetLens()
    const camera = new PerspectiveCamera(fovOf(viewport), perspectiveCamera.aspect)
    camera.up.copy(worldUp)
    camera.position.copy(location)
    camera.lookAt(target)
    const side = location.clone().sub(target)
    const isEdgeOn = isSeenEdgeOn(box, side)
    if (!box.isEmpty() && (isEdgeOn || !showsWell(camera, box, shown))) {
      // From below, a model is hidden by the ground it stands on.
      navigation.frameCameraToBox(box, side.z > 0 && !isEdgeOn ? side : viewDirections.iso.direction)
      return
    }
    perspectiveCamera.fov = camera.fov
    perspectiveCamera.updateProjectionMatrix()
    perspectiveCamera.position.copy(location)
    perspectiveCamera.up.copy(worldUp)
    orbitControls.target.copy(target)
    orbitControls.update()
    navigation.updateCameraClipRange()
  }

  function fovOf({ cameraAngle }: ViewportRecord): number {
    const { fov, aspect, zoom } = perspectiveCamera
    return cameraAngle > 0 && Number.isFinite(cameraAngle)
      ? fileLensAngleToFov(cameraAngle, aspect, zoom)
      : fov
  }

  function showsWell(
    camera: PerspectiveCamera,
    everything: Box3,
    shown: readonly ObjectSearchRecord[],
  ): boolean {
    const boxes = shown.length > 0 ? shown.map(({ box }) => box) : [everything]
    const parts = freeView.freeViewParts('single')
    camera.updateMatrixWorld()
    const { inPicture, filled } = viewCoverage(camera, cornersOf(boxes), parts)
    if (inPicture < enoughInPicture || filled < enoughFilled) return false
    const large = shown.filter(({ box }) => diagonalOf(box) >= largePart * diagonalOf(everything))
    return large.every(
      ({ object }) => viewCoverage(camera, drawnPoints(object as Mesh), parts).inPicture >= enoughInPicture,
    )
  }

  return { applyFilePerspectiveView } satisfies Module
}

/** A flat drawing that somebody left looking along its sheet would be no more than a line. */
function isSeenEdgeOn(box: Box3, side: Vector3): boolean {
  const size = box.getSize(new Vector3()).toArray()
  const [thickness, length] = [Math.min(...size), Math.max(...size)]
  const slope = Math.abs(side.clone().normalize().toArray()[size.indexOf(thickness)]!)
  return thickness < flatShare * length && slope < edgeOnSlope
}

function perspectiveViewOf(views: readonly ViewRecord[]): ViewRecord | undefined {
  const inPerspective = views.filter(({ viewport }) => viewport.isPerspectiveProjection)
  return inPerspective.find(({ name }) => viewKeyOfName(name) === 'iso') ?? inPerspective[0]
}

/**
 * The view turns about the world's up. Of a camera that was turned past straight down it would show the picture on its head, so
 * it looks from the other side.
 */
function levelLocation(
  { location, target }: { location: Vector3; target: Vector3 },
  up: Readonly<Vector3>,
): Vector3 {
  const otherSide = new Vector3(2 * target.x - location.x, 2 * target.y - location.y, location.z)
  return standUpright(up.z < 0 ? otherSide : location, target, up).position
}

function* cornersOf(boxes: readonly Box3[]): Generator<Vector3> {
  for (const box of boxes) yield* boxCorners(box)
}

/** The corners of a large object's box may lie far from anything that it draws. Each time the same vector. */
function* drawnPoints(object: Mesh): Generator<Vector3> {
  const { start, end } = drawnRange(object.geometry)
  const step = Math.ceil((end - start) / mostPoints)
  const point = new Vector3()
  for (let at = start; at < end; at += step) yield worldVertex(object, vertexAt(object.geometry, at), point)
}
