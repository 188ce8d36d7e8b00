import type { TypedArray } from 'three'

/**
 * Leaves out triangles that come again in the same place right after, or after the other half of their face. Programs leave
 * meshes behind that hold one face thousands of times; to the eye it is one face, to a phone's graphics card a minute of
 * work. The last one stays: it is the one that would be seen. Changes `indices`; the answer is the part of it to draw.
 */
export function withoutRepeatedTriangles(indices: Uint16Array, positions: TypedArray): Uint16Array {
  let kept = 0
  for (let at = 0; at < indices.length; at += 3) {
    if (isSameTriangle(indices, positions, at, at + 3) || isSameTriangle(indices, positions, at, at + 6))
      continue
    indices.copyWithin(kept, at, at + 3)
    kept += 3
  }
  return indices.subarray(0, kept)
}

function isSameTriangle(indices: Uint16Array, positions: TypedArray, one: number, other: number): boolean {
  if (other >= indices.length) return false
  for (let corner = 0; corner < 3; corner++) {
    const a = indices[one + corner]! * 3
    const b = indices[other + corner]! * 3
    if (
      positions[a] !== positions[b] ||
      positions[a + 1] !== positions[b + 1] ||
      positions[a + 2] !== positions[b + 2]
    )
      return false
  }
  return true
}
