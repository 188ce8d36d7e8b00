/*
 * Checks matchesTutorialSearch against one chapter text, with searches that differ from it in
 * case, width, spacing or a missing word.
 */
import { expect, test } from 'vitest'
import { matchesTutorialSearch } from './tutorial.ts'

const chapter = '测量 距离 area\n  点“出图”，再点“面积”。支持 3DM 文件'

test.each([
  ['', true],
  [' 面积 ', true],
  ['ＡＲＥＡ', true],
  ['3dm', true],
  ['距离　　 面积', true],
  ['距离 图层', false],
])('the search “%s” finds the chapter: %s', (search, found) => {
  expect(matchesTutorialSearch(chapter, search)).toBe(found)
})
