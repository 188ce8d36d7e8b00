/*
 * Compares how much is drawn in three states of one drawing: scaled dimension texts, unscaled
 * ones, and no annotations. The order matters, as each measurement builds on the switch before it.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { practiceModels } from '../support/fixtures.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

const maze = join(practiceModels, 'maze_drawing.3dm')

test.skipIf(!existsSync(maze))('the dimensions of a drawing show, and go when switched off', async () => {
  const { page, openModel, settledShare, toastText, problems } = await phone.openViewer()
  expect(await openModel(maze)).toContain('6 个逻辑注解')
  await page.click('#viewButton')
  await page.click('[data-view="top"]')
  const withDimensions = await settledShare()
  await page.click('#settingsButton')
  await page.locator('#annotationModelSpaceScalingEnabled').click()
  await toastText('已关闭模型空间缩放')
  // Without the scale of 10 that their style has, the texts are small.
  const small = await settledShare()
  await page.locator('#annotationsEnabled').click()
  const without = await settledShare()
  // If `small` were 0.10, the first share would have to exceed 0.12. The second limit is tight
  // because small texts cover little.
  expect(withDimensions).toBeGreaterThan(small * 1.2)
  expect(small).toBeGreaterThan(without * 1.005)
  expect(problems).toEqual([])
})
