/*
 * Checks how menus, panels and waiting commands give way to each other, and what the back button
 * and taps on the view or its title do. Each test gets its own viewer from beforeEach and acts
 * through the toolbar or by touch; the state is then read from classes, aria attributes and the
 * texts of the guide. The helpers look up the current viewer when they are called, so they belong
 * inside a test.
 */
import { beforeEach, expect, test } from 'vitest'
import { facadeFile } from '../support/fixtures.ts'
import type { Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()
/**
 * Replaced before each test, so it has no value while the tests are being declared.
 */
let viewer: Viewer

beforeEach(async () => {
  viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
})

/**
 * Calls the function that the page offers for the back button. It answers true if there was
 * something to close or give up, and false if nothing was left.
 */
const pressBack = () =>
  viewer.page.evaluate(() => (window as unknown as { TavikHandleBack(): boolean }).TavikHandleBack())
/**
 * The ids of the menus that lack the class hidden, read in one call.
 */
const openMenus = () =>
  viewer.page.locator('.menu:not(.hidden)').evaluateAll((menus) => menus.map(({ id }) => id))

test('one menu at a time, and a press on the view only closes it', async () => {
  const { page } = viewer
  await page.tap('#viewButton')
  await page.tap('#selectButton')
  expect(await openMenus()).toEqual(['selectMenu'])
  expect(await page.getAttribute('#selectButton', 'aria-expanded')).toBe('true')
  await viewer.tap({ x: 206, y: 120 })
  expect(await openMenus()).toEqual([])
  // The press was used up by closing the menu and has not selected an object as well.
  expect(await page.isVisible('#objectInfo')).toBe(false)

  await page.tap('#viewButton')
  await page.tap('#singleViewTitle')
  expect(await openMenus()).toEqual([])
})

test('the screenshot panel and those of planes and views make way for each other', async () => {
  const { page } = viewer
  // Sends the click straight to the button, without Playwright's wait for it to be visible and
  // free, so the menu that holds it need not be opened.
  const press = (button: string) => page.locator(button).dispatchEvent('click')
  // Each pair is tried in both directions: the panel closes the screenshot panel, then the other
  // way round.
  for (const [button, panel] of [
    ['#workplaneThreePointPreviewButton', '#workplanePanel'],
    ['#namedViewsButton', '#namedViewsPanel'],
  ] as const) {
    await press('#screenshotButton')
    await press(button)
    expect(await page.isVisible('#screenshotPanel')).toBe(false)
    await press('#screenshotButton')
    expect(await page.isVisible(panel)).toBe(false)
  }
  await press('#sectionPreviewButton')
  expect(await page.isVisible('#screenshotPanel')).toBe(false)
})

test('two fingers on the view close a menu and move nothing', async () => {
  const { page, drag, settledShare } = viewer
  // Measured before the menu opens, and compared exactly at the end: even a slight zoom could
  // change the share.
  const before = await settledShare()
  await page.tap('#selectButton')
  // The fingers spread from about 112 to 278 pixels, which would be a strong zoom if it reached
  // the view.
  await drag([
    { from: { x: 150, y: 200 }, to: { x: 100, y: 150 } },
    { from: { x: 250, y: 250 }, to: { x: 320, y: 320 } },
  ])
  expect(await openMenus()).toEqual([])
  expect(await settledShare()).toBe(before)
})

test('the output menu gathers the edit commands and opens where it was left', async () => {
  const { page } = viewer
  await page.tap('#outputButton')
  await page.tap('#outputModifyTab')
  // One list for each grid, so the grouping of the commands is checked along with their order.
  const groups = await page
    .locator('#outputModifyTools .command-grid')
    .evaluateAll((grids) =>
      grids.map((grid) => [...grid.children].map((command) => command.textContent?.trim())),
    )
  expect(groups).toEqual([
    ['撤销', '重做'],
    ['临时群组', '解散群组', '炸开', '组合'],
    [
      '移动',
      '复制',
      '旋转3D',
      '三点定位',
      '还原调整',
      '左对齐',
      '右对齐',
      '上对齐',
      '下对齐',
      '水平平均',
      '垂直平均',
    ],
    ['修剪', '分割', '复制边缘', '反转方向', '偏移曲线', '重建曲线'],
  ])
  // The menu says that it goes on below, until its end is reached.
  const pageOfMenu = page.locator('#outputModifyTools')
  const goesOn = () => pageOfMenu.evaluate((element) => element.classList.contains('goes-on'))
  // Polled, because the mark may follow the layout or the scrolling a little later.
  await expect.poll(goesOn).toBe(true)
  await pageOfMenu.evaluate((element) => element.scrollTo(0, element.scrollHeight))
  await expect.poll(goesOn).toBe(false)
  // Closed and opened again: the undo button can only be visible if the menu has come back to the
  // edit tab.
  await page.tap('#outputButton')
  await page.tap('#outputButton')
  expect(await page.isVisible('#undoSessionEdit')).toBe(true)
  await page.tap('#outputButton')
})

test('a command waits for a selection until the back button gives it up', async () => {
  const { page } = viewer
  await page.tap('#outputButton')
  await page.tap('#outputModifyTab')
  await page.tap('#groupSelection')
  expect(await openMenus()).toEqual([])
  expect(await page.textContent('#drawingGuideTitle')).toBe('命令 · 临时群组')
  // None chosen yet, and at least two are needed; until then the command can't be finished.
  expect(await page.textContent('#drawingGuideStep')).toBe('0/2+')
  expect(await page.isDisabled('#finishDrawingTool')).toBe(true)
  // What is marked is the menu of the command, not the selecting that it waits for.
  const marked = page.locator('.toolbar-primary:is(.active, [aria-pressed="true"])')
  expect(await marked.allTextContents()).toEqual(['出图'])
  expect(await pressBack()).toBe(true)
  // With the command given up, the mark in the toolbar returns to selecting.
  expect(await marked.allTextContents()).toEqual(['选物'])
  await viewer.toastText('已取消“临时群组”')
  expect(await page.isVisible('#drawingGuide')).toBe(false)
  // Nothing is waiting or open any more, so the press is not used.
  expect(await pressBack()).toBe(false)
})

test('a command that waits for several objects takes them from a frame', async () => {
  const { page, touch } = viewer
  await page.tap('#outputButton')
  await page.tap('#outputModifyTab')
  await page.tap('#groupSelection')
  await touch('touchStart', [{ x: 395, y: 760 }])
  // The finger has to rest until the frame appears. If it moved sooner, the stroke could count as
  // a drag of the view.
  await page.locator('#zoomWindowRect:not(.hidden)').waitFor()
  await touch('touchMove', [{ x: 20, y: 130 }])
  await touch('touchEnd', [])
  await viewer.toastText('碰到即选')
  // The frame goes from the lower right to the upper left and takes whatever it touches, here all
  // 12 panels of the model.
  expect(await page.textContent('#drawingGuideStep')).toBe('12/2+')
  await page.tap('#finishDrawingTool')
  await viewer.toastText('已将 12 个物件设为临时群组')
  expect(await page.isVisible('#drawingGuide')).toBe(false)
})

test('one tap on the title of the view says what it is for; two open four views, which take the mode of the settings', async () => {
  const { page } = viewer
  await viewer.tap({ x: 90, y: 76 })
  await viewer.toastText('长按切换视图和显示模式，双击打开四视窗')
  await viewer.doubleTap({ x: 90, y: 76 })
  await viewer.toastText('四视窗已打开')
  await page.tap('#settingsButton')
  await page.selectOption('#displayModeSelect', 'transparent')
  // As a set the labels shrink to one entry only if all of them agree; a view left in another mode
  // would add a second.
  expect(new Set(await page.locator('[data-quad-mode-label]').allTextContents())).toEqual(new Set(['半透明']))
})

test('on a busy page two taps on the title open the four views, too, and enlarge none of them', async () => {
  const { page } = viewer
  await viewer.keepBusy('click', 1000, { capture: true })
  await viewer.doubleTap({ x: 90, y: 76 })
  await viewer.toastText('四视窗已打开')
  // Longer than the 1000 given to keepBusy, so that a late answer to the second tap would have
  // shown itself before the four views are looked for.
  await page.waitForTimeout(1500)
  expect(await page.isVisible('#quadViewOverlay')).toBe(true)
})

test('the view buttons show which way the view looks', async () => {
  const { page } = viewer
  await page.tap('#viewButton')
  await page.tap('[data-view="front"]')
  await page.tap('#viewButton')
  // The locator is looked up anew at each use, so the same one serves after the view has changed.
  const pressed = page.locator('[data-view][aria-pressed="true"]')
  expect(await pressed.evaluateAll((buttons) => buttons.map((button) => button.textContent))).toEqual([
    '前视',
  ])
  await page.tap('[data-action="fit"]')
  await page.tap('#viewButton')
  // Reading a single text also fails if more than one button were pressed.
  expect(await pressed.textContent()).toBe('轴测')
  await pressBack()
  expect(viewer.problems).toEqual([])
})
