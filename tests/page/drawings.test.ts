import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { practiceModels } from '../support/fixtures.ts'
import { type Phone, startPhone } from '../support/page_driver.ts'

let phone: Phone
beforeAll(async () => {
  phone = await startPhone()
})
afterAll(() => phone.close())

const maze = join(practiceModels, 'maze_drawing.3dm')

test.skipIf(!existsSync(maze))('the dimensions of a drawing show, and go when switched off', async () => {
  const { page, openModel, drawnShare, toastText, problems } = await phone.openViewer()
  expect(await openModel(maze)).toContain('6 个逻辑注解')
  await page.click('#viewButton')
  await page.click('[data-view="top"]')
  /** What is drawn once it stays the same: a busy machine takes its time. */
  const settled = async () => {
    let [before, share] = [-1, 0]
    while (share !== before) {
      before = share
      await page.waitForTimeout(1000)
      await page.evaluate(() => new Promise(requestAnimationFrame))
      share = await drawnShare()
    }
    return share
  }
  const withDimensions = await settled()
  await page.click('#settingsButton')
  await page.locator('#annotationModelSpaceScalingEnabled').click()
  await toastText('已关闭模型空间缩放')
  // Without the scale of 10 that their style has, the texts are small.
  const small = await settled()
  await page.locator('#annotationsEnabled').click()
  const without = await settled()
  expect(withDimensions).toBeGreaterThan(small * 1.2)
  expect(small).toBeGreaterThan(without * 1.005)
  expect(problems).toEqual([])
})
