/*
 * Drives the measuring tools of the viewer as a finger would and compares the toasts and the texts
 * of the marks with sizes known beforehand. The tests share one phone, but each opens its own
 * model. A test takes up a tool through startTool, taps fixed places on the screen, and waits for
 * the answer to each tap, since that answer tells which step the tool has reached. The places hold
 * only for the view that the model opens with, so nothing may turn the view before they are
 * tapped. The edge analysis leaves no texts to read and is judged by the colour of the canvas.
 */
import { expect, test } from 'vitest'
import { facadeFile, knownSizesFile } from '../support/fixtures.ts'
import type { Point, Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

/** Where the things of known size stand in the view that a model opens with. */
const circle = { x: 194, y: 476 }
const outline = { x: 275, y: 522 }
const cylinder = { x: 85, y: 490 }
const cylinderRim = { x: 83, y: 451 }
const boxTop = { x: 190, y: 530 }
const boxFront = { x: 160, y: 560 }
/**
 * In the order in which the angle tool takes them: first side, common corner, second side. On the
 * screen the sides enclose about 120°, yet 90° is expected, so the angle has to come from the
 * points in the model.
 */
const boxCorners = [
  { x: 106, y: 519 },
  { x: 222, y: 585 },
  { x: 222, y: 620 },
]

/**
 * The last tap is made for every tool, those for radii and angles included. It may be called again
 * while another tool is in use; the marks made so far stay.
 */
async function startTool({ page }: Viewer, tool: string) {
  await page.tap('#outputButton')
  await page.tap('#outputMeasureTab')
  await page.tap(`[data-drawing-tool="${tool}"]`)
  await page.tap('#chooseAreaAnnotation')
}

/** Taps one place after the other, each once the last tap was answered. */
async function tapAll(viewer: Viewer, answers: readonly (readonly [Point, string])[]) {
  for (const [place, answer] of answers) {
    await viewer.tap(place)
    await viewer.toastText(answer)
  }
}

const labels = ({ page }: Viewer) => page.locator('#markupItems .markup-text').allTextContents()

// Far from the origin, precision is at stake: 1e8 mm are 1e5 m, where neighbouring 32-bit floats
// lie about 8 mm apart. Radii and areas taken from such coordinates would be visibly wrong.
test.each([
  ['Millimeters', 0],
  ['Meters', 1e8],
  ['Inches', 1e6],
] as const)(
  'radii and areas of a model in %s, %d mm from the origin, are right and say what is approximate',
  async (unit, away) => {
    const viewer = await phone.openModel(knownSizesFile(unit, away))
    await startTool(viewer, 'radius')
    await tapAll(viewer, [
      [circle, '已按显示曲线拟合圆心与半径：R500 mm；已完成 1 个'],
      [cylinderRim, '已按显示曲线拟合圆心与半径：R300 mm；已完成 2 个'],
      [outline, '未识别为可靠的圆或圆弧'],
    ])
    await startTool(viewer, 'area')
    // The numbers can be checked by hand. The circle of R500 has π × 0.5² = 0.785 ㎡. The cylinder
    // has a side of 1.88 ㎡ and two ends of π × 0.3² each, together 2.45 ㎡. The count starts at 1
    // again, although two radii were marked before.
    await tapAll(viewer, [
      [outline, '已计算闭合轮廓面积：2 ㎡；已完成 1 个'],
      [circle, '已计算闭合轮廓面积：0.785 ㎡；已完成 2 个'],
      [boxTop, '已标注全表面积：7 ㎡ · 最大面 2 ㎡'],
      [cylinder, '已标注全表面积（显示网格近似值）：≈2.45 ㎡'],
    ])
    // Labels that would cover each other say only the number.
    const areas = ['面积 2 ㎡', '0.785 ㎡', '全表面积 7 ㎡最大面 2 ㎡', '全表面积 ≈2.45 ㎡最大面 ≈1.88 ㎡']
    expect(await labels(viewer)).toEqual(['R500', 'R300', ...areas])
    expect(viewer.problems).toEqual([])
  },
)

test('angles between points and between faces; a step can be taken back', async () => {
  const viewer = await phone.openModel(knownSizesFile('Millimeters'))
  const { page } = viewer
  await startTool(viewer, 'angle')
  const [left, front, below] = boxCorners as [Point, Point, Point]
  // The second tap on the same place is refused and must not use up a step: the tap after it still
  // locks point 2.
  await tapAll(viewer, [
    [left, '第一边点（第1点）已锁定'],
    [left, '公共角点不能与第一点重合'],
    [front, '公共角点（第2点）已锁定'],
    [below, '第二边点（第3点）已锁定'],
  ])
  await startTool(viewer, 'face-angle')
  await tapAll(viewer, [
    [boxTop, '第1个面已锁定'],
    [boxTop, '这是同一个面'],
  ])
  // Takes back the one face that is locked. Without this the front of the box would be answered as
  // the second face, not as the first.
  await page.tap('#undoDrawingStep')
  await tapAll(viewer, [
    [boxFront, '第1个面已锁定'],
    [boxTop, '第2个面已锁定（面交点）；已显示两个点所确定的折角：90°'],
  ])
  expect(await labels(viewer)).toEqual(['90°', '90°'])
  expect(viewer.problems).toEqual([])
})

test('the areas of a selection as one sum; the font size of the mark is previewed, kept and undone', async () => {
  const viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
  const { page } = viewer
  await page.tap('#selectButton')
  await page.tap('#selectAllObjectsTool')
  await startTool(viewer, 'area')
  await page.tap('#totalAreaBatch')
  // (1.2 + 0.04) × 3 = 3.72 ㎡ for a panel, times 12 = 44.64 ㎡, so only one side of the sheet is
  // counted.
  await viewer.toastText('已生成 12 个对象的总面积标记')
  // Each has 1.2 × 3 m and a fold of 40 mm.
  expect(await labels(viewer)).toEqual(['总面积 44.64 ㎡ · 共12件'])
  await page.tap('#finishDrawingTool')

  const label = page.locator('#markupItems .markup-text')
  const fontSize = async () => Number(await label.getAttribute('font-size'))
  const { x, y, width, height } = (await label.boundingBox())!
  await viewer.tap({ x: x + width / 2, y: y + height / 2 })
  await page.tap('#batchSelectedMeasurementSize')
  await page.fill('#batchMeasurementSizeNumber', '40')
  // The attribute is half the number typed here, 40 giving 20. With 0 digits toBeCloseTo accepts
  // less than 0.5 of difference.
  await expect.poll(fontSize).toBeCloseTo(20, 0)
  await page.tap('#cancelBatchMeasurementSize')
  await expect.poll(fontSize).toBeCloseTo(12, 0)
  await page.tap('#batchSelectedMeasurementSize')
  await page.fill('#batchMeasurementSizeNumber', '40')
  await page.tap('#applyBatchMeasurementSize')
  await viewer.toastText('已统一 1 项测量标注字号为 40')
  await expect.poll(fontSize).toBeCloseTo(20, 0)
  // One undo has to bring back the size from before the dialog, not a step of the preview.
  await page.keyboard.press('Control+z')
  await expect.poll(fontSize).toBeCloseTo(12, 0)
  expect(viewer.problems).toEqual([])
})

test('the edge analysis draws the open edges of the selected panel until it is closed', async () => {
  const viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
  const { page } = viewer
  await viewer.tap({ x: 155, y: 440 })
  await page.tap('#outputButton')
  // Copies the picture first, because a canvas that draws through another kind of context gives no
  // 2D one to read pixels from.
  const pinkPixels = () =>
    page.evaluate(() => {
      const source = document.getElementById('canvas') as HTMLCanvasElement
      const copy = Object.assign(document.createElement('canvas'), {
        width: source.width,
        height: source.height,
      })
      const context = copy.getContext('2d')!
      context.drawImage(source, 0, 0)
      const { data } = context.getImageData(0, 0, copy.width, copy.height)
      let count = 0
      for (let at = 0; at < data.length; at += 4)
        if (data[at]! > 240 && data[at + 1]! < 60 && data[at + 2]! > 140) count++
      return count
    })
  // Nothing pink may be there beforehand, or the later counts would say nothing about the
  // analysis.
  expect(await pinkPixels()).toBe(0)
  await page.tap('#nakedEdgeAnalysisTool')
  await viewer.toastText('发现 6 条/段外露边缘；网格边界为近似分析')
  await expect.poll(pinkPixels).toBeGreaterThan(100)

  await page.tap('label:has(#nakedEdgeModeNonManifold)')
  await expect.poll(() => page.textContent('#nakedEdgeAnalysisStatus')).toContain('未发现非流形边缘')
  await expect.poll(pinkPixels).toBe(0)
  // Brings the edges back, so that the count of 0 after closing is due to the closing.
  await page.tap('label:has(#nakedEdgeModeAll)')
  await expect.poll(pinkPixels).toBeGreaterThan(100)
  await page.tap('#closeNakedEdgeAnalysis')
  await viewer.toastText('已关闭边缘分析')
  await expect.poll(pinkPixels).toBe(0)
  expect(viewer.problems).toEqual([])
})
