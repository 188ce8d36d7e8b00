/*
 * Checks cutting and resampling on an open corner of length 8 and a closed square of length 16.
 * Places are found by their way along the curve, and the pieces are compared as plain x, y pairs.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { isUnseenStart, resamplePolyline, splitLoop, splitPolyline, trimPolyline } from './polyline_cuts.ts'

const path = (...points: [number, number][]) => points.map(([x, y]) => new Vector3(x, y, 0))
const at = (x: number, y: number) => new Vector3(x, y, 0)
const places = (points: readonly Vector3[]) => points.map(({ x, y }) => [x, y])

const corner = path([0, 0], [4, 0], [4, 4])
const square = path([0, 0], [4, 0], [4, 4], [0, 4], [0, 0])

test('a curve splits at a place on it, but not at its ends', () => {
  const split = splitPolyline(corner, at(1, 0))
  expect(split.ok && split.pieces.map(places)).toEqual([
    [
      [0, 0],
      [1, 0],
    ],
    [
      [1, 0],
      [4, 0],
      [4, 4],
    ],
  ])
  // The corner ends one step and begins the next; the repeat is dropped, so both pieces have two
  // points.
  const atCorner = splitPolyline(corner, at(4, 0))
  expect(atCorner.ok && atCorner.pieces.map((piece) => piece.length)).toEqual([2, 2])
  // Within a millionth of the length, 8e-6 here, a place becomes the curve's own point, which
  // leaves a first piece of one point.
  expect(splitPolyline(corner, at(1e-9, 0))).toEqual({ ok: false, reason: 'endpoint' })
  expect(splitPolyline(corner, at(4, 4))).toEqual({ ok: false, reason: 'endpoint' })
  expect(splitPolyline(path([1, 1], [1, 1]), at(1, 1))).toEqual({ ok: false, reason: 'no-length' })
})

test('trimming keeps what lies before the first and after the second place, in either order', () => {
  const kept = [
    [
      [0, 0],
      [1, 0],
    ],
    [
      [4, 3],
      [4, 4],
    ],
  ]
  expect(trimPolyline(corner, at(1, 0), at(4, 3)).map(places)).toEqual(kept)
  expect(trimPolyline(corner, at(4, 3), at(1, 0)).map(places)).toEqual(kept)
  // A cut from the very start leaves a single point before it, which is no curve and is dropped.
  expect(trimPolyline(corner, at(0, 0), at(4, 3)).map(places)).toEqual([kept[1]])
  expect(trimPolyline(corner, at(1, 0), at(1, 0))).toEqual([])
  expect(trimPolyline(corner, at(0, 0), at(4, 4))).toEqual([])
})

// Across the start, the places lie 1 and 15 along the square; the 14 between them is more than
// half of 16, so that part stays.
test.each([
  ['between its corners', at(1, 0), at(3, 0), ['3,0', '4,0', '4,4', '0,4', '0,0', '1,0']],
  ['across its start', at(0, 1), at(1, 0), ['1,0', '4,0', '4,4', '0,4', '0,1']],
  ['from its start', at(0, 0), at(4, 0), ['4,0', '4,4', '0,4', '0,0']],
  ['up to its start', at(0, 4), at(0, 0), ['0,0', '4,0', '4,4', '0,4']],
])('a closed curve loses its shorter part in one piece: %s', (_, first, second, kept) => {
  for (const taps of [
    [first, second],
    [second, first],
  ] as const)
    expect(trimPolyline(square, ...taps).map((piece) => places(piece).map(String))).toEqual([kept])
})

test('an open curve stays open far from the origin', () => {
  // The ends are 30 apart, little beside such coordinates, yet must not count as meeting: a closed
  // curve would give one piece, not two.
  const far = 4e8
  const gap = 30
  const seam = path([far, far], [far + 900, far], [far + 900, far + 900], [far, far + gap])
  expect(trimPolyline(seam, at(far + 200, far), at(far + 400, far))).toHaveLength(2)
})

test('two places split a closed curve in two, and its start is none of them', () => {
  const parts = splitLoop(square, at(1, 0), at(0, 1)).map((part) => places(part).map(String))
  expect(parts).toEqual([
    ['1,0', '4,0', '4,4', '0,4', '0,1'],
    ['0,1', '0,0', '1,0'],
  ])
  // Equal places leave nothing between them, so there are no parts.
  expect(splitLoop(square, at(1, 0), at(1, 0))).toEqual([])
})

test('a round curve has no corner where it closes, a square has', () => {
  // The 97th point comes back to the first, which closes the circle.
  const round = Array.from({ length: 97 }, (_, step) => {
    const angle = (2 * Math.PI * step) / 96
    return at(Math.cos(angle), Math.sin(angle))
  })
  // The circle bends by 360 / 96 = 3.75 degrees at each point; the second place fails because it
  // is not the start.
  expect([isUnseenStart(round, at(1, 0)), isUnseenStart(round, round[5]!)]).toEqual([true, false])
  // The square turns by 90 degrees where it closes, and the other curve is open.
  expect([isUnseenStart(square, at(0, 0)), isUnseenStart(corner, at(0, 0))]).toEqual([false, false])
})

test('points at equal ways along a curve', () => {
  // Five points over a length of 8 lie 2 apart, so the third falls on the corner.
  expect(places(resamplePolyline(corner, 5))).toEqual([
    [0, 0],
    [2, 0],
    [4, 0],
    [4, 2],
    [4, 4],
  ])
  expect(resamplePolyline(path([1, 1], [1, 1]), 5)).toEqual([])
})
