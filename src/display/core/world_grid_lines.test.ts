/*
 * Checks how many grid lines there are, where they end and what the caption says, for millimetres
 * and for metres.
 */
import { expect, test } from 'vitest'
import { worldGridAxes, worldGridLines, worldGridText } from './world_grid_lines.ts'

test('forty lines each way around the origin, every fifth of them strong', () => {
  const { minor, major } = worldGridLines('xy', 'standard', 1)
  // Two ends for each of two directions.
  expect(minor).toHaveLength(32 * 4)
  expect(major).toHaveLength(8 * 4)
  expect(major).toContainEqual([500, -2000, 0])
  expect(minor.every(([, , z]) => z === 0)).toBe(true)
})

test('the grid has the same size in a model of metres, and stands upright in side views', () => {
  const { minor } = worldGridLines('yz', 'fine', 1000)
  expect(minor).toHaveLength(64 * 4)
  expect(minor).toContainEqual([0, 0.05, -2])
  expect(worldGridAxes('yz', 1000).map(({ axis }) => axis)).toEqual(['y', 'z'])
  expect(worldGridText('standard')).toBe('范围 4,000 × 4,000 mm · 主格 500 mm · 子格 100 mm')
})
