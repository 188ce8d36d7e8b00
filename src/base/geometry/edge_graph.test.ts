/*
 * Checks that a walk from any side of two touching rims stays on its own rim and closes.
 */
import { CircleGeometry, CylinderGeometry, Mesh } from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { expect, test } from 'vitest'
import { edgeGraphOf, walkEdgeChain } from './edge_graph.ts'
import { polylineLength } from './polyline.ts'

test('the edge between two faces that are drawn with different steps is followed all the way round', () => {
  const wall = new CylinderGeometry(100, 100, 50, 64, 1, true).rotateX(Math.PI / 2)
  const lid = new CircleGeometry(100, 24).translate(0, 0, 25)
  const graph = edgeGraphOf(new Mesh(mergeGeometries([wall, lid])))!
  // An edge is listed at both its ends; the set keeps it once.
  const edges = new Set([...graph.edgesAtPoint.values()].flat())
  const atTheTop = [...edges].filter(({ from, to }) => from[2] > 24 && to[2] > 24)
  // Steps of 5.625° and 15° share corners only every 45°, so no side coincides.
  expect(atTheTop).toHaveLength(64 + 24)
  for (const side of atTheTop) {
    const rim = walkEdgeChain(graph, side).points
    expect(rim.at(-1)).toEqual(rim[0])
    // The 24-sided rim measures about 0.997 of the circle, within the allowed 0.005.
    expect(polylineLength(rim) / (200 * Math.PI)).toBeCloseTo(1, 2)
  }
})
