/*
 * Measures models of known size with taps at fixed page positions and compares the labels with the
 * true numbers. A test first turns the view to the top or the front, because only then does a page
 * position stand for a known place on the model; it then starts a tool, taps its points and reads
 * the labels in the order in which they were made. Since a finger is much coarser than the numbers
 * expected, a right label also shows that the tap was drawn to the exact corner, edge or curve.
 */
import { expect, test } from 'vitest'
import { facadeFile, knownSizesFile, planFile } from '../support/fixtures.ts'
import type { Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

/**
 * Takes the promise of a model file as it is and leaves the waiting to openModel.
 */
async function openFrom(view: 'top' | 'front', model: Promise<{ path: string }>): Promise<Viewer> {
  const viewer = await phone.openModel(model)
  await viewer.page.tap('#viewButton')
  await viewer.page.tap(`[data-view="${view}"]`)
  return viewer
}

async function startTool({ page }: Viewer, tool: string, style: string) {
  await page.tap('#outputButton')
  const tab = page.locator('#outputMeasureTab')
  // The output menu opens at the tab where it was left, so the tab of the measuring tools is
  // tapped only if another one is showing.
  if ((await tab.getAttribute('aria-selected')) === 'false') await tab.tap()
  await page.tap(`[data-drawing-tool="${tool}"]`)
  await page.tap(`#choose${style}`)
}

const labels = ({ page }: Viewer) => page.locator('#markupItems .markup-text').allTextContents()

/** Seen from above: the corners of a closed line of 2 × 1 m, and a box of the same size below it. */
const line = { lowerLeft: { x: 179, y: 431 }, lowerRight: { x: 390, y: 431 }, upperRight: { x: 390, y: 326 } }
/**
 * Halfway between the corners at 179 and 390, so the finger meets the long edge and no corner. In
 * this view 2 m take 211 pixels, about 105 to the metre.
 */
const boxEdge = { x: 285, y: 545 }

/** Units, and how far from the model's origin things stand in millimetres: survey coordinates are that large. */
const unitsAndPlaces = [
  ['Millimeters', 0],
  ['Meters', 1e8],
  ['Inches', 1e6],
] as const

// Runs once for each row; the unit and the distance fill the placeholders in the name.
test.each(unitsAndPlaces)(
  'a model in %s, %d mm from the origin, is measured in millimetres',
  async (unit, away) => {
    const viewer = await openFrom('top', knownSizesFile(unit, away))
    await startTool(viewer, 'distance', 'AreaAnnotation')
    await viewer.tap(line.lowerLeft)
    await viewer.toastText('起点已锁定')
    await viewer.tap(line.lowerRight)
    await viewer.toastText('终点已锁定')
    expect(await labels(viewer)).toEqual(['距离 2,000 mm'])

    await startTool(viewer, 'point-coordinate', 'PointCoordinateAnnotation')
    await viewer.tap(line.upperRight)
    await viewer.toastText('坐标点已锁定')
    await startTool(viewer, 'length', 'AreaAnnotation')
    // The middle of the right side, which spans y 326 to 431. The answer has to be this 1 m side,
    // not the 6 m round the whole line.
    await viewer.tap({ x: 390, y: 380 })
    await viewer.toastText('已读取所点 Rhino 原始曲线分段长度：1,000 mm；已完成 1 个')
    await viewer.tap(boxEdge)
    await viewer.toastText('已测量所点边缘的唯一连续链长度：2,000 mm')
    // With 1e8 this gives "100003000, 100002500, 0 mm": coordinates are expected without the
    // commas that lengths have.
    const corner = `${away + 3000}, ${away + 2500}, 0 mm`
    // The first label is the distance that was checked above.
    expect((await labels(viewer)).slice(1)).toEqual([corner, '长度 1,000 mm', '长度 2,000 mm'])
    expect(viewer.problems).toEqual([])
  },
)

test('the gap between two panels is measured with a finger on the joint, and the mark is kept', async () => {
  const viewer = await openFrom('front', facadeFile({ panels: 12, layers: 3 }))
  const { page } = viewer
  await page.tap('[data-action="zoom-window"]')
  // A frame of 20 by 20 pixels round the joint is enlarged first, so that the two sides of the gap
  // lie far enough apart to be tapped one by one.
  await viewer.drag([{ from: { x: 196, y: 340 }, to: { x: 216, y: 360 } }])
  await startTool(viewer, 'distance', 'AreaAnnotation')
  await viewer.tap({ x: 200, y: 490 })
  await viewer.toastText('起点暂定（顶点）')
  // The same place again would give a length of zero. It is refused, and the tool goes on waiting
  // for the second point.
  await viewer.tap({ x: 200, y: 490 })
  await viewer.toastText('终点与起点重合')

  // A drag moves the view and takes no point.
  await viewer.drag([{ from: { x: 100, y: 650 }, to: { x: 100, y: 700 } }])
  expect(await page.textContent('#drawingGuideStep')).toBe('2/2')
  // Takes the view back by the same 50 pixels, so that the other side of the joint is at 216, 490
  // again.
  await viewer.drag([{ from: { x: 100, y: 700 }, to: { x: 100, y: 650 } }])

  await viewer.tap({ x: 216, y: 490 })
  await viewer.toastText('终点已锁定（顶点）')
  await page.tap('#finishDrawingTool')
  await viewer.toastText('测量完成，共保留 1 个结果')
  expect(await labels(viewer)).toEqual(['距离 20 mm'])

  // Between the two points and a little below them, where the mark itself is met.
  await viewer.tap({ x: 206, y: 507 })
  await viewer.toastText('已选中测量标注')
  expect(await page.textContent('#objectInfoLine')).toBe('距离 20 mm')
  const { x, width } = (await page.locator('#deleteSelectedMarkup').boundingBox())!
  // The last button of the selection has to end inside the page, or a finger could not reach it.
  expect(x + width).toBeLessThan(page.viewportSize()!.width)

  // A point that was taken goes with its tool.
  await startTool(viewer, 'distance', 'AreaAnnotation')
  await viewer.tap({ x: 200, y: 490 })
  await viewer.toastText('起点暂定（顶点）')
  const takenPoint = page.locator('.measurement-draft-point')
  expect(await takenPoint.count()).toBe(1)
  // Another command ends the measuring, and the point without a partner must not stay behind.
  await page.tap('[data-action="zoom-window"]')
  await expect.poll(() => takenPoint.count()).toBe(0)
  expect(viewer.problems).toEqual([])
})

test('neighbouring panels show only their numbers; from afar some are dots, and a tap on one shows what it says', async () => {
  const viewer = await openFrom('front', facadeFile({ panels: 21, layers: 3 }))
  const { page } = viewer
  await startTool(viewer, 'distance', 'AreaAnnotation')
  // The tool stays active between the pairs: every two taps complete one measurement of a panel's
  // height, 3,000 mm over 129 pixels.
  for (const x of [74, 127, 179, 232, 285]) {
    await viewer.tap({ x, y: 678 })
    await viewer.tap({ x, y: 549 })
  }
  await page.tap('#finishDrawingTool')
  await viewer.toastText('测量完成，共保留 5 个结果')
  expect(await labels(viewer)).toEqual(Array(5).fill('3,000'))

  // Both fingers close in on x = 205, where (205 + 1640) / 9 is 205 again. They go from 60 and 350
  // to about 189 and 221, a ninth of their distance, which zooms far out.
  const pinch = [60, 350].map((x) => ({ from: { x, y: 500 }, to: { x: (x + 1640) / 9, y: 500 } }))
  await viewer.drag(pinch)
  const dots = page.locator('#markupItems .markup-item circle')
  await dots.first().waitFor()
  await page.tap('#fieldButton')
  await page.tap('#shareScreenshot')
  expect(await viewer.toastText('截图已生成')).toMatch(/；\d 个尺寸太挤，只画了圆点，放大后再截图可见数字$/)
  await page.tap('#closeField')
  const { x, y } = (await dots.first().boundingBox())!
  // The box gives the upper left corner of the dot; 4 pixels further in, the finger is on it.
  await viewer.tap({ x: x + 4, y: y + 4 })
  // The selected mark says the whole text, though up close it showed just the number.
  await page.locator('#markupItems .is-selected', { hasText: '距离 3,000 mm' }).waitFor()
  expect(viewer.problems).toEqual([])
})

test('in a plan a finger covers a whole wall, and still measures the house, the way of a door and a corner', async () => {
  const viewer = await openFrom('top', planFile({ walls: 'loose', floors: true }))
  await startTool(viewer, 'distance', 'AreaAnnotation')
  // The first finger is nearer to the inner corner.
  await viewer.tap({ x: 27, y: 571 })
  await viewer.tap({ x: 392, y: 578 })
  await viewer.toastText('终点已锁定')
  await startTool(viewer, 'angle', 'AreaAnnotation')
  // One side, the corner, then the other side: straight up and straight across, hence 90°.
  for (const finger of [
    { x: 25, y: 400 },
    { x: 25, y: 573 },
    { x: 150, y: 572 },
  ])
    await viewer.tap(finger)
  await viewer.toastText('第二边点（第3点）已锁定')
  await startTool(viewer, 'radius', 'AreaAnnotation')
  await viewer.tap({ x: 218, y: 518 })
  await viewer.toastText('已按显示曲线拟合圆心与半径')
  // 365 pixels between the fingers stand for 10,000 mm, so one pixel is about 27 mm. Only points
  // caught exactly give these round numbers.
  expect(await labels(viewer)).toEqual(['距离 10,000 mm', '90°', 'R900 mm'])
  expect(viewer.problems).toEqual([])
})
