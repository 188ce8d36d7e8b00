import { Vector3 } from 'three'
import { basisFromAxes } from '../../base/geometry/plane_basis.ts'
import type { PlaneFrame } from '../../base/markup/markup_record.ts'
import { isSeenEdgeOn } from '../../base/view/facing_plane.ts'

export function frameOf(origin: Vector3, xAxis: Vector3, yAxis: Vector3): PlaneFrame | null {
  const basis = basisFromAxes(xAxis, yAxis)
  return (
    basis && {
      origin: origin.toArray(),
      xAxis: basis.x.toArray(),
      yAxis: basis.y.toArray(),
      zAxis: basis.z.toArray(),
    }
  )
}

/**
 * The plane that is meant by two points which are not equally high above the one that is drawn on. Points that are rather above each
 * other than side by side stand on that, as on a wall, unless one would see their plane edge-on; else it rises along the longer side.
 */
export function planeThrough(
  start: Vector3,
  end: Vector3,
  drawn: PlaneFrame,
  towardsEye: Vector3,
): PlaneFrame {
  const [x, y, z] = [drawn.xAxis, drawn.yAxis, drawn.zAxis].map((axis) => new Vector3(...axis))
  const way = end.clone().sub(start)
  const [acrossX, acrossY, rise] = [x!, y!, z!].map((axis) => way.dot(axis)) as [number, number, number]
  if (Math.abs(rise) > Math.min(Math.abs(acrossX), Math.abs(acrossY))) {
    const foot = way.clone().addScaledVector(z!, -rise)
    // Above each other they may stand on a wall either way: on the one that is seen better.
    const isPlumb = foot.length() <= 1e-6 * way.length()
    const better = Math.abs(y!.dot(towardsEye)) >= 0.99 * Math.abs(x!.dot(towardsEye)) ? x! : y!
    const side = isPlumb ? better.clone() : foot
    if (side.clone().cross(z!).dot(towardsEye) < 0) side.negate()
    const wall = frameOf(start, side, z!)
    if (wall && !isSeenEdgeOn(new Vector3(...wall.zAxis), towardsEye)) return wall
  }
  const risesAlongX = Math.abs(acrossX) >= Math.abs(acrossY)
  const slope = z!.multiplyScalar(rise / (risesAlongX ? acrossX : acrossY) || 0)
  return frameOf(start, risesAlongX ? x!.add(slope) : x!, risesAlongX ? y! : y!.add(slope)) ?? drawn
}
