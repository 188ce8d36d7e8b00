/*
 * Checks which texts give a panel number, and in which form numbers and keys compare. The
 * functions build on each other: numberInNames asks boardNumberOfName, which leaves all but
 * generic names to extractBoardNumber.
 */
import { expect, test } from 'vitest'
import {
  boardNumberCompareKey,
  boardNumberOfName,
  extractBoardNumber,
  looksLikePanelNumber,
  normalizeBoardNumberKey,
  numberInNames,
} from './board_numbers.ts'

// The last row has 49 characters, one over the limit for a number.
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
  // The flag lets a plain number count, but signs for "none" still give nothing.
  expect(['2301', '/', '--', 'n/a', '无'].map((text) => extractBoardNumber(text, true))).toEqual([
    '2301',
    '',
    '',
    '',
    '',
  ])
  // The first two are generic names; "Point 3-1" isn't, and fails because of its blank.
  expect(['Curve 12', 'mesh', 'Point 3-1'].map(boardNumberOfName)).toEqual(['', '', ''])
})

test('typed texts and keys compare without regard to width, case, blanks and hyphens', () => {
  expect(['gb－312', 'GB – 312', ' gb-312　'].map(normalizeBoardNumberKey)).toEqual(Array(3).fill('GB-312'))
  expect(['Board No.', 'board_no', 'BOARD-NO：'].map(boardNumberCompareKey)).toEqual(Array(3).fill('boardno'))
})

test('every dash means any other', () => {
  const dashes = ['-', '‐', '‑', '‒', '–', '—', '―', '−', '﹣', '－']
  expect(new Set(dashes.map((dash) => normalizeBoardNumberKey(`LB${dash}903`)))).toEqual(new Set(['LB-903']))
})

// In the last row no name gives a panel number, so the first numbered name is returned as written.
test.each([
  [['框1', 'Part3', 'Mesh 3'], ''],
  [['柱 3', 'LB-01 = 2件'], 'LB-01'],
  [['幕墙板 12 号'], '幕墙板 12 号'],
])('of the names %j the number is "%s"', (names, number) => {
  expect(numberInNames(names)).toBe(number)
})

test('parts with numbers in their names are told from panels', () => {
  const panels = ['GB-1', '2302', 'GB 312', 'GB305', '4F-1', '板-12', 'GB#315']
  const parts = ['Object_12', 'Mesh 3', 'M12', 'Glass 10mm', 'T20_Male', '框1']
  expect([...panels, ...parts].filter(looksLikePanelNumber)).toEqual(panels)
})
