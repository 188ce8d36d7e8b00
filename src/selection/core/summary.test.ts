import { Group, Mesh, type Object3D } from 'three'
import { expect, test } from 'vitest'
import { summarizeSelection, typeCountText } from './summary.ts'

const readers = {
  typeOf: (object: Object3D) => object.userData['objectType'] ?? '',
  brepFaceCountOf: (object: Object3D) => object.userData['faces'] ?? null,
}

function thing(data: object): Mesh {
  const object = new Mesh()
  object.userData = { ...data }
  return object
}

const item = (key: string, groupingKind: 'object' | 'temporary-group', ...roots: Object3D[]) => ({
  key,
  roots,
  groupingKind,
})

test('an object inside something else that is selected does not count twice', () => {
  const inside = thing({ objectType: 'Mesh' })
  const block = new Group().add(inside)
  block.userData['isRhinoInstance'] = true
  const summary = summarizeSelection([item('1', 'object', block), item('2', 'object', inside)], null, readers)
  expect(summary).toMatchObject({ objectCount: 1, selectionCount: 1, groupCount: 0 })
  expect(typeCountText(summary)).toBe('图块实例 1')
})

test('a group counts as one selection with its objects, surfaces by their number of faces', () => {
  const brep = (faces?: number) => thing({ objectType: 'Brep', faces })
  const items = [
    item('group', 'temporary-group', brep(1), brep(4)),
    item('loose', 'object', brep()),
    item('odd', 'object', thing({ objectType: 'Light' })),
  ]
  const summary = summarizeSelection(items, null, readers)
  expect(summary).toMatchObject({ selectionCount: 3, groupCount: 1, groupObjectCount: 2, objectCount: 4 })
  expect(typeCountText(summary)).toBe('单一曲面 1 · 多重曲面 1 · Brep（面数未识别） 1 · 其他物件 1')
})
