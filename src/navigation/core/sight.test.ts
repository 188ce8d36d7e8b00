/*
 * Looks from the front at flat boxes and outlines around y = 0 and checks which count as in sight.
 * Boxes are judged by their extent, lines by their segments.
 */
import { Box3, BufferGeometry, Line, OrthographicCamera, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { isAnythingInSight } from './sight.ts'

/** From the front, 10 units wide and high. */
const camera = new OrthographicCamera(-5, 5, 5, -5, 0.1, 1)
// The things lie about 100 units away, far past the far plane at 1, and must still count: only the
// four sides decide.
camera.position.set(0, -100, 0)
camera.up.set(0, 0, 1)
camera.lookAt(0, 0, 0)
camera.updateMatrixWorld()

const panel = (x: number, z: number) => ({
  box: new Box3(new Vector3(x - 1, 0, z - 1), new Vector3(x + 1, 1, z + 1)),
  object: null,
})
function outline(...corners: [x: number, z: number][]) {
  const points = corners.map(([x, z]) => new Vector3(x, 0, z))
  return {
    box: new Box3().setFromPoints(points),
    object: new Line(new BufferGeometry().setFromPoints(points)),
  }
}

// The picture ends at 5, so the panel at 5.5 reaches in from 4.5. The sheet's box covers the
// picture, yet none of its edges crosses it; the long line passes through x = 0, z = 1.
test.each([
  ['nothing at all', [], false],
  ['a panel beyond the edge, and one that reaches in', [panel(9, 0), panel(5.5, 0)], true],
  ['panels beyond the edges', [panel(9, 0), panel(0, 7)], false],
  [
    'the frame around a large sheet',
    [outline([-50, -50], [50, -50], [50, 50], [-50, 50], [-50, -50])],
    false,
  ],
  ['a long line through the view', [outline([-50, -49], [50, 51])], true],
])('in sight: %s', (_name, things, expected) => {
  expect(isAnythingInSight(camera, things)).toBe(expected)
})
