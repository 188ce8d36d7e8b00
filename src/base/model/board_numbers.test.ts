import { expect, test } from 'vitest'
import {
  boardNumberCompareKey,
  boardNumberOfName,
  componentName,
  extractBoardNumber,
  isCountedName,
  normalizeBoardNumberKey,
} from './board_numbers.ts'

test.each([
  ['板号：LB-2301', 'LB-2301'],
  ['PANEL NO. GB-7', 'GB-7'],
  ['BOARD NORTH-1', ''],
  ['LB-01 = 2件', 'LB-01'],
  ['ＬＢ－０１', 'LB-01'],
  ['No. 12-3', '12-3'],
  ['NORTH-01', 'NORTH-01'],
  ['NODE-7', 'NODE-7'],
  ['北3', '北3'],
  ['LB 2301', ''],
  ['2301', ''],
  ['-12.5', ''],
  ['面板', ''],
  ['LB-01<b>', ''],
  [`LB-${'1'.repeat(46)}`, ''],
])('the text %s gives the panel number "%s"', (text, number) => {
  expect(extractBoardNumber(text)).toBe(number)
})

test('a plain number counts where a panel number is expected, and names that programs give never do', () => {
  expect(extractBoardNumber('2301', true)).toBe('2301')
  expect(['Curve 12', 'mesh', 'Point 3-1'].map(boardNumberOfName)).toEqual(['', '', ''])
})

test('typed texts and keys compare without regard to width, case, blanks and hyphens', () => {
  expect(['gb－312', 'GB – 312', ' gb-312　'].map(normalizeBoardNumberKey)).toEqual(Array(3).fill('GB-312'))
  expect(['Board No.', 'board_no', 'BOARD-NO：'].map(boardNumberCompareKey)).toEqual(Array(3).fill('boardno'))
})

test('parts that are just counted are no panels', () => {
  expect(['框1', 'Part3', 'GB-3', 'GB312', 'LB-2301'].map(isCountedName)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})

test('a component is called by its own name rather than by a text beside it', () => {
  const labels = [{ method: 'nearest', boardNumber: 'AX-3' }]
  const nameOf = (name: string) => componentName({ boardNumbers: ['AX-3'], names: [name], labels })
  expect(['幕墙板 12 号', 'Mesh 3', '框1'].map(nameOf)).toEqual(['幕墙板 12 号', 'AX-3', 'AX-3'])
})
