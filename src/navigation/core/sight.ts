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
import { boxCorners } from '../../base/geometry/box_corners.ts'
import { segmentPartInside } from '../../base/geometry/segment_part.ts'
import { vertexAt } from '../../base/model/drawn_geometry.ts'
import type { ShownThing } from '../../display/records.ts'

/** Whether anything lies in the picture. The camera's matrices must be up to date. */
export function isAnythingInSight(camera: Camera, things: Iterable<ShownThing>): boolean {
  const toPicture = pictureOf(camera)
  const sides = sidesOf(toPicture)
  for (const { box, object } of things) {
    if (sides.intersectsBox(box) && (!isLine(object) || crosses(object, toPicture))) return true
  }
  return false
}

export function isWholeInSight(camera: Camera, box: Box3): boolean {
  const sides = sidesOf(pictureOf(camera))
  return boxCorners(box).every((corner) => sides.containsPoint(corner))
}

const pictureOf = ({ projectionMatrix, matrixWorldInverse }: Camera) =>
  new Matrix4().multiplyMatrices(projectionMatrix, matrixWorldInverse)

/** Near and far planes follow the model only with the next frame. */
function sidesOf(toPicture: Matrix4): Frustum {
  const frustum = new Frustum().setFromProjectionMatrix(toPicture)
  for (const plane of frustum.planes.slice(4)) plane.set(new Vector3(), 1)
  return frustum
}

function isLine(object: Object3D | null): object is Line {
  return (object as Line | null)?.isLine === true
}

/** The frame around a drawing has a box as large as the drawing, and shows nothing in the middle of it. */
function crosses(line: Line, toPicture: Matrix4): boolean {
  const positions = line.geometry.getAttribute('position') as BufferAttribute | undefined
  const { index } = line.geometry
  const count = index?.count ?? positions?.count ?? 0
  if (!positions || count < 2) return true
  const matrix = toPicture.clone().multiply(line.matrixWorld)
  const pointAt = (number: number) => {
    const vertex = vertexAt(line.geometry, number)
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
  const limits = [
    [from.w + from.x, to.w + to.x],
    [from.w - from.x, to.w - to.x],
    [from.w + from.y, to.w + to.y],
    [from.w - from.y, to.w - to.y],
  ] as const
  return segmentPartInside(limits) !== null
}
