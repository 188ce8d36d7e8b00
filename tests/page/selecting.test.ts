/*
 * Tests selection on a phone page with a façade of twelve panels. Before each test a model is
 * opened and turned to the front view, so that fixed page coordinates hit known panels. The tests
 * then select by touch or through the menus and read the result from toasts and from the card of
 * the selection. The counts and panel numbers in those texts show what was selected.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { company } from '../support/company.ts'
import { facadeFile } from '../support/fixtures.ts'
import { layerRow } from '../support/layer_panel.ts'
import type { Point, Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()
let viewer: Viewer

/** Seen from the front, four panels of 87 by 214 pixels stand on each of three floors; this is the middle of one. */
const panel = (column: number, floor: number): Point => ({ x: 76 + 87 * column, y: 672 - 214 * floor })
/**
 * The panels of the top floor are centred on y = 672 - 214 * 2 = 244 and reach up 107 px to 137,
 * so a tap at y = 100 passes above them.
 */
const besideModel = { x: 206, y: 100 }
/** What can be selected. */
const all = 12 + company

beforeEach(async () => {
  viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
  await viewer.page.tap('#viewButton')
  await viewer.page.tap('#viewMenu [data-view="front"]')
  // Vitest runs a function that beforeEach returns after the test, so a test also fails when
  // viewer.problems is not empty at its end.
  return () => expect(viewer.problems).toEqual([])
})

const useSelectMenu = async (button: string) => {
  if (!(await viewer.page.isVisible('#selectMenu'))) await viewer.page.tap('#selectButton')
  await viewer.page.tap(button)
}

/**
 * textContent waits for a match, so this blocks while the card is hidden. That the card is gone
 * has to be asked with isVisible instead.
 */
const cardText = () => viewer.page.textContent('#objectInfo:not(.hidden)')

/** Rests on a place until the long press fires, then drags to another. */
async function dragAfterLongPress(from: Point, to: Point) {
  await viewer.touch('touchStart', [from])
  await viewer.page.locator('#zoomWindowRect:not(.hidden)').waitFor()
  await viewer.touch('touchMove', [to])
  // The label is read while the finger is still down, because the selector matches only as long as
  // the rectangle is shown.
  const band = await viewer.page.getAttribute('#zoomWindowRect:not(.hidden)', 'data-label')
  await viewer.touch('touchEnd', [])
  return band
}

describe('a long press', () => {
  test('beside the model draws a window: to the right it contains, to the left it touches', async () => {
    // The columns are 87 px wide from x = 32.5, and the middle floor spans y = 351 to 565. This
    // window holds columns 0 and 1 of that floor whole, hence 2. The next one, x 250 to 404 and y
    // 300 to 450, cuts columns 2 and 3 on two floors, hence 4.
    expect(await dragAfterLongPress({ x: 10, y: 300 }, { x: 250, y: 650 })).toBe('左→右：完整包含')
    await viewer.toastText('完整包含：已选 2 个对象')
    expect(await dragAfterLongPress({ x: 404, y: 300 }, { x: 250, y: 450 })).toBe('右→左：碰到即选')
    await viewer.toastText('碰到即选：已选 4 个对象')

    await dragAfterLongPress({ x: 10, y: 300 }, { x: 100, y: 350 })
    await viewer.toastText('框内没有被完整包含的对象')
    await dragAfterLongPress({ x: 10, y: 300 }, { x: 100, y: 305 })
    await viewer.toastText('框选范围太小，已取消')
    // Neither the window without a whole panel nor the one only 5 px high changes the selection.
    // It is still the 4 of the touching window, which had replaced the first 2.
    expect(await cardText()).toContain('已选 4 个物件')
    expect(await viewer.page.isVisible('#zoomWindowRect')).toBe(false)

    // The view moves again.
    const before = await viewer.page.locator('#canvas').screenshot()
    await viewer.drag([{ from: panel(1, 1), to: panel(2, 1) }])
    await expect
      .poll(async () => before.equals(await viewer.page.locator('#canvas').screenshot()))
      .toBe(false)
  })

  test('on an object takes it into the selection and out again', async () => {
    await viewer.tap(panel(0, 0))
    await viewer.tap(panel(1, 0), 650)
    await viewer.toastText('已加选，当前 2 项')
    await viewer.tap(panel(0, 0), 650)
    await viewer.toastText('已减选，当前 1 项')
    expect(await cardText()).toContain('GB-2')
  })
})

test('the zoom window fills what the bars leave of the view with what was framed', async () => {
  await viewer.page.tap('#toolbar [data-action="zoom-window"]')
  const { x, y } = panel(1, 1)
  // The frame is 86 by 214 px around GB-6. Two taps that lie 250 px apart across and 660 px down
  // must then both hit it, so the panel has to have grown to at least that size.
  await viewer.drag([{ from: { x: x - 43, y: y - 107 }, to: { x: x + 43, y: y + 107 } }])
  for (const corner of [
    { x: 80, y: 120 },
    { x: 330, y: 780 },
  ]) {
    await viewer.tap(corner)
    await expect.poll(cardText).toContain('GB-6')
    await viewer.page.waitForTimeout(400)
  }
  // The panel below begins above the selection's card.
  await viewer.tap({ x: 206, y: 809 })
  await expect.poll(cardText).toContain('GB-2')
})

test('the select menu: everything, the opposite, what was selected before, by type, by colour', async () => {
  await useSelectMenu('#selectAllObjectsTool')
  await viewer.toastText(`已选择所有可选物件，共 ${all} 项`)
  await useSelectMenu('#invertObjectSelectionTool')
  await viewer.toastText('反选完成：当前可选物件已全部取消选择')
  await useSelectMenu('#selectPreviousObjectsTool')
  await viewer.toastText(`已重新选择上一次的 ${all} 项物件`)

  await viewer.tap(panel(0, 2))
  await expect.poll(cardText).toContain('GB-9')
  await useSelectMenu('#selectByColorTool')
  await viewer.page.tap('#applySelectByColor')
  await viewer.toastText('已按颜色选取 4 个物件')
  expect(await viewer.page.isVisible('#selectByColorDialog')).toBe(false)
  await useSelectMenu('#invertObjectSelectionTool')
  await viewer.toastText(`反选完成，已选择 ${all - 4} 项`)

  await useSelectMenu('#selectMenu [data-select-kind="surface"]')
  await viewer.toastText('当前可见范围没有可选对象')
  await useSelectMenu('#selectMenu [data-select-kind="mesh"]')
  await viewer.toastText('已选取 12 个网格物件')
})

test('continuous add: taps only add, a tap on nothing keeps the selection', async () => {
  await useSelectMenu('#continuousAddSelectionTool')
  await viewer.toastText('持续单击加选已开启')
  await viewer.tap(panel(0, 0))
  await viewer.toastText('已加选，当前 1 项')
  await viewer.tap(panel(2, 0))
  await viewer.toastText('已加选，当前 2 项')
  await viewer.page.waitForTimeout(400)
  await viewer.tap(panel(2, 0))
  await viewer.toastText('该物件已在选择中，当前 2 项')
  await viewer.tap(besideModel)
  // No toast is awaited for a tap on nothing, so a fixed wait gives a selection that was cleared
  // after all the time to show it.
  await viewer.page.waitForTimeout(500)
  expect(await cardText()).toContain('已选 2 个物件')
})

test('the filter drops what it excludes, refuses it with a word, and keeps one kind after a long press', async () => {
  const { page } = viewer
  const checked = () => page.locator('#selectionFilterOptions input:checked').evaluateAll((all) => all.length)
  await viewer.tap(panel(0, 0))
  await expect.poll(cardText).toContain('GB-1')
  await useSelectMenu('#selectionFilterTool')
  await page.tap('#selectionFilterDialog .row')
  const curves = (await page.locator('#selectionFilterOptions .option', { hasText: '曲线' }).boundingBox())!
  await viewer.touch('touchStart', [{ x: curves.x + 30, y: curves.y + 20 }])
  await viewer.toastText('已只保留“曲线”')
  await viewer.touch('touchEnd', [])
  expect(await checked()).toBe(1)
  await page.tap('#doneSelectionFilter')
  await viewer.tap(panel(0, 0))
  // The panels are meshes, so with only curves let through GB-1 cannot be picked. The card must be
  // hidden as well, because the filter also drops what was selected before.
  await viewer.toastText('当前位置的物件均已被选取过滤器排除')
  expect(await page.isVisible('#objectInfo')).toBe(false)

  await useSelectMenu('#selectionFilterTool')
  await page.tap('#invertSelectionFilters')
  // One box was checked before, so 9 after inverting makes ten options. Meshes are among the nine,
  // and GB-1 can be picked again.
  expect(await checked()).toBe(9)
  await page.tap('#doneSelectionFilter')
  await viewer.tap(panel(0, 0))
  await expect.poll(cardText).toContain('GB-1')
})

test('what is done to a group spares its panels on a layer that is off, and they are selected again with the layer', async () => {
  const { page } = viewer
  // This is a toggle: the first call turns the layer off, the second turns it on again.
  const switchSecondFloor = async () => {
    await page.tap('#layersButton')
    await layerRow(viewer, '2F 面板').locator('.layer-visible').tap()
    await page.tap('#closeLayers')
  }
  const chooseEdit = async (button: string) => {
    if (!(await page.isVisible('#outputMenu'))) await page.tap('#outputButton')
    await page.tap('#outputModifyTab')
    await page.tap(button)
  }
  await useSelectMenu('#selectAllObjectsTool')
  await chooseEdit('#groupSelection')
  await expect.poll(cardText).toContain(`临时群组 · ${all} 个物件`)
  await switchSecondFloor()
  await expect
    .poll(cardText)
    .toMatch(new RegExp(`临时群组 · ${all - 4} 个物件.*组内另有 4 个隐藏或锁定`, 's'))
  await useSelectMenu('#deleteSelectedObjects')
  await page.getByRole('button', { name: '确认删除' }).tap()
  await viewer.toastText(`已删除 ${all - 4} 个物件`)
  await switchSecondFloor()
  // Floor index 1 is the layer 2F 面板, so this tap hits a panel that the deletion spared. Its group
  // is down to the 4 panels of that floor until the undo brings the others back.
  await viewer.tap(panel(1, 1))
  await expect.poll(cardText).toContain('临时群组 · 4 个物件')
  await chooseEdit('#undoSessionEdit')
  await expect.poll(cardText).toContain(`临时群组 · ${all} 个物件`)
})
