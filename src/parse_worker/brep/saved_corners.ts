import type { GeometryPayload, PointTuple } from '../../base/model/decoded_objects.ts'
import { using } from '../reading/core_adapter.ts'
import type { CoreBrep } from '../reading/core_types.ts'

/** Rounding by less than this part of an object's size is never seen in a measure. */
const unseenRounding = 1e-6

/**
 * Files hold the meshes of surfaces in 32-bit numbers: 100 m from the origin of a millimetre model their corners are off by
 * 4 µm, at 1 km by 0.03 mm, and so is every width that is measured between them. The surfaces themselves know their corners
 * exactly; `readCorners` is asked for them, in the file's coordinates, only where the rounding can be seen.
 */
export function restoreSavedCorners(
  { data, userData }: GeometryPayload,
  readCorners: () => readonly PointTuple[],
): void {
  const positions = data.attributes['position']!.array as Float32Array
  const origin = userData!.tavikBrepRenderOrigin
  const size = positions.reduce((largest, value) => Math.max(largest, Math.abs(value)), 0)
  const roundings = origin.map((value) => 2 ** -23 * (Math.abs(value) + size)) as PointTuple
  if (Math.max(...roundings) < unseenRounding * size) return

  const corners = readCorners()
    .map(([x, y, z]): PointTuple => [x - origin[0], y - origin[1], z - origin[2]])
    .sort((one, other) => one[0] - other[0])
  for (let at = 0; at < positions.length; at += 3) {
    const corner = cornerNear(corners, positions.subarray(at, at + 3), roundings)
    if (corner) positions.set(corner, at)
  }
}

export function cornersOfBrep(brep: CoreBrep): PointTuple[] {
  return using(brep.vertices(), (vertices) =>
    Array.from({ length: vertices.count }, (_, index) =>
      using(vertices.get(index)!, ({ location }) => location),
    ),
  )
}

function cornerNear(
  corners: readonly PointTuple[],
  place: Float32Array,
  [reachX, reachY, reachZ]: PointTuple,
): PointTuple | null {
  for (let index = firstFrom(corners, place[0]! - reachX); index < corners.length; index++) {
    const corner = corners[index]!
    if (corner[0] > place[0]! + reachX) return null
    if (Math.abs(corner[1] - place[1]!) <= reachY && Math.abs(corner[2] - place[2]!) <= reachZ) return corner
  }
  return null
}

/** Of corners in the order of their first coordinates, the first one that is not below the value. */
function firstFrom(corners: readonly PointTuple[], value: number): number {
  let [low, high] = [0, corners.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (corners[middle]![0] < value) low = middle + 1
    else high = middle
  }
  return low
}
