import type { PointTuple } from '../records.ts'

/** One direction of a NURBS surface. */
export interface NurbsAxis {
  degree: number
  /** As many as control points, plus the degree, less one. */
  knots: number[]
  /**
   * Set when the pieces between knots are arcs and the parameters to evaluate at grow with their angle, as the surface's
   * own parameters don't: half the angle of one piece.
   */
  halfAngle?: number
}

/**
 * Evaluates a NURBS surface. `controlPoints` are homogeneous (x·w, y·w, z·w, w), those of one u behind each other. Made for
 * grids of parameters, where a point takes a tenth of the time of a call into the reading core.
 */
export class NurbsSurface {
  private readonly lines: Remembered<ControlLine>
  private readonly vShares: Remembered<ControlShares>
  private readonly at = new Float64Array(4)
  private readonly alongU = new Float64Array(4)
  private readonly alongV = new Float64Array(4)

  constructor(u: NurbsAxis, v: NurbsAxis, controlPoints: Float64Array) {
    this.lines = new Remembered((parameter) => controlLine(controlPoints, controlShares(u, parameter), v))
    this.vShares = new Remembered((parameter) => controlShares(v, parameter))
  }

  /** Writes the coordinates to `target`. */
  point(u: number, v: number, target: PointTuple): void {
    const { first, shares } = this.vShares.at(v)
    const { at } = this
    blend(this.lines.at(u).points, first, shares, at)
    target[0] = at[0]! / at[3]!
    target[1] = at[1]! / at[3]!
    target[2] = at[2]! / at[3]!
  }

  /** Writes the unit normal to `target`; answers false where the surface has none, as at the pole of a sphere. */
  normal(u: number, v: number, target: PointTuple): boolean {
    const { points, slopes } = this.lines.at(u)
    const vShares = this.vShares.at(v)
    const { at, alongU, alongV } = this
    blend(points, vShares.first, vShares.shares, at)
    blend(slopes, vShares.first, vShares.shares, alongU)
    blend(points, vShares.first, vShares.slopes, alongV)
    for (let axis = 0; axis < 3; axis++) {
      alongU[axis] = alongU[axis]! * at[3]! - at[axis]! * alongU[3]!
      alongV[axis] = alongV[axis]! * at[3]! - at[axis]! * alongV[3]!
    }
    const x = alongU[1]! * alongV[2]! - alongU[2]! * alongV[1]!
    const y = alongU[2]! * alongV[0]! - alongU[0]! * alongV[2]!
    const z = alongU[0]! * alongV[1]! - alongU[1]! * alongV[0]!
    const length = Math.sqrt(x * x + y * y + z * z)
    const size = lengthOf(alongU) * lengthOf(alongV)
    if (!(length > size * 1e-8)) return false
    target[0] = x / length
    target[1] = y / length
    target[2] = z / length
    return true
  }
}

function lengthOf(vector: Float64Array): number {
  return Math.sqrt(vector[0]! ** 2 + vector[1]! ** 2 + vector[2]! ** 2)
}

function blend(points: Float64Array, first: number, shares: Float64Array, target: Float64Array): void {
  let x = 0
  let y = 0
  let z = 0
  let w = 0
  for (let index = 0, at = first * 4; index < shares.length; index++, at += 4) {
    const share = shares[index]!
    x += share * points[at]!
    y += share * points[at + 1]!
    z += share * points[at + 2]!
    w += share * points[at + 3]!
  }
  target[0] = x
  target[1] = y
  target[2] = z
  target[3] = w
}

/** Control points of the curve that the surface has at one u, and how fast they change with u. */
interface ControlLine {
  points: Float64Array
  slopes: Float64Array
}

function controlLine(
  controlPoints: Float64Array,
  { first, shares, slopes }: ControlShares,
  v: NurbsAxis,
): ControlLine {
  const length = (v.knots.length - v.degree + 1) * 4
  const line = { points: new Float64Array(length), slopes: new Float64Array(length) }
  shares.forEach((share, index) => {
    const start = (first + index) * length
    for (let at = 0; at < length; at++) {
      line.points[at]! += share * controlPoints[start + at]!
      line.slopes[at]! += slopes[index]! * controlPoints[start + at]!
    }
  })
  return line
}

/** The shares that a parameter gives to the control points from `first` on, and how fast they change with it. */
interface ControlShares {
  first: number
  shares: Float64Array
  slopes: Float64Array
}

function controlShares(axis: NurbsAxis, axisParameter: number): ControlShares {
  const { degree, knots } = axis
  const span = findSpan(axis, axisParameter)
  const parameter = axis.halfAngle
    ? arcParameter(axis.halfAngle, knots[span]!, knots[span + 1]!, axisParameter)
    : axisParameter
  const shares = new Float64Array(degree + 1)
  const slopes = new Float64Array(degree + 1)
  shares[0] = 1
  for (let order = 1; order <= degree; order++) {
    let carried = 0
    for (let index = 0; index < order; index++) {
      const after = knots[span + index + 1]! - parameter
      const before = parameter - knots[span + index + 1 - order]!
      const share = shares[index]! / (after + before)
      shares[index] = carried + after * share
      carried = before * share
      if (order < degree) continue
      slopes[index]! -= degree * share
      slopes[index + 1]! += degree * share
    }
    shares[order] = carried
  }
  return { first: span - degree + 1, shares, slopes }
}

function arcParameter(halfAngle: number, start: number, end: number, parameter: number): number {
  const fromMiddle = (parameter - start) / (end - start) - 0.5
  return start + (end - start) * (0.5 + Math.tan(fromMiddle * halfAngle) / Math.tan(halfAngle / 2) / 2)
}

/** The last knot at or before the parameter that begins a piece of the surface. */
function findSpan({ degree, knots }: NurbsAxis, parameter: number): number {
  let low = degree - 1
  let high = knots.length - degree
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (knots[middle]! <= parameter) low = middle
    else high = middle
  }
  return low
}

const SLOT_BITS = 11
const float = new Float64Array(1)
const floatBits = new Int32Array(float.buffer)

/** Keeps what was made for a parameter until another one takes its slot: a grid asks for the same ones again and again. */
class Remembered<Value> {
  private readonly parameters = new Float64Array(1 << SLOT_BITS).fill(Number.NaN)
  private readonly values = new Array<Value>(1 << SLOT_BITS)

  constructor(private readonly make: (parameter: number) => Value) {}

  at(parameter: number): Value {
    float[0] = parameter
    const slot = Math.imul(floatBits[0]! ^ floatBits[1]!, 0x9e3779b1) >>> (32 - SLOT_BITS)
    if (this.parameters[slot] !== parameter) {
      this.values[slot] = this.make(parameter)
      this.parameters[slot] = parameter
    }
    return this.values[slot]!
  }
}
