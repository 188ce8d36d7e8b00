/*
 * Every character is 200 wide, so exactly nine fit into 1800.
 */
import { expect, test } from 'vitest'
import { wrapLines } from './wrapped_lines.ts'

test('a text breaks before the character that has no room', () => {
  const lines = wrapLines('一二三四五六七八九十\n\n末', 1800, (line) => 200 * line.length)
  expect(lines).toEqual(['一二三四五六七八九', '十', '', '末'])
})
