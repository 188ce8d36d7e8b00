/*
 * Checks the camera sizes, aiming and depths against small numbers that can be worked out by hand.
 * The depths of a box then feed the clip range, so the last test covers both modules together.
 */
import { Box3, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { clipRange, isClipRangeWorthApplying } from '../../navigation/core/clip_range.ts'
import {
  aimCameraAlongDirection,
  boxDepthRange,
  orthographicVisibleHeight,
  pixelsPerWorldUnit,
  setOrthographicVisibleHeight,
  updateOrthographicAspect,
  visibleHeightAtDistance,
} from './camera_math.ts'

test('the height that a view shows, and the pixels of a model unit', () => {
  const perspective = new PerspectiveCamera(45)
  const parallel = new OrthographicCamera(-4, 4, 2, -2)
  parallel.zoom = 2
  // 2 · 10 · tan(22.5°) is 8.284; 800 pixels over that height give the 96.57 below.
  expect(visibleHeightAtDistance(10, 45)).toBeCloseTo(8.284, 3)
  expect(visibleHeightAtDistance(10, 180)).toBeNull()
  // The frame is 4 high and zoom 2 halves it. Distance plays no part here, so 800 pixels give 400
  // a unit.
  expect(orthographicVisibleHeight(parallel)).toBe(2)
  expect(orthographicVisibleHeight(perspective)).toBeNull()
  expect(pixelsPerWorldUnit(perspective, 800, 10)).toBeCloseTo(96.57, 2)
  expect(pixelsPerWorldUnit(parallel, 800, 10)).toBe(400)
  expect(pixelsPerWorldUnit(parallel, 0, 10)).toBeNull()
})

test('a parallel camera keeps its height when the screen turns', () => {
  const camera = new OrthographicCamera()
  expect(setOrthographicVisibleHeight(camera, 6, 0.5)).toBe(true)
  expect([camera.left, camera.right, camera.top, camera.bottom]).toEqual([-1.5, 1.5, 3, -3])
  // Half the height stays 3, so the half width becomes 3 · 2 = 6.
  expect(updateOrthographicAspect(camera, 2)).toBe(true)
  expect([camera.left, camera.right, camera.top, camera.bottom]).toEqual([-6, 6, 3, -3])
  expect(setOrthographicVisibleHeight(camera, 0)).toBe(false)
  expect(updateOrthographicAspect(new PerspectiveCamera(), 2)).toBe(false)
})

test('aiming keeps the distance and turns the camera to the target', () => {
  const camera = new PerspectiveCamera()
  // A 3-4-5 triangle: the camera starts 5 from the target and must end 5 away on the z axis.
  camera.position.set(3, 0, 4)
  const target = new Vector3()
  aimCameraAlongDirection(camera, target, new Vector3(0, 0, 1), new Vector3(0, 1, 0))
  expect(camera.position.distanceTo(new Vector3(0, 0, 5))).toBeLessThan(1e-12)
  expect(camera.getWorldDirection(new Vector3()).z).toBeCloseTo(-1)
})

test('near and far hold the box from outside and from inside', () => {
  const camera = new PerspectiveCamera()
  camera.position.set(0, 0, 20)
  camera.lookAt(0, 0, 0)
  camera.updateMatrixWorld()
  const box = new Box3(new Vector3(-1, -1, -5), new Vector3(1, 1, 5))
  // The centre lies 20 ahead and the box reaches 5 to either side of it along the view, hence 15
  // and 25.
  const depths = boxDepthRange(box, camera)
  expect(depths).toEqual({ nearest: 15, farthest: 25 })
  expect(clipRange(depths, 10, 20)).toEqual({ near: 6.75, far: 135 })

  // A negative nearest depth means that part of the box is behind the camera; near must still come
  // out above 0.
  const inside = clipRange({ nearest: -5, farthest: 5 }, 10, 2)
  expect(inside.near).toBeCloseTo(0.0001)
  expect(inside.far).toBe(22)
  expect(isClipRangeWorthApplying({ near: 6.75, far: 40 }, { near: 6.78, far: 40.2 }, 10)).toBe(false)
  expect(isClipRangeWorthApplying({ near: 6.75, far: 40 }, { near: 6.75, far: 41 }, 10)).toBe(true)
})
