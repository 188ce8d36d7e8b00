/*
 * Checks the camera fits by their effect: points and box corners are projected through the fitted
 * camera and must land inside the picture, near its edge or clear of the bars over it. Other tests
 * compare distances and heights with values that follow from the lens angle and the default
 * margins, 1.15 for points and 1.12 for boxes. Perspective and parallel cameras run through the
 * same cases where both apply.
 */
import { Box3, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { describe, expect, test } from 'vitest'
import { boxCorner } from '../../base/geometry/box_corners.ts'
import { setOrthographicVisibleHeight } from '../../base/view/camera_math.ts'
import { freePictureParts } from '../../base/view/picture_parts.ts'
import { fitCameraToBox, fitCameraToPoints } from './camera_fit.ts'
import { moveToFit } from './fitted_camera.ts'

const aspect = 0.45
const up = new Vector3(0, 0, 1)
const direction = new Vector3(1, -1, 0.8).normalize()
/** A few marks on a building that stands kilometres from the origin, in millimetres. */
const points = [
  [0, 0, 0],
  [4000, 100, 300],
  [-800, 900, 2600],
].map(([x, y, z]) => new Vector3(6_000_000 + x!, 2_000_000 + y!, z))

test.each([
  ['perspective', new PerspectiveCamera(45, aspect)],
  ['parallel', new OrthographicCamera()],
])('a %s camera shows all points, and one of them near the edge', (_kind, camera) => {
  // The fit changes nothing on the camera, so the test applies it by hand. Position and up must be
  // set before lookAt, and both matrices brought up to date before anything is projected.
  const fit = fitCameraToPoints(points, camera, { aspect, direction, up })!
  if (camera instanceof OrthographicCamera) setOrthographicVisibleHeight(camera, fit.visibleHeight, aspect)
  camera.near = 1
  camera.far = 1e7
  camera.position.copy(fit.position)
  camera.up.copy(up)
  camera.lookAt(fit.target)
  camera.updateProjectionMatrix()
  camera.updateMatrixWorld()
  const reaches = points.map((point) => {
    const { x, y } = point.clone().project(camera)
    return Math.max(Math.abs(x), Math.abs(y))
  })
  // Projected coordinates end at 1 on each side. The margin shrinks the part to be filled to 1 /
  // 1.15, so the outermost point lands at about 0.87.
  expect(Math.max(...reaches)).toBeCloseTo(1 / 1.15, 2)
})

test('nothing to fit, or a lens that looks aside', () => {
  const camera = new PerspectiveCamera(45, aspect)
  const options = { aspect, direction, up }
  expect(fitCameraToPoints([], camera, options)).toBeNull()
  expect(fitCameraToPoints([new Vector3(Number.NaN, 0, 0)], camera, options)).toBeNull()
  // Looking along the up direction leaves no right-hand direction: the cross product is zero.
  expect(fitCameraToPoints(points, camera, { ...options, direction: up })).toBeNull()
  expect(fitCameraToPoints(points, camera, { ...options, aspect: 0 })).toBeNull()
  // Set last, because the cases above share this camera and would otherwise return null for this
  // reason.
  camera.filmOffset = 3
  expect(fitCameraToPoints(points, camera, options)).toBeNull()
})

test('the shorter side of the screen decides how far the camera stands', () => {
  const sphere = new Box3(new Vector3(-1, 0, 0), new Vector3(1, 0, 0))
  const distance = (aspect: number) =>
    fitCameraToBox(sphere, new PerspectiveCamera(45), { aspect, direction, up }).distance
  // The sphere around the box has radius 1, and half the lens angle is 22.5 degrees: 1.12 / sin
  // 22.5° = 2.927. A wider picture changes nothing, since the height still decides.
  expect(distance(1)).toBeCloseTo(2.927, 3)
  expect(distance(2)).toBeCloseTo(2.927, 3)
  expect(distance(0.5)).toBeCloseTo(5.523, 3)
})

test('a flat box seen from the front needs the height that its width asks for', () => {
  const box = new Box3(new Vector3(-5, 0, -1), new Vector3(5, 0, 1))
  const height = (aspect: number) =>
    fitCameraToBox(box, new OrthographicCamera(), { aspect, direction: new Vector3(0, -1, 0), up })
      .visibleHeight
  // The box is 10 wide and 2 high. At an aspect of 2 the width asks for a height of 10 / 2 = 5; at
  // 10 it asks for just 1, so the box's own height of 2 decides.
  expect(height(2)).toBeCloseTo(5 * 1.12)
  expect(height(10)).toBeCloseTo(2 * 1.12)
})

describe('bars over the view', () => {
  // 400 by 800 pixels with its middle at (200, 450), which the conversion to page pixels below
  // relies on.
  const view = { left: 0, top: 50, right: 400, bottom: 850 }
  const bars = [
    { left: 0, top: 52, right: 180, bottom: 96 },
    { left: 0, top: 752, right: 400, bottom: 850 },
  ]
  const panel = { left: 0, top: 400, right: 400, bottom: 850 }
  const sidePanel = { left: 200, top: 50, right: 400, bottom: 850 }
  const tower = new Box3(new Vector3(1000, 2000, 0), new Vector3(9000, 2300, 60_000))
  const front = new Vector3(0, -1, 0)

  test.each([
    ['bars', bars],
    ['a panel from below', [...bars, panel]],
    ['a panel at the side', [...bars, sidePanel]],
  ])('what is framed stays clear of %s', (_name, covers) => {
    const parts = freePictureParts(view, covers)
    for (const camera of [new PerspectiveCamera(45, 0.5), new OrthographicCamera()]) {
      const picture = { aspect: 0.5, direction: front, up, parts }
      const controls = new OrbitControls(camera)
      moveToFit(camera, controls, fitCameraToBox(tower, camera, picture), picture)
      const isClear = corners(tower).every((corner) => {
        const { x, y } = corner.project(camera)
        // From projected coordinates to page pixels, where y runs downward: (0.5, 0.5) becomes
        // (300, 250).
        const place = { x: 200 + 200 * x, y: 450 - 400 * y }
        const isCovered = covers.some(
          ({ left, top, right, bottom }) =>
            place.x > left && place.x < right && place.y > top && place.y < bottom,
        )
        // Being uncovered is not enough, as a corner outside the picture would pass that too.
        return !isCovered && Math.abs(x) < 1 && Math.abs(y) < 1
      })
      expect(isClear).toBe(true)
    }
  })

  test('a bar that the model would not touch moves nothing', () => {
    // The tower fills about 5 percent of the wide picture's width, around the middle, and the chip
    // ends far to its left. So the shift stays exactly zero and the full height is used.
    const chip = { left: 0, top: 50, right: 100, bottom: 94 }
    const wide = { left: 0, top: 50, right: 900, bottom: 410 }
    const picture = { aspect: 2.5, direction: front, up, parts: freePictureParts(wide, [chip]) }
    const fit = fitCameraToBox(tower, new OrthographicCamera(), picture)
    expect(fit.target).toEqual(tower.getCenter(new Vector3()))
    expect(fit.visibleHeight).toBeCloseTo(60_000 * 1.12)
  })

  test('a view that is covered all over counts as free', () => {
    // The fit picks the best of the parts and would throw on an empty list.
    expect(freePictureParts(view, [view])).toEqual([{ left: -1, right: 1, bottom: -1, top: 1 }])
  })
})

/**
 * New vectors at each call, because project overwrites the corner it is called on.
 */
const corners = (box: Box3) => [0, 1, 2, 3, 4, 5, 6, 7].map((i) => boxCorner(box, i, new Vector3()))
