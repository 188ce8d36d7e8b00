/*
 * Runs the filter on index lists of squares and compares what is left by index rather than by
 * position, which shows which of several equal triangles was kept.
 */
import { expect, test } from 'vitest'
import { withoutRepeatedTriangles } from './repeated_triangles.ts'

/** A square of two triangles, with corners of its own as the loader makes them. */
const corners = [0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0]
const square = (first: number) => [first, first + 1, first + 2, first, first + 2, first + 3]

test('of a square that is there a thousand times, the last one stays', () => {
  const positions = new Float32Array(Array.from({ length: 1000 }, () => corners).flat())
  const indices = new Uint16Array(Array.from({ length: 1000 }, (_, index) => square(index * 4)).flat())
  // Each half finds its equal six indices on, so only the last square, with corners 3996 to 3999,
  // has no successor and stays.
  expect([...withoutRepeatedTriangles(indices, positions)]).toEqual(square(999 * 4))
})

test('different faces stay as they are', () => {
  // The second square repeats x and y; z alone, one higher, keeps it.
  const positions = new Float32Array([
    ...corners,
    ...corners.map((value, index) => value + (index % 3 === 2 ? 1 : 0)),
  ])
  const indices = new Uint16Array([...square(0), ...square(4)])
  expect([...withoutRepeatedTriangles(indices, positions)]).toEqual([...square(0), ...square(4)])
})
