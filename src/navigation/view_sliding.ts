import { PerspectiveCamera, Vector3 } from 'three'
import { boxCorners } from '../base/geometry/box_corners.ts'
import { slideOfCamera } from '../base/view/camera_math.ts'
import { type PicturePart, wayIntoParts, wholePicture } from '../base/view/picture_parts.ts'
import type { ViewCamera } from '../views/records.ts'
import type { App, Module } from './app.ts'
import type { FramedViews } from './framed_views.ts'
import type { FreeView } from './free_view.ts'
import type { createMainView } from './main_view.ts'

/** What is nearer to a bar than this, in pixels, a finger misses. */
const fingerPx = 24

/** In perspective near points move farther than those behind them: each step comes closer. */
const mostSteps = 6

/** How much smaller the picture became for a panel, and which way it went, on a picture of 2 by 2. */
interface Retreat {
  /** What had been framed before: with anything else in the view, there is nothing to take back. */
  readonly framing: ReturnType<FramedViews['framingOf']>
  readonly worksOn: () => Things
  readonly shrink: number
  readonly x: number
  readonly y: number
}

/** World points around what shall be seen together. */
type Things = readonly Readonly<Vector3>[]

/** A panel must not lie on what it is there for. The view makes room, without turning. */
export function createViewSliding(
  { ui, session, display, navigation }: App,
  mainView: ReturnType<typeof createMainView>,
  freeView: FreeView,
  { framingOf, isAsFramed, fitAgain, isPanelOpen }: FramedViews,
) {
  const { orbitControls } = session.views
  let retreat: Retreat | null = null
  let viewportWidth = 0

  function slideIntoFreeView(points: Things): boolean {
    // There the gizmo's panel lies over the row in which nobody works.
    if (session.views.quadViewActive) return true
    const camera = session.views.activeCamera
    const parts = freeView.freeViewParts('single')
    const start = camera.position.clone()
    const middle = points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length)
    for (let step = 0; step < mostSteps; step++) {
      const thing = placeInPicture(points, camera)
      const way = thing && wayIntoParts(thing, parts)
      if (!way) {
        moveBy(start.sub(camera.position), camera)
        return false
      }
      if (Math.hypot(way.x, way.y) < 1e-3) break
      mainView.stopMainOrbitMotion()
      moveBy(slideOfCamera(camera, middle, way), camera)
    }
    if (!start.equals(camera.position)) navigation.updateCameraClipRange()
    return true
  }

  /**
   * Who sees all of the model goes on seeing it, and what the panel works on with it; who sees all of that, sees that. Else the panel
   * leaves what the middle of the picture shows of something larger. A panel that works on nothing of its own, as that of the layers,
   * leaves what was selected.
   */
  function makeRoomForPanel(worksOn: () => Things = () => []) {
    if (retreat || session.views.quadViewActive || !session.opened.currentModel) return
    const [first, ...others] = freeView.freeViewParts('single')
    const room = others.reduce((best, part) => (areaOf(part) > areaOf(best) ? part : best), first!)
    const { activeCamera: camera } = session.views
    const model = boxCorners(display.currentVisibleBounds())
    const isWhole = (points: Things) => {
      const place = points.length > 0 && placeInPicture(points, camera, 0)
      return place && Math.max(-place.left, place.right, -place.bottom, place.top) <= 1
    }
    const detail = worksOn().length > 0 ? worksOn : inFocus
    const seen = isWhole(model) ? () => [...model, ...worksOn()] : isWhole(detail()) ? detail : null
    const before = seen && placeInPicture(seen(), camera)
    const shrink = before
      ? Math.max(1, (1.01 * widthOf(before)) / widthOf(room), (1.01 * heightOf(before)) / heightOf(room))
      : 1
    const framing = framingOf('single')
    zoomOut(shrink)
    // Handles are as large as before, and may leave no room for all of the rest.
    const wayOf = (points: Things) => {
      const place = points.length > 0 && placeInPicture(points, camera)
      return place ? wayIntoParts(place, [room]) : null
    }
    const way = seen && (wayOf(seen()) ?? wayOf(worksOn()))
    const thing = (before && placeInPicture(seen!(), camera)) ?? wholePicture[0]!
    retreat = { framing, worksOn, shrink, ...(way ?? wayIntoParts(noLarger(thing, room), [room])!) }
    slide(retreat)
    navigation.updateCameraClipRange()
  }

  function inFocus(): Things {
    const box = navigation.focusTargetBox()
    return box && !box.isEmpty() ? boxCorners(box) : []
  }

  function takeRoomBack() {
    if (isPanelOpen()) return
    endRetreat()
    if (session.views.quadViewActive || !session.opened.currentModel) return
    if (framingOf('single')?.awaitsRoom && isAsFramed('single')) fitAgain('single')
  }

  function endRetreat() {
    const last = retreat
    retreat = null
    if (!last || last.framing !== framingOf('single') || session.views.quadViewActive) return
    slide({ x: -last.x, y: -last.y })
    zoomOut(1 / last.shrink)
    navigation.updateCameraClipRange()
  }

  /**
   * A phone that is turned shows all of what was framed, beside the bars and an open panel. A keyboard that takes half the height cuts
   * off instead.
   */
  function followViewport(width: number, height: number) {
    const isTurned = width !== viewportWidth
    viewportWidth = width
    const former = isTurned ? retreat : null
    if (former) endRetreat()
    const fits = isTurned && session.opened.currentModel !== null && isAsFramed('single')
    mainView.resizeMainCameras(width / height)
    if (fits) fitAgain('single')
    else if (former) makeRoomForPanel(former.worksOn)
  }

  function zoomOut(factor: number) {
    const { activeCamera: camera } = session.views
    mainView.stopMainOrbitMotion()
    if (camera instanceof PerspectiveCamera) {
      camera.position.sub(orbitControls.target).multiplyScalar(factor).add(orbitControls.target)
    } else {
      camera.zoom /= factor
      camera.updateProjectionMatrix()
    }
    camera.updateMatrixWorld()
  }

  function slide(way: { readonly x: number; readonly y: number }) {
    const { activeCamera: camera } = session.views
    moveBy(slideOfCamera(camera, orbitControls.target, way), camera)
  }

  function moveBy(way: Vector3, camera: ViewCamera) {
    camera.position.add(way)
    orbitControls.target.add(way)
    camera.updateMatrixWorld()
  }

  /** With room for a finger around it; null when a part lies behind the camera. */
  function placeInPicture(points: Things, camera: ViewCamera, aroundPx = fingerPx): PicturePart | null {
    camera.updateMatrixWorld()
    const inView = points.map((point) => point.clone().applyMatrix4(camera.matrixWorldInverse))
    if (inView.some(({ z }) => z >= 0)) return null
    const places = inView.map((point) => point.applyMatrix4(camera.projectionMatrix))
    const [across, upward] = [places.map(({ x }) => x), places.map(({ y }) => y)]
    const [besides, above] = [(2 * aroundPx) / ui.canvas.clientWidth, (2 * aroundPx) / ui.canvas.clientHeight]
    return {
      left: Math.min(...across) - besides,
      right: Math.max(...across) + besides,
      bottom: Math.min(...upward) - above,
      top: Math.max(...upward) + above,
    }
  }

  return { slideIntoFreeView, makeRoomForPanel, takeRoomBack, followViewport } satisfies Module
}

const widthOf = ({ left, right }: PicturePart) => right - left
const heightOf = ({ bottom, top }: PicturePart) => top - bottom
const areaOf = (part: PicturePart) => widthOf(part) * heightOf(part)

/** The middle of a thing that has no room. */
function noLarger(thing: PicturePart, room: PicturePart): PicturePart {
  const besides = Math.max(0, widthOf(thing) - 0.999 * widthOf(room)) / 2
  const above = Math.max(0, heightOf(thing) - 0.999 * heightOf(room)) / 2
  return {
    left: thing.left + besides,
    right: thing.right - besides,
    bottom: thing.bottom + above,
    top: thing.top - above,
  }
}
