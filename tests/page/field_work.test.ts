/*
 * Plays through the work on site: finding panels, filtering, noting issues, taking pictures and
 * renumbering texts. Models are generated for the tests, and most are opened through `phone`; one
 * test hands the file over with a host event instead, to see whether issues find their model
 * again. What the page draws is judged from canvas pixels, and what it passes to the host from the
 * recorded calls. Where something must not happen, a test first waits for the page to settle or
 * pauses, since an immediate check would pass before the mistake could show.
 */
import { basename } from 'node:path'
import { expect, test } from 'vitest'
import { facadeFile, modelFile } from '../support/fixtures.ts'
import { hostCalls, sendHostEvent, setHostAnswer } from '../support/host_stand_in.ts'
import { settledMiddle, type Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

/** Twelve panels, four on each floor. */
const facade = () => facadeFile({ panels: 12, layers: 3 })
const openFacade = () => phone.openModel(facade())

async function searchFor({ page }: Viewer, text: string) {
  await page.tap('#fieldButton')
  await page.fill('#boardSearch', text)
  await page.tap('#searchBoard')
}

/** The colour in the middle of the canvas, where a framed object stands. */
function middleColor({ page }: Viewer): Promise<number[]> {
  return page.evaluate(() => {
    const canvas = document.getElementById('canvas') as HTMLCanvasElement
    const pen = Object.assign(document.createElement('canvas'), { width: 1, height: 1 }).getContext('2d')!
    // Copies one pixel from the centre into a 2D canvas of 1 by 1, as a WebGL canvas offers no
    // `getImageData` of its own. The result is red, green, blue and alpha, each from 0 to 255.
    pen.drawImage(canvas, canvas.width / 2, canvas.height / 2, 1, 1, 0, 0, 1, 1)
    return [...pen.getImageData(0, 0, 1, 1).data]
  })
}

test('a panel is found by its number, marked, and stands free above the panel with its facts', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await searchFor(viewer, 'gb-1')
  const results = page.locator('.search-result')
  // Number and floor run together in these texts: `GB-11F` is GB-1 on floor 1F, and `GB-103F` is
  // GB-10 on floor 3F. Typing `gb-1` in small letters finds each number that begins with it, which
  // among twelve panels gives four.
  expect(await results.allTextContents()).toEqual([
    'GB-11F 面板',
    'GB-103F 面板',
    'GB-113F 面板',
    'GB-123F 面板',
  ])
  // Several hits are only listed. Nothing is selected until one of them is tapped.
  expect(await page.textContent('#selectedDetails')).toBe('请点击模型，或输入板号定位')

  await results.first().tap()
  await expect.poll(() => page.textContent('#selectedDetails strong')).toBe('GB-1')
  // The next one of the list is within reach.
  await page.waitForTimeout(500)
  // The second result is tapped by its coordinates, because a tap through the locator would scroll
  // it into view first and hide that it was out of reach.
  const next = (await results.nth(1).boundingBox())!
  await viewer.tap({ x: next.x + next.width / 2, y: next.y + next.height / 2 })
  await expect.poll(() => page.textContent('#selectedDetails strong')).toBe('GB-10')
  const middle = (await page.locator('#canvas').boundingBox())!
  // The panel's top edge must end up more than 100 pixels below the centre of the canvas. With a
  // canvas 800 high that starts at 0, that means below 500. It is polled because the panel may
  // still be moving.
  await expect
    .poll(async () => (await page.locator('#fieldPanel').boundingBox())!.y)
    .toBeGreaterThan(middle.y + middle.height / 2 + 100)
  // The panel itself is grey.
  const [red, , blue] = await middleColor(viewer)
  expect(red! - blue!).toBeGreaterThan(40)

  // A single hit is shown at once; the panel is back for the typing.
  await page.fill('#boardSearch', 'GB-7')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.textContent('#selectedDetails strong')).toBe('GB-7')

  // The next search begins at the top, and typing replaces this one.
  await page.tap('#closeField')
  await page.tap('#fieldButton')
  expect(await page.evaluate(() => document.querySelector('#fieldPanel .panel-body')!.scrollTop)).toBe(0)
  await page.tap('#boardSearch')
  // If the tap did not select the old text, typing would add to it and the field would not read
  // just `GB-9`.
  await page.keyboard.type('GB-9')
  expect(await page.inputValue('#boardSearch')).toBe('GB-9')
  expect(viewer.problems).toEqual([])
})

test('a double tap on a search result selects that panel, though the next ones come up under the finger', async () => {
  const viewer = await phone.openModel(facadeFile({ panels: 400, layers: 10 }))
  const { page } = viewer
  await searchFor(viewer, 'GB-12')
  const result = page.locator('.search-result', { hasText: 'GB-124' })
  // The finger's place is taken before the first tap. When the list moves afterwards, the second
  // tap lands on whatever has come up there.
  await viewer.doubleTap(await settledMiddle(result))
  await page.waitForTimeout(500)
  expect(await page.textContent('#selectedDetails strong')).toBe('GB-124')
})

test('on a phone on its side the panel that was found stays in sight beside the layers', async () => {
  const wall = facadeFile({ panels: 60, layers: 1 })
  const viewer = await phone.openModel(wall, { viewport: { width: 640, height: 360 } })
  const { page } = viewer
  /** So much of the selection's orange is not covered by the layers. */
  const selectedPixels = () =>
    page.evaluate(() => {
      const canvas = document.getElementById('canvas') as HTMLCanvasElement
      const panel = document.querySelector('#layersPanel.open')
      // Only the part to the left of the open layers is copied, so orange pixels beneath them are
      // not counted.
      const width = panel ? panel.getBoundingClientRect().left : canvas.width
      const copy = Object.assign(document.createElement('canvas'), { width, height: canvas.height })
      const pen = copy.getContext('2d')!
      pen.drawImage(canvas, 0, 0)
      const { data } = pen.getImageData(0, 0, copy.width, copy.height)
      // The data holds four values for each pixel, so every fourth one is a red and the next is
      // its green. A pixel of 200, 120, 40 differs by 80 and counts; a grey one does not.
      return data.filter((red, at) => at % 4 === 0 && red - data[at + 1]! > 30).length
    })
  // Zero before the search proves that nothing else in the picture passes for the selection's
  // colour.
  expect(await selectedPixels()).toBe(0)
  await searchFor(viewer, 'GB-30')
  await page.tap('#closeField')
  await viewer.settledShare()
  const found = await selectedPixels()
  expect(found).toBeGreaterThan(1000)
  await page.tap('#layersButton')
  // Only the wait matters here, not the returned share: the pixels are counted once the view has
  // come to rest.
  await viewer.settledShare()
  // At least four fifths of the marked pixels must remain beside the layers. Once they close, the
  // count has to return exactly to `found`.
  expect(await selectedPixels()).toBeGreaterThan(0.8 * found)
  await page.tap('#closeLayers')
  await expect.poll(selectedPixels).toBe(found)
  expect(viewer.problems).toEqual([])
})

test('filters leave one floor', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  // The share of the whole model, which the later steps compare with to tell whether anything is
  // hidden.
  const all = await viewer.drawnShare()
  await page.tap('#fieldButton')
  await page.fill('#floorFilter', '2f')
  await page.keyboard.press('Enter')
  await viewer.toastText('筛选完成：4 个对象可见')
  // The panel makes room for what is left.
  expect((await page.locator('#fieldPanel').boundingBox())!.y).toBeGreaterThan(600)
  // Four panels of twelve are about a third of the drawing, so 0.7 is a generous limit.
  await expect.poll(viewer.drawnShare).toBeLessThan(0.7 * all)
  await page.tap('#clearFilters')
  await expect.poll(viewer.drawnShare).toBeCloseTo(all, 2)
  await page.fill('#floorFilter', '20f')
  await page.tap('#applyFilters')
  await viewer.toastText('没有可见对象符合这些关键词')
  // Here the picture should not change. `settledShare` is used because a poll would succeed at
  // once, before a wrong filter had time to act.
  expect(await viewer.settledShare()).toBeCloseTo(all, 2)

  // What is only typed hides nothing, also when a layer is switched off and on.
  await page.fill('#floorFilter', '2f')
  await page.tap('#closeField')
  await page.tap('#layersButton')
  // Two taps switch the first layer off and on, which makes the page work out again what is
  // visible.
  for (let time = 0; time < 2; time++) await page.locator('.layer-visible').first().tap()
  await page.tap('#closeLayers')
  expect(await viewer.settledShare()).toBeCloseTo(all, 2)

  // A panel that is found but doesn't show would look like an empty view: the filter gives way.
  await page.tap('#fieldButton')
  // The typed `2f` takes effect only now. GB-12 is on the third floor, so finding it requires the
  // filter to go.
  await page.tap('#applyFilters')
  await page.fill('#boardSearch', 'GB-12')
  await page.tap('#searchBoard')
  await viewer.toastText('已清除筛选')
  expect(await page.inputValue('#floorFilter')).toBe('')
  // So does the component that was shown alone.
  await page.tap('#hideOthers')
  await page.fill('#boardSearch', 'GB-11')
  await page.tap('#searchBoard')
  await viewer.toastText('已取消隔离')
  // A filter without a match leaves the selection, too.
  await page.fill('#floorFilter', '20f')
  await page.tap('#applyFilters')
  await viewer.toastText('没有可见对象符合这些关键词')
  expect(await page.textContent('#selectedDetails strong')).toBe('GB-11')
  expect(viewer.problems).toEqual([])
})

/** The same file as another app hands it over: nobody says when it was changed. */
async function receiveFacade({ page, toastText }: Viewer) {
  const { path, bytes } = await facade()
  // The file must be in place before the event, since its address ends in this same key, `facade`.
  phone.site.hostFiles.set('facade', { body: bytes })
  await sendHostEvent(page, 'tavik-open-3dm', { url: './host/facade', name: basename(path) })
  await toastText('已打开：')
  // The overlay counts as loaded when it carries the class `hidden`. Waiting for `attached` is
  // needed, because the default waits for a visible element, which a hidden overlay never becomes.
  await page.locator('#loading.hidden').waitFor({ state: 'attached' })
}

test('an issue comes back with its panel, arrow and view when the file comes out of a chat, and stays deleted', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await searchFor(viewer, 'GB-7')
  await page.tap('#addArrow')
  await viewer.drag([{ from: { x: 100, y: 300 }, to: { x: 200, y: 400 } }])
  await viewer.toastText('箭头已添加')
  await page.tap('#fieldButton')
  // The tags are part of the note. If the page took them for markup, the text read back later
  // would lack `<b>` and the comparison would fail.
  await page.fill('#issueNote', '折边 <b>方向</b>')
  await page.tap('#saveIssue')
  await viewer.toastText('现场问题已保存在本机')
  // Kept from before the reload, to show later that the issue brings back the same view and not
  // only the same selection.
  const seen = await middleColor(viewer)

  // The reload clears the page's memory, so the issue can come back only from what was stored.
  await page.reload()
  await receiveFacade(viewer)
  // The arrow belongs to the issue and must not appear until that issue is shown.
  expect(await page.locator('#markupItems .markup-line').count()).toBe(0)
  await page.tap('#fieldButton')
  // A locator searches anew on each use, so this one also serves after the next reload.
  const issue = page.locator('.issue-item')
  expect(await issue.locator('strong').textContent()).toBe('GB-7')
  expect(await issue.locator('> :last-child').textContent()).toContain(' · 折边 <b>方向</b>')
  await issue.getByText('查看').tap()
  await viewer.toastText('已恢复该现场问题的定位和标记')
  expect(await page.locator('#markupItems .markup-line').count()).toBe(1)
  expect(await page.textContent('#objectInfoTitle')).toBe('GB-7')
  await expect.poll(() => middleColor(viewer)).toEqual(seen)

  await page.tap('#fieldButton')
  expect(await page.inputValue('#issueNote')).toBe('折边 <b>方向</b>')
  await issue.getByText('删除').tap()
  await page.getByText('确认删除').tap()
  await page.reload()
  // This time the file is opened in the usual way, which also shows that the deletion holds for
  // both ways of opening it.
  await viewer.openModel((await facade()).path)
  expect(await issue.count()).toBe(0)
  expect(viewer.problems).toEqual([])
})

test('a double tap saves one issue, also while the page is too busy to hear the second tap in time', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await page.tap('#fieldButton')
  await page.fill('#issueNote', '漏水')
  // The first click blocks the page for 1500 ms, so the second tap comes in while the first save
  // is still held up.
  await viewer.keepBusy('click', 1500, { once: true })
  await viewer.doubleTap(await settledMiddle(page.locator('#saveIssue')))
  await page.locator('.issue-item').first().waitFor()
  // A second issue could arrive after the first, so the count is read only after a pause.
  await page.waitForTimeout(500)
  expect(await page.locator('.issue-item').count()).toBe(1)
  await viewer.close()
})

test('a double tap on 删除 only asks, and one on the answer deletes that issue alone, whatever comes up under the finger', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await page.tap('#fieldButton')
  for (const [index, note] of ['漏水', '缺角'].entries()) {
    await page.fill('#issueNote', note)
    await page.tap('#saveIssue')
    // Waiting for the count keeps the two saves apart, so the second cannot be taken for part of a
    // double tap.
    await expect.poll(() => page.locator('.issue-item').count()).toBe(index + 1)
  }
  const remove = page.locator('.issue-item').first().getByText('删除')
  const confirm = page.locator('.button[data-answer="yes"]')
  await remove.tap()
  // Until the question stands still.
  await confirm.tap({ trial: true })
  // The place of the confirming button is noted, and the question is then answered with no. The
  // list is scrolled next, until a delete button stands at that very place.
  const { x, y, width, height } = (await confirm.boundingBox())!
  await page.locator('.button[data-answer="no"]').tap()
  // Until it takes taps again.
  await remove.tap({ trial: true })
  await remove.evaluate((button, top) => {
    // Scrolling by the difference moves the button to the wanted height. A button at 500 with a
    // target of 420 adds 80 to the scroll position, and the content moves up by 80.
    button.closest('.panel-body')!.scrollTop += button.getBoundingClientRect().top - top
  }, y)
  const box = (await remove.boundingBox())!
  const finger = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
  // Guards the setup: unless the finger lies within both buttons, the double taps below would
  // prove nothing.
  expect(finger.x > x && finger.x < x + width && finger.y > y && finger.y < y + height).toBe(true)
  // The first tap opens the question and the second falls where the confirming button appears.
  // That one must not count, so the question has to be still open on the next line.
  await viewer.doubleTap(finger)
  await confirm.tap({ trial: true })
  // The next issue comes up under the finger, too.
  await viewer.doubleTap(finger)
  await expect.poll(() => page.locator('.issue-item').count()).toBe(1)
  await page.waitForTimeout(500)
  // The first tap of the last pair confirmed, and the second fell on the next issue. One issue
  // left and no open question show that it was ignored.
  expect(await confirm.count()).toBe(0)
  expect(viewer.problems).toEqual([])
})

test('a plan stays that plan through a snapshot, an issue and the start of a tool', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  const choose = async (command: string) => {
    await page.tap('#viewButton')
    await page.tap(`#viewMenu ${command}`)
  }
  const picture = async () => {
    // Pictures are compared as whole data URLs, where a single different pixel is enough to fail,
    // so the view has to be at rest first.
    await viewer.settledShare()
    return page.evaluate(() => (document.getElementById('canvas') as HTMLCanvasElement).toDataURL())
  }
  await choose('[data-view="front"]')
  // Shifting the view sets it apart from the plain front view. A restore that only turned to the
  // front would not give this picture.
  await viewer.drag([{ from: { x: 200, y: 500 }, to: { x: 260, y: 560 } }])
  const plan = await picture()
  await choose('#saveViewSessionButton')
  await viewer.toastText('已保存')

  // The view is turned away before each restore, as otherwise a restore that did nothing would
  // pass.
  await choose('[data-view="iso"]')
  await choose('#restoreViewSessionButton')
  await page.tap('.view-session-actions button')
  await viewer.toastText('已恢复“')
  expect(await picture()).toBe(plan)
  await page.tap('#fieldButton')
  await page.tap('#saveIssue')
  await page.tap('#closeField')

  await choose('[data-view="iso"]')
  await page.tap('#fieldButton')
  await page.locator('.issue-item').getByText('查看').tap()
  await viewer.toastText('已恢复该现场问题')
  expect(await picture()).toBe(plan)

  await page.tap('#outputButton')
  await page.tap('#outputMeasureTab')
  await page.tap('[data-drawing-tool="distance"]')
  await page.tap('#chooseAreaAnnotation')
  expect(await picture()).toBe(plan)
  // A drag of 40 pixels to the right must change the view, and the same drag back must give
  // exactly the old picture.
  await viewer.drag([{ from: { x: 200, y: 500 }, to: { x: 240, y: 500 } }])
  expect(await picture()).not.toBe(plan)
  await viewer.drag([{ from: { x: 240, y: 500 }, to: { x: 200, y: 500 } }])
  expect(await picture()).toBe(plan)
  expect(viewer.problems).toEqual([])
})

test('an issue that storage refuses is kept for this viewing, and so is its note', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await page.evaluate(() => {
    // Replaced only after the model is open, so opening it still works with normal storage. From
    // here on each `setItem` call throws.
    Storage.prototype.setItem = () => {
      throw new Error('full')
    }
  })
  await page.tap('#fieldButton')
  await page.fill('#issueNote', '漏水')
  await page.tap('#saveIssue')
  await viewer.toastText('本机存储空间不足，现场问题仅保留在本次查看')
  expect(await page.locator('.issue-item').allTextContents()).toEqual([
    expect.stringMatching(/未保存.*漏水$/),
  ])
  expect(await page.inputValue('#issueNote')).toBe('漏水')
})

async function openScreenshotPanel({ page }: Viewer) {
  await page.tap('#outputButton')
  await page.tap('#screenshotButton')
}

/** The pictures that reached the app's album, by their titles. */
async function savedPictures({ page }: Viewer) {
  // Refused pictures are included as well, because the calls are recorded whatever the answer was.
  // The order is that of the calls.
  const calls = (await hostCalls(page)).filter(({ method }) => method === 'savePng')
  return calls.map(({ args: [dataUrl, title] }) => ({ dataUrl: String(dataUrl), title }))
}

/** Size of a picture, and the share of its pixels that differ from another one. */
function comparePictures({ page }: Viewer, one: string, other: string) {
  return page.evaluate(
    async (sources) => {
      const pictures = await Promise.all(
        sources.map(async (src) => {
          const image = Object.assign(new Image(), { src })
          // Size and pixels are available only once the image is decoded.
          await image.decode()
          const { width, height } = image
          const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
          pen.drawImage(image, 0, 0)
          return { width, height, pixels: pen.getImageData(0, 0, width, height).data }
        }),
      )
      const [{ width, height, pixels }, { pixels: others }] = pictures as [
        (typeof pictures)[0],
        (typeof pictures)[0],
      ]
      // Counts single colour values, four to a pixel, and lets differences of up to 8 pass. One
      // pixel in a hundred that differs in red alone gives 0.0025. Both pictures should have the
      // same size, as values are paired by their position.
      const different = pixels.filter((value, index) => Math.abs(value - others[index]!) > 8).length
      return { width, height, different: different / pixels.length }
    },
    [one, other],
  )
}

test('the site screenshot reaches the album, or the user reads why not', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await searchFor(viewer, 'GB-7')
  await page.tap('#closeField')
  await openScreenshotPanel(viewer)
  await setHostAnswer(page, 'savePng', { answer: '{"ok":false,"message":"相册已满"}' })
  await page.tap('#saveScreenshotButton')
  await viewer.toastText('截图保存失败：相册已满')
  // With no answer the page cannot know whether the picture was stored, so the message says only
  // that it was handed over.
  await setHostAnswer(page, 'savePng', { answer: undefined })
  await page.tap('#saveScreenshotButton')
  await viewer.toastText('截图已提交到系统相册')

  // The failed attempt is the first of the two calls, so both pictures can be compared.
  const [refused, saved] = await savedPictures(viewer)
  expect(saved!.title).toMatch(/^facade-12-.*\.3dm · GB-7$/)
  const canvas = await page.evaluate(() => document.getElementById('canvas')!.clientHeight)
  const compared = await comparePictures(viewer, refused!.dataUrl, saved!.dataUrl)
  // Below the canvas comes a strip of 18 percent of its height, but at least 148. A canvas of 700
  // gets 148 and makes 848; one of 900 gets 162 and makes 1062.
  expect(compared).toMatchObject({ width: 412, height: Math.floor(canvas + Math.max(148, 0.18 * canvas)) })
})

/** Panels without names, each with a text dot in front of it. */
function labelledPanels() {
  return modelFile('labelled-panels', (core, document) => {
    document.layers().addLayer('面板', { r: 120, g: 140, b: 160, a: 255 })
    for (let index = 0; index < 4; index++) {
      const x = index * 1220
      const panel = new core.Mesh()
      for (const [dx, z] of [
        [0, 0],
        [1200, 0],
        [1200, 3000],
        [0, 3000],
      ])
        panel.vertices().add(x + dx!, 0, z)
      // The face names its corners by the order in which they were added, going round the edge.
      panel.faces().addQuadFace(0, 1, 2, 3)
      document.objects().addMesh(panel, null)
      // Each dot sits in the middle of its panel, 600 along a width of 1200 and 1500 up a height
      // of 3000, and 50 in front so that the panel does not cover it.
      document.objects().addTextDot(`4F-${index + 1}`, [x + 600, -50, 1500], null)
    }
  })
}

/** A panel with a text dot, and with a polyline and points all over it, to be cut by any seam. */
function markedPanel() {
  return modelFile('marked-panel', (core, document) => {
    const panel = new core.Mesh()
    for (const [x, z] of [
      [0, 0],
      [3000, 0],
      [3000, 3000],
      [0, 3000],
    ] as const)
      panel.vertices().add(x, 0, z)
    panel.faces().addQuadFace(0, 1, 2, 3)
    document.objects().addMesh(panel, null)
    document.objects().addTextDot('4F-1', [1500, -50, 1500], null)
    const line = new core.Polyline(40)
    // The line zigzags between heights 100 and 2900 while it moves 75 to the side with each step,
    // ending at 2925. It lies 1 in front of the panel.
    for (let step = 0; step < 40; step++) line.add(step * 75, -1, step % 2 ? 2900 : 100)
    document.objects().addPolyline(line, null)
    // A grid of 20 by 20 points, 150 apart. Step 45 is column 5 in row 2, at 750 across and 300
    // up.
    for (let step = 0; step < 400; step++)
      document.objects().addPoint([(step % 20) * 150, -1, Math.floor(step / 20) * 150])
  })
}

test('a capture is the same picture whether it is drawn in one piece or in many', async () => {
  const viewer = await phone.openModel(markedPanel())
  const { page } = viewer
  await setHostAnswer(page, 'savePng', { answer: true })
  const capture = async () => {
    await openScreenshotPanel(viewer)
    await page.tap('#openHighResolutionScreenshotButton')
    await page.getByText('透视图 · 静态预览').waitFor()
    await page.selectOption('#quadCapturePreset', '1080')
    await page.tap('#quadCaptureSave')
    await viewer.toastText('高清PNG已保存：515×1080')
  }
  await capture()
  const screen = await middleColor(viewer)
  await page.evaluate(() => {
    const { prototype } = WebGL2RenderingContext
    const { getParameter, MAX_TEXTURE_SIZE } = prototype
    // Reports a texture limit of 200, which is too small for a picture of 515 by 1080 in one
    // piece. Other questions go on to the original method with the right context, so the rest of
    // the drawing still works.
    prototype.getParameter = function (name) {
      return name === MAX_TEXTURE_SIZE ? 200 : getParameter.call(this, name)
    }
  })
  await capture()
  const [whole, inPieces] = await savedPictures(viewer)
  expect(whole!.title).toMatch(/ · 现场问题 · 透视图高清截取$/)
  const { different } = await comparePictures(viewer, whole!.dataUrl, inPieces!.dataUrl)
  expect(different).toBeLessThan(0.001)
  // Capturing in pieces must leave the view on the screen as it was.
  expect(await middleColor(viewer)).toEqual(screen)

  await openScreenshotPanel(viewer)
  await page.tap('#openHighResolutionScreenshotButton')
  // The phone is turned while the capture is open, so its result has to be worked out again for
  // the new shape.
  await page.setViewportSize({ width: 915, height: 412 })
  // Else the sides of the turned view are cut off.
  await page.locator('#quadCaptureResult', { hasText: '最终：2000 × ' }).waitFor()
  expect(viewer.problems).toEqual([])
})

test('texts are renumbered together and taken back in one step; the panel beside a text is found by it', async () => {
  const viewer = await phone.openModel(labelledPanels())
  const { page } = viewer
  await page.tap('#fieldButton')
  await page.tap('#textFindReplaceButton')
  await page.fill('#textFindInput', '4f')
  // Also the first text is framed above a dialog that has made room, though the keyboard has not left it yet.
  await page.locator('#textFindReplaceDialog.tavik-keyboard-safe-dialog').waitFor()
  // Click and measurement share one call into the page, so nothing can move the dialog between
  // them.
  const top = await page.evaluate(() => {
    document.getElementById('textFindNextButton')!.click()
    return document.querySelector('#textFindReplaceDialog > .dialog-card')!.getBoundingClientRect().top
  })
  expect(top).toBeGreaterThan(600)
  const status = page.locator('#textFindReplaceStatus')
  await expect.poll(() => status.textContent()).toBe('已定位：4F-1')
  await page.tap('#textFindNextButton')
  await expect.poll(() => status.textContent()).toBe('已定位：4F-2')

  const questions: string[] = []
  // Registered before the replacement, because Playwright dismisses dialogs that nobody listens
  // for, and the replacement would then be refused. The messages are kept to prove that exactly
  // one question was asked.
  page.on('dialog', (dialog) => {
    questions.push(dialog.message())
    void dialog.accept()
  })
  await page.fill('#textReplaceInput', '5F')
  await page.tap('#textReplaceAllButton')
  await expect.poll(() => status.textContent()).toContain('已完成 4 处会话内替换。')
  expect(questions).toEqual([expect.stringContaining('将修改 4 处文字，涉及 4 个对象。')])
  await page.tap('#closeTextFindReplaceButton')
  await page.fill('#boardSearch', '5f-3')
  await page.tap('#searchBoard')
  expect(await page.locator('.search-result').allTextContents()).toEqual([
    expect.stringContaining('5F-3（附近板块）'),
  ])

  await page.tap('#textFindReplaceButton')
  // One tap must bring back all four texts, although the dialog was closed and a search was made
  // in between.
  await page.tap('#textFindUndoButton')
  await expect.poll(() => status.textContent()).toContain('已撤销 4 个文字对象的上次替换。')
  expect(await page.locator('.text-find-result strong').allTextContents()).toEqual([
    '4F-1',
    '4F-2',
    '4F-3',
    '4F-4',
  ])
  expect(viewer.problems).toEqual([])
})
