/*
 * Taps controls twice in quick succession and checks that the pair counts as one press, while a
 * control that stays in place takes both taps. `doubleTap` takes the middle of a button once,
 * sends both taps to that point and then waits, so whatever the second tap does has happened
 * before a test reads a count or an attribute. The tests also hold the second finger down, keep
 * the page busy, and put another button's tap between two on the same one.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { company } from '../support/company.ts'
import { facadeFile } from '../support/fixtures.ts'
import { settledMiddle, type Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

async function doubleTap(viewer: Viewer, button: Locator, secondHeldMs = 0) {
  await viewer.doubleTap(await settledMiddle(button), secondHeldMs)
  // An unwanted second press may act later than the tap returns. Without this pause the counts
  // would be read too early and pass by luck.
  await viewer.page.waitForTimeout(800)
}

/** The list of views grows upwards with each of them: here its buttons stay under the finger. */
async function openSteadyViews() {
  const viewer = await phone.openModel(facadeFile({ panels: 1, layers: 1 }))
  const { page } = viewer
  await page.tap('#viewButton')
  await page.tap('#namedViewsButton')
  const panel = page.locator('#namedViewsPanel')
  await panel.evaluate(({ style }) => {
    style.height = '500px'
  })
  return { viewer, panel, save: page.locator('#saveNamedView'), close: page.locator('#closeNamedViews') }
}

test.each([0, 1000])(
  'a double tap on a button presses it, and nothing that comes up there; the page is busy for %s ms',
  async (busyMs) => {
    const viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
    const { page } = viewer
    const press = async (button: string | Locator) => {
      // `once` delays only the first touch of this press, and `capture` lets the delay run ahead
      // of listeners that wait for bubbling.
      await viewer.keepBusy('pointerdown', busyMs, { once: true, capture: true })
      await doubleTap(viewer, typeof button === 'string' ? page.locator(button) : button)
    }
    // This selects one panel of twelve, so inverting gives 11 plus `company`. A second inversion
    // would end at 1.
    await viewer.tap({ x: 200, y: 450 })
    await page.tap('#selectButton')
    await press('#invertObjectSelectionTool')
    // The model lies behind the menu.
    expect(await page.textContent('#selectedDetails')).toContain(`已选 ${11 + company} 个物件`)

    await page.tap('#viewButton')
    await page.tap('#namedViewsButton')
    const remove = page.locator('.named-view-delete')
    // Each round adds exactly one view. If both taps saved, the first round would already count 2.
    for (const count of [1, 2, 3]) {
      await press('#saveNamedView')
      expect(await remove.count()).toBe(count)
    }
    await page.tap('#viewButton')
    await page.tap('#saveViewSessionButton')
    await viewer.toastText('已保存“查看快照')
    // Three views less one is 2. The next row moves up under the finger, and its button must not
    // take the second tap.
    await press(remove.first())
    expect(await remove.count()).toBe(2)
    await page.tap('#closeNamedViewsFooter')

    // Each page of the menu has its own height, and moves the tabs.
    await page.tap('#outputButton')
    for (const tab of ['#outputModifyTab', '#outputMeasureTab', '#outputMarkupTab']) {
      await press(tab)
      expect(await page.getAttribute(`${tab}:visible`, 'aria-selected', { timeout: 1000 })).toBe('true')
    }
    await page.tap('#outputButton')

    // What stays takes every tap.
    await page.tap('#layersButton')
    const bulb = page.locator('.layer-visible').first()
    // Two taps switch the layer off and on again, so it ends as `true`. Losing one of them would
    // leave `false`.
    await press(bulb)
    expect(await bulb.getAttribute('aria-pressed')).toBe('true')
    expect(viewer.problems).toEqual([])
  },
)

test('a second tap presses nothing, either, when the finger stays down for longer', async () => {
  const { viewer, panel, save } = await openSteadyViews()
  await doubleTap(viewer, save, 450)
  expect(await panel.locator('.named-view-delete').count()).toBe(1)
})

test('a tap between two on another button counts, also when the page hears of all three at once', async () => {
  const { viewer, panel, save, close } = await openSteadyViews()
  const places = [await settledMiddle(save), await settledMiddle(close), await settledMiddle(save)]
  // The first click blocks the page for 1000 ms, while the three taps start 150 ms apart. The
  // other two therefore wait together until it ends.
  await viewer.keepBusy('click', 1000, { once: true })
  const answers: Promise<unknown>[] = []
  for (const place of places) {
    // The answers are collected, not awaited one by one, because a blocked page could hold them
    // back and stretch the gaps between the taps.
    answers.push(viewer.touch('touchStart', [place]), viewer.touch('touchEnd', []))
    await viewer.page.waitForTimeout(150)
  }
  await Promise.all(answers)
  await panel.waitFor({ state: 'hidden', timeout: 2000 })
})

test('a double tap on 查看 shows that issue, and selects nothing behind the panel', async () => {
  const viewer = await phone.openModel(facadeFile({ panels: 400, layers: 10 }))
  const { page } = viewer
  const selected = page.locator('#selectedDetails strong')
  await page.tap('#fieldButton')
  await page.fill('#boardSearch', 'GB-124')
  await page.tap('#searchBoard')
  await expect.poll(() => selected.textContent()).toBe('GB-124')
  await page.fill('#issueNote', '划痕')
  await page.tap('#saveIssue')
  await viewer.toastText('现场问题已保存在本机')
  const view = page.locator('.issue-item').getByText('查看')
  // As in a long list, where a row may stand anywhere.
  await page.locator('#issueList').evaluate((list) => {
    list.style.marginBottom = '1200px'
    list.scrollIntoView({ block: 'start' })
  })
  await doubleTap(viewer, view)
  // A second tap that got through to the model would change the selected name.
  expect([await selected.textContent(), await page.inputValue('#issueNote')]).toEqual(['GB-124', '划痕'])
})
