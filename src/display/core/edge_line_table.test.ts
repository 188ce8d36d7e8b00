import {
  Matrix4,
  Mesh,
  PerspectiveCamera,
  Scene,
  SphereGeometry,
  type Vector4,
  type WebGLRenderer,
} from 'three'
import { describe, expect, test, vi } from 'vitest'
import type { EdgeLines } from '../../base/geometry/feature_edges.ts'
import { edgesOf, findEdges } from '../../base/geometry/known_edges.ts'
import { buildMeshOutline } from '../../base/geometry/mesh_outline.ts'
import { finish } from '../../base/interaction/steps.ts'
import type { EdgeLineMaterial } from './edge_line_material.ts'
import { makeEdgeLineObject } from './edge_line_table.ts'

/** Lines through these points, one after the other. */
function path(points: readonly (readonly [number, number])[]): number[] {
  // `slice(1)` shifts the index by one, so `points[index]` is the point before `[x, y]`. Each line
  // is six numbers with z at 0.
  return points.slice(1).flatMap(([x, y], index) => [...points[index]!, 0, x, y, 0])
}

/**
 * Stands in for whichever uniform is asked for: `value` can be assigned or `set`, and nothing is
 * kept.
 */
const material = {
  uniforms: new Proxy({}, { get: () => ({ value: { set() {} } }) }),
} as unknown as EdgeLineMaterial

/** Draws an object where one unit is a pixel. */
function draw({ geometry, onBeforeRender }: Mesh) {
  // With a 90° view, 500 units before the nearest point of the bounding sphere, the picture is 2 ·
  // 500 · tan 45° = 1000 units high, as many as the viewport has pixels.
  const camera = new PerspectiveCamera(90, 1, 1, 1e5)
  camera.position.copy(geometry.boundingSphere!.center)
  camera.position.z += 500 + geometry.boundingSphere!.radius
  // The distance is read from the camera's world matrix, which would otherwise still lack the new
  // position.
  camera.updateMatrixWorld()
  const renderer = {
    getViewport: (size: Vector4) => size.set(0, 0, 1000, 1000),
    getRenderTarget: () => null,
    getPixelRatio: () => 1,
  } as unknown as WebGLRenderer
  const nobody = undefined as never
  onBeforeRender(renderer, new Scene(), camera, nobody, nobody, nobody)
}

/** How far apart the lines seem to be where one unit is a pixel. */
function gapOf(lines: EdgeLines): number {
  // Answering true leaves the lines out, so the gap is measured without a table being made.
  let gap = 0
  const { drawable } = makeEdgeLineObject([{ lines, matrixWorld: new Matrix4() }], material, (pixels) => {
    gap = pixels
    return true
  })
  draw(drawable)
  return gap
}

test('a round edge of many short lines is one edge, and a fine net is a veil', () => {
  const circle = (steps: number) =>
    Array.from({ length: steps + 1 }, (_, step) => {
      const angle = (2 * Math.PI * step) / steps
      return [20 * Math.cos(angle), 20 * Math.sin(angle)] as const
    })
  const linesOf = (positions: number[]) => ({ positions: new Float32Array(positions), normals: null })
  // Box diagonal squared over length: 3200 / 125.7 is about 25, however many steps the circle has.
  // The net has 202 rows of 40 units, so 3200 / 8080 is about 0.4.
  expect(gapOf(linesOf(path(circle(2000))))).toBeGreaterThan(10)
  const net = Array.from({ length: 101 }, (_, index) => 0.4 * index)
  const rows = net.flatMap((at) => [...path(net.map((x) => [x, at])), ...path(net.map((y) => [at, y]))])
  expect(gapOf(linesOf(rows))).toBeLessThan(1)
})

describe('the outline of a fine mesh', () => {
  const dome = new Mesh(new SphereGeometry(400, 120, 60, 0, 2 * Math.PI, 0, Math.PI / 2))
  findEdges(dome, { outline: true })
  const kept = edgesOf(dome)
  const whole = buildMeshOutline(dome.geometry)

  test('is not kept, but for the sharp lines that tools snap to', () => {
    expect(kept.positions.length / 6).toBe(120)
    expect(whole.positions.length / 6).toBeGreaterThan(10_000)
    // The few kept lines carry the box and length of the whole outline in `fineOutline`, and the
    // gap is taken from those.
    expect(gapOf(kept)).toBeCloseTo(gapOf(whole), 4)
  })

  test('is looked for when it shows, and drawn when it is there', () => {
    let isNear = false
    let found: EdgeLines | null = null
    const takeLines = vi.fn(() => found)
    let hasTime = false
    const makeInTurn = (make: () => void) => hasTime && make()
    const parts = [{ lines: kept, matrixWorld: new Matrix4() }]
    const { drawable } = makeEdgeLineObject(parts, material, () => !isNear, { takeLines, makeInTurn })
    const drawnLines = () => {
      draw(drawable)
      const { drawRange, index } = drawable.geometry
      // A hidden object has a count of −1, a drawn one Infinity; the number of lines comes from
      // the index, six entries each.
      return drawRange.count > 0 ? index!.count / 6 : 0
    }
    expect(drawnLines()).toBe(0)
    expect(takeLines).not.toHaveBeenCalled()
    isNear = true
    expect(drawnLines()).toBe(0)
    found = finish(kept.fineOutline!.search())
    expect(drawnLines()).toBe(0)
    hasTime = true
    expect(drawnLines()).toBe(whole.positions.length / 6)
    drawnLines()
    // Asked once while nothing was found, once while there was no time, and once when the table
    // was made. The last draw has the table and doesn't ask.
    expect(takeLines).toHaveBeenCalledTimes(3)
  })
})
