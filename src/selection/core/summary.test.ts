/*
 * Checks how a selection is named and counted, with bare groups whose `userData` stands in for
 * objects of a model. The readers passed to the summary take type and face count from there, while
 * ids, instance keys and parents decide which objects are the same or lie inside one another.
 */
import { Group, type Object3D } from 'three'
import { expect, test } from 'vitest'
import type { GroupingKind } from '../../base/model/selection_item.ts'
import { detailedTypeOf, summarizeSelection, typeCountText } from './summary.ts'

const readers = {
  typeOf: (object: Object3D) => object.userData.objectType ?? 'Unknown',
  brepFaceCountOf: (object: Object3D) => object.userData.brepFaceCount ?? null,
}

function object(objectType: string, data: object = {}): Object3D {
  const created = new Group()
  created.userData = { objectType, ...data }
  return created
}

/**
 * The key matters for groups only: items of a group kind that share it are one group.
 */
const item = (roots: Object3D[], groupingKind: GroupingKind = 'object', key: unknown = roots[0]!.uuid) => ({
  key,
  roots,
  groupingKind,
})

test.each([
  ['Brep', { brepFaceCount: 1 }, 'Surface'],
  ['Brep', { brepFaceCount: 6 }, 'Polysurface'],
  ['Brep', {}, 'Brep'],
  ['Curve', {}, 'Curve'],
  ['DimLinear', {}, 'DimLinear'],
  ['Centermark', {}, 'Annotation'],
  ['InstanceReference', {}, 'BlockInstance'],
  ['Light', {}, ''],
])('%s %o counts as "%s"', (type, data, expected) => {
  expect(detailedTypeOf(object(type, data), readers)).toBe(expected)
})

test('groups count once, and nothing counts that lies in something else selected', () => {
  const [a, b, loose, instance] = [
    object('Mesh'),
    object('Mesh'),
    object('Curve'),
    object('InstanceReference'),
  ]
  const nested = object('Mesh')
  instance.add(nested)
  // Four objects remain, as the nested mesh lies in the selected instance. Two of them belong to
  // the one group, so the selection counts 1 + 4 - 2 = 3.
  const summary = summarizeSelection(
    [
      item([loose]),
      item([a], 'temporary-group', 'group'),
      item([b], 'temporary-group', 'group'),
      item([instance], 'rhino-instance'),
      item([nested]),
    ],
    null,
    readers,
  )
  expect(summary).toMatchObject({ selectionCount: 3, groupCount: 1, groupObjectCount: 2, objectCount: 4 })
  // The order is that of the label table, not of the selection, where the curve came first.
  expect(typeCountText(summary)).toBe('网格物件 2 · 曲线 1 · 图块实例 1')
})

test('the parts that the file cut an object into count as one; those the user took apart, and placements in blocks, count each', () => {
  const attributes = { id: 'a' }
  const parts = [object('Brep', { attributes }), object('Brep', { attributes })]
  expect(summarizeSelection([item(parts)], null, readers).objectCount).toBe(1)
  // Both still carry the id "a", but the session flag makes the uuid the key, so they stay apart.
  const takenApart = parts.map(() => item([object('Surface', { attributes, tavikSessionOnly: true })]))
  expect(summarizeSelection(takenApart, null, readers).objectCount).toBe(2)
  // Only the parts are selected, not their instances. The keys of the parents go before the id,
  // which gives "first/a" and "second/a"; without them both parts would fall together as "a".
  const placed = ['first', 'second'].map((instanceKey) => {
    const part = object('Brep', { attributes })
    object('InstanceReference', { instanceKey }).add(part)
    return item([part])
  })
  expect(summarizeSelection(placed, null, readers).objectCount).toBe(2)
})
