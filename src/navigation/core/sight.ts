import {
  type Box3,
  type BufferAttribute,
  type Camera,
  Frustum,
  type Line,
  Matrix4,
  type Object3D,
  Vector3,
  Vector4,
} from 'three'
import type { PicturePart } from './picture_parts.ts'

/** Something of the model that is switched on. */
export interface ShownThing {
  readonly box: Box3
  readonly object: Object3D | null
}

/** Whether anything can be seen in the free parts of a picture. The camera's matrices must be up to date. */
export function isAnythingInSight(
  camera: Camera,
  parts: readonly PicturePart[],
  things: Iterable<ShownThing>,
): boolean {
  const toPicture = new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse)
  const windows = parts.map((part) => {
    const toPart = spreadPart(part).multiply(toPicture)
    return { toPart, sides: sidesOf(toPart) }
  })
  for (const { box, object } of things) {
    for (const { toPart, sides } of windows) {
      if (sides.intersectsBox(box) && (!isLine(object) || crosses(object, toPart))) return true
    }
  }
  return false
}

/** Makes a whole picture of one part. */
function spreadPart({ left, right, bottom, top }: PicturePart): Matrix4 {
  const [width, height] = [right - left, top - bottom]
  const [x, y] = [-(left + right) / width, -(bottom + top) / height]
  return new Matrix4().set(2 / width, 0, 0, x, 0, 2 / height, 0, y, 0, 0, 1, 0, 0, 0, 0, 1)
}

/** Near and far planes follow the model only with the next frame. */
function sidesOf(toPart: Matrix4): Frustum {
  const frustum = new Frustum().setFromProjectionMatrix(toPart)
  for (const plane of frustum.planes.slice(4)) plane.set(new Vector3(), 1)
  return frustum
}

function isLine(object: Object3D | null): object is Line {
  return (object as Line | null)?.isLine === true
}

/** The frame around a drawing has a box as large as the drawing, and shows nothing in the middle of it. */
function crosses(line: Line, toPart: Matrix4): boolean {
  const positions = line.geometry.getAttribute('position') as BufferAttribute | undefined
  const { index } = line.geometry
  const count = index?.count ?? positions?.count ?? 0
  if (!positions || count < 2) return true
  const matrix = toPart.clone().multiply(line.matrixWorld)
  const pointAt = (number: number) => {
    const vertex = index ? index.getX(number) : number
    return new Vector4(positions.getX(vertex), positions.getY(vertex), positions.getZ(vertex)).applyMatrix4(
      matrix,
    )
  }
  const isPairs = 'isLineSegments' in line
  let from = pointAt(0)
  for (let number = 1; number < count; number++) {
    const to = pointAt(number)
    if ((!isPairs || number % 2 === 1) && isSegmentInPicture(from, to)) return true
    from = to
  }
  return false
}

/** In clip space, where the picture reaches from -w to w. */
function isSegmentInPicture(from: Vector4, to: Vector4): boolean {
  let [start, end] = [0, 1]
  for (const inside of [
    ({ x, w }: Vector4) => w + x,
    ({ x, w }: Vector4) => w - x,
    ({ y, w }: Vector4) => w + y,
    ({ y, w }: Vector4) => w - y,
  ]) {
    const [first, last] = [inside(from), inside(to)]
    if (first < 0 && last < 0) return false
    if (first < 0) start = Math.max(start, first / (first - last))
    if (last < 0) end = Math.min(end, first / (first - last))
  }
  return start <= end
}
