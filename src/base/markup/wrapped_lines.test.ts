/*
 * Checks where wrapLines breaks Chinese, Latin and mixed text.
 */
import { expect, test } from 'vitest'
import { wrapLines } from './wrapped_lines.ts'

test.each([
  ['一二三四五六七八九十\n\n末', ['一二三四五六七八九', '十', '', '末']],
  ['bolt holes wrong', ['bolt', 'holes', 'wrong']],
  ['bolt hole missing', ['bolt hole', 'missing']],
  ['左侧的板 GB-312 缺螺钉', ['左侧的板', 'GB-312 缺螺', '钉']],
  ['一二三四五六七八九，十', ['一二三四五六七八', '九，十']],
  ['ABCDEFGHIJKL', ['ABCDEFGHI', 'JKL']],
])('%j is broken before what has no room', (text, lines) => {
  // At 200 a character nine fill a line: the tenth, making 2000, forces the break.
  expect(wrapLines(text, 1800, (line) => 200 * line.length)).toEqual(lines)
})
