/*
 * Checks how a model's name goes into a picture's file name; passing the time in keeps the result
 * fixed.
 */
import { expect, test } from 'vitest'
import { downloadFileName } from './output_texts.ts'

test.each([
  ['a/b:c.3DM', 'a-b-c'],
  ['..\\"LB"<3>.3dm', '..-LB-3-'],
  ['x'.repeat(70), 'x'.repeat(60)],
  ['.3dm', '3DM模型'],
  [undefined, '3DM模型'],
])('the model %s is saved as %s', (modelName, part) => {
  expect(downloadFileName('Tavik3DM截图', modelName, 5)).toBe(`Tavik3DM截图_${part}_5.png`)
})
