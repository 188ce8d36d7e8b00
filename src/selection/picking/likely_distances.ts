import { Vector3 } from 'three'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import { isCorner } from './snap_points.ts'
import type { TappedPanels } from './tapped_panels.ts'

/** Between two taps on what is smaller on the screen there is rather a joint. */
const smallPx = 24

/** What people measure less often costs more, in square pixels as the fingers' misses do. From end to end of a panel costs nothing. */
const handicaps = {
  /** To an edge within a panel, as between its frame and its glass. */
  inside: 160,
  /** The same from end to end of an edge, as of an opening. */
  edge: 80,
  /** From one panel to another. */
  apart: 160,
  /** Within a panel, but so small that the fingers may as well mean the joint beside it. */
  small: 150,
  /** Not the clear width of a joint. */
  longer: 100,
  /** Not the clear distance between panels that are farther apart, but a joint more, as from left edge to left edge. */
  withJoint: 30,
  /** Both taps on one point. */
  nothing: 240,
}

/**
 * What comes so close to the likeliest distance may be meant just as well. Who measures something else than a panel or a joint may
 * mean many things.
 */
const doubtfulLead = { usual: 50, unusual: 160 }

/** Two fingers rarely miss what they mean by more than 9 pixels each. */
const mostMiss = 2 * 9 ** 2

/** The corners and edges of a panel that shows smaller are close to each other all round, and more of them may be meant. */
const clearPx = 80

/** What lies between other panels and costs no more than this besides shows the same: it is not meant, but has to be told apart. */
const coveredLead = handicaps.apart + handicaps.longer + doubtfulLead.usual

/** Between one of the points that the first finger covered, and one of the second. */
export interface Distance {
  readonly start: SnapCandidate
  readonly end: SnapCandidate
  readonly length: number
  /** How long it is on the screen, in pixels. */
  readonly shown: number
  /** By how much the fingers missed its ends, in square pixels. */
  readonly miss: number
  readonly cost: number
}

type Kind = 'whole' | 'edge' | 'inside' | 'apart' | 'nothing'
type SortedDistance = Distance & { readonly kind: Kind }

export type LikelyDistance = Distance & Pick<TapMeaning, 'doubt' | 'withJoint'>

export function kindOf(distance: Distance, panels: TappedPanels): Kind {
  const { start, end, length } = distance
  if (length === 0) return 'nothing'
  if (!panels.areOne(start.object, end.object)) return 'apart'
  if (isWhole(distance, panels.pointsOf(start.object))) return 'whole'
  if (!isCorner(start) || !isCorner(end)) return 'inside'
  if (panels.isOuter(start) && panels.isOuter(end)) return 'whole'
  return panels.areOnOneEdge(start, end) ? 'edge' : 'inside'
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
  const handicapOf = judgeAmong(distances)
  const judged = distances.map((distance) => ({ ...distance, cost: distance.cost + handicapOf(distance) }))
  const best = judged.reduce((one, other) => (other.cost < one.cost ? other : one))
  const farthest = best.cost + leadOf(best)
  const rivals = judged.filter(({ kind, cost }) => kind !== 'nothing' && cost < farthest)
  const withNext = judged.filter(
    (other) =>
      other.kind === 'apart' &&
      other.cost < best.cost + coveredLead &&
      other.length > best.length &&
      areParallel(other, best),
  )
  return {
    ...best,
    ...(best.kind === 'whole' &&
      withNext.length > 0 && { withJoint: Math.min(...withNext.map(({ length }) => length)) }),
    doubt: Math.max(0, ...rivals.map(({ length }) => Math.abs(length - best.length))),
  }
}

function leadOf({ kind, shown, miss }: SortedDistance): number {
  if (shown < smallPx) return doubtfulLead.usual
  if (kind !== 'whole' || miss > mostMiss) return doubtfulLead.unusual
  return doubtfulLead.usual * Math.min(2, Math.max(1, clearPx / shown))
}

/** Tells what a distance costs among others. */
function judgeAmong(all: readonly SortedDistance[]): (distance: SortedDistance) => number {
  const apart = all.filter(({ kind }) => kind === 'apart')
  const shortest = (distances: readonly Distance[]) =>
    1.00002 * distances.reduce((least, { length }) => Math.min(least, length), Number.POSITIVE_INFINITY)
  // Where edges lean, corners are farther apart than the joint is wide.
  const clear = { corners: shortest(apart.filter(isBetweenCorners)), any: shortest(apart) }
  return (distance) => {
    const { kind, length, shown } = distance
    if (kind === 'nothing') return handicaps.nothing
    const isSmall = shown < smallPx
    const joint = isBetweenCorners(distance) ? clear.corners : clear.any
    if (kind === 'apart') {
      const isClear = length <= joint
      const withJoint = isSmall || length > 1.1 * clear.any ? handicaps.longer : handicaps.withJoint
      return handicaps.apart + (isClear ? 0 : withJoint)
    }
    return (kind === 'whole' ? 0 : handicaps[kind]) + (isSmall && joint < length ? handicaps.small : 0)
  }
}

const wayOf = ({ start, end }: Distance) =>
  new Vector3(...end.worldPoint).sub(new Vector3(...start.worldPoint))

/** As far as panels are set with care. */
const areParallel = (one: Distance, other: Distance) =>
  wayOf(one).dot(wayOf(other)) > (1 - 1e-6) * one.length * other.length

const isBetweenCorners = ({ start, end }: Distance) => !start.step && !end.step
