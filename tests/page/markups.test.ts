/*
 * Drives the markup tools by touch and checks what the page shows afterwards. Each test opens the
 * facade, picks a tool, taps or drags at fixed page positions and types into the dialog where the
 * mark carries words. Marks tied to the screen or the model are elements, so their texts and boxes
 * are read from the document, while a text in a plane is part of the drawn picture and is noticed
 * by the share that it fills. At its end each test asks that the page reported no problems.
 */
import { expect, test } from 'vitest'
import { facadeFile } from '../support/fixtures.ts'
import type { Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

/** On the model, away from the axis that the view turns about, and beside the model. */
const onPanel = { x: 155, y: 440 }
/**
 * This point has to miss the panels: one test expects a tap here to be refused for want of a point
 * on the model, another uses it to drop the selection.
 */
const beside = { x: 60, y: 700 }

/**
 * The page positions in the tests fit this model in the view it opens with, so other counts of
 * panels can put something else under the fingers.
 */
const openFacade = () => phone.openModel(facadeFile({ panels: 12, layers: 3 }))

/**
 * Leaves the tool waiting for its first tap, except with the anchor 'Plane': there the caller
 * still has to choose the plane.
 */
async function startTool(
  { page }: Viewer,
  tool: 'text' | 'dot' | 'leader',
  anchor: 'Screen' | 'Model' | 'Plane',
) {
  await page.tap('#outputButton')
  await page.tap(`[data-drawing-tool="${tool}"]`)
  await page.tap(`#chooseMarkupAnchor${anchor}`)
}

/**
 * Needs the text dialog, which a tap with the tool or the edit button opens. Filling replaces what
 * the field held, so this serves new marks and edited ones alike.
 */
async function write({ page }: Viewer, text: string) {
  await page.fill('#markupTextInput', text)
  await page.tap('#confirmMarkupText')
}

/**
 * Both selectors cover the single view only; the four views keep their marks under
 * #quadViewMarkupItems.
 */
const line = '#markupItems .markup-line'
const text = '#markupItems .markup-text'

/** The drawing is made anew all the time: it is found and measured in one go. */
function boxOf({ page }: Viewer, selector: string, shown = '') {
  // The function runs inside the page and can't see variables of the test, so the selector and the
  // text are handed over as an argument. The x and y of the result are the centre of the box, not
  // its corner.
  return page.evaluate(
    ([selector, shown]) => {
      // The whole text has to match. The default, an empty text, finds shapes that hold no words,
      // such as a line. Without a match the next line throws, and the test fails instead of
      // measuring nothing.
      const item = [...document.querySelectorAll(selector)].find(({ textContent }) => textContent === shown)!
      const { left, top, width, height } = item.getBoundingClientRect()
      return { width, height, x: left + width / 2, y: top + height / 2 }
    },
    [selector, shown],
  )
}

test('an arrow is drawn with one stroke, moved by its line, turned by its end and deleted', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  const startArrow = async () => {
    await page.tap('#fieldButton')
    await page.tap('#addArrow')
  }
  await startArrow()
  // About 2.2 pixels long (2 across, 1 down), which is too short to become an arrow.
  await viewer.drag([{ from: { x: 100, y: 300 }, to: { x: 102, y: 301 } }])
  await viewer.toastText('标记线太短')
  expect(await page.locator(line).count()).toBe(0)

  await startArrow()
  await viewer.drag([{ from: { x: 100, y: 300 }, to: { x: 200, y: 400 } }])
  await viewer.toastText('箭头已添加')
  const drawn = await boxOf(viewer, line)

  // The stroke ran from 100, 300 to 200, 400, so its middle at 150, 350 is where the finger takes
  // hold of the line and not of an end.
  await viewer.drag([{ from: { x: 150, y: 350 }, to: { x: 190, y: 350 } }])
  const moved = await boxOf(viewer, line)
  // With 0 digits toBeCloseTo allows a difference below half a pixel.
  expect(moved.x - drawn.x).toBeCloseTo(40, 0)
  expect(moved.y).toBeCloseTo(drawn.y, 0)

  // After the move the arrow runs from 140, 300 to 240, 400. Lifting its end by 100 pixels makes
  // it level, so the height of its box falls from about 100 to little more than the thickness of
  // the line.
  await viewer.drag([{ from: { x: 240, y: 400 }, to: { x: 240, y: 300 } }])
  expect((await boxOf(viewer, line)).height).toBeLessThan(10)

  await page.tap('#deleteSelectedMarkup')
  await viewer.toastText('已删除选中的截图标记')
  expect(await page.locator(line).count()).toBe(0)
  expect(viewer.problems).toEqual([])
})

test('a text on the model stays on its point while the view moves; one on the screen leaves with its view, and comes back with it', async () => {
  const viewer = await openFacade()
  await startTool(viewer, 'text', 'Model')
  await viewer.tap(beside)
  await viewer.toastText('文本需要模型定位点')
  // The refused tap has not ended the tool: the next one is taken without starting it again.
  await viewer.tap(onPanel)
  await write(viewer, '缺螺钉')
  await startTool(viewer, 'text', 'Screen')
  await viewer.tap({ x: 400, y: 700 })
  // Tags, an ampersand and quotes have to come out as typed. If the page read them as HTML, the
  // search for the exact text would find nothing.
  await write(viewer, '<b>复核</b> & "尺寸"')
  await startTool(viewer, 'dot', 'Screen')
  await viewer.tap({ x: 12, y: 780 })
  await write(viewer, '左边这块要换')
  const places = async () => ({
    model: await boxOf(viewer, text, '缺螺钉'),
    screen: await boxOf(viewer, text, '<b>复核</b> & "尺寸"'),
  })

  const before = await places()
  // What was tapped at the edge can be read all the same.
  expect(before.screen.x + before.screen.width / 2).toBeLessThan(412)
  const dot = await boxOf(viewer, text, '左边这块要换')
  // The centre less half the width is the left edge, for a dot that was tapped only 12 pixels from
  // the side of the page.
  expect(dot.x - dot.width / 2).toBeGreaterThan(0)

  // Two fingers move the view, also where one of them lies on a mark.
  const { model, screen } = before
  // Both fingers travel by the same -30, -100, so their distance stays and the view is shifted
  // without being zoomed.
  await viewer.drag([
    { from: screen, to: { x: screen.x - 30, y: screen.y - 100 } },
    { from: { x: 100, y: 700 }, to: { x: 70, y: 600 } },
  ])
  // Page positions grow downwards, so a positive difference means that the text went up with the
  // model.
  await expect.poll(async () => model.y - (await boxOf(viewer, text, '缺螺钉')).y).toBeGreaterThan(40)
  await viewer.toastText('标记随原视角收起')
  // The elements with the class markup-text-hit are left out, so that each text is counted by what
  // can be read.
  expect(await viewer.page.locator(`${text}:not(.markup-text-hit)`).allTextContents()).toEqual(['缺螺钉'])

  await viewer.page.tap('#fieldButton')
  await viewer.page.locator('.issue-item', { hasText: '未保存' }).getByText('查看').tap()
  await viewer.toastText('已恢复该现场问题')
  const after = await places()
  // The mark on the screen has to return to the very same box, while the one on the model follows
  // the restored view and may differ by less than half a pixel.
  expect(after.screen).toEqual(screen)
  expect(after.model.y).toBeCloseTo(model.y, 0)
  expect(viewer.problems).toEqual([])
})

test('a text in a plane is part of the scene: it is tapped there, edited and turned into a dot', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  const orangeShare = () => viewer.drawnShare()
  await startTool(viewer, 'text', 'Plane')
  await page.tap('#chooseMarkupPlaneWorldXZ')
  // Taken after the plane is chosen and before the text exists: it is the measure for the text
  // appearing and, at the end, for its being gone.
  const bare = await orangeShare()
  await viewer.tap({ x: 160, y: 300 })
  // The dialog takes the keyboard there a frame after it opens; no finger types sooner.
  await page.locator('#markupTextInput:focus').waitFor()
  // Has to come before write, which confirms the dialog.
  await page.fill('#markupTextSizeNumber', '70')
  await write(viewer, '此面返工')
  await expect.poll(orangeShare).toBeGreaterThan(bare)

  await viewer.tap(beside)
  // An element that is hidden never becomes visible, which waitFor would wait for by default; here
  // it is enough that it exists with this class. Only then does the next tap prove that it selects
  // the text by itself.
  await page.locator('#markupSelectionTools.hidden').waitFor({ state: 'attached' })
  await viewer.tap({ x: 180, y: 290 })
  await viewer.toastText('已选中平面文字')
  await page.tap('#convertSelectedMarkup')
  await viewer.toastText('已转为注解点')
  await page.tap('#editSelectedMarkup')
  // The dot has kept the plane and the words of the text it was made from. Cancelling leaves it
  // selected for the deletion.
  expect(await page.textContent('#markupTextDialogTitle')).toBe('编辑注解点 · 平面位置（世界 XZ）')
  expect(await page.inputValue('#markupTextInput')).toBe('此面返工')
  await page.tap('#cancelMarkupText')
  await page.tap('#deleteSelectedMarkup')
  await expect.poll(orangeShare).toBeCloseTo(bare, 3)
  expect(viewer.problems).toEqual([])
})

test('a leader drawn in one of the four views shows in that view only', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await page.tap('#viewButton')
  await page.tap('#quadViewButton')
  await startTool(viewer, 'leader', 'Screen')
  // The views have made room for the steps of the tool.
  const view = (await page.locator('[data-quad-input="iso"]').boundingBox())!
  // Turns shares of the view, 0 to 1 from its upper left corner, into page positions.
  const inView = (x: number, y: number) => ({ x: view.x + x * view.width, y: view.y + y * view.height })
  await viewer.touch('touchStart', [inView(0.2, 0.8)])
  await viewer.touch('touchMove', [inView(0.59, 0.7)])
  // Seen while it is drawn.
  await page.locator('#quadViewMarkupItems .markup-line').waitFor()
  await viewer.touch('touchMove', [inView(0.6, 0.7)])
  const middle = async () => {
    const { x, y } = await boxOf(viewer, '#quadViewMarkupItems .markup-hit')
    return [Math.round(x), Math.round(y)]
  }
  // The leader runs from 0.2, 0.8 to 0.6, 0.7 of the view, so its middle is at 0.4, 0.75. The
  // finger is lifted only when the line has caught up with it.
  await expect.poll(middle).toEqual([inView(0.4, 0).x, inView(0, 0.75).y].map(Math.round))
  await viewer.touch('touchEnd', [])
  await write(viewer, '漏水')

  const caption = page.locator('#quadViewMarkupItems .markup-text', { hasText: '漏水' })
  await caption.waitFor()
  expect(await caption.count()).toBe(1)
  expect(viewer.problems).toEqual([])
})

test('what was drawn over the single view is not in the four, nor in a picture of one of them, and waits in the list', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  // Not bound to a container, so a line would be counted in the single view as well as in the
  // four.
  const lines = page.locator('.markup-line')
  await viewer.tap(onPanel)
  await page.tap('#fieldButton')
  await page.tap('#addArrow')
  await viewer.drag([{ from: beside, to: onPanel }])
  await viewer.toastText('箭头已添加')
  // The same two taps open the four views and close them again.
  const switchViews = async () => {
    await page.tap('#viewButton')
    await page.tap('#quadViewButton')
  }
  await switchViews()
  await expect.poll(() => lines.count()).toBe(0)
  await page.locator('#markupSelectionTools').waitFor({ state: 'hidden' })
  await switchViews()
  await expect.poll(() => lines.count()).toBe(1)

  await switchViews()
  await page.tap('#fieldButton')
  await page.tap('#shareScreenshot')
  await viewer.toastText('截图已生成')
  expect(await lines.count()).toBe(0)
  await page.locator('.issue-item', { hasText: '未保存' }).getByText('查看').tap()
  await viewer.toastText('已恢复该现场问题')
  expect(await lines.count()).toBe(1)
  expect(viewer.problems).toEqual([])
})

test('a tap on a measurement selects it at once in any of the four views, and all show the text that it is given', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await page.tap('#outputButton')
  await page.tap('#outputMeasureTab')
  await page.tap('[data-drawing-tool="distance"]')
  await page.tap('#chooseAreaAnnotation')
  await viewer.tap(onPanel)
  await viewer.tap({ x: 260, y: 540 })
  await page.tap('#finishDrawingTool')
  await page.tap('#viewButton')
  await page.tap('#quadViewButton')

  const front = (await page.locator('[data-quad-input="front"]').boundingBox())!
  const labels = page.locator('#quadViewMarkupItems .markup-text')
  await expect.poll(() => labels.count()).toBe(4)
  // All places are read in one call, so they belong to the same moment.
  const places = await labels.evaluateAll((found) =>
    found.map((label) => {
      const { left, top, width, height } = label.getBoundingClientRect()
      return { x: left + width / 2, y: top + height / 2 }
    }),
  )
  // Takes the label left of the front view's right edge and below its top edge.
  await viewer.tap(places.find(({ x, y }) => x < front.x + front.width && y > front.y)!)
  await viewer.toastText('已选中测量标注')
  await page.tap('#editSelectedMarkup')
  await write(viewer, '已复核')
  await expect.poll(() => labels.allTextContents()).toEqual(['已复核', '已复核', '已复核', '已复核'])
  expect(viewer.problems).toEqual([])
})
