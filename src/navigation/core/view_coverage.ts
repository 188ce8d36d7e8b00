import { type Camera, Vector3 } from 'three'
import { isInParts, type PicturePart, wholePicture } from '../../base/view/picture_parts.ts'

export interface ViewCoverage {
  /** Share of the points that are in the free parts of the picture. */
  readonly inPicture: number
  /** The longer side of what is in the picture, as a share of the picture's width or height. */
  readonly filled: number
}

/** How many of these points a camera shows in the free parts of its picture, and how large. Its matrices must be up to date. */
export function viewCoverage(
  camera: Camera,
  points: Iterable<Vector3>,
  parts: readonly PicturePart[] = wholePicture,
): ViewCoverage {
  const place = new Vector3()
  let [count, inside] = [0, 0]
  let [left, right, bottom, top] = [1, -1, 1, -1]
  for (const point of points) {
    count += 1
    place.copy(point).applyMatrix4(camera.matrixWorldInverse)
    if (place.z >= 0) continue
    place.applyMatrix4(camera.projectionMatrix)
    if (!isInParts(place, parts)) continue
    inside += 1
    left = Math.min(left, place.x)
    right = Math.max(right, place.x)
    bottom = Math.min(bottom, place.y)
    top = Math.max(top, place.y)
  }
  return { inPicture: inside / Math.max(count, 1), filled: Math.max(right - left, top - bottom, 0) / 2 }
}
