import type { Matrix4 } from 'three'
import type { ViewCamera } from '../../views/records.ts'

/** What decides where things stand in a picture: its size, and the camera's place and lens. */
export interface ShownView {
  readonly width: number
  readonly height: number
  readonly near: number
  readonly far: number
  readonly matrixWorld: Matrix4
  readonly projectionMatrix: Matrix4
}

/**
 * A picture that is off by less, in pixels, is the same picture. The view's controls place the camera anew on every frame and
 * get other last digits each time: compared exactly, some views would never come to rest.
 */
const stillPx = 0.05

export function describeView(
  camera: ViewCamera,
  { width, height }: { width: number; height: number },
): ShownView {
  camera.updateMatrixWorld()
  const { near, far, matrixWorld, projectionMatrix } = camera
  return {
    width,
    height,
    near,
    far,
    matrixWorld: matrixWorld.clone(),
    projectionMatrix: projectionMatrix.clone(),
  }
}

export function isSameView(one: ShownView, other: ShownView): boolean {
  return (
    one.width === other.width &&
    one.height === other.height &&
    one.projectionMatrix.equals(other.projectionMatrix) &&
    pixelsBetween(one, other) < stillPx
  )
}

/** How far apart two cameras of the same lens show whatever lies between their near and far planes, at most. */
function pixelsBetween(
  { height, near, far, matrixWorld, projectionMatrix }: ShownView,
  other: ShownView,
): number {
  const [from, to] = [matrixWorld.elements, other.matrixWorld.elements]
  const difference = (first: number, end: number) => {
    let sum = 0
    for (let i = first; i < end; i++) sum += (from[i]! - to[i]!) ** 2
    return Math.sqrt(sum)
  }
  const [turn, shift] = [difference(0, 12), difference(12, 15)]
  const isPerspective = projectionMatrix.elements[15] === 0
  const pixelsPerUnit = (height / 2) * projectionMatrix.elements[5]!
  return pixelsPerUnit * (isPerspective ? turn + shift / near : turn * far + shift)
}
