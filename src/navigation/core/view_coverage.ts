import { type Box3, type Camera, Vector3 } from 'three'
import { boxCorner } from '../../base/geometry/box_corners.ts'
import { isInParts, type PicturePart, wholePicture } from '../../base/view/picture_parts.ts'

export interface ViewCoverage {
  /** Share of the boxes' corners that are in the free parts of the picture. */
  readonly inPicture: number
  /** The longer side of what is in the picture, as a share of the picture's width or height. */
  readonly filled: number
}

/**
 * How much of what lies in these boxes a camera shows in the free parts of its picture, and how large. The camera's matrices
 * must be up to date.
 */
export function viewCoverage(
  camera: Camera,
  boxes: Iterable<Box3>,
  parts: readonly PicturePart[] = wholePicture,
): ViewCoverage {
  const corner = new Vector3()
  let [corners, inside] = [0, 0]
  let [left, right, bottom, top] = [1, -1, 1, -1]
  for (const box of boxes) {
    for (let i = 0; i < 8; i++) {
      corners += 1
      boxCorner(box, i, corner).applyMatrix4(camera.matrixWorldInverse)
      if (corner.z >= 0) continue
      corner.applyMatrix4(camera.projectionMatrix)
      if (!isInParts(corner, parts)) continue
      inside += 1
      left = Math.min(left, corner.x)
      right = Math.max(right, corner.x)
      bottom = Math.min(bottom, corner.y)
      top = Math.max(top, corner.y)
    }
  }
  return { inPicture: inside / Math.max(corners, 1), filled: Math.max(right - left, top - bottom, 0) / 2 }
}
