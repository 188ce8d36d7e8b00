/*
 * Looks at the world from the named view directions and checks where the axes land, in which order
 * they are drawn and how large the gizmo of a cell may be.
 */
import { PerspectiveCamera, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { viewDirections } from '../../base/view/view_directions.ts'
import { projectAxisGizmoAxes, quadAxisGizmoSize } from './axis_gizmo_shape.ts'

function axesIn(view: keyof typeof viewDirections) {
  const camera = new PerspectiveCamera()
  camera.up.copy(viewDirections[view].up)
  camera.position.copy(viewDirections[view].direction)
  camera.lookAt(new Vector3())
  return projectAxisGizmoAxes(camera.quaternion)
}

test('from above X points right, Y up, and Z at the viewer', () => {
  const [x, y, z] = ['X', 'Y', 'Z'].map((label) => axesIn('top').find((axis) => axis.label === label)!)
  expect(x!.screen.x).toBeCloseTo(1)
  expect(y!.screen.y).toBeCloseTo(-1)
  expect(z!.projectedLength).toBeCloseTo(0)
  expect(axesIn('top').at(-1)!.label).toBe('Z')
})

test.each(['top', 'front', 'right'] as const)(
  '%s: the axis that points at the viewer lies on no other',
  (view) => {
    // A negative dot product means more than 90 degrees apart. From above, Z stands in at (-1, 1),
    // while X lies at (1, 0) and Y at (0, -1): both products are -1.
    const axes = axesIn(view)
    const facing = axes.find(({ projectedLength }) => projectedLength < 0.01)!
    for (const { screen } of axes.filter((axis) => axis !== facing)) {
      expect(screen.x * facing.standIn.x + screen.y * facing.standIn.y).toBeLessThan(0)
    }
  },
)

test('in the free view Y is drawn first and X last', () => {
  expect(axesIn('iso').map(({ label }) => label)).toEqual(['Y', 'Z', 'X'])
})

// Half of 88 is 44, which fits the first cell. In the second, 40 - 28 leaves 12, and in the third
// 28 - 28 leaves nothing.
test.each([
  [200, 300, 44],
  [100, 40, 12],
  [100, 28, 0],
])('a cell of %d × %d pixels has room for %d', (width, height, size) => {
  expect(quadAxisGizmoSize(88, width, height)).toBe(size)
})
