import type { BufferAttribute, BufferGeometry, TypedArray } from 'three'

/** Larger shapes seldom recur. */
const mostNumbers = 400
const mostKept = 1000

interface KnownShape<Answer> {
  readonly positions: TypedArray
  readonly corners: TypedArray
  readonly answer: Answer
}

/**
 * Thousands of panels have few shapes between them, counted from where each panel stands: what was worked out for one serves the
 * next that is the same, number for number. The answer must not depend on anything else that is handed over.
 */
export function forRecurringShapes<Answer, Rest extends unknown[] = []>(
  workOut: (geometry: BufferGeometry, ...rest: Rest) => Answer,
): (geometry: BufferGeometry, ...rest: Rest) => Answer {
  const known = new Map<number, KnownShape<Answer>>()
  return (geometry, ...rest) => {
    const { index, drawRange } = geometry
    const position = geometry.attributes['position'] as BufferAttribute | undefined
    if (!position?.isBufferAttribute || !index || drawRange.start > 0 || drawRange.count < index.count) {
      return workOut(geometry, ...rest)
    }
    const positions = position.array
    const corners = index.array
    if (positions.length + corners.length > mostNumbers) return workOut(geometry, ...rest)

    const key = mixed(mixed(0, positions), corners)
    const alike = known.get(key)
    if (alike && isSame(alike.positions, positions) && isSame(alike.corners, corners)) return alike.answer
    const answer = workOut(geometry, ...rest)
    if (known.size >= mostKept) known.clear()
    // Copies: an edit may write into the arrays.
    known.set(key, { positions: positions.slice(), corners: corners.slice(), answer })
    return answer
  }
}

function mixed(start: number, numbers: TypedArray): number {
  let key = start
  for (let at = 0; at < numbers.length; at++) key = (key * 31 + numbers[at]!) | 0
  return key
}

function isSame(one: TypedArray, other: TypedArray): boolean {
  if (one.length !== other.length) return false
  for (let at = 0; at < one.length; at++) if (one[at] !== other[at]) return false
  return true
}
