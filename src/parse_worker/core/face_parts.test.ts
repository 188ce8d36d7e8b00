import { describe, expect, test } from 'vitest'
import type { GeometryPayload } from '../../base/model/decoded_objects.ts'
import { localBrepFaceGeometry, mergeBrepFaceGeometries } from './face_parts.ts'

function meshOf(vertexCount: number, index: number[], color?: Float32Array): GeometryPayload {
  return {
    data: {
      attributes: {
        position: {
          itemSize: 3,
          array: new Float64Array(vertexCount * 3).fill(4e7 + 0.25),
        },
        ...(color && { color: { itemSize: 4, array: color } }),
      },
      index: { array: Uint16Array.from(index) },
    },
  }
}

test('positions are made relative before they lose precision', () => {
  const { position } = localBrepFaceGeometry(meshOf(1, []), [4e7, 4e7, 0]).data.attributes
  expect(position).toEqual({ itemSize: 3, array: Float32Array.of(0.25, 0.25, 4e7) })
})

test('a generated triangle that faces against its normals is turned', () => {
  const mesh: GeometryPayload = {
    data: {
      attributes: {
        position: { itemSize: 3, array: Float32Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0) },
        normal: { itemSize: 3, array: Float32Array.of(0, 0, 1, 0, 0, 1, 0, 0, 1) },
      },
      index: { array: Uint16Array.of(0, 1, 2, 0, 2, 1) },
    },
  }
  const indexOf = (generated: boolean) => [
    ...localBrepFaceGeometry(mesh, [0, 0, 0], generated).data.index.array,
  ]
  expect(indexOf(true)).toEqual([0, 1, 2, 0, 1, 2])
  expect(indexOf(false)).toEqual([0, 1, 2, 0, 2, 1])
})

describe('merged parts', () => {
  const merge = (...meshes: GeometryPayload[]) =>
    mergeBrepFaceGeometries(
      meshes.map((mesh) => localBrepFaceGeometry(mesh, [0, 0, 0])),
      [1, 2, 3],
      [],
      [],
    )

  test.each([
    [65535, Uint16Array],
    [65536, Uint32Array],
  ])('%d vertices have the smallest indices for them', (vertexCount, Elements) => {
    const { index } = merge(meshOf(vertexCount - 1, [0, 1, 2]), meshOf(1, [0, 0, 0])).data
    expect(index!.array).toEqual(Elements.of(0, 1, 2, vertexCount - 1, vertexCount - 1, vertexCount - 1))
  })

  test('parts without colours get full ones', () => {
    const { color } = merge(meshOf(1, [], new Float32Array(4)), meshOf(1, [])).data.attributes
    expect(color!.array).toEqual(Float32Array.of(0, 0, 0, 0, 1, 1, 1, 1))
  })

  test('say where they stand, and which faces are outlined', () => {
    expect(merge(meshOf(1, [])).userData).toEqual({ tavikBrepRenderOrigin: [1, 2, 3] })
    const group = { start: 0, count: 3, edgeStart: 0, edgeCount: 12 }
    const edges = [Float32Array.of(1, 2, 3, 4, 5, 6), Float32Array.of(7, 8, 9, 10, 11, 12)]
    const part = localBrepFaceGeometry(meshOf(1, [0, 0, 0]), [0, 0, 0])
    expect(mergeBrepFaceGeometries([part], [1, 2, 3], edges, [group]).userData!.tavikBrepTrimEdges).toEqual({
      positions: Float32Array.of(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12),
      groups: [group],
    })
  })
})
