import type { PointTuple } from '../../base/model/decoded_objects.ts'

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
 * Evaluates a NURBS surface. `controlPoints` are homogeneous (x·w, y·w, z·w, w), those of one u behind each other. Points
 * with one u after another take a tenth of the time of a call into the reading core.
 */
export class NurbsSurface {
  private readonly u: ControlShares
  private readonly v: ControlShares
  private readonly lineLength: number
  /** The last piece of a curve that was asked for, and how fast its control points change with u. */
  private readonly piece: CurvePiece
  private readonly pieceSlopes: CurvePiece

  constructor(
    u: NurbsAxis,
    v: NurbsAxis,
    private readonly controlPoints: Float64Array,
  ) {
    this.u = new ControlShares(u)
    this.v = new ControlShares(v)
    this.lineLength = (v.knots.length - v.degree + 1) * 4
    this.piece = { u: Number.NaN, first: 0, points: new Float64Array((v.degree + 1) * 4) }
    this.pieceSlopes = { ...this.piece, points: new Float64Array((v.degree + 1) * 4) }
  }

  /** Writes the coordinates to `target`, from `start` on. */
  point(u: number, v: number, target: Float64Array, start: number): void {
    const row = this.v.find(v)
    const { table, degree } = this.v
    const points = this.moveTo(this.piece, u, table[row]!, 1)
    let x = 0
    let y = 0
    let z = 0
    let w = 0
    for (let index = 0, at = 0; index <= degree; index++, at += 4) {
      const share = table[row + 1 + index]!
      x += share * points[at]!
      y += share * points[at + 1]!
      z += share * points[at + 2]!
      w += share * points[at + 3]!
    }
    target[start] = x / w
    target[start + 1] = y / w
    target[start + 2] = z / w
  }

  /** Writes the unit normal to `target`; answers false where the surface has none, as at the pole of a sphere. */
  normal(u: number, v: number, target: PointTuple): boolean {
    const row = this.v.find(v)
    const slopeRow = row + this.v.degree + 1
    const first = this.v.table[row]!
    const points = this.moveTo(this.piece, u, first, 1)
    const slopes = this.moveTo(this.pieceSlopes, u, first, this.u.degree + 2)
    const w = this.blend(points, row, 3)
    const wAlongU = this.blend(slopes, row, 3)
    const wAlongV = this.blend(points, slopeRow, 3)
    const alongU = [0, 0, 0]
    const alongV = [0, 0, 0]
    let farthest = 0
    for (let axis = 0; axis < 3; axis++) {
      const at = this.blend(points, row, axis)
      farthest = Math.max(farthest, Math.abs(at))
      alongU[axis] = this.blend(slopes, row, axis) * w - at * wAlongU
      alongV[axis] = this.blend(points, slopeRow, axis) * w - at * wAlongV
    }
    const x = alongU[1]! * alongV[2]! - alongU[2]! * alongV[1]!
    const y = alongU[2]! * alongV[0]! - alongU[0]! * alongV[2]!
    const z = alongU[0]! * alongV[1]! - alongU[1]! * alongV[0]!
    const length = Math.sqrt(x * x + y * y + z * z)
    const lengthU = lengthOf(alongU)
    const lengthV = lengthOf(alongV)
    // Far from the origin, rounding alone gives a pole some direction.
    if (!(Math.min(lengthU, lengthV) > farthest * w * 1e-12)) return false
    if (!(length > lengthU * lengthV * 1e-8)) return false
    target[0] = x / length
    target[1] = y / length
    target[2] = z / length
    return true
  }

  private blend(points: Float64Array, row: number, axis: number): number {
    const { table, degree } = this.v
    let sum = 0
    for (let index = 0; index <= degree; index++) sum += table[row + 1 + index]! * points[index * 4 + axis]!
    return sum
  }

  /** Makes it the piece at this u that begins with this control point. `column` is where the table has its shares. */
  private moveTo(piece: CurvePiece, u: number, first: number, column: number): Float64Array {
    const { points } = piece
    if (u === piece.u && first === piece.first) return points
    piece.u = u
    piece.first = first
    const row = this.u.find(u)
    const { table, degree } = this.u
    const start = table[row]! * this.lineLength + first * 4
    for (let at = 0; at < points.length; at++) {
      let sum = 0
      for (let index = 0; index <= degree; index++)
        sum += table[row + column + index]! * this.controlPoints[start + index * this.lineLength + at]!
      points[at] = sum
    }
    return points
  }
}

/** Control points of a piece of the curve that the surface has at one u. */
interface CurvePiece {
  u: number
  /** The number of its first control point. */
  first: number
  points: Float64Array
}

function lengthOf(vector: number[]): number {
  return Math.sqrt(vector[0]! ** 2 + vector[1]! ** 2 + vector[2]! ** 2)
}

const MOST_SLOTS = 1024
const float = new Float64Array(1)
const floatBits = new Int32Array(float.buffer)

/**
 * The shares that a parameter gives to the control points near it, and how fast they change with it. They are kept until
 * another parameter takes their place: a grid asks for the same ones again and again.
 */
class ControlShares {
  readonly degree: number
  /** A row for each slot: first control point | shares | slopes. */
  table!: Float64Array
  private parameters!: Float64Array
  private readonly width: number
  private free = 0

  constructor(private readonly axis: NurbsAxis) {
    this.degree = axis.degree
    this.width = 2 * axis.degree + 3
    this.allocate(16)
  }

  private allocate(slots: number): void {
    this.table = new Float64Array(this.width * slots)
    this.parameters = new Float64Array(slots).fill(Number.NaN)
    this.free = slots
  }

  /** Where the parameter's row begins in the table, which may be a new one. */
  find(parameter: number): number {
    float[0] = parameter
    const hash = Math.imul(floatBits[0]! ^ floatBits[1]!, 0x9e3779b1)
    let slot = (hash >>> 16) & (this.parameters.length - 1)
    if (this.parameters[slot] !== parameter) {
      if (this.free-- === 0 && this.parameters.length < MOST_SLOTS) {
        this.allocate(this.parameters.length * 4)
        slot = (hash >>> 16) & (this.parameters.length - 1)
      }
      this.parameters[slot] = parameter
      writeShares(this.axis, parameter, this.table, slot * this.width)
    }
    return slot * this.width
  }
}

/**
 * Writes a row of such a table: the first control point near the parameter, the shares, and how fast they change with it. The row is as
 * long as twice the degree, and three.
 */
export function writeShares(axis: NurbsAxis, axisParameter: number, table: Float64Array, row: number): void {
  const { degree, knots, halfAngle } = axis
  const span = findSpan(axis, axisParameter)
  const parameter = halfAngle
    ? arcParameter(halfAngle, knots[span]!, knots[span + 1]!, axisParameter)
    : axisParameter
  const shares = row + 1
  const slopes = shares + degree + 1
  table.fill(0, row, slopes + degree + 1)
  table[row] = span - degree + 1
  table[shares] = 1
  for (let order = 1; order <= degree; order++) {
    let carried = 0
    for (let index = 0; index < order; index++) {
      const after = knots[span + index + 1]! - parameter
      const before = parameter - knots[span + index + 1 - order]!
      const share = table[shares + index]! / (after + before)
      table[shares + index] = carried + after * share
      carried = before * share
      if (order < degree) continue
      table[slopes + index]! -= degree * share
      table[slopes + index + 1]! += degree * share
    }
    table[shares + order] = carried
  }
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
