/*
 * Pins how many lights and shadows fit under three sets of limits; in the first, varyings leave 15
 * - 9 = 6 shadows.
 */
import { expect, test } from 'vitest'
import { roomForLights } from './light_room.ts'

test.each([
  ['the least that a phone may have', 16, 15, 224, { lights: 15, shadows: 6 }],
  ['a common phone', 16, 31, 1024, { lights: 24, shadows: 8 }],
  ['a computer', 32, 31, 4096, { lights: 24, shadows: 22 }],
])('%s', (_, maxTextures, maxVaryings, maxFragmentUniforms, room) => {
  expect(roomForLights({ maxTextures, maxVaryings, maxFragmentUniforms })).toEqual(room)
})
