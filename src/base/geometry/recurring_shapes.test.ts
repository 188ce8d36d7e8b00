/*
 * Checks when `forRecurringShapes` hands out an earlier answer again and when it works out a new
 * one. Each case builds its geometry afresh, so only equal numbers, not a shared object, can lead
 * to the same answer.
 */
import { BufferAttribute, BufferGeometry } from 'three'
import { expect, test } from 'vitest'
import { forRecurringShapes } from './recurring_shapes.ts'

const places = [0, 0, 0, 1200, 0, 0, 1200, 0, 3000]

function triangle(positions = places, corners = [0, 1, 2]): BufferGeometry {
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(Float32Array.from(positions), 3))
  geometry.setIndex(corners)
  return geometry
}

/**
 * A draw count of 0 is below the 3 indices, which sends the geometry past the store.
 */
function partOf(geometry: BufferGeometry): BufferGeometry {
  geometry.setDrawRange(0, 0)
  return geometry
}

test.each([
  ['the same numbers', () => triangle(), true],
  ['one corner elsewhere', () => triangle([...places.slice(0, 8), 3000.5]), false],
  ['another winding', () => triangle(places, [0, 2, 1]), false],
  ['only a part drawn', () => partOf(triangle()), false],
])('%s: whether the answer of the one before serves', (_, make, serves) => {
  // Each run returns a new object, so identity tells a kept answer from one worked out again.
  const answerOf = forRecurringShapes((geometry) => ({ geometry }))
  const first = answerOf(triangle())
  expect(answerOf(make()) === first).toBe(serves)
})

test('an edit in place of one shape leaves the answer for the others', () => {
  const answerOf = forRecurringShapes((geometry) => Array.from(geometry.attributes['position']!.array))
  const edited = triangle()
  answerOf(edited)
  // The stored copy still has 0 here, so the untouched triangle below matches it.
  edited.attributes['position']!.setX(0, 5)
  expect(answerOf(edited)[0]).toBe(5)
  expect(answerOf(triangle())[0]).toBe(0)
})
