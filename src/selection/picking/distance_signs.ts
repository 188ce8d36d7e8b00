import type { SnapCandidate } from '../records.ts'

/*
 * From afar a finger covers many corners and lines, and two taps may mean any of the distances between them. The signs in this file
 * decide which one the page takes, and when it writes ≈.
 *
 * A distance costs what the fingers missed its ends by, in pixels, squared and added up, and the weight of each sign against it. The
 * cheapest one is taken. It gets ≈ where one of another length is its rival, and where it is rare and the fingers didn't reach it.
 *
 * What changes here shows in `npm run bench -- measuring`.
 */

/** Signs against a distance in how the fingers came down. */
const weightsOfEnds = {
  /** The finger alone decides where it ends; people measure from one thing to another. */
  loose: 300,
  /**
   * It leads across an edge or a line, but not squarely, as to the rim of a pin or the side of a tapered panel. People measure such;
   * only a square one at the same place is rather meant.
   */
  slanting: 10,
  /** For each end on an edge of a solid, or on a line near its end: one rather aims at the corner. */
  noCorner: 144,
  /** The same from one outline to another, where one rather measures square to both. */
  noCornerApart: 80,
}

/** Signs against a distance in what it is. There are none against a panel from end to end, or a room from wall to wall. */
const weightsOfKinds = {
  /** Both taps on one point. */
  nothing: 200,
  /** From one panel or outline to another: one rather measures within one. */
  apart: 160,
  /** The same where it shows small, as joints do. */
  apartSmall: 120,
  /** From one panel to another, but not the clear way between them. */
  notClear: 160,
  /** Within a panel, as to the glass in its frame or to the side of a window. */
  inside: 160,
  /** Within a panel from end to end of an edge, as of a window. */
  alongEdge: 80,
  /** Within a panel, but so small that the fingers may as well mean the joint beside it. */
  besideJoint: 150,
}

/** What costs hardly more than the cheapest one is its rival: how much more depends on what the cheapest one is. */
const leads = {
  /** Of what people often measure: a panel from end to end, a narrow joint, and all in a drawing. */
  usual: 60,
  /** Of an opening. */
  opening: 80,
  /** Of anything else: who measures such may mean many things. */
  rare: 160,
}

/** Each of them makes a distance the rival of the cheapest one. */
const signsOfRivals: Readonly<Record<string, (other: Judged, best: Best) => boolean>> = {
  /** It costs hardly more. */
  close: (other, best) => other.cost < best.cost + leadOf(best),
  /** People measure it as often, and within their reach fingers come down anywhere: the nearer of two is hardly likelier. */
  asUsual: (other, best) => isInReach(other) && other.weight === best.weight,
  /** The fingers came closer to it, and hardly anybody taps like this who means the cheapest one. */
  nearer: (other, best) => best.isUnlikely && isNearer(other, best),
  /**
   * It is an opening, and the fingers came about as close to it. People measure those less often, but they do; less so to the rim of a
   * hole.
   */
  opening: (other, best) =>
    other.kind === 'opening' &&
    !other.signs.includes('slanting') &&
    isAboutAsNear(other, best) &&
    Math.abs(other.shown - best.shown) >= clearlyOtherPx,
  /** The fingers came down right on two corners, as on the outer one of a wall and the inner one of the next. */
  rightOn: (other) => other.kind === 'drawn' && other.miss < rightOnMiss && isBetweenCorners(other),
  /** The fingers reach it, and it is of quite another size, as in a row of roofs that touch. */
  otherSize: (other, best) =>
    (other.kind === 'whole' || other.kind === 'inside') &&
    !isLoose(other) &&
    isInReach(other) &&
    (best.kind === 'whole' || !isSmall(best)) &&
    Math.abs(other.length - best.length) > otherSize * Math.max(other.length, best.length),
}

/** A finger rarely misses what it means by more, in pixels. */
export const mostMissPx = 9

/** Of two fingers that aim at what they hit, squared and added up as their other misses are. */
const rightOnMiss = 3

/** An opening that shows longer or shorter by less can't be told from the panel around it: nobody aims at it. */
const clearlyOtherPx = 6

/** Between two taps on what is smaller on the screen there is rather a joint. */
const smallPx = 24

/** Lengths that differ by more, as a part of the longer one, are of quite another size. */
const otherSize = 0.2

/** Where the fingers came nearer to so many other lengths in a drawing, any of these may be meant. */
const manyNearer = 8

/** Lengths that differ by less, as a part of them, are the same. */
const sameLength = 2e-5

/** `drawn` on lines, the others on solids; `joint`: the clear way from one panel to another. */
export type Kind = 'drawn' | 'whole' | 'joint' | 'apart' | 'inside' | 'opening' | 'nothing'
export type Sign = keyof typeof weightsOfEnds | keyof typeof weightsOfKinds

/** Between one of the points that the first finger covered, and one of the second. */
export interface TappedWay {
  readonly start: SnapCandidate
  readonly end: SnapCandidate
  readonly length: number
  /** How long it is on the screen, in pixels. */
  readonly shown: number
  /** By how much the fingers missed its ends, in pixels: squared and added up, and that of the worse one. */
  readonly miss: number
  readonly worstMiss: number
  /** A finger covered more than could be compared: nobody can tell what it means. */
  readonly isInCrowd: boolean
  readonly signs: readonly Sign[]
}

export interface Distance extends TappedWay {
  readonly kind: Kind
}

interface Judged extends Distance {
  /** Of all signs against it. */
  readonly weight: number
  readonly cost: number
}

interface Best extends Judged {
  /** The fingers reached neither it nor the same length at another place. */
  readonly isMissed: boolean
  readonly isUnlikely: boolean
}

export const isSmall = ({ shown }: TappedWay) => shown < smallPx

export const areAsLong = (one: Distance, other: Distance) =>
  Math.abs(one.length - other.length) <= sameLength * one.length

/** What two taps measure, among all that they may, and by how much the true length may differ from that. */
export function likeliestAmong(distances: readonly Distance[]): Distance & { readonly doubt: number } {
  const judged = distances.map(judge)
  const cheapest = judged.reduce((one, other) => (other.cost < one.cost ? other : one))
  const isMissed = !judged.some((other) => areAsLong(cheapest, other) && isInReach(other))
  const isUnlikely = isMissed || isOdd(cheapest) || isAmongMany(cheapest, judged)
  const best: Best = { ...cheapest, isMissed, isUnlikely }
  const rivals = judged.filter(
    (other) =>
      other.kind !== 'nothing' && Object.values(signsOfRivals).some((isRival) => isRival(other, best)),
  )
  // Who measures what people rarely do comes down close to it; else what was meant is not among all these.
  const isNone = best.isInCrowd || (isMissed && !isUsual(best))
  const doubts = rivals.map(({ length }) => Math.abs(length - best.length))
  return { ...cheapest, doubt: isNone ? Number.POSITIVE_INFINITY : Math.max(0, ...doubts) }
}

function judge(distance: Distance): Judged {
  const weight = weightOf(distance, weightsOfEnds) + weightOf(distance, weightsOfKinds)
  return { ...distance, weight, cost: distance.miss + weight }
}

const weightOf = ({ signs }: Distance, weights: Readonly<Partial<Record<Sign, number>>>) =>
  signs.reduce((sum, sign) => sum + (weights[sign] ?? 0), 0)

/** However often people measure such. */
export function isAboutAsNear(one: Distance, other: Distance): boolean {
  const costOfEnds = (distance: Distance) => distance.miss + weightOf(distance, weightsOfEnds)
  return costOfEnds(one) < costOfEnds(other) + leads.opening
}

export const isLoose = ({ signs }: Distance) => signs.includes('loose')

const isInReach = ({ worstMiss }: Distance) => worstMiss <= mostMissPx

const isNearer = (one: Distance, other: Distance) => isInReach(one) && !isLoose(one) && one.miss < other.miss

export const isBetweenCorners = (distance: Distance) =>
  !distance.start.step && !distance.end.step && !isLoose(distance)

/** From a corner square to a line, and of what people rarely measure. */
const isOdd = (distance: Distance) =>
  !distance.start.step !== !distance.end.step && weightOf(distance, weightsOfKinds) > 0

const isUsual = ({ kind }: Distance) => kind === 'drawn' || kind === 'whole' || kind === 'joint'

function leadOf(best: Best): number {
  // What shows wide between two panels is hardly a joint.
  const isWide = best.kind === 'joint' && !isSmall(best)
  // And a narrow panel may as well be the joint beside it.
  const isBesideJoint = best.signs.includes('besideJoint')
  if (isUsual(best) && !best.isMissed && !isWide && !isBesideJoint) return leads.usual
  return best.kind === 'opening' && !isSmall(best) ? leads.opening : leads.rare
}

function isAmongMany(best: Judged, distances: readonly Judged[]): boolean {
  if (best.kind !== 'drawn') return false
  const nearer = distances.filter((other) => isNearer(other, best))
  return new Set(nearer.map(({ length }) => (length / best.length).toFixed(3))).size >= manyNearer
}
