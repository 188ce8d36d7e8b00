import { expect, test } from 'vitest'
import { formatUserStringLines, parseUserStringLines, readPropertiesForm } from './properties_form.ts'

const lines = (count: number) => Array.from({ length: count }, (_, index) => `n${index}=1`).join('\n')

test('custom attributes are read one a line and written back the same', () => {
  const pairs = [
    ['板号', 'GB-1'],
    ['公式', 'a=b'],
    ['空', ''],
  ]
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

test('a form without a usable layer or colour does not pass one on', () => {
  const typed = { name: ` ${'n'.repeat(130)}`, visible: true, locked: false, userStrings: '' }
  expect(readPropertiesForm({ ...typed, layerIndex: '', colorSource: 'object', color: 'red' })).toMatchObject(
    {
      name: 'n'.repeat(120),
      layerIndex: -1,
      color: '#ffffff',
    },
  )
  expect(
    readPropertiesForm({ ...typed, layerIndex: '2', colorSource: 'object', color: '#AABBCC' }),
  ).toMatchObject({ layerIndex: 2, color: '#aabbcc' })
  expect(
    readPropertiesForm({ ...typed, layerIndex: '2', colorSource: 'layer', color: '#AABBCC' }),
  ).toMatchObject({
    color: '',
  })
})
