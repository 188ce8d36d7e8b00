/*
 * Compares `membershipOf` with a plain set lookup for families that are wholly, partly or not at
 * all among the members.
 */
import { Group, Object3D } from 'three'
import { expect, test } from 'vitest'
import { membershipOf } from './family_members.ts'

const familyOf = (size: number) => new Group().add(...Array.from({ length: size }, () => new Object3D()))

test('an object is one of the members or not, whoever stands beside it', () => {
  const whole = familyOf(5)
  const half = familyOf(6)
  const none = familyOf(5)
  const alone = [new Object3D(), new Object3D()]
  // Nine members: the first question is a plain lookup, the second starts the counting. Siblings
  // are split up, so a parent's count must be resumed.
  const members = new Set([
    half.children[4]!,
    ...whole.children.slice(2),
    alone[0]!,
    half.children[1]!,
    ...whole.children.slice(0, 2),
    none,
  ])
  const isMember = membershipOf(members)
  const all = [half, whole, none].flatMap((family) => [family, ...family.children]).concat(alone)
  for (let round = 0; round < 3; round++)
    for (const object of all) expect(isMember(object)).toBe(members.has(object))
})
