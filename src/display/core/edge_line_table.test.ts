import { Matrix4, PerspectiveCamera, Scene, type Vector4, type WebGLRenderer } from 'three'
import { expect, test } from 'vitest'
import type { EdgeLines } from '../../base/geometry/feature_edges.ts'
import type { EdgeLineMaterial } from './edge_line_material.ts'
import { makeEdgeLineObject } from './edge_line_table.ts'

/** Lines through these points, one after the other. */
function path(points: readonly (readonly [number, number])[]): number[] {
  return points.slice(1).flatMap(([x, y], index) => [...points[index]!, 0, x, y, 0])
}

/** How far apart the lines seem to be where one unit is a pixel. */
function gapOf(positions: number[]): number {
  let gap = 0
  const material = { uniforms: new Proxy({}, { get: () => ({ value: { set() {} } }) }) }
  const lines = { positions: new Float32Array(positions) } as unknown as EdgeLines
  const { drawable } = makeEdgeLineObject(
    [{ lines, matrixWorld: new Matrix4() }],
    material as unknown as EdgeLineMaterial,
    (pixels) => {
      gap = pixels
      return true
    },
  )
  const camera = new PerspectiveCamera(90, 1, 1, 1e5)
  camera.position.z = 500 + drawable.geometry.boundingSphere!.radius
  camera.updateMatrixWorld()
  const renderer = {
    getViewport: (size: Vector4) => size.set(0, 0, 1000, 1000),
    getRenderTarget: () => null,
    getPixelRatio: () => 1,
  } as unknown as WebGLRenderer
  const nobody = undefined as never
  drawable.onBeforeRender(renderer, new Scene(), camera, nobody, nobody, nobody)
  return gap
}

test('a round edge of many short lines is one edge, and a fine net is a veil', () => {
  const circle = (steps: number) =>
    Array.from({ length: steps + 1 }, (_, step) => {
      const angle = (2 * Math.PI * step) / steps
      return [20 * Math.cos(angle), 20 * Math.sin(angle)] as const
    })
  expect(gapOf(path(circle(2000)))).toBeGreaterThan(10)
  const net = Array.from({ length: 101 }, (_, index) => 0.4 * index)
  const rows = net.flatMap((at) => [...path(net.map((x) => [x, at])), ...path(net.map((y) => [at, y]))])
  expect(gapOf(rows)).toBeLessThan(1)
})
