import { type NurbsAxis, writeShares } from './nurbs_surface.ts'

/** Where a polynomial of degree 9 between −1 and 1 has to be known to sum it up, and with which shares. */
const places = [-0.906179845938664, -0.538469310105683, 0, 0.538469310105683, 0.906179845938664]
const shares = [0.236926885056189, 0.478628670499366, 0.568888888888889, 0.478628670499366, 0.236926885056189]

/** As a part of a piece's length: a kilometre is right to a tenth of a millimetre. */
const tolerance = 1e-7
const mostDivisions = 12

/** A free curve. Its control points are homogeneous (x·w, y·w, z·w, w), behind each other. */
export interface NurbsForm extends NurbsAxis {
  controlPoints: Float64Array
}

export function nurbsLength(form: NurbsForm): number {
  const { degree, knots, controlPoints } = form
  // First control point, shares, slopes.
  const row = new Float64Array(2 * degree + 3)

  function speedAt(parameter: number): number {
    writeShares(form, parameter, row, 0)
    let [x, y, z, w, alongX, alongY, alongZ, alongW] = [0, 0, 0, 0, 0, 0, 0, 0]
    for (let index = 0, at = row[0]! * 4; index <= degree; index++, at += 4) {
      const share = row[1 + index]!
      const slope = row[2 + degree + index]!
      const [px, py, pz, pw] = [
        controlPoints[at]!,
        controlPoints[at + 1]!,
        controlPoints[at + 2]!,
        controlPoints[at + 3]!,
      ]
      x += share * px
      y += share * py
      z += share * pz
      w += share * pw
      alongX += slope * px
      alongY += slope * py
      alongZ += slope * pz
      alongW += slope * pw
    }
    const [dx, dy, dz] = [alongX * w - x * alongW, alongY * w - y * alongW, alongZ * w - z * alongW]
    return Math.sqrt(dx * dx + dy * dy + dz * dz) / (w * w)
  }

  function sumOver(from: number, to: number): number {
    const half = (to - from) / 2
    let sum = 0
    for (let place = 0; place < places.length; place++)
      sum += shares[place]! * speedAt(from + half * (1 + places[place]!))
    return sum * half
  }

  function lengthOver(from: number, to: number, roughly: number, divisions: number): number {
    const middle = (from + to) / 2
    const [before, after] = [sumOver(from, middle), sumOver(middle, to)]
    const length = before + after
    if (divisions === mostDivisions || !(Math.abs(length - roughly) > tolerance * length)) return length
    return lengthOver(from, middle, before, divisions + 1) + lengthOver(middle, to, after, divisions + 1)
  }

  let length = 0
  for (let knot = degree - 1; knot < knots.length - degree; knot++) {
    const [from, to] = [knots[knot]!, knots[knot + 1]!]
    if (to > from) length += lengthOver(from, to, sumOver(from, to), 0)
  }
  return length
}
