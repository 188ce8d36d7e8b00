import type { Vector3 } from 'three'

/** A longer polyline would hold the page: for each side that is lost, all are looked through. */
const mostSides = 4000

/** Below this, a corner is so sharp that it would run off as its sides move. */
export const sharpestCorner = 0.004

/** A corner, and the side that begins there. */
interface Corner {
  point: Vector3
  before: Corner | null
  after: Corner | null
  /** The distance after which nothing is left of the side. */
  reach: number
}

/**
 * A polyline that moves sideways, to the left of its direction when seen against the normal, loses sides on its way: between corners
 * that turn to where it moves they grow shorter. Gives the polyline without those that are used up before the distance is reached; their
 * neighbours go on until they meet. Empty when these hardly do, or when an end of an open polyline would be lost.
 */
export function withoutUsedUpSides(
  polyline: readonly Vector3[],
  distance: number,
  normal: Vector3,
  isClosed: boolean,
): Vector3[] {
  if (polyline.length > mostSides) return []
  const points = isClosed ? polyline.slice(0, -1) : polyline
  const all = points.map((point): Corner => ({ point, before: null, after: null, reach: 0 }))
  for (const [index, corner] of all.entries()) {
    corner.before = all[index - 1] ?? (isClosed ? all.at(-1)! : null)
    corner.after = all[index + 1] ?? (isClosed ? all[0]! : null)
  }

  /** What a side loses at one of its corners while the polyline moves by one. */
  function lossAt({ point, before, after }: Corner): number {
    if (!before || !after) return 0
    const [from, to] = [point.clone().sub(before.point), after.point.clone().sub(point)]
    return Math.sign(distance) * Math.tan(Math.atan2(from.clone().cross(to).dot(normal), from.dot(to)) / 2)
  }
  function measure(corner: Corner) {
    const loss = corner.after ? lossAt(corner) + lossAt(corner.after) : 0
    corner.reach = loss > 0 ? corner.point.distanceTo(corner.after!.point) / loss : Number.POSITIVE_INFINITY
  }

  for (const corner of all) measure(corner)
  const left = new Set(all)
  for (;;) {
    let first: Corner | null = null
    for (const corner of left) if (!first || corner.reach < first.reach) first = corner
    if (!first || first.reach > Math.abs(distance)) break
    const { before, after } = first
    const meeting = before && after?.after && left.size > 3 ? meetingOf(before, first, after, normal) : null
    if (!meeting) return []
    left.delete(after!)
    first.point = meeting
    first.after = after!.after
    first.after!.before = first
    measure(first)
    measure(before!)
  }
  const kept = [...left].map(({ point }) => point)
  return isClosed ? [...kept, kept[0]!.clone()] : kept
}

/** Where the sides before and after the one between two corners meet; null where one of them would run backwards to get there. */
function meetingOf(before: Corner, from: Corner, to: Corner, normal: Vector3): Vector3 | null {
  const [one, between, other] = [
    from.point.clone().sub(before.point).normalize(),
    to.point.clone().sub(from.point),
    to.after!.point.clone().sub(to.point).normalize(),
  ]
  if (1 + one.dot(other) < sharpestCorner) return null
  const ahead = between.cross(other).dot(normal) / one.clone().cross(other).dot(normal)
  const meeting = one.clone().multiplyScalar(ahead).add(from.point)
  const runOn =
    meeting.clone().sub(before.point).dot(one) > 0 && to.after!.point.clone().sub(meeting).dot(other) > 0
  return runOn ? meeting : null
}
