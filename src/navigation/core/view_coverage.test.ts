/*
 * Measures thin sheets in front of, beside and behind a camera, by the share of their corners that
 * is seen and by the size of the seen part.
 */
import { Box3, PerspectiveCamera, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { boxCorners } from '../../base/geometry/box_corners.ts'
import { viewCoverage } from './view_coverage.ts'

/** A camera at the origin that looks along +Y and sees as much in height as in width: 1 unit at a distance of 1. */
function cameraAtOrigin() {
  // At a distance of 10, where the sheets stand, the picture therefore reaches from -5 to 5 both
  // ways.
  const camera = new PerspectiveCamera((2 * Math.atan(0.5) * 180) / Math.PI, 1)
  camera.up.set(0, 0, 1)
  camera.lookAt(0, 1, 0)
  camera.updateMatrixWorld()
  return camera
}

const sheet = (y: number, left: number, right: number) =>
  boxCorners(new Box3(new Vector3(left, y, -0.1), new Vector3(right, y, 0.1)))

// Of the sheet from 0 to 20 only the corners at x = 0 are seen; they span no width and 0.2 of 10
// in height, hence 0.02. With two sheets, 8 of 16 corners are inside and span 9 of 10.
test.each([
  ['in the middle, half as wide as the picture', [sheet(10, -2.5, 2.5)], { inPicture: 1, filled: 0.5 }],
  ['half outside', [sheet(10, 0, 20)], { inPicture: 0.5, filled: 0.02 }],
  ['one inside, one past the edge', [sheet(10, -5, 4), sheet(10, 8, 9)], { inPicture: 0.5, filled: 0.9 }],
  ['behind the camera', [sheet(-10, -1, 1)], { inPicture: 0, filled: 0 }],
  ['nothing', [], { inPicture: 0, filled: 0 }],
])('coverage of the picture: %s', (_case, sheets, expected) => {
  const { inPicture, filled } = viewCoverage(cameraAtOrigin(), sheets.flat())
  expect(inPicture).toBeCloseTo(expected.inPicture)
  expect(filled).toBeCloseTo(expected.filled)
})

// The free part is the upper half in picture coordinates from -1 to 1. The corners lie at heights
// of 0.4 and -0.4, so four of eight count.
test('what a bar covers is not shown', () => {
  const aboveBar = [{ left: -1, right: 1, bottom: 0, top: 1 }]
  const box = new Box3(new Vector3(-1, 10, -2), new Vector3(1, 10, 2))
  expect(viewCoverage(cameraAtOrigin(), boxCorners(box), aboveBar).inPicture).toBe(0.5)
})
