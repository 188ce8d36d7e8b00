import { afterAll, beforeAll, expect, test } from 'vitest'
import { facadeFile } from '../support/fixtures.ts'
import { type Phone, type Point, startPhone, type Viewer } from '../support/page_driver.ts'

let phone: Phone
let viewer: Viewer
beforeAll(async () => {
  phone = await startPhone()
  viewer = await phone.openViewer()
  await viewer.openModel((await facadeFile({ panels: 12, layers: 3 })).path)
})
afterAll(() => phone.close())

/** The same numbers at every run, so that a failure can be played again. */
function createRandom(seed: number) {
  let state = seed
  return () => {
    state = (state * 1103515245 + 12345) % 2147483648
    return state / 2147483648
  }
}

const canvasPicture = () => viewer.page.locator('#canvas').screenshot()

/** Brings the model back into the view, whatever the gestures did to the camera. */
async function showWholeModel() {
  await viewer.page.tap('#viewButton')
  await viewer.page.tap('#viewMenu [data-view="front"]')
}

test('after hundreds of odd gestures a tap still selects and a drag still moves the view', async () => {
  const random = createRandom(20261223)
  const place = (): Point => ({ x: 20 + random() * 370, y: 120 + random() * 620 })
  const near = ({ x, y }: Point): Point => ({ x: x + random() * 16 - 8, y: y + random() * 16 - 8 })

  for (let round = 0; round < 300; round++) {
    const start = place()
    const kind = Math.floor(random() * 7)
    if (kind === 0) await viewer.tap(start)
    else if (kind === 1) await viewer.drag([{ from: start, to: place() }], 2)
    else if (kind === 2) await viewer.drag([{ from: start, to: near(start) }], 1)
    else if (kind === 3) {
      await viewer.drag([
        { from: start, to: place() },
        { from: place(), to: place() },
      ])
    } else if (kind === 4) {
      // A palm: five fingers down, the system takes them away.
      await viewer.touch('touchStart', [start, place(), place(), place(), place()])
      await viewer.touch('touchCancel', [])
    } else if (kind === 5) {
      // The second finger comes later and stays when the first has gone.
      const second = { ...place(), id: 1 }
      await viewer.touch('touchStart', [start])
      await viewer.touch('touchStart', [start, second])
      await viewer.touch('touchMove', [near(start), { ...place(), id: 1 }])
      await viewer.touch('touchMove', [second])
      await viewer.touch('touchEnd', [])
    } else {
      // The window loses the focus in the middle of a drag.
      await viewer.touch('touchStart', [start])
      await viewer.touch('touchMove', [place()])
      await viewer.page.evaluate(() => window.dispatchEvent(new Event('blur')))
      await viewer.touch('touchEnd', [])
    }
  }
  await new Promise((settled) => setTimeout(settled, 1200))

  await showWholeModel()
  await viewer.tap({ x: 20, y: 200 })
  await viewer.page.locator('#objectInfo.hidden').waitFor({ state: 'attached' })
  await viewer.tap({ x: 185, y: 480 })
  await expect.poll(() => viewer.page.textContent('#objectInfo')).toMatch(/GB-\d+/)

  const before = await canvasPicture()
  await viewer.drag([{ from: { x: 200, y: 460 }, to: { x: 260, y: 520 } }])
  await expect.poll(async () => before.equals(await canvasPicture())).toBe(false)
  expect(viewer.problems).toEqual([])
})
