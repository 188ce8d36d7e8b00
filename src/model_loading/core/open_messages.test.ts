/*
 * Fixes the exact wording of what the user reads when a model is opened, loads with warnings or
 * fails to load. One set of plain facts is the base, and the large model overrides a few of them.
 */
import { expect, test } from 'vitest'
import {
  countLeftOut,
  describeLoadWarnings,
  describeParseFailure,
  formatByteSize,
  openedStatusLine,
  openedSummary,
} from './open_messages.ts'

const facts = {
  fileBytes: 5 * 1024 ** 2,
  tier: 'normal',
  displayCount: 12345,
  surfaceCount: 3,
  meshCount: 1200,
  annotationCount: 2,
  leftOut: countLeftOut({}),
  repairedDimensions: 0,
  pointsThinned: false,
} as const

test('what an opened model is told to hold, with and without what was left out', () => {
  expect(openedStatusLine(facts, 1.26)).toBe('5.0 MB · 12345 个显示对象 · 1.3 秒')
  expect(openedSummary(facts)).toEqual({
    text: '已打开：3 个曲面对象，1200 个网格对象，2 个逻辑注解',
    durationMs: 4200,
  })

  // The sampled curves are what remains of all skipped ones: 9000 - 1000 on hidden layers - 6000
  // in block definitions = 2000, the number both texts below must show.
  const leftOut = countLeftOut({
    skippedCurves: 9000,
    skippedHiddenLayerCurves: 1000,
    skippedInstanceDefinitionCurves: 6000,
    skippedPointCloudPoints: 5000,
    retainedPointCloudPoints: 2000,
    lostObjects: 1300,
  })
  const large = { ...facts, tier: 'extreme', leftOut, repairedDimensions: 1001 } as const
  expect(openedStatusLine(large, 2)).toBe(
    '5.0 MB · 12345 个显示对象 · 2.0 秒 · 大模型优化 · 跳过隐藏构造线 1,000 条 · 精简块内重复曲线 6,000 条 · 抽样精简 2,000 条辅助曲线 · 点云保留 2,000 点 · 文件损坏，缺少 1,300 个对象 · 已逐项修复异常尺寸 1,001 项',
  )
  // The longer summary stays up for 9000 ms instead of 4200.
  const summary = openedSummary(large)
  expect(summary.durationMs).toBe(9000)
  expect(summary.text).toContain(
    '；已启用大模型优化与点云抽样；为避免超大模型内存溢出，已精简 6,000 条块定义内重复曲线，跳过 1,000 条隐藏构造线，抽样精简 2,000 条辅助曲线；超大点云已均匀保留首尾共 2,000 点（省略 5,000 点）；已逐项修复 1001 项游离尺寸，其余有效标注线保持显示；文件已损坏，有 1,300 个对象无法读取，请重新获取文件',
  )
})

// An empty list gives no text, but no displayable object gives one even without a list. An unknown
// type gets the general phrase, and the three known types here make only two phrases.
test.each([
  [[], 5, ''],
  [null, 0, '显示提示：文件已读取，但没有可显示的模型对象。原3DM文件未改写。'],
  [['something new'], 5, '显示提示：解析器报告了显示兼容性问题。原3DM文件未改写。'],
  [
    ['no conversion', 'missing resource', 'not implemented'],
    5,
    '显示提示：部分贴图未嵌入文件；部分对象或外观暂不支持转换。原3DM文件未改写。',
  ],
])('warnings %j with %i objects', (types, displayCount, text) => {
  expect(
    describeLoadWarnings(
      types?.map((type) => ({ type })),
      displayCount,
    ),
  ).toBe(text)
})

// The message may sit in an Error, in a nested error or be the thrown string itself. Texts that
// would tell a user nothing, and no error at all, give the general sentence.
test.each([
  [new Error('原因'), '原因'],
  [{ error: { message: '内因' } }, '内因'],
  ['文字', '文字'],
  [
    new Error('Aborted(). Build with -sASSERTIONS for more info.'),
    '3DM解析线程异常退出，请确认文件完整后重试',
  ],
  [{ message: '[object Object]' }, '3DM解析线程异常退出，请确认文件完整后重试'],
  [undefined, '3DM解析线程异常退出，请确认文件完整后重试'],
])('the failure %j', (error, text) => {
  expect(describeParseFailure(error, 'normal')).toBe(text)
})

// Even one byte shows as 1 KB, and 1536 bytes are 1.5 KB, rounded to 2. One byte below a megabyte
// still reads 1024 KB, as rounding up does not change the unit.
test('byte sizes', () => {
  expect([1, 1536, 1024 ** 2 - 1, 1024 ** 2].map(formatByteSize)).toEqual([
    '1 KB',
    '2 KB',
    '1024 KB',
    '1.0 MB',
  ])
})
