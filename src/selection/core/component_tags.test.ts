/*
 * Checks the floor tags of bare texts first, then all tags of whole components, whose user texts
 * and layer path both contribute.
 */
import { expect, test } from 'vitest'
import type { FieldComponentRecord } from '../../base/model/component_record.ts'
import { componentTags, floorTags } from './component_tags.ts'

const component = (layerPath: string, userStrings: [string, string][] = []) =>
  ({
    layerPaths: [layerPath],
    types: ['Mesh'],
    boardNumbers: ['LB-1'],
    attributes: [{ userStrings, geometry: {} }],
  }) as unknown as FieldComponentRecord

// Repeats stay in: the range of "3-5F" gives 3F to 5F, then its end matches again as a single
// floor. From 1 to 60 is 59, above the limit of 50, so only the end is left.
test.each([
  ['3-5F', ['3F', '4F', '5F', '5F']],
  ['1至60层', ['60F']],
  ['B03', ['B3']],
  ['F7 与 7楼', ['7F', '7F']],
  ['L02', ['L2']],
  ['立面', []],
])('the floors of %s', (text, tags) => {
  expect(floorTags(text)).toEqual(tags)
})

test('tags come from the user texts and from the layer', () => {
  // 沿街 names no side and stays whole, while 东面 of the layer becomes 东立面. Tags of user texts come
  // before those of layers.
  const tagged = component('塔楼::东面 A区', [
    ['楼层', '3F；4F'],
    ['Zone', '三段'],
    ['方位', '沿街'],
  ])
  expect(componentTags(tagged)).toEqual({
    floors: ['3F', '4F'],
    areas: ['三段', '塔楼', 'A区'],
    elevations: ['沿街', '东立面'],
  })
})

test('a table that says that there is none gives no tag', () => {
  // The layer adds nothing either: 图层 has the sign for a floor, but no number before it.
  const tagged = component('图层', [
    ['区域', 'N/A'],
    ['立面', '无'],
  ])
  expect(componentTags(tagged)).toEqual({ floors: [], areas: [], elevations: [] })
})
