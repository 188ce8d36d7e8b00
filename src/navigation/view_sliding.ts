import { Vector3 } from 'three'
import { slideOfCamera } from '../base/view/camera_math.ts'
import { type PicturePart, wayIntoParts } from '../base/view/picture_parts.ts'
import type { App } from './app.ts'
import type { FreeView } from './free_view.ts'
import type { createMainView } from './main_view.ts'
import type { ViewCamera } from './records.ts'

/** What is nearer to a bar than this, in pixels, a finger misses. */
const fingerPx = 24

/** In perspective near points move farther than those behind them: each step comes closer. */
const mostSteps = 6

/** A panel must not lie on what it is there for. The view makes room, without turning or zooming. */
export function createViewSliding(
  { ui, session, shell }: App,
  mainView: ReturnType<typeof createMainView>,
  freeView: FreeView,
) {
  const { orbitControls } = session.navigation

  function slideIntoFreeView(points: readonly Readonly<Vector3>[]): boolean {
    // A panel hides at most two of four views.
    if (session.navigation.quadViewActive) return true
    const camera = session.navigation.activeCamera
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
    if (!start.equals(camera.position)) shell.runClipRangePass()
    return true
  }

  function moveBy(way: Vector3, camera: ViewCamera) {
    camera.position.add(way)
    orbitControls.target.add(way)
    camera.updateMatrixWorld()
  }

  /** With a finger's room around it; null when a part lies behind the camera. */
  function placeInPicture(points: readonly Readonly<Vector3>[], camera: ViewCamera): PicturePart | null {
    camera.updateMatrixWorld()
    const inView = points.map((point) => point.clone().applyMatrix4(camera.matrixWorldInverse))
    if (inView.some(({ z }) => z >= 0)) return null
    const places = inView.map((point) => point.applyMatrix4(camera.projectionMatrix))
    const [across, upward] = [places.map(({ x }) => x), places.map(({ y }) => y)]
    const [besides, above] = [(2 * fingerPx) / ui.canvas.clientWidth, (2 * fingerPx) / ui.canvas.clientHeight]
    return {
      left: Math.min(...across) - besides,
      right: Math.max(...across) + besides,
      bottom: Math.min(...upward) - above,
      top: Math.max(...upward) + above,
    }
  }

  return { slideIntoFreeView }
}
