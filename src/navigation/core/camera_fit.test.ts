import { OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { fitCameraToPoints } from './camera_fit.ts'
import { setOrthographicVisibleHeight } from './camera_math.ts'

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
  expect(Math.max(...reaches)).toBeCloseTo(1 / 1.15, 2)
})

test('nothing to fit, or a lens that looks aside', () => {
  const camera = new PerspectiveCamera(45, aspect)
  const options = { aspect, direction, up }
  expect(fitCameraToPoints([], camera, options)).toBeNull()
  expect(fitCameraToPoints([new Vector3(Number.NaN, 0, 0)], camera, options)).toBeNull()
  expect(fitCameraToPoints(points, camera, { ...options, direction: up })).toBeNull()
  expect(fitCameraToPoints(points, camera, { ...options, aspect: 0 })).toBeNull()
  camera.filmOffset = 3
  expect(fitCameraToPoints(points, camera, options)).toBeNull()
})
