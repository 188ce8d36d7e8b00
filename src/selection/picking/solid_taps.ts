import { type Mesh, type Object3D, Vector3 } from 'three'
import { edgesOf } from '../../base/geometry/known_edges.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { App } from '../app.ts'
import { waysFromCorner } from '../core/edge_steps.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import type { Sight } from './sight.ts'
import { isCorner, isOfSurface, isOnlyStep, type SnapPoints, unseenPx } from './snap_points.ts'
import { createTapMemory } from './tap_memory.ts'
import { createTappedPanels } from './tapped_panels.ts'

/** So far beside a point a finger may come down that means it; farther only if it comes no nearer to others than by `slackPx`. */
const thumbPx = 12
const slackPx = 4

/** In a fixed view the back of a panel shows at the same place as its front. */
const samePixelPx = 0.2

/** Between two taps on what is smaller on the screen there is rather a joint. */
const smallPx = 24

/**
 * What people measure less often must lie nearer to the fingers. In square pixels, as the fingers' misses are added up. From end to
 * end of a panel costs nothing.
 */
const handicaps = {
  /** For each end that is an edge and not a corner. */
  edge: 144,
  /** Besides, for one that shows no longer than a finger is wide, as the steps do that a hole is drawn with. */
  shortEdge: 150,
  /** For each end that is just a place on a face. */
  face: 400,
  /** From edge to edge, but not square to them. */
  slantwise: 300,
  /** To an edge within a panel, as between its frame and its glass. */
  inside: 160,
  /** The same from end to end of an edge, as of an opening. */
  innerEdge: 80,
  /** From one panel to another. */
  apart: 160,
  /** The same over a joint. */
  joint: 120,
  /** Within a panel, but so small that the fingers may as well mean the joint beside it. */
  small: 150,
  /** Not the clear width of a joint, or from the front of a panel to its back. */
  longer: 100,
  /** Not the clear distance between panels that are farther apart, but a joint more, as from left edge to left edge. */
  withJoint: 30,
  /** Both taps on one point. */
  nothing: 200,
}

/**
 * What comes so close to the likeliest distance may be meant just as well. Who measures something else than a panel or a joint may
 * mean many things.
 */
const doubtfulLead = { usual: 50, unusual: 160 }

/** The corners and edges of a panel that shows smaller are close to each other all round, and more of them may be meant. */
const clearPx = 80

/** What lies between other panels and costs no more than this besides shows the same: it is not meant, but has to be told apart. */
const coveredLead = handicaps.apart + handicaps.longer + doubtfulLead.usual

/** One of the corners and edges that a finger covered, or else the place on the face. */
interface Reading {
  readonly point: SnapCandidate
  /** The square of the finger's miss in pixels, and its handicap. */
  readonly cost: number
}

interface SolidTap {
  readonly readings: readonly Reading[]
  /** All that the finger covered. */
  readonly parts: readonly Object3D[]
}

interface Distance {
  readonly start: SnapCandidate
  readonly end: SnapCandidate
  readonly length: number
  /** How long it is on the screen, in pixels. */
  readonly shown: number
  readonly cost: number
}

type Kind = 'whole' | 'edge' | 'inside' | 'apart' | 'nothing'

/**
 * From afar a finger covers the corners and edges of several panels. What two taps measure is found among all that they covered:
 * one measures a panel from end to end, or the joint between two.
 */
export function createSolidTaps(
  app: App,
  { isInSight, standsBehind }: Sight,
  { distanceFrom, footOn }: SnapPoints,
) {
  const { session, selection } = app
  const { panelsAmong } = createTappedPanels(app)
  const { keepTap, tapBehind } = createTapMemory<SolidTap>(app)

  /** `nearest` is what the tap would mean alone. Null where the tap before it was on no solid. */
  function meaningOnSolids(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): TapMeaning | null {
    const number = session.shell.runningTool?.points?.length ?? 0
    const before = tapBehind(number - 1)
    if (number > 0 && !before) return null
    const now = tapAt(nearest, candidates, pointer)
    const distance = before && likeliest(before, now)
    if (!distance) {
      keepTap(number, nearest.worldPoint, now)
      return { point: nearest, last: null, doubt: doubtOfFirst(nearest, now) }
    }
    const { start, end, doubt, withJoint } = distance
    keepTap(number - 1, start.worldPoint, before)
    // What the second point is shows here; a third one can't change it any more.
    keepTap(number, end.worldPoint, { ...now, readings: [{ point: end, cost: 0 }] })
    return { point: end, last: start, doubt, ...(withJoint && { withJoint }) }
  }

  /** How far the next tap may still move the first point. */
  function doubtOfFirst(nearest: SnapCandidate, { readings }: SolidTap): number {
    const others = readings.filter(({ point }) => {
      const isOther = point.object !== nearest.object || shownBetween(point, nearest) > unseenPx
      return point.type === nearest.type && isOther
    })
    return Math.max(0, ...others.map(({ point }) => placeOf(point).distanceTo(placeOf(nearest))))
  }

  function tapAt(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): SolidTap {
    const ofSolids = candidates.filter(isOfSurface)
    const distanceTo = distanceFrom(pointer)
    const near = (type: SnapCandidate['type']) => {
      const all = ofSolids.filter((point) => point.type === type)
      const farthest = Math.max(thumbPx, Math.min(...all.map(distanceTo)) + slackPx)
      return all.filter((point) => distanceTo(point) <= farthest)
    }
    const onFace = nearest.type === 'surface-intersection' ? [nearest] : []
    const points = [...onFace, ...near('vertex'), ...near('curve-nearest')]
    const distinct = new Map(
      points.map((point) => [`${point.object.id} ${point.type} ${point.worldPoint}`, point]),
    )
    const seen = [...distinct.values()].filter(
      (point) => point.isOnCut || (isInSight(point, pointer) && !isOnlyStep(point)),
    )
    const isBehindOther = (point: SnapCandidate) =>
      seen.some(
        (other) =>
          other.object === point.object &&
          other.type === point.type &&
          shownBetween(point, other) < samePixelPx &&
          standsBehind(point, other, pointer),
      )
    return {
      readings: seen
        .filter((point) => !isBehindOther(point))
        .map((point) => ({ point, cost: distanceTo(point) ** 2 + handicapOfEnd(point) })),
      parts: [...new Set(ofSolids.map(({ object }) => object))],
    }
  }

  function handicapOfEnd({ type, step }: SnapCandidate): number {
    if (type === 'surface-intersection') return handicaps.face
    if (!step) return 0
    const [from, to] = step.map((end) => selection.projectToLayerPixels(end))
    const isShort = from && to && Math.hypot(to.x - from.x, to.y - from.y) < smallPx
    return handicaps.edge + (isShort ? handicaps.shortEdge : 0)
  }

  function likeliest(
    before: SolidTap,
    now: SolidTap,
  ): (Distance & Pick<TapMeaning, 'doubt' | 'withJoint'>) | null {
    const panels = panelsAmong([...before.parts, ...now.parts])
    const kindOf = (distance: Distance): Kind => {
      const { start, end, length } = distance
      if (length === 0) return 'nothing'
      if (!panels.areOne(start.object, end.object)) return 'apart'
      if (isWhole(distance, panels.pointsOf(start.object))) return 'whole'
      if (!isCorner(start) || !isCorner(end)) return 'inside'
      if (panels.isOuter(start) && panels.isOuter(end)) return 'whole'
      return isAlongEdge(distance) ? 'edge' : 'inside'
    }
    const knownWays = new Map<SnapCandidate, readonly Vector3[]>()
    const isAlongEdge = ({ start, end }: Distance) => {
      if (start.object !== end.object) return false
      const way = placeOf(end).sub(placeOf(start)).normalize()
      return [start, end].every((corner) => {
        const mesh = corner.object as Mesh
        const ways = knownWays.get(corner) ?? waysFromCorner(mesh, edgesOf(mesh), corner.worldPoint)
        knownWays.set(corner, ways)
        const towardsOther = corner === start ? 1 : -1
        return ways.some((edge) => towardsOther * edge.dot(way) > 1 - 1e-6)
      })
    }
    const distances = before.readings
      .flatMap((from) => now.readings.flatMap((to) => distanceOf(from, to) ?? []))
      .map((distance) => ({ ...distance, kind: kindOf(distance) }))
      .filter(({ kind, shown }) => kind === 'apart' || kind === 'nothing' || shown > unseenPx)
    const handicapOf = judgeAmong(distances)
    const judged = distances.map((distance) => ({ ...distance, cost: distance.cost + handicapOf(distance) }))
    if (judged.length === 0) return null
    // Front and back of a panel may show at one place.
    const best = judged.reduce((one, other) =>
      other.cost < one.cost - 1 || (other.cost < one.cost + 1 && other.length < one.length) ? other : one,
    )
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

  function distanceOf(from: Reading, to: Reading): Distance | null {
    const isSquared = session.shell.runningTool?.snapsSquare
    const [fromEdge, toEdge] = isSquared ? [from.point.step, to.point.step] : []
    const footOnEnd = toEdge ? footOn(to.point, from.point) : null
    const footOnStart = fromEdge && !footOnEnd ? footOn(from.point, to.point) : null
    const [start, end] = [footOnStart ?? from.point, footOnEnd ?? to.point]
    const way = placeOf(end).sub(placeOf(start))
    const length = way.length()
    const [shownStart, shownEnd] = [start, end].map((point) =>
      selection.projectToLayerPixels(point.worldPoint),
    )
    if (!shownStart || !shownEnd) return null
    const edges = [fromEdge, toEdge].filter((edge) => edge !== undefined)
    const isSquare =
      edges.length === 0 ||
      ((footOnEnd ?? footOnStart) !== null &&
        edges.every(([one, other]) => Math.abs(other.clone().sub(one).normalize().dot(way)) < 0.01 * length))
    return {
      start,
      end,
      length,
      shown: Math.hypot(shownEnd.x - shownStart.x, shownEnd.y - shownStart.y),
      cost: from.cost + to.cost + (isSquare ? 0 : handicaps.slantwise),
    }
  }

  return { meaningOnSolids }
}

/** Nothing of the panel lies beyond either end. */
function isWhole(distance: Distance, panel: readonly Vector3[]): boolean {
  const { start, length } = distance
  const along = wayOf(distance).normalize()
  const from = placeOf(start).dot(along)
  const tolerance = 1e-3 * length
  return panel.every((point) => {
    const place = point.dot(along) - from
    return place > -tolerance && place < length + tolerance
  })
}

const wayOf = ({ start, end }: Distance) => placeOf(end).sub(placeOf(start))

/** As far as panels are set with care. */
const areParallel = (one: Distance, other: Distance) =>
  wayOf(one).dot(wayOf(other)) > (1 - 1e-6) * one.length * other.length

/** In pixels. */
const shownBetween = ({ screenPoint: one }: SnapCandidate, { screenPoint: other }: SnapCandidate) =>
  Math.hypot(one.x - other.x, one.y - other.y)

const placeOf = ({ worldPoint }: SnapCandidate) => new Vector3(...worldPoint)

type SortedDistance = Distance & { readonly kind: Kind }

/** The ends of a panel's thickness show nearly the same way: the cosine of the angle between them. */
const sameWay = 0.995

/** Tells what a distance costs among others. */
function judgeAmong(all: readonly SortedDistance[]): (distance: SortedDistance) => number {
  const wholes = distinctAmong(all.filter(({ kind }) => kind === 'whole'))
  const apart = all.filter(({ kind }) => kind === 'apart')
  const shortest = (distances: readonly Distance[]) =>
    1.00002 * Math.min(...distances.map(({ length }) => length))
  // Where edges lean, corners are farther apart than the joint is wide.
  const clear = { corners: shortest(apart.filter(isBetweenCorners)), any: shortest(apart) }
  return (distance) => {
    const { kind, length, shown } = distance
    if (kind === 'nothing') return handicaps.nothing
    const isSmall = shown < smallPx
    if (kind === 'apart') {
      const isClear = length <= (isBetweenCorners(distance) ? clear.corners : clear.any)
      const withJoint = isSmall || length > 1.1 * clear.any ? handicaps.longer : handicaps.withJoint
      return (isSmall ? handicaps.joint : handicaps.apart) + (isClear ? 0 : withJoint)
    }
    const isSlanted =
      kind === 'whole' &&
      wholes.some(
        (other) =>
          other.length > 0.97 * length &&
          other.length < 0.99998 * length &&
          wayOf(other).dot(wayOf(distance)) > sameWay * other.length * length,
      )
    return (
      (kind === 'inside' ? handicaps.inside : kind === 'edge' ? handicaps.innerEdge : 0) +
      (isSlanted ? handicaps.longer : 0) +
      (isSmall ? handicaps.small : 0)
    )
  }
}

/** Thousands of distances have only a few lengths and directions. */
function distinctAmong(distances: readonly SortedDistance[]): SortedDistance[] {
  const keyOf = (distance: Distance) => {
    const { x, y, z } = wayOf(distance)
      .multiplyScalar(50 / distance.length)
      .round()
    return `${distance.length.toPrecision(7)} ${x} ${y} ${z}`
  }
  return [...new Map(distances.map((distance) => [keyOf(distance), distance])).values()]
}

function leadOf({ kind, shown }: SortedDistance): number {
  if (shown < smallPx) return doubtfulLead.usual
  return kind === 'whole'
    ? doubtfulLead.usual * Math.min(2, Math.max(1, clearPx / shown))
    : doubtfulLead.unusual
}

const isBetweenCorners = ({ start, end }: Distance) => !start.step && !end.step
