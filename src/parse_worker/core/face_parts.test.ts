import { describe, expect, test } from 'vitest'
import type { ElementArray, GeometryPayload } from '../records.ts'
import { localBrepFaceGeometry, mergeBrepFaceGeometries } from './face_parts.ts'

function meshOf(vertexCount: number, index: number[], color?: ElementArray): GeometryPayload {
  const type = color?.constructor.name as 'Uint8Array'
  return {
    data: {
      attributes: {
        position: {
          itemSize: 3,
          type: 'Float64Array',
          array: new Float64Array(vertexCount * 3).fill(4e7 + 0.25),
        },
        ...(color && { color: { itemSize: 4, type, array: color } }),
      },
      index: { type: 'Uint16Array', array: Uint16Array.from(index) },
    },
  }
}

test('positions are made relative before they lose precision', () => {
  const { position } = localBrepFaceGeometry(meshOf(1, []), [4e7, 4e7, 0]).data.attributes
  expect(position).toEqual({ itemSize: 3, type: 'Float32Array', array: Float32Array.of(0.25, 0.25, 4e7) })
})

test('a generated triangle that faces against its normals is turned', () => {
  const mesh: GeometryPayload = {
    data: {
      attributes: {
        position: { itemSize: 3, type: 'Float32Array', array: Float32Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0) },
        normal: { itemSize: 3, type: 'Float32Array', array: Float32Array.of(0, 0, 1, 0, 0, 1, 0, 0, 1) },
      },
      index: { type: 'Uint16Array', array: Uint16Array.of(0, 1, 2, 0, 2, 1) },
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
    [65535, 'Uint16Array'],
    [65536, 'Uint32Array'],
  ])('%d vertices have indices of type %s', (vertexCount, type) => {
    const { index } = merge(meshOf(vertexCount - 1, [0, 1, 2]), meshOf(1, [0, 0, 0])).data
    expect(index).toMatchObject({ type, array: { 0: 0, 1: 1, 2: 2, 3: vertexCount - 1 } })
  })

  test.each([
    [new Uint8Array(4), 255],
    [new Float32Array(4), 1],
  ])('parts without colours get full ones', (color, full) => {
    const merged = merge(meshOf(1, [], color), meshOf(1, [])).data.attributes['color']!
    expect([...(merged.array as Uint8Array)]).toEqual([0, 0, 0, 0, full, full, full, full])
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
