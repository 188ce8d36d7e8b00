import { afterAll, beforeAll, expect, test } from 'vitest'
import { facadeFile } from '../support/fixtures.ts'
import { type Phone, type Point, startPhone, type Viewer } from '../support/page_driver.ts'

let phone: Phone
beforeAll(async () => {
  phone = await startPhone()
})
afterAll(() => phone.close())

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
  const viewer = await phone.openViewer()
  const { page } = viewer
  await viewer.openModel((await facadeFile({ panels: 12, layers: 3 })).path)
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
