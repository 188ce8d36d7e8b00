/*
 * Checks how typed custom attributes become name and value pairs or one problem code, and how a
 * whole form is normalised. Reading and writing are tried on the same pairs, so the two must agree
 * on what a line looks like.
 */
import { expect, test } from 'vitest'
import { formatUserStringLines, parseUserStringLines, readPropertiesForm } from './properties_form.ts'

const lines = (count: number) => Array.from({ length: count }, (_, index) => `n${index}=1`).join('\n')

test('custom attributes are read one a line and written back the same', () => {
  const pairs = [
    ['板号', 'GB-1'],
    ['公式', 'a=b'],
    ['空', ''],
  ]
  // Only the first "=" separates, so the second pair keeps "a=b" as its value.
  expect(parseUserStringLines(' 板号 = GB-1\r\n\n公式=a=b\n空=')).toEqual(pairs)
  expect(formatUserStringLines([...pairs, ['', 'no name'], 'no pair'])).toBe('板号=GB-1\n公式=a=b\n空=')
  expect(parseUserStringLines(lines(40))).toHaveLength(40)
})

test.each([
  ['no sign', 'abc', 'format'],
  ['no name', ' =abc', 'format'],
  ['a long name', `${'n'.repeat(81)}=1`, 'format'],
  ['a long value', `n=${'v'.repeat(501)}`, 'format'],
  ['a name twice', 'Floor=1\nfloor =2', 'duplicate'],
  ['too many', lines(41), 'limit'],
])('%s is refused', (_, text, problem) => {
  expect(parseUserStringLines(text)).toBe(problem)
})

test.each([
  [
    { layerIndex: '2', colorSource: 'object', color: '#AABBCC' },
    { layerIndex: 2, color: '#aabbcc' },
  ],
  [
    { layerIndex: '0', colorSource: 'object', color: 'red' },
    { layerIndex: 0, color: '#ffffff' },
  ],
  [{ layerIndex: '0', colorSource: 'layer', color: '#AABBCC' }, { color: '' }],
  // Objects that differ keep what they have.
  [
    { layerIndex: '', colorSource: '', color: '#AABBCC' },
    { layerIndex: null, color: null },
  ],
])('%o is read as %o', (typed, form) => {
  // The leading space goes before the cut: 130 letters become 120, while cutting first would leave
  // 119.
  const others = { name: ` ${'n'.repeat(130)}`, visible: true, locked: false, userStrings: '' }
  expect(readPropertiesForm({ ...others, ...typed })).toMatchObject({ name: 'n'.repeat(120), ...form })
})
