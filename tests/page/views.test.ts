/*
 * Tests how the view moves and is framed: double taps, the room left by the bars, the four views,
 * snapshots and the turntable. Views are set through the view menu and moved by touch. Since the
 * picture itself is what counts, two helpers copy the canvas and measure where something other
 * than background is drawn, and tests compare such measurements from before and after a gesture.
 * Exact comparisons need a view at rest, so they come after settledShare. After each test
 * viewer.problems must be empty.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { facadeFile } from '../support/fixtures.ts'
import type { Point, Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()
let viewer: Viewer
const facade = () => facadeFile({ panels: 12, layers: 3 })

beforeEach(async () => {
  viewer = await phone.openModel(facade())
})
afterEach(() => expect(viewer.problems).toEqual([]))

async function choose(command: string) {
  await viewer.page.tap('#viewButton')
  await viewer.page.tap(`#viewMenu ${command}`)
}

/** How far down the page something is drawn, at any height where it is not background. */
function lowestDrawn() {
  return viewer.page.evaluate(() => {
    const source = document.getElementById('canvas') as HTMLCanvasElement
    const { width, height } = source
    const copy = Object.assign(document.createElement('canvas'), { width, height })
    const pen = copy.getContext('2d')!
    pen.drawImage(source, 0, 0)
    const pixels = new Uint32Array(pen.getImageData(0, 0, width, height).data.buffer)
    // Pixels lie row by row from the top, so the last one that differs from the background is in
    // the lowest drawn row. The top left pixel is taken as background, so nothing may be drawn
    // there.
    const lowest = pixels.findLastIndex((pixel) => pixel !== pixels[0])
    // Dividing by the width turns the index into a row: in a canvas 412 wide, index 206412 is row
    // 501. If nothing is drawn the index is -1, which gives one pixel above the canvas.
    return source.getBoundingClientRect().top + Math.floor(lowest / width)
  })
}

/** The share of a part of the canvas that is not background, and where the middle of it lies. */
function pictureIn({ x, y, width, height }: { x: number; y: number; width: number; height: number }) {
  return viewer.page.evaluate(
    ([left, top, partWidth, partHeight]) => {
      const source = document.getElementById('canvas') as HTMLCanvasElement
      const place = source.getBoundingClientRect()
      const copy = Object.assign(document.createElement('canvas'), { width: partWidth, height: partHeight })
      const pen = copy.getContext('2d')!
      // The canvas is drawn at its size on the page and shifted so that the wanted part starts at
      // (0, 0). The results are therefore in page pixels whatever the canvas resolution, and the
      // rest falls outside the copy.
      pen.drawImage(source, place.left - left!, place.top - top!, place.width, place.height)
      const pixels = new Uint32Array(pen.getImageData(0, 0, partWidth!, partHeight!).data.buffer)
      // The first pixel of the part defines the background, so a part has to be chosen with its
      // top left corner free of the model.
      const background = pixels[0]
      let [count, across, down] = [0, 0, 0]
      pixels.forEach((pixel, index) => {
        if (pixel === background) return
        count += 1
        across += index % partWidth!
        down += Math.floor(index / partWidth!)
      })
      // x and y are the averages of the drawn columns and rows, counted from the corner of the
      // part and not of the page. With nothing drawn the share is 0 and both averages are NaN.
      return { share: count / pixels.length, x: across / count, y: down / count }
    },
    [x, y, width, height],
  )
}

const wholeView = { x: 0, y: 130, width: 412, height: 640 }

test('a double tap shows everything; on a selected panel it fills the view with the panel', async () => {
  await choose('[data-view="front"]')
  await expect.poll(async () => (await pictureIn(wholeView)).share).toBeGreaterThan(0.7)
  // The fingers go from about 28 px apart to about 466 px, which enlarges the view some sixteen
  // times and pushes most of the façade out of it. Only then does showing everything have
  // something to do.
  await viewer.drag([
    { from: { x: 190, y: 400 }, to: { x: 150, y: 300 } },
    { from: { x: 210, y: 420 }, to: { x: 390, y: 700 } },
  ])
  await viewer.doubleTap({ x: 200, y: 450 })
  // The short text fits the toasts of both outcomes, so a double tap that does the wrong thing
  // fails on the full text and not on a timeout.
  expect(await viewer.toastText('当前视窗')).toBe('当前视窗已显示全部模型')

  await viewer.tap({ x: 150, y: 450 })
  await viewer.page.locator('#objectInfo:not(.hidden)').waitFor()
  const panel = await viewer.page.textContent('#objectInfoTitle')
  // Without a pause the tap that selected the panel could be joined with the double tap that
  // follows.
  await viewer.page.waitForTimeout(400)
  await viewer.doubleTap({ x: 300, y: 650 })
  expect(await viewer.toastText('当前视窗已对焦')).toBe('当前视窗已对焦当前选择')
  expect(await viewer.page.textContent('#objectInfoTitle')).toBe(panel)
  // This makes sure that the title compared above was really that of a panel.
  expect(panel).toMatch(/^GB-\d+$/)
})

test.each([
  { width: 412, height: 915 },
  { width: 915, height: 412 },
])('the foot of the façade stands above toolbar and card on a page of $width × $height', async (size) => {
  await viewer.page.setViewportSize(size)
  await choose('[data-view="front"]')
  await viewer.settledShare()
  const foot = await lowestDrawn()
  // The middle of the page is the seam between the second and third of four columns. Going 20 px
  // to the right lands in the third, GB-3, and 4 px above the foot is still on the panel.
  const middle = { x: size.width / 2 + 20, y: foot - 4 }
  await viewer.tap(middle)
  await viewer.page.locator('#objectInfo:not(.hidden)').waitFor()
  expect(await viewer.page.textContent('#objectInfoTitle')).toBe('GB-3')
  const bars = await Promise.all(
    ['#toolbar', '#objectInfo'].map((bar) => viewer.page.locator(bar).boundingBox()),
  )
  expect(foot).toBeLessThan(Math.min(...bars.map((bar) => bar!.y)))
  // The foot must not only clear the bars but also stay low, below 549 px on the tall page and
  // 247.2 px on the wide one, so a façade that has shrunk or moved far up fails.
  expect(foot).toBeGreaterThan(0.6 * size.height)
  // With a precision of -1 the difference must be less than 5 px: the card that has opened may not
  // push the façade away.
  expect(await lowestDrawn()).toBeCloseTo(foot, -1)
})

test('the single view comes back from the four views as it was', async () => {
  await choose('[data-view="front"]')
  await viewer.drag([
    { from: { x: 190, y: 400 }, to: { x: 150, y: 300 } },
    { from: { x: 210, y: 420 }, to: { x: 260, y: 500 } },
  ])
  await viewer.settledShare()
  const before = await pictureIn(wholeView)
  await choose('#quadViewButton')
  await viewer.toastText('四视窗已打开')
  // One of the four views is moved on purpose, so that a movement carried over into the single
  // view would show in the exact comparison below.
  await viewer.drag([{ from: { x: 300, y: 200 }, to: { x: 350, y: 260 } }])
  await choose('#quadViewButton')
  await viewer.settledShare()
  expect(await pictureIn(wholeView)).toEqual(before)
  expect(await viewer.page.textContent('#singleViewTitleZh')).toBe('前视图')
})

describe('four views', () => {
  const cell = (view: string) => viewer.page.locator(`[data-quad-input="${view}"]`).boundingBox()
  /** Without the title above and the axes below. */
  const pictureOf = async (view: string) => {
    const { x, y, width, height } = (await cell(view))!
    // Of the 110 px taken from the height, 48 are above and 62 below. A cell of 206 by 300 is
    // measured over 194 by 190.
    return pictureIn({ x: x + 6, y: y + 48, width: width - 12, height: height - 110 })
  }
  const middleOf = async (view: string): Promise<Point> => {
    const { x, y, width, height } = (await cell(view))!
    return { x: x + width / 2, y: y + height / 2 }
  }
  const activeView = () => viewer.page.getAttribute('.quad-tile.active', 'data-quad-view')

  beforeEach(async () => {
    await choose('#quadViewButton')
    await viewer.toastText('四视窗已打开')
    // The toast alone does not tell that the front view is drawn. The limit is low because this
    // view shows lines, which leave most of it background.
    await expect.poll(async () => (await pictureOf('front')).share).toBeGreaterThan(0.02)
  })

  test('a finger moves the view that it is on, and no other', async () => {
    await viewer.settledShare()
    const before = { front: await pictureOf('front'), right: await pictureOf('right') }
    const start = await middleOf('front')
    await viewer.drag([{ from: start, to: { x: start.x + 60, y: start.y } }])
    expect(await activeView()).toBe('front')
    await expect.poll(async () => (await pictureOf('front')).x - before.front.x).toBeGreaterThan(10)

    const other = await middleOf('right')
    await viewer.touch('touchStart', [{ ...start, id: 0 }])
    // Both fingers are listed again, and their ids tell which is which. The first rests on the
    // front view while the second moves 60 px up on the right one. The gesture belongs to the view
    // where it began, so the right view must not change.
    await viewer.touch('touchStart', [
      { ...start, id: 0 },
      { ...other, id: 1 },
    ])
    await viewer.touch('touchMove', [
      { ...start, id: 0 },
      { x: other.x, y: other.y - 60, id: 1 },
    ])
    await viewer.touch('touchEnd', [])
    expect(await activeView()).toBe('front')
    await viewer.settledShare()
    expect(await pictureOf('right')).toEqual(before.right)
  })

  test('after a frame has selected, one finger moves the view as before', async () => {
    const start = await middleOf('front')
    // Not so far that the façade leaves the view: selected lines are thicker, and would weigh more at its edge.
    const aside = { x: start.x + 20, y: start.y }
    // Moves the view 20 px aside, measures it there and moves it back, so that the second call
    // starts from the same place as the first. Both moves are awaited: more than 10 px away, then
    // less than 3 px from home.
    const pictureAside = async () => {
      const home = await pictureOf('front')
      await viewer.drag([{ from: start, to: aside }])
      await expect.poll(async () => (await pictureOf('front')).x - home.x).toBeGreaterThan(10)
      await viewer.settledShare()
      const picture = await pictureOf('front')
      await viewer.drag([{ from: aside, to: start }])
      await expect.poll(async () => (await pictureOf('front')).x - home.x).toBeLessThan(3)
      return picture
    }
    const before = await pictureAside()
    const { x, y, width, height } = (await cell('front'))!
    // The frame starts 8 px inside the lower right corner, on empty ground, and runs to the left,
    // so touching is enough and all 12 panels are taken. It ends 50 px down, below the title.
    await viewer.touch('touchStart', [{ x: x + width - 8, y: y + height - 8 }])
    await viewer.page.locator('#zoomWindowRect:not(.hidden)').waitFor()
    await viewer.touch('touchMove', [{ x: x + 8, y: y + 50 }])
    await viewer.touch('touchEnd', [])
    await viewer.toastText('碰到即选：已选 12 个对象')
    // The selection changes how thick the lines are but hardly their middle, so equal movement
    // gives nearly equal x. A finger that still drew a frame would already fail inside
    // pictureAside.
    expect(Math.abs((await pictureAside()).x - before.x)).toBeLessThan(3)
  })

  test('the steps of a tool stand above the views, which stay where they are from step to step', async () => {
    const { page } = viewer
    await page.tap('#outputButton')
    await page.tap('#outputMeasureTab')
    await page.tap('[data-drawing-tool="distance"]')
    await page.tap('#chooseAreaAnnotation')
    await page.locator('#drawingGuide:not(.hidden)').waitFor()
    await viewer.settledShare()
    const before = (await cell('iso'))!
    const guide = (await page.locator('#drawingGuide').boundingBox())!
    expect(before.y).toBeGreaterThanOrEqual(guide.y + guide.height)
    await viewer.tap(await middleOf('iso'))
    await page.locator('#drawingGuideStep', { hasText: '2/2' }).waitFor()
    expect(await cell('iso')).toEqual(before)
    await page.tap('#cancelDrawingTool')
    // The box of the guide was measured while it was shown. Once the tool is cancelled, the views
    // must move up into that space.
    await expect.poll(async () => (await cell('iso'))!.y).toBeLessThan(guide.y + guide.height)
  })

  test('linked views follow', async () => {
    await choose('#quadViewLinkToggle')
    await viewer.toastText('联动视窗已开启')
    await viewer.settledShare()
    const before = await pictureOf('right')
    const start = await middleOf('front')
    // The drag goes up because front and right both show height, so a linked right view has to
    // move in y as well.
    await viewer.drag([{ from: start, to: { x: start.x, y: start.y - 50 } }])
    await expect.poll(async () => Math.abs((await pictureOf('right')).y - before.y)).toBeGreaterThan(10)
  })

  test('two taps on a title enlarge its view, and the single view goes on from there', async () => {
    const { x, y } = (await viewer.page.locator('[data-quad-view="front"] .quad-view-title').boundingBox())!
    await viewer.doubleTap({ x: x + 30, y: y + 20 })
    await viewer.toastText('前视图已放大')
    expect(await viewer.page.isVisible('#quadViewOverlay')).toBe(false)
    expect(await viewer.page.textContent('#singleViewTitle')).toMatch(/前视图\s+Front\s+线框/)
    // The enlarged view is still drawn in lines, so the limit is far below the 0.7 that the filled
    // façade reaches in other tests.
    await expect.poll(async () => (await pictureIn(wholeView)).share).toBeGreaterThan(0.01)
    // Only that view is drawn in lines.
    await choose('[data-view="iso"]')
    expect(await viewer.page.textContent('#singleViewTitle')).toMatch(/透视图\s+Perspective\s+着色/)
  })

  test('a long press on a title opens the settings of that view only', async () => {
    const { x, y } = (await viewer.page.locator('[data-quad-view="top"] .quad-view-title').boundingBox())!
    await viewer.tap({ x: x + 30, y: y + 20 }, 800)
    await viewer.page.locator('#quadViewModePicker:not(.hidden)').waitFor()
    await viewer.page.tap('[data-quad-mode="transparent"]')
    await viewer.toastText('顶视图已设为半透明')
    const modes = await viewer.page.locator('[data-quad-mode-label]').allTextContents()
    // The top view comes first in the list and is the only one set to transparent. The other three
    // keep shaded, lines and lines.
    expect(modes).toEqual(['半透明', '着色', '线框', '线框'])
  })
})

test('a snapshot survives a restart and brings its view back', async () => {
  await choose('[data-view="front"]')
  await expect.poll(async () => (await pictureIn(wholeView)).share).toBeGreaterThan(0.7)
  const saved = await pictureIn(wholeView)
  await choose('#saveViewSessionButton')
  expect(await viewer.toastText('已保存')).toContain('1/5')

  await viewer.page.reload()
  // The reload closes the model, so it has to be opened again before its snapshot can be restored.
  await viewer.openModel((await facade()).path)
  await choose('#restoreViewSessionButton')
  await viewer.page.locator('.view-session-thumbnail img').waitFor()
  await viewer.page.tap('.view-session-actions button')
  await viewer.toastText('已恢复')
  // A precision of 1 allows a difference of less than 0.05 in the share, so the view must be
  // framed alike but not equal to the pixel.
  await expect.poll(async () => (await pictureIn(wholeView)).share).toBeCloseTo(saved.share, 1)
})

test('the turntable turns the view until it is stopped', async () => {
  await choose('#orbitButton')
  await viewer.page.tap('#toggleAutoOrbit')
  await viewer.toastText('旋转盘已开始')
  const picture = () => viewer.page.locator('#canvas').screenshot()
  const before = await picture()
  await expect.poll(async () => before.equals(await picture())).toBe(false)
  const status = () => viewer.page.textContent('#autoOrbitStatus')
  await viewer.page.tap('#toggleAutoOrbit')
  expect(await status()).toBe('已暂停')
  // A rectangle is drawn on a view that stands still.
  await viewer.page.tap('#toggleAutoOrbit')
  await viewer.page.tap('[data-action="zoom-window"]')
  await viewer.drag([{ from: { x: 150, y: 300 }, to: { x: 260, y: 420 } }])
  // The turntable was started again just before, so only the zoom window can have paused it this
  // time. The status is polled because no tap on its own button precedes it.
  await expect.poll(status).toBe('已暂停')
})
