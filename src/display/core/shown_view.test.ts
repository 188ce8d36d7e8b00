/*
 * Checks that comparing views ignores the rounding noise of a camera placed anew on every frame,
 * yet notices a shift of a tenth of a pixel. Both tests set up a camera with orbit controls, run a
 * frame and compare later descriptions with the one taken then.
 */
import { OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { expect, test } from 'vitest'
import { aimCameraAlongDirection } from '../../base/view/camera_math.ts'
import { viewDirections } from '../../base/view/view_directions.ts'
import { setOrbitControlsUpAxis } from '../../views/orbit_internals.ts'
import { describeView, isSameView } from './shown_view.ts'

const size = { width: 1000, height: 2000 }

/** A camera of the page in front of a place, with the controls that set it on every frame. */
function standBefore(view: 'front' | 'iso', target: Vector3, distance: number) {
  const { direction, up } = viewDirections[view]
  const half = distance / 2
  // Both lenses have the 0.5 aspect of `size`. The orthographic one shows `distance` units from
  // bottom to top, which the last test's pixel size relies on.
  const camera =
    view === 'iso'
      ? new PerspectiveCamera(45, 0.5, distance / 100, distance * 10)
      : new OrthographicCamera(-half / 2, half / 2, half, -half, 0, distance * 10)
  const controls = new OrbitControls(camera)
  controls.target.copy(target)
  camera.up.copy(up)
  setOrbitControlsUpAxis(controls, up)
  camera.position.copy(target).addScaledVector(direction, distance)
  const runFrame = () => {
    controls.update()
    if (view !== 'iso') aimCameraAlongDirection(camera, target, direction, up)
  }
  return { camera, controls, runFrame }
}

test.each(['front', 'iso'] as const)('a %s view that nobody moves is the same on every frame', (view) => {
  for (let n = 1; n <= 150; n++) {
    // Near the origin and kilometres away from it, large and small.
    const target = new Vector3(n * 1713.7, n * -977.3, n * 41.9).multiplyScalar(n % 2 ? 1 : 0.001)
    // Distances run from about 1 to nearly 200000: n = 149 gives 10 ** 5 * 1.99.
    const { camera, runFrame } = standBefore(view, target, 10 ** (n % 6) * (1 + n / 150))
    runFrame()
    const first = describeView(camera, size)
    const isStill = Array.from({ length: 30 }, () => {
      runFrame()
      return isSameView(describeView(camera, size), first)
    })
    expect(isStill).not.toContain(false)
  }
})

test.each(['front', 'iso'] as const)('a %s view that moves by a tenth of a pixel is another one', (view) => {
  const { camera, controls, runFrame } = standBefore(view, new Vector3(3e6, 4e5, 0), 50)
  runFrame()
  const first = describeView(camera, size)
  // Model units per pixel at the target: 50 / 2000 = 0.025 from the front, about 41.4 / 2000 =
  // 0.0207 in perspective.
  const pixel = (view === 'iso' ? 2 * 50 * Math.tan(Math.PI / 8) : 50) / size.height
  camera.position.x += pixel / 10
  // Moving the target along keeps the viewing direction, so only the camera's position differs.
  controls.target.x += pixel / 10
  expect(isSameView(describeView(camera, size), first)).toBe(false)
})
