import { type Object3D, Vector3 } from 'three'
import type { ScreenPoint } from '../../base/geometry/points.ts'
import { distanceBetween } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { App } from '../app.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import type { Sight } from './sight.ts'
import { aimPx, isOfSurface, type SnapPoints } from './snap_points.ts'
import { createTapMemory } from './tap_memory.ts'
import { cosineBetween, createTapReadings, doubtfulLead, type Reading } from './tap_readings.ts'
import { createTappedPanels, type TappedPanels } from './tapped_panels.ts'

/** What people mean less often must lie nearer to the fingers. In square pixels, as the fingers' misses are added up. */
const handicaps = {
  /** From one object to another, as from a panel to the next one. */
  apart: 160,
  /** For each corner or edge within a panel, as between its frame and its glass. */
  inner: 120,
  /** To a line and not to a corner: for each side. */
  line: 20,
  /** Not along an edge or a line, though a finger is on one. */
  astray: 300,
}

/** Lines lead to a corner, or are one, as far as they were drawn with care: the sine of the angle between them. */
const leastSine = 2e-3
const leastCosine = 1 - leastSine ** 2 / 2

/** Of the corner, with all first sides that may lead to it. */
const mostCorners = 200

interface Tap {
  readonly aside: ScreenPoint
  readonly readings: readonly CornerReading[]
  /** All that the fingers covered so far. */
  readonly solids: readonly Object3D[]
}

/** Of the corner of the angle, with the first side that leads to it. */
type CornerReading = Reading & { readonly side?: Side }

interface Side {
  readonly from: CornerReading
  readonly to: Reading
  readonly way: Vector3
  readonly cost: number
  /** How far the finger alone decides where it leads, in radians: 0 along a line and between two corners. */
  readonly slack: number
}

/**
 * The sides of an angle run along edges and lines, or from corner to corner. Which ones are meant is found among all that the three
 * fingers covered: the corner with its second tap, the second side with the third.
 */
export function createAngleTaps(app: App, sight: Sight, snapPoints: SnapPoints) {
  const { session } = app
  const { asideOf, repeatedPoint, readingsNear, inFront, meaningAmong, shownLength } = createTapReadings(
    app,
    sight,
    snapPoints,
  )
  const { panelsAmong } = createTappedPanels(app)
  const { keepTap, tapBehind } = createTapMemory<Tap>(app)

  /** `nearest` is what the tap would mean alone. */
  function meaningInAngle(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): TapMeaning {
    const number = session.shell.runningTool?.points?.length ?? 0
    const before = tapBehind(number - 1)
    const isOnFace = nearest.type === 'surface-intersection'
    const readings = isOnFace ? [{ point: nearest, miss: 0 }] : readingsNear(candidates, pointer)
    const covered = candidates.filter(isOfSurface).map(({ object }) => object)
    const solids = [...(before?.solids ?? []), ...covered]
    const tap = { readings, solids, aside: asideOf(nearest, pointer) }
    keepTap(number, nearest.worldPoint, tap)
    const meaning =
      before && (repeatedPoint(before.aside, nearest, pointer) ?? meaningOfSide(before, tap, number, pointer))
    if (meaning) return meaning
    const alone = meaningAmong(readings, nearest, pointer)
    return number > 0 ? { ...alone, turn: Number.POSITIVE_INFINITY } : alone
  }

  /** Null where one can't see that the two taps mean two places. */
  function meaningOfSide(before: Tap, tap: Tap, number: number, pointer: PointerRecord): TapMeaning | null {
    const panels = panelsAmong(tap.solids)
    const readings = inFront(tap.readings, pointer, panels.isOuter)
    const sides = inFront(before.readings, pointer, panels.isOuter).flatMap((from) =>
      readings.flatMap((to) => sideBetween(from, to, panels) ?? []),
    )
    if (sides.length === 0) return null
    const best = sides.reduce((one, other) => (other.cost < one.cost ? other : one))
    const likely = sides.filter(({ cost }) => cost < best.cost + doubtfulLead)
    const { from, to, slack } = best
    const first = from.side
    const leastTurn = degrees(slack + (first?.slack ?? 0))
    const turns = likely.map((side) => Math.abs(angleOf(side) - angleOf(best)))

    keepTap(number - 1, from.point.worldPoint, before)
    const corners = likely
      .sort((one, other) => one.cost - other.cost)
      .flatMap((side) =>
        readings
          .filter(({ point }) => isSamePlace(point, side))
          .map(({ point }) => ({ point, miss: Math.sqrt(side.cost), side })),
      )
      .slice(0, mostCorners)
    keepTap(number, to.point.worldPoint, { ...tap, readings: corners })
    const turn = Math.max(leastTurn, ...turns)
    return { point: to.point, last: from.point, doubt: 0, turn, ...(first && { first: first.from.point }) }
  }

  /** Null where they are so close together on the screen that nobody can tell which way the side leads. */
  function sideBetween(from: CornerReading, to: Reading, { areOne, isOuter }: TappedPanels): Side | null {
    const pixels = shownLength(from.point, to.point)
    if (pixels < aimPx) return null
    const way = new Vector3(...to.point.worldPoint).sub(new Vector3(...from.point.worldPoint))
    const lines = [from.point.step, to.point.step].filter((step) => step !== undefined)
    const isOnFace = [from, to].some(({ point }) => point.type === 'surface-intersection')
    const isAlong = lines.length === 1 && Math.abs(cosineBetween(lines[0]!, way)) > leastCosine
    const isAstray = isOnFace || (lines.length > 0 && !isAlong)
    const isApart = !areOne(from.point.object, to.point.object)
    const { side } = from
    // What came before was counted with the first side.
    const inner = [...(side ? [] : [from.point]), to.point].filter((point) => !isOuter(point))
    const cost =
      from.miss ** 2 +
      to.miss ** 2 +
      inner.length * handicaps.inner +
      (lines.length > 0 ? handicaps.line : 0) +
      (isAstray ? handicaps.astray : isApart ? handicaps.apart : 0)
    return { from, to, way, cost, slack: isAstray ? aimPx / pixels : 0 }
  }

  return { meaningInAngle }
}

/** Each of two loose lines has a corner of its own where they meet. */
const isSamePlace = ({ worldPoint }: SnapCandidate, { to, way }: Side) =>
  distanceBetween(worldPoint, to.point.worldPoint) < (way.length() * leastSine) / 10

const degrees = (radians: number) => (radians * 180) / Math.PI

/** In degrees; 0 while there is but one side. */
const angleOf = ({ from: { side }, way }: Side) =>
  side ? degrees(side.way.clone().negate().angleTo(way)) : 0
