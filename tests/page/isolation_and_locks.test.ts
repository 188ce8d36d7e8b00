/*
 * Taps a panel of a generated facade and checks what the selection tools do to it and to the
 * panels around it. The share of the canvas that is drawn serves as the measure: it is taken once
 * before a tool is used and compared afterwards. The steps build on each other, since the same
 * lock button acts on the selection if there is one and otherwise waits for a tap.
 */
import { expect, test } from 'vitest'
import { facadeFile } from '../support/fixtures.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

const middle = { x: 206, y: 460 }
const beside = { x: 20, y: 300 }

test('a tapped panel is shown alone, locked, and unlocked again', async () => {
  const viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
  const { page } = viewer
  const everything = await viewer.drawnShare()
  const useSelectMenu = async (button: string) => {
    // The menu may still be open from the step before, so its button is tapped only when the menu
    // is not visible.
    if (!(await page.isVisible('#selectMenu'))) await page.tap('#selectButton')
    await page.tap(button)
  }
  const card = page.locator('#objectInfo:not(.hidden)')

  await viewer.tap(middle)
  await card.waitFor()
  const panel = await page.textContent('#objectInfo')
  await useSelectMenu('#isolateSelectionTool')
  // One panel of twelve is left, so the share must fall well below a quarter.
  await expect.poll(viewer.drawnShare).toBeLessThan(everything / 4)
  await useSelectMenu('#cancelIsolationTool')
  await viewer.toastText('已取消隔离')
  await expect.poll(viewer.drawnShare).toBeCloseTo(everything, 2)

  await useSelectMenu('#toggleSelectionLockTool')
  await viewer.toastText('当前构件已锁定')
  // The first tap closes the menu, the second one clears the selection.
  await viewer.tap(beside)
  await viewer.tap(beside)
  await page.locator('#objectInfo.hidden').waitFor({ state: 'attached' })

  // Nothing is selected now, so the button asks for an object to unlock.
  await useSelectMenu('#toggleSelectionLockTool')
  await page.getByText('轻点物件解锁').waitFor()
  await viewer.tap(middle)
  await viewer.toastText('该物件已解锁')
  await viewer.tap(middle)
  await card.waitFor()
  expect(await page.textContent('#objectInfo')).toBe(panel)
  expect(viewer.problems).toEqual([])
})

test('in a view that draws lines only, the other panels grow pale and do not vanish', async () => {
  const viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
  const { page } = viewer
  await viewer.tap(middle)
  await page.tap('#viewButton')
  await page.tap('#quadViewButton')
  const title = (await page.locator('[data-quad-view="front"] .quad-view-title').boundingBox())!
  await viewer.doubleTap({ x: title.x + 30, y: title.y + 20 })
  await viewer.toastText('前视图已放大')
  const before = await viewer.settledShare()
  await page.tap('#fieldButton')
  await page.tap('#ghostOthers')
  await viewer.toastText('其他构件已半透明')
  // If the other eleven panels vanished, the share would fall far below 80 percent.
  expect(await viewer.settledShare()).toBeGreaterThan(0.8 * before)
  expect(viewer.problems).toEqual([])
})
