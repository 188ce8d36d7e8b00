/*
 * Checks that a thing moves by the shortest shift into a part with room for it, or gets null.
 */
import { expect, test } from 'vitest'
import { type PicturePart, wayIntoParts } from './picture_parts.ts'

const above: PicturePart = { left: -1, right: 1, bottom: 0, top: 0.9 }
const beside: PicturePart = { left: -1, right: -0.2, bottom: -1, top: 0.9 }

// In the second row `above` asks for 0.9 upwards and `beside` for 0.2 to the left, so `beside`
// wins. In the third the thing is 1 wide and `beside` just 0.8.
test.each<[string, PicturePart, readonly PicturePart[], { x: number; y: number } | null]>([
  ['what is free already stays', { left: 0.1, right: 0.4, bottom: 0.2, top: 0.5 }, [above], { x: 0, y: 0 }],
  [
    'the nearer part is taken',
    { left: -0.5, right: 0, bottom: -0.9, top: -0.5 },
    [above, beside],
    { x: -0.2, y: 0 },
  ],
  [
    'the part with room is taken',
    { left: -0.5, right: 0.5, bottom: -0.5, top: 0.1 },
    [above, beside],
    { x: 0, y: 0.5 },
  ],
  ['it is too large for any part', { left: -0.5, right: 0.5, bottom: -0.9, top: 0.9 }, [above, beside], null],
])('into the free parts of a picture: %s', (_, thing, parts, way) => {
  const found = wayIntoParts(thing, parts)
  // Null passes through both `&&`, so the row without room compares null with null.
  expect(found && { x: found.x + 0, y: found.y + 0 }).toEqual(
    way && { x: expect.closeTo(way.x), y: expect.closeTo(way.y) },
  )
})
