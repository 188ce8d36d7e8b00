import { BoxGeometry, Mesh } from 'three'
import { expect, test } from 'vitest'
import { isBetweenSteps } from './edge_steps.ts'

type Place = [x: number, y: number, z: number]

/** A wall of 20 that goes on in a rounding, drawn with steps of 10°; a line marks where the rounding starts, another one is its seam. */
function roundedWall() {
  const arc = Array.from({ length: 10 }, (_, step): [number, number] => {
    const angle = (step * Math.PI) / 18
    return [-50 * Math.sin(angle), 50 - 50 * Math.cos(angle)]
  })
  const rims = [0, 20].map((z) => [[80, 0], ...arc].map(([x, y]): Place => [x!, y!, z]))
  const upright = [1, 5].map((at) => rims.map((rim) => rim[at]!))
  const lines = [...rims.flatMap((rim) => rim.slice(1).map((end, at) => [rim[at]!, end])), ...upright]
  return { rim: rims[0]!, edges: { positions: Float32Array.from(lines.flat(2)), normals: null } }
}

test.each([
  ['where a line marks the start of a rounding', 1, false],
  ['between two steps of the rounding', 3, true],
  ['between two steps where the seam ends', 5, true],
  ['at the end of the wall', 0, false],
])('%s a corner is seen or not', (_case, at, isOnlyStep) => {
  const { rim, edges } = roundedWall()
  expect(isBetweenSteps(new Mesh(new BoxGeometry(200, 200, 40)), edges, rim[at]!)).toBe(isOnlyStep)
})

test.each([
  ['Brep', true],
  ['Mesh', false],
])('a point within the faces of a %s, which no edge touches, is no corner: %s', (objectType, isOnlyStep) => {
  const solid = new Mesh(new BoxGeometry(200, 200, 40))
  solid.userData = { objectType }
  expect(isBetweenSteps(solid, roundedWall().edges, [20, 0, 10])).toBe(isOnlyStep)
})
