/*
 * Builds small three.js trees whose user data stands in for a loaded model, and runs the building
 * check over them. Plain nodes carry only attributes; placements add the definition on top. A last
 * case reads a block's number from very long texts.
 */
import { Group, type Object3D } from 'three'
import { expect, test } from 'vitest'
import { blockNumber, isBuildingBlock } from './components.ts'

type Texts = [string, string][]

function node(name: string, userStrings: Texts = [], ...children: Object3D[]): Group {
  const group = new Group()
  Object.assign(group.userData, { attributes: { name, userStrings } })
  // Without children, `add` would log an error about undefined.
  return children.length > 0 ? group.add(...children) : group
}

function block(name: string, userStrings: Texts, ...children: Object3D[]): Group {
  const group = node('', userStrings, ...children)
  // The new user data replaces the old as a whole, so the attributes are spread into it.
  return Object.assign(group, {
    userData: { ...group.userData, isRhinoInstance: true, instanceDefinition: { name, userStrings: [] } },
  })
}

/**
 * Counts from 1, so every name differs: equal numbers would count once.
 */
const named = (prefix: string, count: number) =>
  Array.from({ length: count }, (_, index) => node(`${prefix}${index + 1}`))
const numbered: Texts = [['板号', 'GB-305']]

// GB-305 has a number, so 13 others are needed: M-1 to M-12 fall one short, and GB-305-1 to
// GB-305-40 count as its own parts.
test.each<[string, boolean, Group]>([
  ['panels without a number around them', true, block('Block 01', [], ...named('GB-', 2))],
  ['a building with a number', true, block('2号楼', [], ...named('GB-', 2))],
  ['panels of one building, block by block', true, block('T-1', [], ...named('GB-', 13))],
  [
    'panels whose texts state their numbers',
    true,
    block('T-1', [], node('', [['板号', '1']]), node('', [['板号', '2']])),
  ],
  ['a panel with a few numbered profiles', false, block('GB-305', [], ...named('M-', 12))],
  ['a panel with any number of parts of itself', false, block('GB-305', [], ...named('GB-305-', 40))],
  ['a panel by its own text', false, block('单元', numbered, ...named('M-', 40))],
  ['a joint with bolts', false, block('节点', [], ...named('M1', 9), ...named('Object_', 9))],
  ['one panel in a block', false, block('Block 01', [], block('GB-305', [], ...named('M-', 9)))],
])('%s: is that a building? %s', (_, isBuilding, placement) => {
  expect(isBuildingBlock(placement)).toBe(isBuilding)
})

test('a million blanks within a number or a name are read at once', () => {
  const blanks = ' '.repeat(1_000_000)
  const name = `Block${blanks}1!`
  // The "!" keeps the name from passing as a default one.
  expect(blockNumber({ attributes: { name, userStrings: [['板号', `GB${blanks}305`]] } })).toBe(name)
})
