/*
 * Checks where the straight steps of a drawn edge meet in a visible corner and where they only
 * stand for a curve. The outlines are built by hand as flat lists of segments, six numbers each,
 * and handed over beside a box mesh, whose own edges play no part. Some tests also hang a file
 * edge on the geometry, which then decides in place of the angle between steps.
 */
import { BoxGeometry, Mesh, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { isBetweenSteps, isOnRoundEdge } from './edge_steps.ts'

type Place = [x: number, y: number, z: number]

/** A wall of 20 that goes on in a rounding, drawn with steps of 10°; a line marks where the rounding starts, another one is its seam. */
function roundedWall() {
  // Ten points from 0° to 90° on a radius of 50 about (0, 50). The first is (0, 0), where the arc
  // touches the straight wall.
  const arc = Array.from({ length: 10 }, (_, step): [number, number] => {
    const angle = (step * Math.PI) / 18
    return [-50 * Math.sin(angle), 50 - 50 * Math.cos(angle)]
  })
  const rims = [0, 20].map((z) => [[80, 0], ...arc].map(([x, y]): Place => [x!, y!, z]))
  // Index 1 is the start of the rounding and index 5 lies within it, since index 0 is the far end
  // of the wall.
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
  // At index 1 the wall meets the first chord at 5°, but the next bend is 10°, too unlike to be
  // the same rounding. At 3 and 5 the neighbours bend by 10° as well. At 0 only one edge ends, so
  // there is no bend to judge.
  const { rim, edges } = roundedWall()
  expect(isBetweenSteps(new Mesh(new BoxGeometry(200, 200, 40)), edges, rim[at]!)).toBe(isOnlyStep)
})

test.each([
  ['Brep', true],
  ['Mesh', false],
])('a point within the faces of a %s, which no edge touches, is no corner: %s', (objectType, isOnlyStep) => {
  const solid = new Mesh(new BoxGeometry(200, 200, 40))
  // With no edge at the point, the type decides. A Mesh would pass only if it were flat, which a
  // box 40 deep isn't.
  solid.userData = { objectType }
  expect(isBetweenSteps(solid, roundedWall().edges, [20, 0, 10])).toBe(isOnlyStep)
})

const onCircle = (part: number): Place => [
  50 * Math.cos(2 * Math.PI * part),
  50 * Math.sin(2 * Math.PI * part),
  0,
]

/** A part of a circle, in steps; in the file it is an arc. */
function arc(part: number, count: number) {
  // One point more than steps; for a whole circle the last falls on the first again and closes the
  // rim.
  const rim = Array.from({ length: count + 1 }, (_, step) => onCircle((part * step) / count))
  const steps = rim.slice(1).map((end, at) => [rim[at]!, end])
  const thirds = Float32Array.from([0, 1, 2, 3].flatMap((third) => onCircle((part * third) / 3)))
  // First the number of points in thirds, then the length of the arc: its part of the
  // circumference, 2π × 50.
  const edges = [4, part * 100 * Math.PI, 50, 2]
  return {
    rim,
    steps,
    edges: { positions: Float32Array.from(steps.flat(2)), normals: null },
    tavikFileEdges: { count: 0, positions: { array: thirds }, edges },
  }
}

test('a rim of eight steps has corners, but none where the file has a circle', () => {
  const { rim, steps, edges, tavikFileEdges } = arc(1, 8)
  const solid = new Mesh(new BoxGeometry(100, 100, 10))
  const step = steps[1]!.map((end) => new Vector3(...end)) as [Vector3, Vector3]
  // A function, because the same two questions are asked before and after the file edge is
  // attached.
  const isRound = () => [isBetweenSteps(solid, edges, rim[1]!), isOnRoundEdge(solid, edges, step)]
  expect(isRound()).toEqual([false, false])
  // Eight steps bend by 45° each, far above the limit of 15.5°, so only the file's circle can make
  // them round.
  solid.geometry.userData = { tavikFileEdges }
  expect(isRound()).toEqual([true, true])
})

test('half a circle has no corners, however finely it is drawn', () => {
  const { rim, edges, tavikFileEdges } = arc(0.5, 42)
  const solid = new Mesh(new BoxGeometry(100, 100, 10))
  solid.geometry.userData = { tavikFileEdges }
  // The two open ends are left out, as only one step ends there. The others bend by about 4.3°.
  expect(rim.slice(1, -1).filter((place) => !isBetweenSteps(solid, edges, place))).toEqual([])
})

test('where two bends of one edge of the file meet in a corner, it stays one', () => {
  const leaf = (steps: number) =>
    [1, -1].flatMap((side) =>
      Array.from({ length: steps }, (_, step): Place => {
        // Runs from -60° up to, but not including, 60°. The other side begins at that missing
        // point, so the two arcs meet in tips at x = ±43.3 without a doubled point.
        const turn = ((step / steps - 0.5) * Math.PI) / 1.5
        return [side * 50 * Math.sin(turn), side * 50 * (Math.cos(turn) - 0.5), 0]
      }),
    )
  const closed = (points: readonly Place[]) => [...points, points[0]!]
  const rim = leaf(4)
  const steps = rim.flatMap((from, at) => [...from, ...closed(rim)[at + 1]!])
  const edges = { positions: Float32Array.from(steps), normals: null }
  const solid = new Mesh(new BoxGeometry(100, 100, 10))
  const points = closed(leaf(60))
  const positions = { array: Float32Array.from(points.flat()) }
  solid.geometry.userData = {
    tavikFileEdges: { count: 0, positions, edges: [points.length, (400 * Math.PI) / 6, 0, 2] },
  }
  // The tips are the first point of each side, 0 and 4. The closed file edge begins at the first
  // one, so that corner shows only if the search goes on past the seam.
  const corners = rim.filter((place) => !isBetweenSteps(solid, edges, place))
  expect(corners).toEqual([rim[0], rim[4]])
})
