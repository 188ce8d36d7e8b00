/*
 * Pins down when a mesh colour is replaced for legibility and when a material keeps its own look,
 * using tables for colour limits and plain materials for the rest.
 */
import { Loader, MeshStandardMaterial, Texture } from 'three'
import { describe, expect, test } from 'vitest'
import {
  isExplicitRenderMaterial,
  isNearBlackColor,
  mapDarkMeshColor,
  supportsViewportColor,
} from './color_policy.ts'

// The limit is not per channel: 42 passes in red alone but fails when all three channels have it.
test.each([
  [[0, 0, 0], true],
  [[42, 0, 0], true],
  [[43, 0, 0], false],
  [[42, 42, 42], false],
] as const)('%o is near black: %s', (channels, expected) => {
  expect(isNearBlackColor(channels)).toBe(expected)
})

// Only black on a mesh that is no annotation turns white. Results are in lower case, and the short
// form #abc yields an empty colour.
describe('a colour that the user gave', () => {
  test.each([
    ['#000000', { isMesh: true }, { color: '#ffffff', brighten: false }],
    ['#000000', { isMesh: false }, { color: '#000000', brighten: false }],
    ['#000000', { isMesh: true, isAnnotation: true }, { color: '#000000', brighten: false }],
    ['#F5FFFA', { isMesh: true }, { color: '#f5fffa', brighten: true }],
    ['#abc', { isMesh: true }, { color: '', brighten: false }],
  ])('%s on %o', (color, object, expected) => {
    expect(mapDarkMeshColor({ color, ...object })).toEqual(expected)
  })
})

test('a render material counts when object or layer really name one', () => {
  const fromObject = 'ObjectMaterialSource_MaterialFromObject'
  const fromLayer = 'ObjectMaterialSource_MaterialFromLayer'
  // Index 0 is a real entry and -1 means none. With the layer as source, the object's own index is
  // ignored.
  expect(isExplicitRenderMaterial({ materialSource: fromObject, materialIndex: 0 })).toBe(true)
  expect(isExplicitRenderMaterial({ materialSource: fromObject, materialIndex: -1 })).toBe(false)
  expect(isExplicitRenderMaterial({ materialSource: fromLayer, materialIndex: 3 })).toBe(false)
  expect(isExplicitRenderMaterial({ materialSource: fromLayer, layerRenderMaterialIndex: 3 })).toBe(true)
  const fromTable = new MeshStandardMaterial()
  // An id in userData is enough, even without a source or an index.
  fromTable.userData.id = 'a'
  expect(isExplicitRenderMaterial({ material: fromTable })).toBe(true)
})

test('pictures, glass and vertex colours keep their own look', () => {
  const plain = {
    displayMode: 'shaded',
    followFileAppearance: true,
    blockMember: false,
    hasOverride: false,
  } as const
  // The facts are spread last, so each case overrides just what it names.
  const supports = (material: MeshStandardMaterial, facts = {}) =>
    supportsViewportColor({ ...plain, hasVertexColor: false, material, ...facts })
  expect(supports(new MeshStandardMaterial())).toBe(true)
  expect(supports(new MeshStandardMaterial({ map: new Texture() }))).toBe(false)
  expect(supports(new MeshStandardMaterial({ opacity: 0.5 }))).toBe(false)
  expect(supports(new MeshStandardMaterial(), { hasVertexColor: true })).toBe(false)
  expect(supports(new MeshStandardMaterial(), { blockMember: true })).toBe(false)
  // A block member is accepted here with the loader's default material in rendered mode, unlike
  // the shaded one above.
  const unassigned = new MeshStandardMaterial({ name: Loader.DEFAULT_MATERIAL_NAME })
  expect(supports(unassigned, { blockMember: true, displayMode: 'rendered' })).toBe(true)
})
