/*
 * Checks the breaking of lines with a made-up measure instead of a real font.
 */
import { expect, test } from 'vitest'
import { wrapLines } from './planar_markup_texture.ts'

/**
 * Nine characters measure 1800, ten 2000.
 */
const widthOf = (line: string) => 200 * line.length

test('a text breaks before the character that has no room', () => {
  expect(wrapLines('一二三四五六七八九十\n\n末', widthOf)).toEqual(['一二三四五六七八九', '十', '', '末'])
})

test('eight lines are drawn', () => {
  expect(wrapLines('一\n'.repeat(20), widthOf)).toHaveLength(8)
})
