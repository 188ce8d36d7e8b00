import { Vector3 } from 'three'
import type { TapMeaning } from '../records.ts'
import {
  areAsLong,
  type Distance,
  isAboutAsNear,
  isBetweenCorners,
  isLoose,
  isSmall,
  likeliestAmong,
  type TappedWay,
} from './distance_signs.ts'
import { isCorner } from './snap_points.ts'
import type { TappedPanels } from './tapped_panels.ts'

/** As far as panels are set with care. */
const parallelCosine = 1 - 1e-6
const squareCosine = 2e-3

/** What shows shorter for its length than what lies beside it, by more than this factor, leads away from the eye. */
const mostForeshortened = 1.5

/** With what it is: on solids, and apart from joints, which show only among all that the fingers covered. */
export function sortedBy(panels: TappedPanels, way: TappedWay): Distance {
  const { start, end, length, signs } = way
  const sorted = (kind: Distance['kind'], ...more: Distance['signs']) => ({
    ...way,
    kind,
    signs: [...signs, ...more],
  })
  if (length === 0) return sorted('nothing', 'nothing')
  if (!panels.areOne(start.object, end.object)) return sorted('apart')
  if (isWhole(way, panels.pointsOf(start.object))) return sorted('whole')
  const areCorners = isCorner(start) && isCorner(end)
  // Where it is cut, a panel may be thinner than elsewhere.
  const areAlike = !start.isOnCut === !end.isOnCut
  if (areCorners && areAlike && panels.isOuter(start) && panels.isOuter(end)) return sorted('whole')
  if (areCorners && panels.areOnOneEdge(start, end)) return sorted('opening', 'alongEdge')
  return sorted(panels.isOneSolid(start.object) ? 'opening' : 'inside', 'inside')
}

/** Nothing of the panel lies beyond either end. */
function isWhole(way: TappedWay, panel: readonly Vector3[]): boolean {
  const { start, length } = way
  const along = wayOf(way).normalize()
  const from = new Vector3(...start.worldPoint).dot(along)
  const tolerance = 1e-3 * length
  return panel.every((point) => {
    const place = point.dot(along) - from
    return place > -tolerance && place < length + tolerance
  })
}

/** What two taps on solids measure, among all that they may; null for nothing. */
export function likeliestOnSolids(
  distances: readonly Distance[],
): (Distance & Pick<TapMeaning, 'doubt' | 'withJoint'>) | null {
  if (distances.length === 0) return null
  const joints = jointsAmong(distances)
  const signed = distances.map((distance) => besideJoints(distance, joints))
  const best = likeliestAmong(signed)
  if (best.kind !== 'whole') return best
  const withNext = signed.filter(
    (other) =>
      isApart(other) &&
      isAboutAsNear(other, best) &&
      other.length > best.length &&
      leadAlike(other, best, parallelCosine),
  )
  return withNext.length > 0
    ? { ...best, withJoint: Math.min(...withNext.map(({ length }) => length)) }
    : best
}

const isApart = ({ kind }: Distance) => kind === 'apart' || kind === 'joint'

/** Adds the signs that depend on the joints that the fingers covered. */
function besideJoints(distance: Distance, joints: Joints): Distance {
  const { kind, signs } = distance
  if (kind === 'nothing') return distance
  const isNarrow = isSmall(distance)
  if (kind !== 'apart') {
    const joint = jointLike(distance, joints)
    const isBeside =
      isNarrow && joint !== null && (!isAsNarrow(distance, joint) || !isForeshortened(joint, distance))
    return isBeside ? { ...distance, signs: [...signs, 'besideJoint'] } : distance
  }
  const isClear = isAcross(distance, joints)
  return {
    ...distance,
    kind: isClear ? 'joint' : 'apart',
    signs: [...signs, isNarrow ? 'apartSmall' : 'apart', ...(isClear ? [] : ['notClear' as const])],
  }
}

/** What lies clear between panels that the fingers covered. */
interface Joints {
  readonly narrowest: Distance | null
  /** Where edges lean, corners are farther apart than the joint is wide. */
  readonly betweenCorners: Distance | null
  /** Where four panels meet, another joint runs square to the narrowest one, and may be wider. */
  readonly crossing: Distance | null
}

function jointsAmong(distances: readonly Distance[]): Joints {
  const apart = distances.filter(isApart)
  const within = distances.filter(
    (distance) => !isApart(distance) && distance.kind !== 'nothing' && !isLoose(distance),
  )
  const clearAmong = ([first, ...others]: readonly Distance[]): Distance | null => {
    if (!first) return null
    const shortest = others.reduce((one, other) => (other.length < one.length ? other : one), first)
    // From the edge of one panel to the far side of a small part of the next it is no joint.
    const isOverPanel = within.some(
      (other) => !isAsNarrow(shortest, other) && leadAlike(other, shortest, 0.7),
    )
    return isOverPanel ? null : shortest
  }
  const corners = apart.filter(isBetweenCorners)
  const betweenCorners = clearAmong(corners)
  return {
    narrowest: clearAmong(apart),
    betweenCorners,
    crossing: betweenCorners && clearAmong(corners.filter((other) => areSquare(other, betweenCorners))),
  }
}

const jointLike = (distance: Distance, { narrowest, betweenCorners }: Joints) =>
  isBetweenCorners(distance) ? betweenCorners : narrowest

function isAcross(distance: Distance, joints: Joints): boolean {
  const { crossing } = joints
  const joint = jointLike(distance, joints)
  if (joint && isAsNarrow(distance, joint)) return true
  return (
    crossing !== null &&
    isBetweenCorners(distance) &&
    isAsNarrow(distance, crossing) &&
    leadAlike(distance, crossing, parallelCosine)
  )
}

const isAsNarrow = (one: Distance, other: Distance) => one.length < other.length || areAsLong(one, other)

/** Whether a joint ends far behind what the fingers came down on, so that they hardly mean it. */
const isForeshortened = (joint: Distance, beside: Distance) =>
  joint.length * beside.shown > mostForeshortened * beside.length * joint.shown

const wayOf = ({ start, end }: TappedWay) =>
  new Vector3(...end.worldPoint).sub(new Vector3(...start.worldPoint))

/** `cosine`: of the widest angle between them. */
const leadAlike = (one: Distance, other: Distance, cosine: number) =>
  wayOf(one).dot(wayOf(other)) > cosine * one.length * other.length

const areSquare = (one: Distance, other: Distance) =>
  Math.abs(wayOf(one).dot(wayOf(other))) < squareCosine * one.length * other.length
