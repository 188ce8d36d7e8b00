/*
 * Cuts two simple cubes with a section plane and reads the result from the pixels of the canvas.
 * The tests work the page through its buttons and through taps at fixed places, and small readers
 * fetch the answer: the colour at a point, the plane's own colours, the lines across the cut, the
 * width of the gap. The comparisons are with exact colours, so the constants here have to match
 * what the page draws. The last test sets workplanes on the same cubes.
 */
import { expect, test } from 'vitest'
import { modelFile } from '../support/fixtures.ts'
import { hostCalls, setHostAnswer } from '../support/host_stand_in.ts'
import type { Point, Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

/** Two cubes of 1 m with a gap of 200 mm, one to the left and one to the right of the origin. */
function cubesFile() {
  return modelFile('two-cubes', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    for (const left of [-1100, 100]) {
      const cube = new core.Mesh()
      // The lower ring gets vertex numbers 0 to 3 and the upper one 4 to 7; the faces below rely
      // on that order.
      for (const z of [0, 1000]) {
        for (const [x, y] of [
          [0, 0],
          [1000, 0],
          [1000, 1000],
          [0, 1000],
        ] as const)
          cube.vertices().add(left + x, y, z)
      }
      // Each face runs counter-clockwise as seen from outside, so its normal points outwards: 0,
      // 3, 2, 1 looks down and 4, 5, 6, 7 looks up.
      const faces = [
        [0, 3, 2, 1],
        [4, 5, 6, 7],
        [0, 1, 5, 4],
        [1, 2, 6, 5],
        [2, 3, 7, 6],
        [3, 0, 4, 7],
      ] as const
      for (const [a, b, c, d] of faces) cube.faces().addQuadFace(a, b, c, d)
      document.objects().addMesh(cube, null)
    }
  })
}

async function openCubes(): Promise<Viewer> {
  const viewer = await phone.openModel(cubesFile())
  await showFrom(viewer, 'front')
  return viewer
}

async function showFrom({ page }: Viewer, side: 'front' | 'top' | 'iso') {
  await page.tap('#viewButton')
  await page.tap(`[data-view="${side}"]`)
}

async function openSection({ page }: Viewer) {
  await page.tap('#viewButton')
  await page.tap('#sectionPreviewButton')
}

/** A new plane, by two corners. */
async function drawSection(
  viewer: Viewer,
  orientation: 'horizontal' | 'vertical-x',
  corners: readonly [Point, Point],
) {
  await openSection(viewer)
  await viewer.page.tap(`[data-section-plane-orientation="${orientation}"]`)
  for (const corner of corners) await viewer.tap(corner)
}

/** Red, green and blue of a place on the canvas. */
function colorAt({ page }: Viewer, { x, y }: Point): Promise<number[]> {
  return page.evaluate(
    ([x, y]) => {
      const canvas = document.getElementById('canvas') as HTMLCanvasElement
      const { left, top, width, height } = canvas.getBoundingClientRect()
      const pen = Object.assign(document.createElement('canvas'), { width: 1, height: 1 }).getContext('2d')!
      // Page coordinates become pixels of the canvas's own buffer, which may be denser: with left
      // at 0 and a buffer twice as wide as the element, x = 106 reads pixel 212.
      const [fromX, fromY] = [((x - left) * canvas.width) / width, ((y - top) * canvas.height) / height]
      pen.drawImage(canvas, fromX, fromY, 1, 1, 0, 0, 1, 1)
      return [...pen.getImageData(0, 0, 1, 1).data.slice(0, 3)]
    },
    [x, y] as const,
  )
}

const background = [141, 205, 244]
const capColor = [240, 138, 50]
/** The middle of the left cube as the fixed views show it. */
const cube = { x: 106, y: 483 }

test('draw a section plane by two corners, flip it and delete it', async () => {
  const viewer = await openCubes()
  const { page } = viewer
  await openSection(viewer)
  await page.tap('[data-section-plane-orientation="horizontal"]')
  await viewer.toastText('请在模型中指定剖切面矩形的两个对角点')
  // The first corner is tapped twice: a rectangle without size is refused, and the tool stays at
  // its second step, so the third tap completes the plane.
  await viewer.tap({ x: 60, y: 380 })
  await page.locator('#drawingGuideStep', { hasText: '2/2' }).waitFor()
  await viewer.tap({ x: 60, y: 380 })
  await viewer.toastText('矩形太小，请重新指定第2个角点')
  await viewer.tap({ x: 350, y: 540 })
  await viewer.toastText('剖切面已建立')
  // A level cut meets the four side faces of a cube, each made of two triangles: that is 8
  // segments, and 16 for both cubes.
  expect(await page.textContent('#sectionClippingStatus')).toBe(
    '剖切 01 · 全部物件 · 已封闭 2 处 · 边缘 16 段',
  )
  // The panels of the plane and of its gizmo take turns.
  await page.tap('#closeSectionClipping')
  expect(await page.isVisible('#transformPanel')).toBe(true)
  await openSection(viewer)
  await page.tap('#sectionClippingShowPlane')
  await page.tap('#closeSectionClipping')
  await showFrom(viewer, 'top')
  await expect.poll(() => colorAt(viewer, cube)).toEqual(capColor)
  // Eighty neighbouring pixels, from x = 106 down to 27, are compared one by one, so more than the
  // fill at the middle has to come back after the graphics are lost.
  const fromMiddleOutwards = () =>
    Promise.all(Array.from({ length: 80 }, (_, step) => colorAt(viewer, { x: cube.x - step, y: cube.y })))
  const withOutline = await fromMiddleOutwards()
  await viewer.loseGraphics()
  await expect.poll(fromMiddleOutwards).toEqual(withOutline)

  // The plane is the selection, and lets go of the delete button like an object.
  const deleteLabel = () => page.textContent('#deleteSelectedObjectsLabel')
  expect(await deleteLabel()).toBe('删除剖切面')
  await viewer.tap({ x: 30, y: 780 })
  await expect.poll(deleteLabel).toBe('删除选物')

  // The lower half is kept, so that the cut faces who looks down at it. A view shows that half in its middle.
  await showFrom(viewer, 'front')
  // A cube is about 164 pixels high here, so the kept half reaches some 41 pixels above and below
  // the middle. Sixty pixels either way lie on the background.
  const cutAway = { x: cube.x, y: cube.y - 60 }
  await expect.poll(() => colorAt(viewer, cutAway)).toEqual(background)
  expect(await colorAt(viewer, cube)).not.toEqual(background)
  expect(await colorAt(viewer, { x: cube.x, y: cube.y + 60 })).toEqual(background)
  // What is cut away cannot be selected.
  await viewer.tap(cutAway)
  await viewer.tap(cube)
  await page.locator('#objectInfo:not(.hidden)').waitFor()

  await openSection(viewer)
  await page.tap('#sectionClippingFlip')
  await page.tap('#closeSectionClipping')
  // The panel has moved the view up a little.
  const lowerHalf = { x: cube.x, y: cube.y - 25 }
  // Without a new fit the cut stays about 41 pixels above the middle: the place at 25 is below it
  // and now cut away, the one at 60 is above it and now kept.
  await expect.poll(() => colorAt(viewer, lowerHalf)).toEqual(background)
  expect(await colorAt(viewer, cutAway)).not.toEqual(background)

  await openSection(viewer)
  await page.tap('#sectionClippingDeleteButton')
  await viewer.toastText('已删除剖切面')
  await expect.poll(() => colorAt(viewer, lowerHalf)).not.toEqual(background)
  expect(await colorAt(viewer, cutAway)).not.toEqual(background)
  expect(viewer.problems).toEqual([])
})

/** What the handles and the frame of the section plane are drawn in: nothing else in the picture is. */
const planeColors = [
  [240, 53, 47],
  [31, 184, 74],
  [47, 118, 255],
  [255, 122, 26],
]

/** Where the canvas shows the plane and its handles: how much of it lies under something, and the tip of the blue arrow. */
async function findPlane({ page }: Viewer) {
  // The first callback runs before its frame is painted, the second one a frame later, so the
  // picture read next includes the changes made before.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
  return page.evaluate((colors) => {
    const source = document.getElementById('canvas') as HTMLCanvasElement
    const { left, top, width, height } = source.getBoundingClientRect()
    // Drawn at the size of the element, so one pixel read is one unit of the page and the tip can
    // be handed to taps and drags.
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
    context.drawImage(source, 0, 0, width, height)
    const { data } = context.getImageData(0, 0, width, height)
    const found = { seen: 0, covered: 0, tip: { x: 0, y: Number.POSITIVE_INFINITY } }
    for (let at = 0; at < data.length; at += 4) {
      const color = colors.find((parts) => parts.every((value, part) => value === data[at + part]))
      if (!color) continue
      // Four bytes make a pixel. On a canvas 412 wide in the page's corner, at = 3316 is pixel
      // 829, which is column 5 of row 2.
      const [x, y] = [left + ((at / 4) % width), top + Math.floor(at / 4 / width)]
      const cover = document.elementFromPoint(x, y)?.closest('.panel, .toolbar, .topbar')
      found[cover ? 'covered' : 'seen'] += 1
      // Of the four colours, the blue alone has 255 as its third part. Rows come from the top, so
      // the first blue pixel stays the tip; without one, y stays infinite.
      if (color[2] === 255 && y < found.tip.y) found.tip = { x, y }
    }
    return found
  }, planeColors)
}

test.each([
  { width: 412, height: 915 },
  { width: 360, height: 640 },
  { width: 915, height: 412 },
])(
  'on $width × $height the panel leaves the new plane free, and a finger moves the cut',
  async (viewport) => {
    const viewer = await phone.openViewer({ viewport })
    const { page } = viewer
    const { width, height } = viewport
    await viewer.openModel((await cubesFile()).path)
    await drawSection(viewer, 'horizontal', [
      { x: width * 0.2, y: height * 0.4 },
      { x: width * 0.8, y: height * 0.7 },
    ])
    await viewer.toastText('剖切面已建立')
    // Here seen may be any number, 0 too, so the amount is checked after the poll.
    await expect.poll(() => findPlane(viewer)).toMatchObject({ seen: expect.any(Number), covered: 0 })
    const { seen, tip } = await findPlane(viewer)
    expect(seen).toBeGreaterThan(500)

    await page.locator('#sectionClippingStatus', { hasText: '已封闭 2 处' }).waitFor()
    // Six pixels below the tip the finger is on the arrow. It travels 144 pixels down, which takes
    // the plane out of both cubes.
    await viewer.drag([{ from: { x: tip.x, y: tip.y + 6 }, to: { x: tip.x, y: tip.y + 150 } }])
    await page.locator('#sectionClippingStatus', { hasText: '当前位置未形成闭合截面' }).waitFor()

    // An older plane, looked at from elsewhere.
    await page.tap('#closeSectionClipping')
    await showFrom(viewer, 'front')
    await openSection(viewer)
    expect(await findPlane(viewer)).toMatchObject({ covered: 0 })
    expect(viewer.problems).toEqual([])
  },
)

test('nothing is left of solids that end in the plane of the cut, on the side that is cut away', async () => {
  const viewer = await openCubes()
  const { page } = viewer
  await drawSection(viewer, 'horizontal', [
    { x: 60, y: 380 },
    { x: 350, y: 540 },
  ])
  await page.locator('#sectionClippingDone').waitFor()
  await page.tap('#sectionClippingDone')
  await showFrom(viewer, 'front')
  await viewer.settledShare()
  const { tip } = await findPlane(viewer)
  await viewer.tap({ x: tip.x, y: tip.y + 8 })
  await page.tap('#transformPrecisionNegative')
  // From the middle of cubes that stand from 0 to 1000, 500 down puts the cut at height 0, level
  // with their bottom faces. The kept side is below it, so nothing of them may remain.
  await page.fill('#transformPrecisionInput', '500')
  await page.tap('#confirmTransformPrecision')
  await viewer.toastText('沿 Z轴负向移动 500 mm')
  await openSection(viewer)
  // The plane and its handles would count as drawn: the plane is hidden here, and the tap on an
  // empty place below lets the selection go.
  await page.tap('#sectionClippingShowPlane')
  await page.tap('#sectionClippingDone')
  await viewer.tap({ x: 30, y: 780 })
  await showFrom(viewer, 'iso')
  await expect.poll(viewer.drawnShare).toBe(0)
  expect(viewer.problems).toEqual([])
})

test('a depth that makes no sense leaves the slab as deep as it was', async () => {
  const viewer = await openCubes()
  const { page } = viewer
  await drawSection(viewer, 'horizontal', [
    { x: 60, y: 380 },
    { x: 350, y: 540 },
  ])
  await viewer.toastText('剖切面已建立')
  await page.tap('#sectionClippingCustomDepth')
  const depth = page.locator('#sectionClippingDepth')
  // 250 is taken; 0 lies under the lower limit of 0.1, and 2e9 above the upper one. Leaving the
  // field is what hands the value in.
  for (const typed of ['250', '0', '2e9']) {
    await depth.fill(typed)
    await depth.blur()
  }
  await viewer.toastText('剖切深度（mm）请输入 0.1–')
  expect([await depth.inputValue(), await page.isChecked('#sectionClippingCustomDepth')]).toEqual([
    '250',
    true,
  ])
})

/**
 * How many lines cross the filled cut, down one column of the canvas or of a saved picture. Across: the place of the column, as a
 * share of the width.
 */
function linesOnCut({ page }: Viewer, across: number, picture = ''): Promise<number> {
  return page.evaluate(
    async ([across, picture, cap]) => {
      // Without a picture the live canvas is read; a saved one has to be decoded before its size
      // and pixels are known.
      const source = picture ? new Image() : (document.getElementById('canvas') as HTMLCanvasElement)
      if (source instanceof Image) await Object.assign(source, { src: picture }).decode()
      const { width, height } = source
      const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
      pen.drawImage(source, 0, 0)
      const { data } = pen.getImageData(Math.round(across * width), 0, 1, height)
      const isCap = Array.from({ length: height }, (_, row) =>
        cap.every((part, at) => data[4 * row + at] === part),
      )
      // Cut down to the rows from the first cap pixel to the last, so the surroundings do not
      // count as lines. Without a cap pixel the slice is empty and the result is 0.
      const between = isCap.slice(isCap.indexOf(true), isCap.lastIndexOf(true) + 1)
      // Counts where a break begins, not its rows: cap, line, line, cap gives 1.
      return between.filter((isFilled, row) => !isFilled && between[row - 1]).length
    },
    [across, picture, capColor] as const,
  )
}

test('a line that is drawn on the cut is seen there, and none that lies behind it: in one view, in four, and in a picture', async () => {
  const viewer = await openCubes()
  const { page } = viewer
  await setHostAnswer(page, 'savePng', { answer: true })
  await drawSection(viewer, 'vertical-x', [
    { x: 60, y: 380 },
    { x: 350, y: 540 },
  ])
  await page.locator('#sectionClippingDone').waitFor()
  await page.tap('#sectionClippingShowPlane')
  await page.tap('#sectionClippingDone')
  await showFrom(viewer, 'front')
  await viewer.tap({ x: 30, y: 780 })
  await expect.poll(() => colorAt(viewer, cube)).toEqual(capColor)
  expect(await linesOnCut(viewer, 0.25)).toBe(0)

  await page.tap('#outputButton')
  await page.tap('#outputModelTab')
  await page.tap('[data-drawing-tool="line-segment"]')
  // A level line from x = 50 to 160, so that the column at a quarter of the width, 103 on a canvas
  // 412 wide, crosses it.
  await viewer.tap({ x: 50, y: 460 })
  await viewer.tap({ x: 160, y: 460 })
  await page.locator('#drawingGuide', { hasText: '已创建 1 个' }).waitFor()
  await page.tap('#finishDrawingTool')
  await expect.poll(() => linesOnCut(viewer, 0.25)).toBe(1)

  await page.tap('#outputButton')
  await page.tap('#outputMarkupTab')
  await page.tap('#screenshotButton')
  await page.tap('#openHighResolutionScreenshotButton')
  await page.tap('#quadCaptureSave')
  const savedPicture = async () =>
    (await hostCalls(page)).find(({ method }) => method === 'savePng')?.args[0] as string | undefined
  await expect.poll(savedPicture, { timeout: 60_000 }).toBeDefined()
  expect(await linesOnCut(viewer, 0.25, await savedPicture())).toBe(1)

  await page.tap('#viewButton')
  await page.tap('#quadViewButton')
  // With two views side by side, a quarter of the left one is an eighth of the canvas.
  await expect.poll(() => linesOnCut(viewer, 0.125)).toBe(1)
  expect(viewer.problems).toEqual([])
})

/** How wide the gap between the cubes is on the screen: so many pixels in most rows that show both of them. */
function gapWidth({ page }: Viewer): Promise<number> {
  return page.evaluate((background) => {
    const source = document.getElementById('canvas') as HTMLCanvasElement
    const { width, height } = source.getBoundingClientRect()
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
    context.drawImage(source, 0, 0, width, height)
    const { data } = context.getImageData(0, 0, width, height)
    const counts = new Map<number, number>()
    for (let row = 0; row < height; row++) {
      const isGap = (x: number) =>
        x >= 0 && x < width && background.every((part, at) => data[4 * (row * width + x) + at] === part)
      // Both walks start at the middle column, so the gap has to lie there. A row with another
      // colour at the middle leaves left and right equal and is not counted; one that is
      // background throughout runs off both sides and is not counted either.
      let [left, right] = [width / 2, width / 2]
      while (isGap(left)) left--
      while (isGap(right)) right++
      if (right > left && left >= 0 && right < width)
        counts.set(right - left, (counts.get(right - left) ?? 0) + 1)
    }
    // Takes the width found in the largest number of rows, so a few rows with something else in
    // the gap do not matter; when no row was counted the result is 0.
    return [...counts].reduce((most, one) => (one[1] > most[1] ? one : most), [0, 0])[0]!
  }, background)
}

test('who looks at a detail goes on seeing it beside the panel of the plane, and as before when it closes', async () => {
  const viewer = await openCubes()
  const { page } = viewer
  await drawSection(viewer, 'horizontal', [
    { x: 60, y: 380 },
    { x: 140, y: 540 },
  ])
  await page.locator('#sectionClippingDone').waitFor()
  await page.tap('#sectionClippingDone')
  await showFrom(viewer, 'front')
  const framed = await gapWidth(viewer)
  // Two fingers spread from 80 to 200 pixels apart, 2.5 times, around x = 206. The gap stays in
  // the middle, where gapWidth starts.
  await viewer.drag([
    { from: { x: 166, y: 483 }, to: { x: 106, y: 483 } },
    { from: { x: 246, y: 483 }, to: { x: 306, y: 483 } },
  ])
  await viewer.settledShare()
  const zoomed = await gapWidth(viewer)
  expect(zoomed).toBeGreaterThan(1.5 * framed)
  const picture = () =>
    page.evaluate(() => (document.getElementById('canvas') as HTMLCanvasElement).toDataURL())
  const before = await picture()

  await openSection(viewer)
  await viewer.settledShare()
  // An equal gap means the zoom is untouched. The picture must differ all the same, or the
  // comparison after closing would also pass on a canvas that had stood still.
  expect(await gapWidth(viewer)).toBe(zoomed)
  expect(await picture()).not.toBe(before)
  await page.tap('#sectionClippingDone')
  await expect.poll(async () => (await picture()) === before).toBe(true)
  expect(viewer.problems).toEqual([])
})

test('a workplane from a tapped face, and from three corners', async () => {
  const viewer = await openCubes()
  const { page } = viewer
  await page.tap('#viewButton')
  await page.tap('#workplaneObjectPreviewButton')
  await viewer.tap({ x: 206, y: 200 })
  await viewer.toastText('请轻点一个可读取方向的模型表面')
  const withoutGrid = await viewer.settledShare()
  await viewer.tap({ x: cube.x, y: cube.y - 40 })
  await viewer.toastText('工作平面已贴合所选物件表面')
  expect(await page.textContent('#workplaneStatus')).toBe('当前：物件平面')
  expect(await viewer.settledShare()).toBeGreaterThan(1.05 * withoutGrid)

  await page.tap('#viewButton')
  await page.tap('#workplaneThreePointPreviewButton')
  // Lower left, lower right and upper left corner of the left cube in the front view: 164 pixels
  // across for its 1000 mm.
  const corners = [
    { x: 24, y: 565 },
    { x: 188, y: 565 },
    { x: 24, y: 402 },
  ] as const
  await viewer.tap(corners[0])
  await viewer.toastText('第 1 点已锁定（顶点）')
  // The first corner again gives no direction, so it is refused and the tool still waits for its
  // second point.
  await viewer.tap(corners[0])
  await viewer.toastText('定位点重合')
  await viewer.tap(corners[1])
  await viewer.toastText('第 2 点已锁定（顶点）')
  // Held to see where the point snaps to.
  await viewer.tap(corners[2], 800)
  await viewer.toastText('三点工作平面已设定')
  expect(await page.textContent('#workplaneStatus')).toBe('当前：三点平面')
  expect(viewer.problems).toEqual([])
})
