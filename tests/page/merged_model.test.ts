/*
 * Checks the drawn picture itself, by colours read from the canvas and by counting the calls to
 * the graphics card. The colour tests take a sample of a place, change something and wait until
 * the sample differs or is back to what it was. The counting tests install their counter through
 * the prepare option when the viewer is opened, then compare its value before and after a still
 * period or a single frame.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { facadeFile, modelFile } from '../support/fixtures.ts'
import type { Point, Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

const panel = { x: 185, y: 480 }
/**
 * Background beside the model: a tap here clears the selection, and its colour is what should
 * remain where a panel is hidden.
 */
const nothing = { x: 20, y: 250 }

/** Colours along a short line across the canvas, as one text. */
function colorsFrom({ page }: Viewer, { x, y }: Point, length = 1): Promise<string> {
  // Copies a strip one pixel high into a canvas of its own and returns its red, green, blue and
  // alpha values joined by commas, so a single pixel gives four numbers. As text, two samples can
  // be compared with toBe.
  return page.evaluate(
    ([left, top, width]) => {
      const source = document.getElementById('canvas') as HTMLCanvasElement
      const copy = Object.assign(document.createElement('canvas'), { width, height: 1 })
      const context = copy.getContext('2d')!
      // The positions are those of the page; the canvas begins further down, so its top is taken
      // off.
      const offset = source.getBoundingClientRect().top
      context.drawImage(source, left, top - offset, width, 1, 0, 0, width, 1)
      return Array.from(context.getImageData(0, 0, width, 1).data).join()
    },
    [x, y, length] as const,
  )
}

test('panels of one colour have edges between them, until they are switched off', async () => {
  // The setting is stored when the viewer is opened, so the model is drawn with black edges from
  // the start.
  const viewer = await phone.openViewer({
    storage: { 'tavik-display-settings-v5': JSON.stringify({ modelEdgeColor: '#000000' }) },
  })
  const { page } = viewer
  await viewer.openModel((await facadeFile({ panels: 12, layers: 3 })).path)
  // From x 120 to 280, wide enough to cross from one panel to the next, so that an edge lies in
  // the strip.
  const across = () => colorsFrom(viewer, { x: 120, y: 470 }, 160)
  // The smallest of all the values. Alpha can stay among them, since 255 is the highest value and
  // never lowers the result.
  const darkest = async () => Math.min(...(await across()).split(',').map(Number))
  // Edges are drawn a little later than the panels.
  await expect.poll(darkest).toBeLessThan(50)
  // The click is made inside the page, so the settings need not be open.
  await page.locator('#modelEdgesEnabled').evaluate((box: HTMLInputElement) => box.click())
  // Above 60 and not merely above 50, so the two states can't be confused by a slight change of
  // colour.
  await expect.poll(darkest).toBeGreaterThan(60)
  expect(viewer.problems).toEqual([])
})

test('selecting, un-selecting and hiding a panel among many shows at once', async () => {
  const viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
  const { page } = viewer
  const color = () => colorsFrom(viewer, panel)
  const plain = await color()

  await viewer.tap(panel)
  await page.locator('#objectInfo:not(.hidden)').waitFor()
  await expect.poll(color).not.toBe(plain)
  await viewer.tap(nothing)
  await expect.poll(color).toBe(plain)

  const background = await colorsFrom(viewer, nothing)
  await page.tap('#layersButton')
  const bulbs = page.locator('#layerList .layer-visible')
  // The panels are spread over three layers, and all three are switched off to be sure that the
  // one looked at is hidden.
  for (let layer = 0; layer < 3; layer++) await bulbs.nth(layer).click()
  await expect.poll(color).toBe(background)
  for (let layer = 0; layer < 3; layer++) await bulbs.nth(layer).click()
  // The model had made room for the panel.
  await page.tap('#closeLayers')
  await expect.poll(color).toBe(plain)

  // After the graphics are lost, the same panel has to be drawn again in the same colour.
  await viewer.loseGraphics()
  await expect.poll(color).toBe(plain)
  expect(viewer.problems).toEqual([])
})

/** Counts the calls to the graphics card, which draws nothing else than the model's view. */
function countDrawing(page: Page) {
  // The script runs before those of the page, so no call is missed.
  return page.addInitScript(() => {
    const card = WebGL2RenderingContext.prototype
    const counted = Object.assign(window, { drawCalls: 0 })
    for (const name of ['drawElements', 'drawArrays', 'drawElementsInstanced'] as const) {
      const draw = card[name] as (...values: unknown[]) => void
      Object.assign(card, {
        // Written as a method and not as an arrow function, because it needs the context on which
        // it is called as its own "this" and hands it on to the real drawing function.
        [name](...values: unknown[]) {
          counted.drawCalls++
          draw.apply(this, values)
        },
      })
    }
  })
}

test('a still view is not drawn again, whatever is open and while a tool waits for a tap', async () => {
  const viewer = await phone.openViewer({ prepare: countDrawing })
  const { page } = viewer
  await viewer.openModel((await facadeFile({ panels: 12, layers: 3 })).path)
  const drawCalls = () => page.evaluate(() => (window as unknown as { drawCalls: number }).drawCalls)
  // Waits until the picture has settled, then gives the number of calls made during the next 300
  // ms. Zero means that nothing was drawn again.
  const callsAtRest = async () => {
    await viewer.settledShare()
    const before = await drawCalls()
    await page.waitForTimeout(300)
    return (await drawCalls()) - before
  }
  await page.tap('#viewButton')
  await page.tap('[data-view="front"]')
  await viewer.tap(panel)
  await page.locator('#objectInfo:not(.hidden)').waitFor()
  expect(await callsAtRest()).toBe(0)

  await page.tap('#outputButton')
  await page.tap('#outputMeasureTab')
  await page.tap('[data-drawing-tool="distance"]')
  await page.tap('#chooseAreaAnnotation')
  expect(await callsAtRest()).toBe(0)
  await viewer.tap(panel)
  await viewer.toastText('起点已锁定')
  expect(await callsAtRest()).toBe(0)
  const before = await drawCalls()
  await viewer.drag([{ from: { x: 100, y: 650 }, to: { x: 100, y: 700 } }])
  // A counter that had stopped working would pass the checks for zero; the drag shows that it
  // still counts.
  await expect.poll(drawCalls).toBeGreaterThan(before)

  await page.tap('#viewButton')
  await page.tap('#sectionPreviewButton')
  await page.tap('[data-section-plane-orientation="vertical-y"]')
  // Two taps set the section, after which the view has to come to rest again.
  await viewer.tap({ x: 100, y: 350 })
  await viewer.tap({ x: 300, y: 600 })
  await viewer.toastText('剖切面已建立')
  expect(await callsAtRest()).toBe(0)
  expect(viewer.problems).toEqual([])
})

/** Text dots in a square on the ground, and a slab below it. */
function sitePlan(side: number) {
  return modelFile(
    'site-plan',
    (core, document) => {
      const slab = new core.Mesh()
      const end = side * 1000
      for (const [x, y] of [
        [0, 0],
        [end, 0],
        [end, end],
        [0, end],
      ] as const)
        slab.vertices().add(x, y, -100)
      // The corners were added in order round the square, so 0, 1, 2, 3 is its outline.
      slab.faces().addQuadFace(0, 1, 2, 3)
      document.objects().addMesh(slab, null)
      for (let index = 0; index < side * side; index++) {
        // Each dot stands in the middle of its own square of 1000. With a side of 11, index 60
        // gives column 5 and row 5, so "桩 61" is at 5500, 5500, the exact centre of the slab.
        const place = [((index % side) + 0.5) * 1000, (Math.floor(index / side) + 0.5) * 1000, 0]
        document.objects().addTextDot(`桩 ${index + 1}`, place, null)
      }
    },
    { side },
  )
}

test('a hundred texts take a few calls, and one that is tapped, replaced or hidden changes at once', async () => {
  const viewer = await phone.openViewer({ prepare: countDrawing })
  const { page } = viewer
  await viewer.openModel((await sitePlan(11)).path)
  await page.tap('#viewButton')
  await page.tap('[data-view="top"]')
  await viewer.settledShare()
  // Sets the counter to zero and reads it after one animation frame.
  const frameCalls = () =>
    page.evaluate(async () => {
      const counted = window as unknown as { drawCalls: number }
      counted.drawCalls = 0
      await new Promise(requestAnimationFrame)
      return counted.drawCalls
    })
  const most: number[] = []
  // The frames are counted while the finger is moving, because a still view makes no calls.
  await Promise.all([
    viewer.drag([{ from: { x: 100, y: 650 }, to: { x: 130, y: 690 } }], 12),
    (async () => {
      for (let frame = 0; frame < 12; frame++) most.push(await frameCalls())
    })(),
  ])
  expect(Math.max(...most)).toBeGreaterThan(0)
  // 121 texts with fewer than 12 calls in any counted frame: they can't be drawn one by one.
  expect(Math.max(...most)).toBeLessThan(12)

  await page.tap('#viewButton')
  // Choosing the view again undoes the shift of the drag and brings the middle text back under the
  // sample.
  await page.tap('[data-view="top"]')
  await viewer.settledShare()
  const middle = { x: 206, y: 480 }
  const picture = () => colorsFrom(viewer, { x: middle.x - 10, y: middle.y }, 20)
  const plain = await picture()
  await viewer.tap(middle)
  await expect.poll(() => page.textContent('#objectInfo')).toContain('桩 61')
  await expect.poll(picture).not.toBe(plain)
  const selected = await picture()

  await page.tap('#fieldButton')
  await page.tap('#textFindReplaceButton')
  await page.fill('#textFindInput', '桩 61')
  await page.fill('#textReplaceInput', '已改')
  // Has to be in place before the button is tapped: Playwright dismisses a dialog that nobody
  // listens for, which would cancel the replacing.
  page.on('dialog', (dialog) => dialog.accept())
  await page.tap('#textReplaceAllButton')
  await page.locator('#textFindReplaceStatus', { hasText: '已完成 1 处' }).waitFor()
  await page.tap('#closeTextFindReplaceButton')
  await page.tap('#closeField')
  await expect.poll(picture).not.toBe(selected)

  await page.tap('#selectButton')
  await page.tap('#hideSelectionTool')
  await viewer.toastText('已隐藏当前构件')
  await page.tap('#selectButton')
  // Counts the different opaque colours in the strip. One colour means that the text has gone and
  // only the slab behind it is left.
  const colorCount = async () => new Set((await picture()).match(/\d+,\d+,\d+,255/g)).size
  await expect.poll(colorCount).toBe(1)
  expect(viewer.problems).toEqual([])
})
