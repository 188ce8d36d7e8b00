import type { PointTuple } from '../../base/model/decoded_objects.ts'
import { type NurbsAxis, writeShares } from './nurbs_surface.ts'

/** A free curve as the file has it. Its control points are homogeneous (x·w, y·w, z·w, w), behind each other. */
export interface NurbsForm extends NurbsAxis {
  controlPoints: Float64Array
}

/** Where a polynomial of degree 9 between −1 and 1 has to be known to sum it up, and with which shares. */
const places = [-0.906179845938664, -0.538469310105683, 0, 0.538469310105683, 0.906179845938664] as const
const shares = [
  0.236926885056189, 0.478628670499366, 0.568888888888889, 0.478628670499366, 0.236926885056189,
] as const

/** As a part of a piece's length: a kilometre is right to a tenth of a millimetre. */
const tolerance = 1e-7
const mostDivisions = 12

/**
 * Points and length of a free curve. Between two knots it is one polynomial, which is found once: a point then takes a tenth of the
 * time of a call into the reading core.
 */
export class FreeCurve {
  private readonly order: number
  /** The knots between which the pieces lie. */
  private readonly ends: number[]
  /** For each piece its terms, four numbers each; the parameter runs from −1 to 1, and places count from the first control point. */
  private readonly terms: Float64Array
  private readonly origin: PointTuple
  private readonly isRational: boolean
  private piece = 0

  constructor(form: NurbsForm) {
    const { degree, knots, controlPoints } = form
    this.order = degree + 1
    this.origin = [0, 1, 2].map((axis) => controlPoints[axis]! / controlPoints[3]!) as PointTuple
    const weight = controlPoints[3]!
    this.isRational = controlPoints.some((value, at) => at % 4 === 3 && value !== weight)
    this.ends = [...new Set(knots.slice(degree - 1, knots.length - degree + 1))]
    this.terms = new Float64Array((this.ends.length - 1) * this.order * 4)
    this.findTerms(form)
  }

  private findTerms(form: NurbsForm) {
    const { order, ends, terms, origin } = this
    const { nodes, termsFrom } = interpolationOf(order)
    const row = new Float64Array(2 * form.degree + 3)
    const known = new Float64Array(order * 4)
    for (let piece = 0; piece < ends.length - 1; piece++) {
      const [from, to] = [ends[piece]!, ends[piece + 1]!]
      for (let node = 0; node < order; node++) {
        writeShares(form, from + ((to - from) * (1 + nodes[node]!)) / 2, row, 0)
        const first = row[0]! * 4
        let x = 0
        let y = 0
        let z = 0
        let w = 0
        for (let index = 0; index < order; index++) {
          const share = row[1 + index]!
          const at = first + index * 4
          const weight = form.controlPoints[at + 3]!
          x += share * (form.controlPoints[at]! - origin[0] * weight)
          y += share * (form.controlPoints[at + 1]! - origin[1] * weight)
          z += share * (form.controlPoints[at + 2]! - origin[2] * weight)
          w += share * weight
        }
        known[node * 4] = x
        known[node * 4 + 1] = y
        known[node * 4 + 2] = z
        known[node * 4 + 3] = w
      }
      const start = piece * order * 4
      for (let term = 0; term < order; term++) {
        for (let node = 0; node < order; node++) {
          const factor = termsFrom[term * order + node]!
          const at = start + term * 4
          const from = node * 4
          terms[at]! += factor * known[from]!
          terms[at + 1]! += factor * known[from + 1]!
          terms[at + 2]! += factor * known[from + 2]!
          terms[at + 3]! += factor * known[from + 3]!
        }
      }
    }
  }

  /** Quickest along the curve. */
  pointAt(parameter: number): PointTuple {
    const { ends, terms, order, origin } = this
    if (parameter < ends[this.piece]!) this.piece = 0
    while (this.piece < ends.length - 2 && parameter > ends[this.piece + 1]!) this.piece++
    const from = ends[this.piece]!
    const to = ends[this.piece + 1]!
    const place = (2 * (parameter - from)) / (to - from) - 1
    const start = this.piece * order * 4
    let x = 0
    let y = 0
    let z = 0
    let w = 0
    for (let at = start + (order - 1) * 4; at >= start; at -= 4) {
      x = x * place + terms[at]!
      y = y * place + terms[at + 1]!
      z = z * place + terms[at + 2]!
      w = w * place + terms[at + 3]!
    }
    return [origin[0] + x / w, origin[1] + y / w, origin[2] + z / w]
  }

  length(): number {
    let length = 0
    for (let piece = 0; piece < this.ends.length - 1; piece++)
      length += this.lengthOver(piece, -1, 1, this.sumOver(piece, -1, 1), 0)
    return length
  }

  private lengthOver(piece: number, from: number, to: number, roughly: number, divisions: number): number {
    const middle = (from + to) / 2
    const before = this.sumOver(piece, from, middle)
    const after = this.sumOver(piece, middle, to)
    const length = before + after
    if (divisions === mostDivisions || !(Math.abs(length - roughly) > tolerance * length)) return length
    return (
      this.lengthOver(piece, from, middle, before, divisions + 1) +
      this.lengthOver(piece, middle, to, after, divisions + 1)
    )
  }

  private sumOver(piece: number, from: number, to: number): number {
    const half = (to - from) / 2
    let sum = 0
    for (let index = 0; index < places.length; index++)
      sum += shares[index]! * this.speedAt(piece, from + half * (1 + places[index]!))
    return sum * half
  }

  private speedAt(piece: number, place: number): number {
    const { terms, order, isRational } = this
    const start = piece * order * 4
    let x = 0
    let y = 0
    let z = 0
    let w = 0
    let alongX = 0
    let alongY = 0
    let alongZ = 0
    let alongW = 0
    for (let at = start + (order - 1) * 4; at >= start; at -= 4) {
      alongX = alongX * place + x
      alongY = alongY * place + y
      alongZ = alongZ * place + z
      alongW = alongW * place + w
      x = x * place + terms[at]!
      y = y * place + terms[at + 1]!
      z = z * place + terms[at + 2]!
      w = w * place + terms[at + 3]!
    }
    if (!isRational) return Math.sqrt(alongX * alongX + alongY * alongY + alongZ * alongZ) / w
    const dx = alongX * w - x * alongW
    const dy = alongY * w - y * alongW
    const dz = alongZ * w - z * alongW
    return Math.sqrt(dx * dx + dy * dy + dz * dz) / (w * w)
  }
}

interface Interpolation {
  /** Where a polynomial with so many terms has to be known to be found. */
  readonly nodes: readonly number[]
  /** Its terms from what it is there, a row for each term. */
  readonly termsFrom: Float64Array
}

const interpolations = new Map<number, Interpolation>()

function interpolationOf(order: number): Interpolation {
  const known = interpolations.get(order)
  if (known) return known
  // Closer towards the ends: evenly spread, high degrees would lose digits.
  const nodes = Array.from(
    { length: order },
    (_, node) => -Math.cos(((2 * node + 1) * Math.PI) / (2 * order)),
  )
  const termsFrom = new Float64Array(order * order)
  for (const [node, own] of nodes.entries()) {
    // The polynomial that is 1 at this node and 0 at the others.
    let terms = [1]
    for (const other of nodes) {
      if (other === own) continue
      const scale = 1 / (own - other)
      terms = [...terms, 0].map(
        (term, power) => ((terms[power - 1] ?? 0) - (power < terms.length ? term * other : 0)) * scale,
      )
    }
    for (const [power, term] of terms.entries()) termsFrom[power * order + node] = term
  }
  const interpolation = { nodes, termsFrom }
  interpolations.set(order, interpolation)
  return interpolation
}
