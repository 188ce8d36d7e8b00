/*
 * Tries the settings panel on a viewer without a model: picking a colour, closing the picker by a
 * tap beside it, and changing settings when nothing can be stored. The panel is opened anew before
 * each test. Results are read from the fields, from the style of the page and from what is stored,
 * since a colour may be adjusted on its way there.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()
let viewer: Viewer

beforeEach(async () => {
  viewer = await phone.openViewer()
  // The toolbar that holds this button shows only with a model.
  await viewer.page.locator('#settingsButton').dispatchEvent('click')
  await viewer.page.locator('#settingsPanel.open').waitFor()
})

/**
 * Gives an empty object as long as nothing has been stored.
 */
const stored = () =>
  viewer.page.evaluate(() => JSON.parse(localStorage.getItem('tavik-display-settings-v5') ?? '{}'))

test('a colour field opens the picker, which changes the field only when confirmed', async () => {
  const { page, tap, toastText } = viewer
  const field = page.locator('#glassPanelColor')
  const dialog = page.locator('#colorPickerDialog')
  await field.click()
  await page.click('[data-color="#ff3b30"]')
  // Going back from the close button has to lead to the confirm button, so the focus goes round
  // inside the dialog.
  await page.locator('#closeColorPicker').press('Shift+Tab')
  expect(await page.locator(':focus').getAttribute('id')).toBe('confirmColorPicker')
  // Escape drops the colour just picked; the field keeps its old value.
  await page.keyboard.press('Escape')
  expect(await dialog.isVisible()).toBe(false)
  expect(await field.inputValue()).toBe('#303a48')

  await field.click()
  const area = (await page.locator('#colorSvArea').boundingBox())!
  // One pixel inside the left edge, where the saturation is 0.
  await tap({ x: area.x + 1, y: area.y + area.height / 2 })
  expect(await page.locator('#colorSaturation').inputValue()).toBe('0')
  // Only five digits, so confirming is refused and the dialog stays open for a correction.
  await page.fill('#colorHexInput', 'ff7a1')
  await page.click('#confirmColorPicker')
  await toastText('请输入 6 位 Hex 颜色')
  expect(await dialog.isVisible()).toBe(true)
  await page.fill('#colorHexInput', '#FFFFFF')
  await page.click('#confirmColorPicker')
  // White panels would make their white text unreadable.
  expect(await field.inputValue()).toBe('#707070')
  expect(await stored()).toMatchObject({ glassPanelColor: '#707070' })
  const style = await page.locator('html').getAttribute('style')
  // The same colour in decimal: hexadecimal 70 is 7 × 16 = 112.
  expect(style).toContain('--glass-panel-rgb: 112, 112, 112')
})

test('a tap beside the colour picker closes it and presses nothing that lies behind it', async () => {
  const { page, tap } = viewer
  await page.click('#glassPanelColor')
  const help = (await page.locator('#helpButton').boundingBox())!
  await tap({ x: help.x + help.width / 2, y: help.y + help.height / 2 })
  await page.locator('#colorPickerDialog').waitFor({ state: 'hidden' })
  // A click that follows the tap late would reach the help button once the picker is gone, so the
  // check has to wait for it.
  await page.waitForTimeout(400)
  expect(await page.isVisible('#tutorialPanel')).toBe(false)
  expect(await page.isVisible('#settingsPanel')).toBe(true)
})

test('with a full storage settings still change, and a reset brings everything back', async () => {
  const { page, toastText } = viewer
  await page.evaluate(() => {
    // Replaced on the prototype after the page has loaded, so every later write through setItem
    // fails while reading still works.
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError')
    }
  })
  await page.selectOption('#axisGizmoPosition', 'bottom-left')
  await toastText('坐标轴已移到左下角')
  await page.getByText('显示设置仅在本次打开期间有效').waitFor()
  await page.locator('#modelEdgeWidth').fill('1.5')
  expect(await page.locator('#modelEdgeWidthValue').textContent()).toBe('1.50 px')

  await page.click('#resetSettings')
  await page.click('[data-answer="yes"]')
  await toastText('显示设置已恢复为默认浅蓝背景')
  expect(await page.locator('#axisGizmoPosition').inputValue()).toBe('top-left')
  expect(await page.locator('#glassPanelColor').inputValue()).toBe('#303a48')
  // The reset has to bring back the values on the page itself, as nothing can be written to the
  // storage.
  expect(await page.locator('#modelEdgeWidthValue').textContent()).toBe('0.75 px')
})
