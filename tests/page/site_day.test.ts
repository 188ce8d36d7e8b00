import { beforeAll, expect, test } from 'vitest'
import { company } from '../support/company.ts'
import { facadeFile } from '../support/fixtures.ts'
import { hostCalls, sendHostEvent } from '../support/host_stand_in.ts'
import { SETTLED_HOST, type Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()
let facade: Buffer
beforeAll(async () => {
  facade = Buffer.from((await facadeFile({ panels: 20_000, layers: 20 })).bytes)
})

/**
 * This answer is an object as JSON text, while sharePng below answers with a bare true.
 */
const accepted = { answer: JSON.stringify({ ok: true }) }
const host = {
  ...SETTLED_HOST,
  commitIncomingRecentFile: accepted,
  sharePng: { answer: true },
}

/** A file that a chat app hands over. */
async function receiveFacade({ page, toastText }: Viewer) {
  await sendHostEvent(page, 'tavik-open-3dm', { url: './incoming/facade', name: '3号楼幕墙.3dm' })
  await toastText(`已打开：0 个曲面对象，${20000 + company} 个网格对象`)
}

interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** The picture that was shared last: its title, its size, and how many pixels of a mark's orange a box of it has. */
async function readSharedPicture({ page }: Viewer, box: Box) {
  // The last sharePng call counts, and its arguments are the picture as a data URL and the title.
  // At least one such call must have been recorded, so the test polls for it first.
  const [dataUrl, title] = (await hostCalls(page)).findLast(({ method }) => method === 'sharePng')!.args
  const picture = await page.evaluate(
    async ([src, { x, y, width, height }]) => {
      const image = Object.assign(new Image(), { src })
      await image.decode()
      const size = { width: image.width, height: image.height }
      const pen = Object.assign(document.createElement('canvas'), size).getContext('2d')!
      pen.drawImage(image, 0, 0)
      const { data } = pen.getImageData(x, y, width, height)
      let orange = 0
      for (let at = 0; at < data.length; at += 4) {
        const [red, green, blue] = data.subarray(at, at + 3) as unknown as [number, number, number]
        // Each pixel takes four bytes. It counts with red from 246, green from 98 to 116 and blue
        // from 35 to 53, so (255, 107, 44) is orange and (240, 107, 44) is not.
        if (red > 245 && Math.abs(green - 107) < 10 && Math.abs(blue - 44) < 10) orange++
      }
      return { width: size.width, orange }
    },
    [String(dataUrl), box] as const,
  )
  return { title, ...picture }
}

test('from a file out of a chat to a shared picture of the gap beside a panel, and back to it the next day', async () => {
  const viewer = await phone.openViewer({ host })
  const { page } = viewer
  // The route has to stand before the event makes the page fetch the file. It outlives the reload,
  // so the second delivery is served from the same bytes.
  await page.route('**/incoming/facade', (route) => route.fulfill({ body: facade }))
  await receiveFacade(viewer)

  await page.tap('#fieldButton')
  await page.fill('#boardSearch', 'GB-312')
  await page.tap('#searchBoard')
  await page.locator('.search-result').first().tap()
  await expect.poll(() => page.textContent('#selectedDetails strong')).toBe('GB-312')
  await page.tap('#closeField')

  // The panel's upper corner, far from the middle of a wall that is seen from the side.
  await page.tap('[data-action="zoom-window"]')
  await viewer.drag([{ from: { x: 250, y: 298 }, to: { x: 271, y: 324 } }])
  await page.tap('#outputButton')
  await page.tap('#outputMeasureTab')
  await page.tap('[data-drawing-tool="distance"]')
  await page.tap('#chooseAreaAnnotation')
  // Both taps snap to vertices, as the toasts confirm, so the distance comes out as exactly 20 mm
  // although a finger is less precise.
  await viewer.tap({ x: 182, y: 456 })
  await viewer.toastText('起点已锁定（顶点）')
  await viewer.tap({ x: 182, y: 420 })
  await viewer.toastText('终点已锁定（顶点）')
  await page.tap('#finishDrawingTool')
  // A locator is looked up anew at each use, so this one also finds the restored marks after the
  // reload.
  const labels = page.locator('#markupItems .markup-text:not(.markup-text-hit)')
  expect(await labels.allTextContents()).toEqual(['距离 20 mm'])

  await page.tap('#fieldButton')
  await page.tap('#addArrow')
  await viewer.drag([{ from: { x: 60, y: 650 }, to: { x: 170, y: 480 } }])
  await viewer.toastText('箭头已添加')
  await page.tap('#fieldButton')
  await page.tap('#addText')
  await page.tap('#chooseMarkupAnchorModel')
  await viewer.tap({ x: 60, y: 720 })
  await page.fill('#markupTextInput', '缝隙偏小，请复核')
  await page.tap('#confirmMarkupText')
  await viewer.toastText('文字已添加')

  await page.tap('#fieldButton')
  await page.fill('#issueNote', '右侧缝隙只有 20')
  await page.tap('#shareScreenshot')
  const isShared = async () => (await hostCalls(page)).some(({ method }) => method === 'sharePng')
  await expect.poll(isShared).toBe(true)
  // The picture begins below the top bar, 52 px down the page.
  const arrow = await readSharedPicture(viewer, { x: 60, y: 428, width: 110, height: 170 })
  // The arrow ran from (60, 650) to (170, 480) on the page. Less 52, that is y 428 to 598 in the
  // picture, just the box that was searched. A width of 412 means one picture pixel for each page
  // pixel.
  expect(arrow).toMatchObject({ title: '3号楼幕墙.3dm · GB-312', width: 412 })
  expect(arrow.orange).toBeGreaterThan(300)
  const text = await readSharedPicture(viewer, { x: 78, y: 635, width: 100, height: 20 })
  expect(text.orange).toBeGreaterThan(100)

  await page.tap('#saveIssue')
  await viewer.toastText('现场问题已保存在本机')

  await page.reload()
  await receiveFacade(viewer)
  await page.tap('#fieldButton')
  await page.locator('.issue-item').getByText('查看').tap()
  await viewer.toastText('已恢复该现场问题的定位和标记')
  expect(await page.textContent('#objectInfoTitle')).toBe('GB-312')
  expect(await labels.allTextContents()).toEqual(['距离 20 mm', '缝隙偏小，请复核'])
  expect(viewer.problems).toEqual([])
})
