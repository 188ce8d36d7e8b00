/*
 * Compares the texts shown for an opened model, for load warnings and for failed parses with the
 * exact wording or a decisive part of it. One base record of facts is spread and overridden, so a
 * case states just what differs. What was left out or is missing passes through the real counting
 * functions first, which tests counting and wording together.
 */
import { expect, test } from 'vitest'
import { decodeStatistics } from '../../../tests/support/decoded_records.ts'
import type { LoadWarning } from '../../base/model/decoded_document.ts'
import {
  countLeftOut,
  countMissingObjects,
  describeLoadWarnings,
  describeParseFailure,
  formatByteSize,
  openedStatusLine,
  openedSummary,
} from './open_messages.ts'

/**
 * The 300 objects on hidden layers stay below the 12,345 shown, so the base record triggers no
 * hint about closed layers. The literal types from "as const" let tier fit the size tiers.
 */
const facts = {
  fileBytes: 5 * 1024 ** 2,
  tier: 'normal',
  displayCount: 12345,
  surfaceCount: 3,
  meshCount: 1200,
  curveCount: 0,
  dashedCount: 0,
  annotationCount: 2,
  hiddenBy: null,
  onHiddenLayers: 300,
  surfacesOnHiddenLayers: 0,
  leftOut: countLeftOut(decodeStatistics()),
  missingObjects: countMissingObjects([], 0),
  repairedDimensions: 0,
  pointsThinned: false,
} as const

test('what an opened model is told to hold, with and without what was left out', () => {
  expect(openedStatusLine(facts, 1.26)).toBe('5.0 MB · 12345 个显示对象 · 1.3 秒')
  // Nothing here needs extra reading time, so the toast keeps the short 4,200 ms.
  expect(openedSummary(facts)).toEqual({
    text: '已打开：3 个曲面对象，1200 个网格对象，2 个逻辑注解',
    durationMs: 4200,
  })
  // Without surfaces, meshes and annotations there is no kind to list, and the text falls back to
  // the display count.
  const linework = { ...facts, surfaceCount: 0, meshCount: 0, annotationCount: 0 }
  expect(openedSummary(linework).text).toBe('已打开：12345 个显示对象')
  // 20,000 hidden objects outnumber the 12,345 shown, which is what brings up this hint.
  expect(openedSummary({ ...linework, onHiddenLayers: 20_000 }).text).toContain(
    '；另有 20,000 个对象的图层是关闭的',
  )
  expect(openedSummary({ ...linework, dashedCount: 1818 }).text).toContain('；1,818 条虚线显示为实线')
  // 466 curves against no surfaces or meshes make this a drawing: curves come first and kinds with
  // a count of 0 are dropped. The 7 hidden surfaces get their own hint only because the 300 hidden
  // objects are too few for the general one, which is tested first.
  const drawing = { ...facts, surfaceCount: 0, meshCount: 0, curveCount: 466, surfacesOnHiddenLayers: 7 }
  expect(openedSummary(drawing)).toEqual({
    text: '已打开：466 条曲线，2 个逻辑注解；7 个曲面和网格的图层是关闭的，可在“图层”中打开',
    durationMs: 9000,
  })

  const stats = decodeStatistics({
    skippedPointCloudPoints: 5000,
    retainedPointCloudPoints: 2000,
    isDamaged: true,
    lostObjects: 1300,
  })
  const leftOut = countLeftOut(stats)
  // 1,001 shows a difference in format: the status line groups its digits, the summary prints
  // 1001.
  const large = { ...facts, tier: 'extreme', leftOut, repairedDimensions: 1001 } as const
  expect(openedStatusLine(large, 2)).toBe(
    '文件损坏，缺少 1,300 个对象 · 5.0 MB · 12345 个显示对象 · 2.0 秒 · 大模型优化 · 点云保留 2,000 点 · 已逐项修复异常尺寸 1,001 项',
  )
  const summary = openedSummary(large)
  expect(summary.durationMs).toBe(9000)
  expect(summary.text).toContain(
    '；已启用大模型优化与点云抽样；超大点云已均匀保留首尾共 2,000 点（省略 5,000 点）；已逐项修复 1001 项游离尺寸，其余有效标注线保持显示；文件已损坏，有 1,300 个对象无法读取，请重新获取文件',
  )
})

/**
 * LoadWarning requires a message, but counting and wording go by the type, guid and faceIndex, so
 * an empty one will do.
 */
const warningsOf = (warnings: Omit<LoadWarning, 'message'>[]) =>
  warnings.map((warning) => ({ message: '', ...warning }))

// In the third case the first warning about "a" decides its reason, so "a" and "b" join the 1,200
// unknown objects as 1,202 under one reason, and no count per reason is printed. In the fourth,
// "b" is not counted because its warning names a face, which leaves "a" and "c".
test.each<[string, Omit<LoadWarning, 'message'>[], number, string | undefined]>([
  ['nothing', [], 0, undefined],
  [
    'what the page says anyway',
    [{ type: 'missing resource' }, { type: 'no conversion', guid: 'a' }],
    0,
    undefined,
  ],
  [
    'one kind of reason, each object once',
    [
      { type: 'not implemented', guid: 'a' },
      { type: 'missing mesh', guid: 'a' },
      { type: 'not implemented', guid: 'b' },
    ],
    1200,
    '有 1,202 个对象未显示（类型暂不支持）',
  ],
  [
    'several reasons; an object without one of its faces is shown',
    [
      { type: 'damaged geometry', guid: 'a' },
      { type: 'missing mesh', guid: 'b', faceIndex: 2 },
      { type: 'instance definition', guid: 'c' },
    ],
    0,
    '有 2 个对象未显示（坐标已损坏 1 个，图块不完整 1 个）',
  ],
])('missing objects: %s', (_, warnings, unknownObjects, text) => {
  const opened = { ...facts, missingObjects: countMissingObjects(warningsOf(warnings), unknownObjects) }
  // Clauses are joined by "；", so index 1 is whatever follows the content, and undefined when
  // nothing does. The base facts add no clause of their own that could take this place.
  expect(openedSummary(opened).text.split('；')[1]).toBe(text)
  const inStatusLine = /^([\d,]+ 个对象未显示) · /.exec(openedStatusLine(opened, 1))?.[1]
  // Both texts must give the same total; where no clause is expected, the status line must not
  // mention missing objects either.
  expect(inStatusLine).toBe(text && /[\d,]+ 个对象未显示/.exec(text)![0])
})

test('a damaged file whose missing objects nobody can count', () => {
  const opened = { ...facts, leftOut: countLeftOut(decodeStatistics({ isDamaged: true })) }
  // The end anchor holds because no failed files are passed, whose names would follow this clause.
  expect(openedSummary(opened).text).toMatch(/；文件已损坏，可能缺少内容，请重新获取文件$/)
})

// In the last case the hints follow the order of the hint table, not of the warnings, and the two
// types that share a hint produce it once.
test.each<[LoadWarning['type'][], number, string]>([
  [[], 5, ''],
  [[], 0, '显示提示：文件已读取，但没有可显示的模型对象。原3DM文件未改写。'],
  [
    ['no conversion', 'missing resource', 'not implemented'],
    5,
    '显示提示：部分贴图未嵌入文件；部分对象或外观暂不支持转换。原3DM文件未改写。',
  ],
])('warnings %j with %i objects', (types, displayCount, text) => {
  const warnings = warningsOf(types.map((type) => ({ type })))
  expect(describeLoadWarnings(warnings, displayCount)).toBe(text)
})

test('an empty view names the button that shows what the file hides', () => {
  // The fourth argument picks the hint; with null, a display count of 0 gives the general text
  // about an empty file.
  expect(describeLoadWarnings([], 0, false, 'objects')).toContain('“显示物件”')
  expect(describeLoadWarnings([], 0, false, 'layers')).toContain('“全部显示”')
})

// A text meant for users passes through, also from a nested error. The RangeError is recognised by
// its name and message together, while the abort text under the plain name Error does not count as
// a memory shortage.
test.each([
  [new Error('原因'), '原因'],
  [{ error: { message: '内因' } }, '内因'],
  ['文字', '文字'],
  [
    new Error('Aborted(). Build with -sASSERTIONS for more info.'),
    '3DM解析线程异常退出，请确认文件完整后重试',
  ],
  [new RangeError('Array buffer allocation failed'), '手机可用内存不足，模型未能打开；请关闭后台应用后重试'],
  [{ message: '[object Object]' }, '3DM解析线程异常退出，请确认文件完整后重试'],
  [undefined, '3DM解析线程异常退出，请确认文件完整后重试'],
])('the failure %j', (error, text) => {
  // The tier matters: "extreme" would answer each unreadable failure with its own text before the
  // memory check is reached.
  expect(describeParseFailure(error, 'normal')).toBe(text)
})

test('byte sizes', () => {
  // 1 byte rounds to 0 and is raised to 1 KB; 1,536 bytes are 1.5 KB and round up. One byte below
  // a megabyte still takes the KB branch, hence 1024 KB.
  expect([1, 1536, 1024 ** 2 - 1, 1024 ** 2].map(formatByteSize)).toEqual([
    '1 KB',
    '2 KB',
    '1024 KB',
    '1.0 MB',
  ])
})
