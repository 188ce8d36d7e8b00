import type { Box3, Ray, Vector3 } from 'three'
import { boxCorners } from '../../base/geometry/box_corners.ts'
import { facingNormal, isSeenEdgeOn, leastLean } from '../../base/view/facing_plane.ts'
import type { FreeTap } from '../records.ts'

// Where a finger means to be that came down beside the model.
//
// The first point of a tool lies on the workplane, each later one level with the one before it: what is moved or drawn keeps its
// height in every view. Towards the horizon that would be far away, so the point then lies in the upright plane through the last one
// that faces the eye, as if one drew on the picture.

/** Planes whose normals differ by less, as a cosine, are parallel. */
const parallel = 0.995

/** Where a model shows small, one may go farther than it is long: by so much of the eye's distance, as where it fills the view. */
const farOutReach = 0.375

export interface Look {
  /** Through the finger. */
  readonly ray: Ray
  /** Of the view, of length 1. */
  readonly direction: Vector3
  /** The view has no vanishing point, and shows no depth. */
  readonly isParallel: boolean
}

export interface FreeTapScene {
  readonly workplane: {
    readonly origin: Vector3
    readonly normal: Vector3
    /** The user chose it. */
    readonly isSet: boolean
  }
  readonly last: Vector3 | null
  /** Of the panel whose corners are tapped, once its plane is known. */
  readonly panelNormal?: Vector3 | null
  /** Of what is shown of the model. */
  readonly box: Box3
  /** What the view turns round. */
  readonly target: Vector3
}

/** Null only where all that could be meant lies behind the eye. */
export function freeTap(look: Look, { panelNormal, ...scene }: FreeTapScene): FreeTap | null {
  const { workplane } = scene
  if (panelNormal && !workplane.isSet) {
    const inPanel = freeTap(look, { ...scene, workplane: { ...workplane, normal: panelNormal } })
    if (inPanel && inPanel.on !== 'view') return inPanel
  }
  const { last } = scene
  const { normal, isSet } = workplane
  const level = meet(look, last ?? workplane.origin, normal)
  const facing = facingNormal(look.direction)
  if (level && !isSeenEdgeOn(normal, look.direction) && isInReach(level, facing, look, scene)) {
    const isOnWorkplane =
      Math.abs(level.clone().sub(workplane.origin).dot(normal)) <= 1e-6 * sizeOf(scene.box)
    const isDepthless = !isSet && look.isParallel && Math.abs(normal.dot(look.direction)) > parallel
    const on = isOnWorkplane ? 'workplane' : 'level'
    return { point: level, normal, on, depthless: isDepthless ? look.ray.direction.clone() : null }
  }
  const lookedAt = look.isParallel ? frontOf(scene, facing) : scene.target
  const point = meet(look, last ?? lookedAt, facing) ?? meet(look, lookedAt, facing)
  return point && { point, normal: facing, on: 'view', depthless: look.ray.direction.clone() }
}

function isInReach(
  point: Vector3,
  facing: Vector3,
  { ray, isParallel }: Look,
  { workplane: { normal, isSet }, box, target }: FreeTapScene,
): boolean {
  if (isSet) return Math.abs(ray.direction.dot(normal)) > leastLean
  if (box.isEmpty()) return true
  const away = box.clampPoint(point, point.clone()).sub(point)
  // No other plane would bring a point nearer that is seen far beside the model from above.
  if (Math.abs(facing.dot(normal)) > parallel) away.projectOnVector(normal)
  const fromAfar = isParallel ? 0 : farOutReach * ray.origin.distanceTo(target)
  return away.length() <= Math.max(sizeOf(box), fromAfar)
}

const sizeOf = ({ min, max }: Box3) => min.distanceTo(max)

/** What is drawn in a view without depth must not be hidden by the model. */
function frontOf({ box, target }: FreeTapScene, towardsEye: Vector3): Vector3 {
  const corners = [target, ...(box.isEmpty() ? [] : boxCorners(box))]
  return corners.reduce((front, corner) => (corner.dot(towardsEye) > front.dot(towardsEye) ? corner : front))
}

/** Where the finger covers a plane. */
function meet({ ray: { origin, direction }, isParallel }: Look, through: Vector3, normal: Vector3) {
  const distance = through.clone().sub(origin).dot(normal) / direction.dot(normal)
  const isSeen = Number.isFinite(distance) && (isParallel || distance > 0)
  return isSeen ? origin.clone().addScaledVector(direction, distance) : null
}

/** The place of a line that lies next to the finger; null where one looks along the line. */
export function freeTapOnLine({ ray, direction }: Look, line: Ray): Vector3 | null {
  if (Math.abs(direction.dot(line.direction)) > parallel) return null
  const toStart = line.origin.clone().sub(ray.origin)
  const slant = line.direction.dot(ray.direction)
  const distance = (slant * toStart.dot(ray.direction) - toStart.dot(line.direction)) / (1 - slant ** 2)
  return Number.isFinite(distance) ? line.origin.clone().addScaledVector(line.direction, distance) : null
}
