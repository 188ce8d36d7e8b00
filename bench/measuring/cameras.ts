import type { Page } from 'playwright-core'
import { type Camera, Matrix4, type Object3D, Vector3, type WebGLRenderer } from 'three'
import type { Point3 } from '../../src/base/geometry/points.ts'
import type { Point } from '../../tests/support/page_driver.ts'

/**
 * The cameras of the last frames, by the part of the canvas that each drew: left, bottom, width and height; and all that was to be
 * drawn.
 */
export type WatchedWindow = Window & { drawnCameras: Map<string, Camera>; drawnScenes: Set<Object3D> }

/**
 * The rendering library tells its developer tools of each renderer. Install before the page loads. Nothing is drawn then: without a
 * graphics card that takes most of the time, and nobody looks.
 */
export function watchCameras(page: Page) {
  return page.addInitScript(() => {
    const drawnCameras: WatchedWindow['drawnCameras'] = new Map()
    const drawnScenes: WatchedWindow['drawnScenes'] = new Set()
    const tools = new EventTarget()
    Object.assign(window, { drawnCameras, drawnScenes, __THREE_DEVTOOLS__: tools })
    tools.addEventListener('observe', (event) => {
      const renderer = (event as CustomEvent).detail as WebGLRenderer
      if (!('render' in renderer)) return
      renderer.render = (scene, camera) => {
        drawnScenes.add(scene)
        renderer.getViewport({
          copy: ({ x, y, z, w }: { x: number; y: number; z: number; w: number }) => {
            const area = `${x} ${y} ${z} ${w}`
            // The last comes last: a view may have had another size before.
            drawnCameras.delete(area)
            drawnCameras.set(area, camera)
          },
        } as never)
      }
    })
  })
}

export interface Area {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface ShownPoint extends Point {
  /** Where the look at it begins. */
  readonly from: Point3
}

/** Where the points of the model show on the screen: in the single view, or in that of the four which fills the area. */
export async function readProjection(page: Page, area: Area): Promise<(point: Point3) => ShownPoint> {
  const { matrix, view } = await page.evaluate(({ x, y, width, height }) => {
    const canvas = document.getElementById('canvas')!.getBoundingClientRect()
    const middle = { x: x + width / 2 - canvas.left, y: canvas.bottom - y - height / 2 }
    const drawn = [...(window as never as WatchedWindow).drawnCameras].map(([key, camera]) => {
      const [left, bottom, width, height] = key.split(' ').map(Number) as [number, number, number, number]
      return { camera, left, bottom, width, height }
    })
    const isAbout = (drawnWidth: number) => Math.abs(drawnWidth - width) < 0.2 * width
    const { camera, ...shown } = drawn
      .reverse()
      .find(
        ({ left, bottom, width, height }) =>
          isAbout(width) &&
          middle.x > left &&
          middle.x < left + width &&
          middle.y > bottom &&
          middle.y < bottom + height,
      )!
    camera.updateMatrixWorld()
    return {
      matrix: [camera.projectionMatrix.elements, camera.matrixWorldInverse.elements],
      view: {
        x: canvas.left + shown.left,
        y: canvas.bottom - shown.bottom - shown.height,
        width: shown.width,
        height: shown.height,
      },
    }
  }, area)
  const [projection, toCamera] = matrix.map((elements) => new Matrix4().fromArray(elements)) as [
    Matrix4,
    Matrix4,
  ]
  const fromView = projection.clone().multiply(toCamera).invert()
  return (point) => {
    const { x, y } = new Vector3(...point).applyMatrix4(toCamera).applyMatrix4(projection)
    return {
      x: view.x + ((x + 1) / 2) * view.width,
      y: view.y + ((1 - y) / 2) * view.height,
      from: new Vector3(x, y, -1).applyMatrix4(fromView).toArray(),
    }
  }
}
