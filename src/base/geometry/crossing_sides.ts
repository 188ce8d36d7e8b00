import { Vector2 } from 'three'

interface Side {
  readonly index: number
  readonly from: Vector2
  readonly to: Vector2
  /** The box around the side, grown by the tolerance. */
  readonly left: number
  readonly right: number
  readonly bottom: number
  readonly top: number
}

/**
 * Whether sides of an outline meet that are no neighbours. Outlines may have a hundred thousand sides: only those whose
 * boxes overlap are compared. They are met from left to right, and left behind once nothing further right can reach them; an
 * outline that mostly runs to and fro is laid on its side for that.
 */
export function haveCrossingSides(
  outline: readonly Vector2[],
  tolerance: number,
  { isClosed = true }: { isClosed?: boolean } = {},
): boolean {
  const corners =
    timesThrough(outline, 'x') > timesThrough(outline, 'y')
      ? outline.map(({ x, y }) => new Vector2(y, x))
      : outline
  const starts = isClosed ? corners : corners.slice(0, -1)
  const sides = starts.map((from, index): Side => {
    const to = corners[(index + 1) % corners.length]!
    return {
      index,
      from,
      to,
      left: Math.min(from.x, to.x) - tolerance,
      right: Math.max(from.x, to.x) + tolerance,
      bottom: Math.min(from.y, to.y) - tolerance,
      top: Math.max(from.y, to.y) + tolerance,
    }
  })
  const areNeighbours = (one: Side, other: Side) => {
    const apart = Math.abs(one.index - other.index)
    return apart === 1 || (isClosed && apart === sides.length - 1)
  }

  let reachable: Side[] = []
  for (const side of sides.toSorted((one, other) => one.left - other.left)) {
    reachable = reachable.filter((other) => other.right >= side.left)
    for (const other of reachable) {
      const overlap = other.bottom <= side.top && side.bottom <= other.top
      if (overlap && !areNeighbours(side, other) && cross(side, other, tolerance)) return true
    }
    reachable.push(side)
  }
  return false
}

/** How many times the outline runs through its whole width or height. */
function timesThrough(outline: readonly Vector2[], axis: 'x' | 'y'): number {
  let [low, high, way] = [Infinity, -Infinity, 0]
  for (const [index, corner] of outline.entries()) {
    low = Math.min(low, corner[axis])
    high = Math.max(high, corner[axis])
    way += Math.abs(corner[axis] - outline.at(index - 1)![axis])
  }
  return high > low ? way / (high - low) : 0
}

function cross(one: Side, other: Side, tolerance: number): boolean {
  const turns = [
    turn(one, other.from),
    turn(one, other.to),
    turn(other, one.from),
    turn(other, one.to),
  ] as const
  const areApart = (a: number, b: number) =>
    (a > tolerance && b < -tolerance) || (a < -tolerance && b > tolerance)
  if (areApart(turns[0], turns[1]) && areApart(turns[2], turns[3])) return true
  const touches = (side: Side, end: Vector2, turnOfEnd: number) =>
    Math.abs(turnOfEnd) <= tolerance &&
    end.x >= side.left &&
    end.x <= side.right &&
    end.y >= side.bottom &&
    end.y <= side.top
  return (
    touches(one, other.from, turns[0]) ||
    touches(one, other.to, turns[1]) ||
    touches(other, one.from, turns[2]) ||
    touches(other, one.to, turns[3])
  )
}

/** Positive when the point lies to the left of the side; twice the area of the triangle that they make. */
function turn({ from, to }: Side, point: Vector2): number {
  return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x)
}
