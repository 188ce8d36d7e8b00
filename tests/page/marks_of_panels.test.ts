/*
 * Draws arrows and types notes on panels of a facade and follows to which panel they belong while
 * the selection changes. The helpers find and drawArrow go through the field panel: find closes it
 * again and waits for the details to match first, so the next step starts from a settled
 * selection. Unsaved marks are tracked by counting the drawn lines, and the list of issues shows
 * what is kept for panels that are not selected.
 */
import { expect, test } from 'vitest'
import { facadeFile } from '../support/fixtures.ts'
import type { Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

const openFacade = () => phone.openModel(facadeFile({ panels: 12, layers: 3 }))

async function find({ page }: Viewer, name: string) {
  await page.tap('#fieldButton')
  await page.fill('#boardSearch', name)
  await page.tap('#searchBoard')
  // The details may follow the search with a delay, and closing the panel earlier could let a test
  // go on with the old selection.
  await expect.poll(() => page.textContent('#selectedDetails strong')).toBe(name)
  await page.tap('#closeField')
}

async function drawArrow(viewer: Viewer, from = { x: 100, y: 300 }, to = { x: 200, y: 400 }) {
  await viewer.page.tap('#fieldButton')
  await viewer.page.tap('#addArrow')
  await viewer.drag([{ from, to }])
  await viewer.toastText('箭头已添加')
}

const arrows = ({ page }: Viewer) => page.locator('.markup-line').count()

test('what nobody saved leaves with its panel, comes back with it, and can be handed to another one', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  const rows = page.locator('.issue-item')
  await find(viewer, 'GB-7')
  await drawArrow(viewer)
  await page.tap('#fieldButton')
  await page.tap('#issueNote')
  await page.keyboard.type('折边反了')
  await page.tap('#closeField')

  await find(viewer, 'GB-8')
  expect([await arrows(viewer), await page.inputValue('#issueNote')]).toEqual([0, ''])
  await find(viewer, 'GB-7')
  expect([await arrows(viewer), await page.inputValue('#issueNote')]).toEqual([1, '折边反了'])
  // The unsaved entry of the panel that is selected now is not listed; it turns up once another
  // panel is selected.
  expect(await rows.count()).toBe(0)

  // Found too late that it is the neighbour's.
  await find(viewer, 'GB-8')
  await page.tap('#fieldButton')
  expect(await rows.allTextContents()).toEqual([expect.stringMatching(/^GB-7.*未保存 · 折边反了$/)])
  // Hands the arrow and the note of GB-7 over to GB-8, the current selection.
  await rows.getByText('归入所选').tap()
  await page.tap('#closeField')
  await find(viewer, 'GB-7')
  expect(await arrows(viewer)).toBe(0)

  await page.tap('#fieldButton')
  await rows.getByText('查看').tap()
  await viewer.toastText('已恢复该现场问题')
  expect([await page.textContent('#objectInfoTitle'), await arrows(viewer)]).toEqual(['GB-8', 1])
  await find(viewer, 'GB-7')
  await viewer.chooseFile({ name: '二.3dm', bytes: (await facadeFile({ panels: 12, layers: 3 })).bytes })
  // GB-7 is selected while the unsaved marks belong to GB-8, so the warning has to speak of other
  // panels.
  expect(await page.textContent('#questionText')).toContain('当前模型的其他构件的标记和备注将丢失')
  expect(viewer.problems).toEqual([])
})

test('in the four views, too; what was drawn with nothing selected belongs to the first panel whose picture it is in', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await page.tap('#viewButton')
  await page.tap('#quadViewButton')
  const { x, y } = (await page.locator('[data-quad-input="front"]').boundingBox())!
  // The offsets count from the corner of the front view's cell, so the arrow lies within this one
  // of the four views.
  await drawArrow(viewer, { x: x + 20, y: y + 250 }, { x: x + 70, y: y + 300 })
  for (const [name, across] of [
    ['GB-6', 82],
    ['GB-7', 120],
  ] as const) {
    await viewer.tap({ x: x + across, y: y + 235 })
    await expect.poll(() => page.textContent('#objectInfoTitle')).toBe(name)
    // The arrow stays for both panels, so merely selecting one does not yet tie it down.
    expect(await arrows(viewer)).toBe(1)
  }
  await page.tap('#fieldButton')
  // The picture is taken with GB-7 selected, and from here on the arrow belongs to that panel; the
  // checks with GB-8 and the list below rely on it.
  await page.tap('#shareScreenshot')
  await viewer.toastText('截图已生成')
  await page.tap('#closeField')
  expect(await arrows(viewer)).toBe(1)

  await page.tap('#viewButton')
  await page.tap('#quadViewButton')
  await find(viewer, 'GB-8')
  expect(await arrows(viewer)).toBe(0)
  await page.tap('#fieldButton')
  await page.locator('.issue-item').getByText('查看').tap()
  await viewer.toastText('已恢复该现场问题')
  expect([await page.textContent('#objectInfoTitle'), await arrows(viewer)]).toEqual(['GB-7', 1])

  // Whatever ends the selection, the issue is still about the marked panel.
  await page.tap('#fieldButton')
  await page.tap('#hideSelected')
  await page.tap('#saveIssue')
  await viewer.toastText('现场问题已保存在本机')
  expect(await page.textContent('.issue-item strong')).toBe('GB-7')
  await page.locator('.issue-item').getByText('删除').tap()
  // The exact match keeps out longer texts that merely contain these words.
  await page.getByText('确认删除', { exact: true }).tap()
  await expect.poll(() => arrows(viewer)).toBe(0)
  expect(viewer.problems).toEqual([])
})
