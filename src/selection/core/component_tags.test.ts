import { expect, test } from 'vitest'
import type { FieldComponentRecord } from '../../field/records.ts'
import { componentTags, floorTags, matchesComponentFilters } from './component_tags.ts'

const component = (layerPath: string, userStrings: [string, string][] = []) =>
  ({
    layerPaths: [layerPath],
    types: ['Mesh'],
    boardNumbers: ['LB-1'],
    attributes: [{ userStrings, geometry: {} }],
  }) as unknown as FieldComponentRecord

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

test('a component passes with one text of every list, or without any where that is asked for', () => {
  const [third, unknown] = [component('3F'), component('面板')]
  const passing = (floors: string[]) =>
    [third, unknown].map((record) => matchesComponentFilters(record, { floors, types: ['mesh'] }))
  expect(passing(['3f', '5F'])).toEqual([true, false])
  expect(passing(['3层'])).toEqual([false, false])
  expect(passing(['未识别'])).toEqual([false, true])
  expect(passing([])).toEqual([true, true])
})
