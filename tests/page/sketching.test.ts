/*
 * Tests drawing on the empty ground next to a box: a polyline that is trimmed, a surface from four
 * corners, and what becomes of points and drawings when the tool or the model changes. Tools are
 * chosen from a menu and fed with taps, and the step guide tells when a tap was taken. Results are
 * checked through toasts, the card of the selection and the canvas pixels, and undo must take them
 * back in reverse order.
 */
import { beforeEach, expect, test } from 'vitest'
import { modelFile } from '../support/fixtures.ts'
import type { Point, Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

/** A box in millimetres on a blue layer; below it the view shows the empty ground. */
const box = () =>
  modelFile('box-to-draw-beside', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    document.layers().addLayer('墙', { r: 60, g: 140, b: 200, a: 255 })
    document.objects().addBrep(new core.BoundingBox([0, 0, 0], [1000, 1000, 1000]).toBrep(), null)
  })

const phone = sharedPhone()
let viewer: Viewer

beforeEach(async () => {
  viewer = await phone.openModel(box())
})

const [left, middle, right] = [
  { x: 60, y: 720 },
  { x: 200, y: 760 },
  { x: 340, y: 720 },
]

const between = (from: Point, to: Point) => ({ x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 })

async function choose(tab: 'Modify' | 'Model', button: string) {
  const { page } = viewer
  if (!(await page.isVisible('#outputMenu'))) await page.tap('#outputButton')
  await page.tap(`#output${tab}Tab`)
  await page.tap(button)
}

/** Taps one place after the other, each when the step guide has taken the one before. */
async function tapAll(...points: Point[]) {
  for (const point of points) {
    const before = await guide()
    await viewer.tap(point)
    await expect.poll(guide).not.toBe(before)
  }
}

const guide = async () => {
  // textContent would also return the text of a hidden element, so a guide that is not shown is
  // reported as an empty string.
  const shown = await viewer.page.isVisible('#drawingGuide')
  return shown ? viewer.page.textContent('#drawingGuide') : ''
}

/** Whether something else than the plain background shows within two pixels of a place. */
const isDrawnAt = ({ x, y }: Point) =>
  viewer.page.evaluate(
    ([px, py]) => {
      const source = document.getElementById('canvas') as HTMLCanvasElement
      const { left: dx, top: dy } = source.getBoundingClientRect()
      const copy = Object.assign(document.createElement('canvas'), { width: 5, height: 5 })
      const context = copy.getContext('2d')!
      // The offset puts the asked place at pixel (2, 2), the middle of the 5 by 5 copy. With the
      // canvas at x = 0 and a place at x = 130 the shift is -128, so columns 128 to 132 are
      // copied. Nothing is scaled, so this relies on one canvas pixel for each page pixel.
      context.drawImage(source, dx + 2 - px!, dy + 2 - py!)
      const pixels = new Uint32Array(context.getImageData(0, 0, 5, 5).data.buffer)
      // Each entry is one whole pixel, so more than one value means more than one colour. An
      // evenly coloured patch gives false.
      return new Set(pixels).size > 1
    },
    [x, y],
  )

test('a polyline is drawn tap by tap, and part of it is cut out', async () => {
  const { page } = viewer
  await choose('Model', '[data-drawing-tool="polyline"]')
  await tapAll(left, middle, right)
  expect(await guide()).toContain('已确定 3 个点')
  await page.tap('#finishDrawingTool')
  expect(await viewer.toastText('绘制完成')).toBe('绘制完成，保留 1 个新物件（仅本次查看）')
  const onLine = between(left, middle)
  await expect.poll(() => isDrawnAt(onLine)).toBe(true)

  await viewer.tap(onLine)
  await expect.poll(() => page.textContent('#objectInfo')).toContain('多段线 1')
  await choose('Modify', '#trimCurveTool')
  // The line is cut at (95, 730) and (165, 750), on either side of onLine at (130, 740). The piece
  // between them goes, while the other leg of the polyline must stay.
  await tapAll(between(left, onLine), between(onLine, middle))
  await viewer.toastText('两点之间的曲线段已修剪')
  await page.tap('#finishDrawingTool')
  await expect.poll(() => isDrawnAt(onLine)).toBe(false)
  expect(await isDrawnAt(between(middle, right))).toBe(true)

  await page.keyboard.press('Control+z')
  await viewer.toastText('已撤销：修剪曲线')
  await expect.poll(() => isDrawnAt(onLine)).toBe(true)
  await page.keyboard.press('Control+z')
  await viewer.toastText('已撤销：添加多段线')
  await expect.poll(() => isDrawnAt(onLine)).toBe(false)
})

test('a surface between four corners is selected like any other, and goes with undo', async () => {
  const { page } = viewer
  await choose('Model', '[data-surface-tool="srf-pt"]')
  // Fingers that move the view set no corners.
  await viewer.drag([{ from: left, to: right }])
  await viewer.drag([
    { from: left, to: between(left, middle) },
    { from: right, to: between(right, middle) },
  ])
  expect(await viewer.page.textContent('#drawingGuideStep')).toBe('0')
  // The corners go round in order: left, top, right, and last middle as the bottom one. The tap
  // inside later uses y = 725, halfway between 690 and 760, so it lands well within the surface.
  await tapAll(left, { x: 200, y: 690 }, right)
  await viewer.tap(middle)
  await viewer.toastText('角点曲面已建立')
  const inside = { x: 200, y: 725 }
  await expect.poll(() => page.textContent('#objectInfo')).toMatch(/角点曲面.*图层：墙/s)
  await viewer.tap({ x: 30, y: 600 })
  await expect.poll(() => page.isVisible('#objectInfo')).toBe(false)
  await viewer.tap(inside)
  await expect.poll(() => page.isVisible('#objectInfo')).toBe(true)
  await page.keyboard.press('Control+z')
  await viewer.toastText('已撤销：建立角点曲面')
  await expect.poll(() => page.isVisible('#objectInfo')).toBe(false)
})

test('another tool drops the points of the one before, and a new model what was drawn', async () => {
  const { page } = viewer
  await choose('Model', '[data-drawing-tool="line-segment"]')
  await tapAll(left)
  await choose('Model', '[data-drawing-tool="rectangle"]')
  // The line tool had already taken one point. That the guide asks for the first corner shows that
  // this point was not carried over into the rectangle.
  expect(await guide()).toContain('点击矩形第1个角点')
  await tapAll(left, right)
  expect(await guide()).toContain('已创建 1 个')
  await viewer.chooseFile((await box()).path)
  await page.getByText('打开新模型', { exact: true }).tap()
  await viewer.toastText('已打开：')
  expect(await guide()).toBe('')
  expect(await isDrawnAt(left)).toBe(false)
  await page.keyboard.press('Control+z')
  // The rectangle was drawn before the new model came, so an undo that still found it would give
  // another toast.
  await viewer.toastText('没有可撤销的操作')
  expect(viewer.problems).toEqual([])
})
