import { Vector3 } from 'three'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import { isCorner } from './snap_points.ts'
import {
  doubtAbout,
  doubtfulLead,
  isAsLikely,
  isFromCornerToLine,
  isInReach,
  mostMissPx,
  type Weighed,
} from './tap_readings.ts'
import type { TappedPanels } from './tapped_panels.ts'

/** Between two taps on what is smaller on the screen there is rather a joint. */
const smallPx = 24

/** What people measure less often costs more, in square pixels as the fingers' misses do. From end to end of a panel costs nothing. */
const handicaps = {
  /** To an edge within a panel, as between its frame and its glass. */
  inside: 160,
  /** The same in a panel that is one solid, as to the side of a window. */
  opening: 160,
  /** The same from end to end of an edge, as of an opening. */
  edge: 80,
  /** From one panel to another. */
  apart: 160,
  /** The same over a joint. */
  joint: 120,
  /** Within a panel, but so small that the fingers may as well mean the joint beside it. */
  small: 150,
  /** Not the clear width of a joint. */
  longer: 100,
  /** Not the clear distance between panels that are farther apart, but a joint more, as from left edge to left edge. */
  withJoint: 30,
  /** Both taps on one point. */
  nothing: 200,
}

/**
 * What comes so close to the likeliest distance may be meant just as well. Who measures from one panel to another, or within one that
 * is made of parts, may mean many things.
 */
const rivalLead = { usual: 50, unusual: 160, thickness: 200 }

/** Of two fingers, in square pixels. */
const mostMiss = 2 * mostMissPx ** 2

/** An opening that shows longer or shorter by less can't be told from the panel around it: nobody aims at it. */
const clearlyOtherPx = 6

/** What lies between two panels and shows larger is no joint. */
const widerThanJointPx = 12

/** Distances that differ by more, as a part of the longer one, are of quite another size. */
const otherSize = 0.2

/** The corners and edges of a panel that shows smaller are close to each other all round, and more of them may be meant. */
const clearPx = 80

/** What lies between other panels and costs no more than this besides shows the same: it is not meant, but has to be told apart. */
const coveredLead = handicaps.apart + handicaps.longer + rivalLead.usual

/** As far as panels are set with care. */
const parallelCosine = 1 - 1e-6
const squareCosine = 2e-3
const sameLength = 1.00002

/** Between one of the points that the first finger covered, and one of the second. */
export interface Distance extends Weighed {
  readonly start: SnapCandidate
  readonly end: SnapCandidate
  /** The finger alone decides where it ends. */
  readonly isLoose: boolean
  /** How long it is on the screen, in pixels. */
  readonly shown: number
}

type Kind = 'whole' | 'edge' | 'inside' | 'opening' | 'apart' | 'nothing'
type SortedDistance = Distance & { readonly kind: Kind }
/** `byFingers`: what it costs, however often people measure such. */
type JudgedDistance = SortedDistance & { readonly byFingers: number }

export type LikelyDistance = Distance & Pick<TapMeaning, 'doubt' | 'withJoint'>

export function kindOf(distance: Distance, panels: TappedPanels): Kind {
  const { start, end, length } = distance
  if (length === 0) return 'nothing'
  if (!panels.areOne(start.object, end.object)) return 'apart'
  if (isWhole(distance, panels.pointsOf(start.object))) return 'whole'
  const within = panels.isOneSolid(start.object) ? 'opening' : 'inside'
  if (!isCorner(start) || !isCorner(end)) return within
  if (panels.isOuter(start) && panels.isOuter(end)) return 'whole'
  return panels.areOnOneEdge(start, end) ? 'edge' : within
}

/** Nothing of the panel lies beyond either end. */
function isWhole(distance: Distance, panel: readonly Vector3[]): boolean {
  const { start, length } = distance
  const along = wayOf(distance).normalize()
  const from = new Vector3(...start.worldPoint).dot(along)
  const tolerance = 1e-3 * length
  return panel.every((point) => {
    const place = point.dot(along) - from
    return place > -tolerance && place < length + tolerance
  })
}

/** What two taps measure, among all that they may; null for nothing. */
export function likeliestOf(distances: readonly SortedDistance[]): LikelyDistance | null {
  if (distances.length === 0) return null
  const joint = jointAmong(distances)
  const judged = distances.map((distance) => ({
    ...distance,
    byFingers: distance.cost,
    cost: distance.cost + handicapOf(distance, joint),
  }))
  const best = judged.reduce((one, other) => (other.cost < one.cost ? other : one))
  // The same length may have been tapped at several places: at a corner as well as along its edge.
  const alike = judged.filter(
    ({ length }) => Math.abs(length - best.length) <= (sameLength - 1) * best.length,
  )
  const isMissed = !alike.some(isInReach)
  const isUnlikely =
    best.kind === 'whole' ? isMissed : best.kind !== 'apart' && alike.every(isFromCornerToLine)
  const farthest = best.cost + leadOf(best, joint)
  const rivals = judged.filter(
    (other) =>
      other.kind !== 'nothing' &&
      (other.cost < farthest ||
        isAsLikely(other, best) ||
        isOpeningBeside(other, best) ||
        isOtherSize(other, best) ||
        (isUnlikely && isRatherMeant(other, best))),
  )
  const withNext = judged.filter(
    (other) =>
      other.kind === 'apart' &&
      other.cost < best.cost + coveredLead &&
      other.length > best.length &&
      leadAlike(other, best, parallelCosine),
  )
  return {
    ...best,
    ...(best.kind === 'whole' &&
      withNext.length > 0 && { withJoint: Math.min(...withNext.map(({ length }) => length)) }),
    // Who measures what people rarely do comes down close to it; else what was meant is not among all these.
    doubt:
      isMissed && best.kind !== 'whole' && !isJoint(best, joint)
        ? Number.POSITIVE_INFINITY
        : doubtAbout(best, rivals),
  }
}

const isOfOpening = (kind: Kind) => kind === 'opening' || kind === 'edge'

/**
 * People measure openings less often, but they do: where the fingers came about as close to one as to what is likelier, nobody can
 * tell which was meant.
 */
const isOpeningBeside = (distance: JudgedDistance, best: JudgedDistance) =>
  isOfOpening(distance.kind) &&
  distance.byFingers < best.byFingers + doubtfulLead &&
  Math.abs(distance.shown - best.shown) >= clearlyOtherPx

/**
 * From afar the bars and the glass of a panel are about as long as the panel, and nobody means them. Where the
 * fingers reach something of quite another size as well, as in a row of roofs that touch, it may be meant.
 */
const isOtherSize = (distance: JudgedDistance, best: JudgedDistance) =>
  (distance.kind === 'whole' || distance.kind === 'inside') &&
  !distance.isLoose &&
  isInReach(distance) &&
  (best.shown >= (best.kind === 'apart' ? widerThanJointPx : smallPx) || best.kind === 'whole') &&
  Math.abs(distance.length - best.length) > otherSize * Math.max(distance.length, best.length)

/** The fingers came closer to it than to a panel out of their reach, or to the way from a corner within a panel to an edge. */
const isRatherMeant = (distance: JudgedDistance, best: JudgedDistance) =>
  !distance.isLoose &&
  isInReach(distance) &&
  distance.miss < best.miss &&
  (best.kind !== 'whole' ||
    distance.kind === 'whole' ||
    (distance.kind !== 'apart' && isBetweenCorners(distance)))

function leadOf(distance: SortedDistance, joint: Joint): number {
  const { kind, shown, miss } = distance
  if (shown < smallPx && isJoint(distance, joint)) return rivalLead.usual
  if (shown < smallPx) return kind === 'whole' ? rivalLead.thickness : rivalLead.unusual
  if (isOfOpening(kind)) return doubtfulLead
  if (kind !== 'whole' || miss > mostMiss) return rivalLead.unusual
  return rivalLead.usual * Math.max(1, clearPx / shown)
}

function handicapOf(distance: SortedDistance, joint: Joint): number {
  const { kind, length, shown } = distance
  const isSmall = shown < smallPx
  if (kind === 'nothing') return handicaps.nothing
  if (kind === 'apart') {
    const longer = isSmall || length > 1.1 * joint.width ? handicaps.longer : handicaps.withJoint
    return (isSmall ? handicaps.joint : handicaps.apart) + (isJoint(distance, joint) ? 0 : longer)
  }
  const isBesideJoint = length > widthFor(distance, joint)
  return (kind === 'whole' ? 0 : handicaps[kind]) + (isSmall && isBesideJoint ? handicaps.small : 0)
}

/** What lies clear between panels that the fingers covered; infinitely wide where nothing does. */
interface Joint {
  readonly width: number
  /** Where edges lean, corners are farther apart than the joint is wide. */
  readonly betweenCorners: number
  /** Where four panels meet, another joint runs square to the narrowest one, and may be wider. */
  readonly crossing: Distance | null
}

function jointAmong(distances: readonly SortedDistance[]): Joint {
  const apart = distances.filter(({ kind }) => kind === 'apart')
  const within = distances.filter(({ kind, isLoose }) => kind !== 'apart' && kind !== 'nothing' && !isLoose)
  const clearAmong = ([first, ...others]: readonly Distance[]): Distance | null => {
    if (!first) return null
    const shortest = others.reduce((one, other) => (other.length < one.length ? other : one), first)
    // From the edge of one panel to the far side of a small part of the next it is no joint.
    const isOverPanel = within.some(
      (other) => other.length < shortest.length / sameLength && leadAlike(other, shortest, 0.7),
    )
    return isOverPanel ? null : shortest
  }
  const corners = apart.filter(isBetweenCorners)
  const narrowest = clearAmong(corners)
  return {
    width: widthOf(clearAmong(apart)),
    betweenCorners: widthOf(narrowest),
    crossing: narrowest && clearAmong(corners.filter((other) => areSquare(other, narrowest))),
  }
}

const widthOf = (joint: Distance | null) => (joint ? joint.length * sameLength : Number.POSITIVE_INFINITY)

const widthFor = (distance: Distance, { width, betweenCorners }: Joint) =>
  isBetweenCorners(distance) ? betweenCorners : width

function isJoint(distance: SortedDistance, joint: Joint): boolean {
  if (distance.kind !== 'apart') return false
  const width = widthFor(distance, joint)
  return (Number.isFinite(width) && distance.length <= width) || isCrossing(distance, joint)
}

const isCrossing = (distance: Distance, { crossing }: Joint) =>
  crossing !== null &&
  isBetweenCorners(distance) &&
  distance.length <= widthOf(crossing) &&
  leadAlike(distance, crossing, parallelCosine)

const wayOf = ({ start, end }: Distance) =>
  new Vector3(...end.worldPoint).sub(new Vector3(...start.worldPoint))

/** `cosine`: of the widest angle between them. */
const leadAlike = (one: Distance, other: Distance, cosine: number) =>
  wayOf(one).dot(wayOf(other)) > cosine * one.length * other.length

const areSquare = (one: Distance, other: Distance) =>
  Math.abs(wayOf(one).dot(wayOf(other))) < squareCosine * one.length * other.length

const isBetweenCorners = ({ start, end }: Distance) => !start.step && !end.step
