import { type TypedArray, Vector3 } from 'three'

/** As shares of a line's length: how far its points may lie beside a straight line, and beside a plane. */
const straightness = 1e-3
const flatness = 1e-4
/** As a share of what all lines stretch over: planes that are closer to each other are one. */
const planeGap = 1e-4
/** So finely are the directions of planes told apart. */
const directionSteps = 1000
/** Two planes may have the same key, but hardly two that hold many lines. */
const keyCount = 2 ** 16

const up = new Vector3(0, 0, 1)
const right = new Vector3(1, 0, 0)
const ahead = new Vector3(0, 1, 0)

/**
 * For each line the direction across the face in which it probably lies; nobody has to look for that face. A bent line is mostly
 * drawn on a face in its own plane. A straight one is taken to lie in the level or upright plane that it shares with most
 * others: with the lines of a plan, or the joints of a wall. The points of all lines count from one place, with Z upwards.
 *
 * It is asked anew whenever one of thousands of lines changes, and so makes few objects.
 */
export function facesOfLines(lines: readonly TypedArray[]): Vector3[] {
  const gap = planeGap * stretchOf(lines)
  const lineCounts = new Uint32Array(keyCount)
  const countIn = (plane: Vector3, points: TypedArray) => {
    const key = keyOf(plane, points, gap)
    lineCounts[key]!++
    return key
  }
  const choices = lines.map((points) => {
    const along = farthestFromFirst(points)
    const own = points.length > 6 ? planeOf(points, along) : null
    if (own) return { face: own, other: null, key: 0, otherKey: 0 }
    const [face, other] = planesAlong(along)
    return { face, other, key: countIn(face, points), otherKey: other ? countIn(other, points) : 0 }
  })
  return choices.map(({ face, other, key, otherKey }) =>
    other && lineCounts[otherKey]! > lineCounts[key]! ? other : face,
  )
}

function stretchOf(lines: readonly TypedArray[]): number {
  const low = new Vector3(Infinity, Infinity, Infinity)
  const high = new Vector3(-Infinity, -Infinity, -Infinity)
  const point = new Vector3()
  for (const points of lines) {
    point.fromArray(points)
    low.min(point)
    high.max(point)
  }
  return Math.max(low.distanceTo(high), 1e-9)
}

function farthestFromFirst(points: TypedArray): Vector3 {
  const [x0, y0, z0] = points as unknown as [number, number, number]
  let farthest = 0
  let longest = 0
  for (let at = 3; at < points.length; at += 3) {
    const length = (points[at]! - x0) ** 2 + (points[at + 1]! - y0) ** 2 + (points[at + 2]! - z0) ** 2
    if (length <= longest) continue
    longest = length
    farthest = at
  }
  return new Vector3(points[farthest]! - x0, points[farthest + 1]! - y0, points[farthest + 2]! - z0)
}

/** Null for lines that are straight, or leave every plane. */
function planeOf(points: TypedArray, along: Vector3): Vector3 | null {
  const [x0, y0, z0] = points as unknown as [number, number, number]
  const plane = new Vector3()
  let largest = 0
  for (let at = 3; at < points.length; at += 3) {
    const x = points[at]! - x0
    const y = points[at + 1]! - y0
    const z = points[at + 2]! - z0
    const acrossX = y * along.z - z * along.y
    const acrossY = z * along.x - x * along.z
    const acrossZ = x * along.y - y * along.x
    const size = acrossX * acrossX + acrossY * acrossY + acrossZ * acrossZ
    if (size <= largest) continue
    largest = size
    plane.set(acrossX, acrossY, acrossZ)
  }
  const length = along.length()
  if (Math.sqrt(largest) <= straightness * length ** 2) return null
  plane.normalize()
  for (let at = 3; at < points.length; at += 3) {
    const beside =
      plane.x * (points[at]! - x0) + plane.y * (points[at + 1]! - y0) + plane.z * (points[at + 2]! - z0)
    if (Math.abs(beside) > flatness * length) return null
  }
  return plane
}

/** The likelier one first. */
function planesAlong({ x, y, z }: Vector3): readonly [Vector3, Vector3 | null] {
  const sideways = Math.sqrt(x * x + y * y)
  if (sideways <= straightness * Math.abs(z)) return [ahead, right]
  const upright = new Vector3(y / sideways, -x / sideways, 0)
  return Math.abs(z) <= straightness * sideways ? [up, upright] : [upright, null]
}

/** Equal for lines in the same plane, whichever of its sides the direction belongs to. */
function keyOf({ x, y, z }: Vector3, points: TypedArray, gap: number): number {
  const distance = (x * points[0]! + y * points[1]! + z * points[2]!) / gap
  let key = Math.round(directionSteps * (x * x + 2 * z * z))
  key = Math.imul(key, 31) + Math.round(directionSteps * x * y)
  key = Math.imul(key, 31) + Math.round(distance * x)
  key = Math.imul(key, 31) + Math.round(distance * y)
  key = Math.imul(key, 31) + Math.round(distance * z)
  return (key ^ (key >>> 16)) & (keyCount - 1)
}

/** For lines of which both faces are the one that they lie in. */
export function sameNormals({ x, y, z }: Vector3, count: number): Int16Array {
  const normals = new Int16Array(3 * count)
  for (let at = 0; at < normals.length; at += 3) normals.set([32767 * x, 32767 * y, 32767 * z], at)
  return normals
}
