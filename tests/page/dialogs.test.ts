/*
 * Checks the dialogs as a keyboard and a quick finger meet them: where the focus goes while a
 * dialog is open and after it closes, and that a tap which brings up a question does not answer it
 * too. A fresh model is opened before each case, because the menus used here work on one.
 */
import { beforeEach, expect, test } from 'vitest'
import { facadeFile } from '../support/fixtures.ts'
import type { Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()
let viewer: Viewer

beforeEach(async () => {
  viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
})

const focused = () => viewer.page.evaluate(() => document.activeElement?.id)
const focusIsIn = (dialog: string) =>
  viewer.page.evaluate((id) => document.getElementById(id)!.contains(document.activeElement), dialog)

test.each([
  { menu: 'selectButton', tool: 'objectSnapTool', dialog: 'objectSnapDialog' },
  { menu: 'selectButton', tool: 'selectByColorTool', dialog: 'selectByColorDialog' },
  { menu: 'viewButton', tool: 'sectionPreviewButton', dialog: 'sectionPlaneCreateDialog' },
])(
  'a keyboard stays inside $dialog, and Escape goes back to where it was opened',
  async ({ menu, tool, dialog }) => {
    const { page } = viewer
    await page.tap(`#${menu}`)
    await page.tap(`#${tool}`)
    await expect.poll(() => focusIsIn(dialog)).toBe(true)
    const stops = await page.locator(`#${dialog} :is(button, input, select)`).count()
    for (const key of ['Tab', 'Shift+Tab']) {
      // One press more than there are controls, so that the focus has to go round past the last
      // one, and backwards past the first.
      for (let press = 0; press <= stops; press++) {
        await page.keyboard.press(key)
        expect(await focusIsIn(dialog), `${key} number ${press + 1}`).toBe(true)
      }
    }
    await page.keyboard.press('Escape')
    expect(await page.isVisible(`#${dialog}`)).toBe(false)
    // The focus returns to the button of the menu, not to the tool inside it that opened the
    // dialog.
    expect(await focused()).toBe(menu)
  },
)

test('the tap that chooses what to delete answers nothing in the question that it brings up', async () => {
  const { page } = viewer
  await page.tap('#selectButton')
  await page.tap('#deleteSelectedObjects')
  await viewer.tap({ x: 206, y: 460 })
  const question = page.locator('.dialog:has([data-answer])')
  await question.waitFor()
  // The browser's own click follows the tap a moment later.
  await page.waitForTimeout(400)
  expect(await question.isVisible()).toBe(true)
  await page.keyboard.press('Escape')
  expect(viewer.problems).toEqual([])
})
