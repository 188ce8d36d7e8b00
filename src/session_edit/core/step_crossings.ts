import { MathUtils, Vector3 } from 'three'

/** One of the straight steps that a curve is drawn with. */
export interface CurveStep {
  readonly start: Vector3
  readonly way: Vector3
  /** The direction from the eye to its start. */
  readonly sight: Vector3
  /** After a part of the way the true curve lies beside the step by `part * (1 - part)` times this. */
  readonly bulge: () => Vector3
}

export interface StepCrossing {
  readonly point: Vector3
  /** Where the other curve passes it. */
  readonly opposite: Vector3
  /** The two don't just look as if they met. */
  readonly isMet: boolean
}

/** Steps whose directions differ less, as a sine, run alongside each other. */
const leastTurn = 1e-3
/** A line that ends on another one may end just before it: by such a part of its last step. */
const shortBy = 1e-3
/** Each round comes a hundred times as close to where bent curves cross. */
const rounds = 3

const across = new Vector3()
const screen = new Vector3()
const apart = new Vector3()

/**
 * Where a curve meets another one, up to a gap; if it doesn't, where it is seen to pass the other. Null where it does neither on
 * these steps.
 */
export function crossingOf(one: CurveStep, other: CurveStep, mostGap: number): StepCrossing | null {
  across.crossVectors(one.way, other.way)
  const nearest = crossingAlong(one, other, across, across)
  const isMet = nearest !== null && nearest.point.distanceTo(nearest.opposite) <= mostGap
  const crossing = isMet ? nearest : crossingAlong(one, other, one.sight, other.sight)
  return crossing && { ...crossing, isMet }
}

/** Where the two lie behind each other for somebody who looks in these directions at them. */
function crossingAlong(one: CurveStep, other: CurveStep, atOne: Vector3, atOther: Vector3) {
  let [start, otherStart] = [one.start, other.start]
  let [part, otherPart] = [0, 0]
  for (let round = 0; round < rounds; round++) {
    part = partBefore(start, one.way, otherStart, other.way, atOther)
    if (!isOnStep(part)) return null
    otherPart = partBefore(otherStart, other.way, start, one.way, atOne)
    if (!isOnStep(otherPart)) return null
    start = one.start.clone().addScaledVector(one.bulge(), part * (1 - part))
    otherStart = other.start.clone().addScaledVector(other.bulge(), otherPart * (1 - otherPart))
  }
  const placeAt = (from: Vector3, way: Vector3, at: number) =>
    from.addScaledVector(way, MathUtils.clamp(at, 0, 1))
  return { point: placeAt(start, one.way, part), opposite: placeAt(otherStart, other.way, otherPart) }
}

/** The part of a way after which it reaches the plane through another one and the eye; NaN where it runs along that. */
function partBefore(start: Vector3, way: Vector3, from: Vector3, along: Vector3, sight: Vector3): number {
  screen.crossVectors(along, sight)
  const turn = way.dot(screen)
  const isAlongside = Math.abs(turn) <= leastTurn * way.length() * screen.length()
  return isAlongside ? Number.NaN : apart.subVectors(from, start).dot(screen) / turn
}

const isOnStep = (part: number) => part >= -shortBy && part <= 1 + shortBy
