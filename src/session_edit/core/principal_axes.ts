import { Vector3 } from 'three'

/** The direction in which points spread most, and the one at right angles to it in which they do next. Three numbers for each point. */
export function principalAxes(coordinates: Float64Array): [Vector3, Vector3] {
  const center = new Vector3()
  for (let at = 0; at < coordinates.length; at += 3) {
    center.x += coordinates[at]!
    center.y += coordinates[at + 1]!
    center.z += coordinates[at + 2]!
  }
  center.divideScalar(coordinates.length / 3)
  let [xx, yy, zz, xy, xz, yz] = [0, 0, 0, 0, 0, 0]
  for (let at = 0; at < coordinates.length; at += 3) {
    const x = coordinates[at]! - center.x
    const y = coordinates[at + 1]! - center.y
    const z = coordinates[at + 2]! - center.z
    xx += x * x
    yy += y * y
    zz += z * z
    xy += x * y
    xz += x * z
    yz += y * z
  }
  const spread = [
    [xx, xy, xz],
    [xy, yy, yz],
    [xz, yz, zz],
  ]
  const axes = diagonalise(spread)
  const [first, second] = [0, 1, 2].toSorted((one, other) => spread[other]![other]! - spread[one]![one]!)
  return [axes[first!]!, axes[second!]!]
}

/** Turns the axes until the points spread along each of them on their own; leaves the spreads on the diagonal. */
function diagonalise(spread: number[][]): Vector3[] {
  const axes = [new Vector3(1, 0, 0), new Vector3(0, 1, 0), new Vector3(0, 0, 1)]
  // Each turn settles one pair and unsettles the others a little; a few rounds are enough.
  for (let round = 0; round < 12; round++) {
    for (const [p, q] of [
      [0, 1],
      [0, 2],
      [1, 2],
    ] as const) {
      const angle = 0.5 * Math.atan2(2 * spread[p]![q]!, spread[p]![p]! - spread[q]![q]!)
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
      for (const row of spread)
        [row[p], row[q]] = [cos * row[p]! + sin * row[q]!, cos * row[q]! - sin * row[p]!]
      const [along, across] = [spread[p]!, spread[q]!]
      spread[p] = along.map((value, column) => cos * value + sin * across[column]!)
      spread[q] = across.map((value, column) => cos * value - sin * along[column]!)
      const axis = axes[p]!.clone()
      axes[p]!.multiplyScalar(cos).addScaledVector(axes[q]!, sin)
      axes[q]!.multiplyScalar(cos).addScaledVector(axis, -sin)
    }
  }
  return axes
}
