/*
 * Checks which angle three taps give, and whether it counts as unsure, on panels built from boxes.
 * Each test hands tappedAngle the blocks and three tapped places with the corner in the middle,
 * and gets back the degrees and a flag that is true when unsure. Most taps lie a few units off the
 * edge or corner they mean.
 */
import { BoxGeometry, Mesh, MeshBasicMaterial } from 'three'
import { expect, test } from 'vitest'
import { tappedAngle } from '../../../tests/support/tapped_points.ts'
import { createBoundsTrees } from './bounds_trees.ts'

// The ray tests come with the bounds trees.
createBoundsTrees().scheduleBoundsTreeBuild(new Mesh())

/**
 * Lies in the x-z plane with its depth centred on y = 0: depths of 6 and 2 put the faces at 3 and
 * 1, so the glass is 2 behind the frame.
 */
function block(left: number, bottom: number, right: number, top: number, depth = 6): Mesh {
  const mesh = new Mesh(new BoxGeometry(right - left, depth, top - bottom), new MeshBasicMaterial())
  mesh.position.set((left + right) / 2, 0, (bottom + top) / 2)
  return mesh
}

/** Four panels of 120 × 90 with joints of 1 between them. */
const panels = [-121, 0].flatMap((left) =>
  [-91, 0].map((bottom) => block(left, bottom, left + 120, bottom + 90)),
)

/** A frame of 5 with a glass that lies a little behind its front. */
const window = [
  block(0, 0, 5, 90),
  block(115, 0, 120, 90),
  block(5, 0, 115, 5),
  block(5, 85, 115, 90),
  block(5, 5, 115, 85, 2),
]

/**
 * The diagonal of 120 × 90 rises by 36.87°, rounded to 36.9 because toEqual compares exactly.
 */
const slope = Math.round((Math.atan2(90, 120) * 1800) / Math.PI) / 10

test.each([
  ['between two edges, with the finger on the joint', [60, -4], [-5, 4], [3, 50], 90],
  ['between the same edges of the next panel', [-60, 5], [-4, 6], [-6, 40], 90],
  ['from the lower edge to the diagonal', [124, -4], [-6, 3], [122, 95], slope],
] as const)(
  'an angle on panels that a finger covers together: %s',
  (_case, side, corner, other, expected) => {
    expect(tappedAngle(panels, side, corner, other)).toEqual([expected, false])
  },
)

test('an angle at the corner of a window is that of its frame, not of the glass', () => {
  // The corners of the glass, 110 × 80, would give 36.0 instead of 36.9.
  expect(tappedAngle(window, [125, 4], [-3, 6], [124, 87])).toEqual([slope, false])
  expect(tappedAngle(window, [60, 4], [6, -3], [-3, 50])).toEqual([90, false])
})

test('an angle is unsure where a finger is on no edge, and where a side is too short to aim along', () => {
  expect(tappedAngle([block(-150, -150, 150, 150)], [-150, 0], [-150, -150], [0, 40])[1]).toBe(true)
  const small = [block(0, 0, 5, 4)]
  expect(tappedAngle([...small, block(5, 0, 100, 4)], [90, 0], [5, 0], [6, 6])[1]).toBe(true)
})

test('an angle is unsure where a finger lies between two ends that it may mean as well', () => {
  // The tap at height 5 is 2 above the lower strip and 4 below the upper one.
  const ends = [block(0, 0, 100, 3), block(0, 9, 100, 12)]
  const upright = block(-3, 0, 0, 100)
  expect(tappedAngle([...ends, upright], [100, 5], [-3, 0], [-3, 100])[1]).toBe(true)
})
