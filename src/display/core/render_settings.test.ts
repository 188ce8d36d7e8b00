/*
 * Checks how light and ground settings of a file are read, with their fallbacks, and that a fitted
 * shadow camera takes in a large model.
 */
import { Box3, DirectionalLight, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { fileLightsUsable, groundAltitude, hasFileAmbient, readLightIntensity } from './render_settings.ts'
import { fitShadow } from './shadow_fit.ts'

test('intensities stay within reason', () => {
  // Too high, too low, missing and usable, in this order; a missing value gives 1, not a limit.
  expect([10, 0.01, undefined, 2].map((value) => readLightIntensity(value, 0.05, 3))).toEqual([3, 0.05, 1, 2])
})

// The stored 0 in the second case must lose to the automatic plane.
test.each([
  [{ altitude: 300 }, 300],
  [{ altitude: 0, autoAltitude: true }, -4500],
  [{}, -4500],
])('the ground %j of a model that begins at -4500 lies at %d', (groundPlane, expected) => {
  expect(groundAltitude(groundPlane, -4500)).toBe(expected)
})

test('a file without light of its own does not light the view', () => {
  const dark = {
    enabled: true,
    rendered: true,
    visibleLightCount: 0,
    skylightEnabled: false,
    environmentAvailable: false,
  }
  expect(fileLightsUsable(dark)).toBe(false)
  // Red alone is enough, as the brightest channel counts and 3 is above the limit of 2; alpha is
  // not looked at.
  expect(hasFileAmbient({ r: 3, g: 0, b: 0, a: 255 })).toBe(true)
  const lit = { ...dark, visibleLightCount: 1 }
  expect(fileLightsUsable(lit)).toBe(true)
  expect(fileLightsUsable({ ...lit, enabled: false })).toBe(false)
  expect(fileLightsUsable({ ...lit, rendered: false })).toBe(false)
})

test('the sun casts shadows of a whole building in millimetres', () => {
  const sun = new DirectionalLight()
  sun.position.set(-4, -6, 10)
  const box = new Box3(new Vector3(0, 0, 0), new Vector3(40_000, 12_000, 90_000))
  fitShadow(sun, box, 1024)
  const { camera } = sun.shadow
  // No renderer runs here to place the shadow camera, so it is set at the sun and turned to its
  // target by hand; `project` needs the updated matrices.
  camera.position.copy(sun.position)
  camera.lookAt(sun.target.position)
  camera.updateMatrixWorld()
  for (const x of [0, 40_000]) {
    for (const z of [0, 90_000]) {
      const seen = new Vector3(x, 12_000, z).project(camera)
      // What the camera sees lies between -1 and 1 on each axis, depth included.
      expect(Math.max(...seen.toArray().map(Math.abs))).toBeLessThan(1)
    }
  }
})
