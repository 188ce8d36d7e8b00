import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { facadeFile } from '../support/fixtures.ts'
import type { Point, Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

const panel = { x: 185, y: 480 }
const nothing = { x: 20, y: 250 }

/** Colours along a short line across the canvas, as one text. */
function colorsFrom({ page }: Viewer, { x, y }: Point, length = 1): Promise<string> {
  return page.evaluate(
    ([left, top, width]) => {
      const source = document.getElementById('canvas') as HTMLCanvasElement
      const copy = Object.assign(document.createElement('canvas'), { width, height: 1 })
      const context = copy.getContext('2d')!
      const offset = source.getBoundingClientRect().top
      context.drawImage(source, left, top - offset, width, 1, 0, 0, width, 1)
      return Array.from(context.getImageData(0, 0, width, 1).data).join()
    },
    [x, y, length] as const,
  )
}

test('panels of one colour have edges between them, until they are switched off', async () => {
  const viewer = await phone.openViewer({
    storage: { 'tavik-display-settings-v5': JSON.stringify({ modelEdgeColor: '#000000' }) },
  })
  const { page } = viewer
  await viewer.openModel((await facadeFile({ panels: 12, layers: 3 })).path)
  const across = () => colorsFrom(viewer, { x: 120, y: 470 }, 160)
  const countColors = async () => new Set((await across()).match(/\d+,\d+,\d+,255/g)).size
  const withEdges = await countColors()
  await page.locator('#modelEdgesEnabled').evaluate((box: HTMLInputElement) => box.click())
  await expect.poll(countColors).toBeLessThan(withEdges)
  expect(viewer.problems).toEqual([])
  await viewer.close()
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
  for (let layer = 0; layer < 3; layer++) await bulbs.nth(layer).click()
  await expect.poll(color).toBe(background)
  for (let layer = 0; layer < 3; layer++) await bulbs.nth(layer).click()
  await expect.poll(color).toBe(plain)

  // Phones take the graphics card away from a page in the background.
  await page.evaluate(async () => {
    const canvas = document.getElementById('canvas') as HTMLCanvasElement
    const card = canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!
    card.loseContext()
    await new Promise((lost) => setTimeout(lost, 300))
    card.restoreContext()
  })
  await expect.poll(color).toBe(plain)
  expect(viewer.problems).toEqual([])
  await viewer.close()
})

/** Counts the calls to the graphics card, which draws nothing else than the model's view. */
function countDrawing(page: Page) {
  return page.addInitScript(() => {
    const card = WebGL2RenderingContext.prototype
    const counted = Object.assign(window, { drawCalls: 0 })
    for (const name of ['drawElements', 'drawArrays', 'drawElementsInstanced'] as const) {
      const draw = card[name] as (...values: unknown[]) => void
      Object.assign(card, {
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
  await expect.poll(drawCalls).toBeGreaterThan(before)

  await page.tap('#viewButton')
  await page.tap('#sectionPreviewButton')
  await page.tap('[data-section-plane-orientation="vertical-y"]')
  await viewer.tap({ x: 100, y: 350 })
  await viewer.tap({ x: 300, y: 600 })
  await viewer.toastText('剖切面已建立')
  expect(await callsAtRest()).toBe(0)
  expect(viewer.problems).toEqual([])
  await viewer.close()
})
