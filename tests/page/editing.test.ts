/*
 * Edits three generated boxes through the menus and dialogs, and checks the result by the
 * messages, the object card and the share of the canvas that is drawn. Before each test a fresh
 * model is opened, turned to the front and tapped in the middle, so every test starts with box 2
 * selected. `choose` opens the right menu for a command and `card` reads what the page says about
 * the selection. Both use the shared `viewer`, which is replaced before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { company } from '../support/company.ts'
import { modelFile } from '../support/fixtures.ts'
import type { Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

/** Three solid boxes in a row, in millimetres, on two layers. */
const boxes = () =>
  modelFile('boxes', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    document.layers().addLayer('墙', { r: 60, g: 140, b: 200, a: 255 })
    document.layers().addLayer('梁', { r: 200, g: 90, b: 60, a: 255 })
    for (let index = 0; index < 3; index++) {
      // Boxes 1200 wide start every 1500, which leaves gaps of 300. Box 2 spans 1500 to 2700, so
      // its centre at 2100 is also the centre of the row from 0 to 4200, where `middle` is tapped.
      const x = index * 1500
      const attributes = new core.ObjectAttributes()
      attributes.name = `箱 ${index + 1}`
      // All boxes start on the first layer. The second stays empty, as the target for the tests
      // that move them.
      attributes.layerIndex = 0
      const box = new core.BoundingBox([x, 0, 0], [x + 1200, 1000, 1000])
      document.objects().addBrep(box.toBrep(), attributes)
    }
  })

const middle = { x: 206, y: 460 }

const phone = sharedPhone()
let viewer: Viewer

beforeEach(async () => {
  viewer = await phone.openModel(boxes())
  await viewer.page.tap('#viewButton')
  await viewer.page.tap('#viewMenu [data-view="front"]')
  await viewer.tap(middle)
  // Waiting for the card makes sure that the selection has arrived before a test uses a command
  // that depends on it.
  await expect.poll(card).toContain('箱 2')
})

const card = () => viewer.page.textContent('#objectInfo:not(.hidden)', { timeout: 5000 })

async function choose(menu: 'select' | 'output', button: string) {
  const { page } = viewer
  // An open menu is left as it is, since another tap on its button could close it.
  if (!(await page.isVisible(`#${menu}Menu`))) await page.tap(`#${menu}Button`)
  if (menu === 'output') await page.tap('#outputModifyTab')
  await page.tap(button)
}

test('a box is deleted after a question, and undo brings it back selected', async () => {
  const { page } = viewer
  const everything = await viewer.drawnShare()
  // The first question is cancelled. The second one can only name an object if cancelling kept
  // both the box and its selection.
  await choose('select', '#deleteSelectedObjects')
  await page.getByRole('dialog', { name: '删除所选 1 个物件' }).getByText('取消', { exact: true }).tap()
  await choose('select', '#deleteSelectedObjects')
  await page.getByRole('button', { name: '确认删除' }).tap()
  expect(await viewer.toastText('已删除')).toBe('已删除 1 个物件（仅本次查看，源文件不变）')
  // With one box of three gone, about two thirds of the boxes' share is left. The limit of 0.8
  // leaves room for edges and background.
  await expect.poll(viewer.drawnShare).toBeLessThan(everything * 0.8)

  await choose('output', '#undoSessionEdit')
  await viewer.toastText('已撤销：删除 1 个物件')
  await expect.poll(viewer.drawnShare).toBeCloseTo(everything, 2)
  expect(await card()).toContain('箱 2')
})

test('a box comes apart into six faces, and joined they are the box again', async () => {
  await choose('output', '#explodeSurfacesPreviewButton')
  expect(await viewer.toastText('已将1 个多重曲面')).toContain('炸开为 6 个独立部分')
  expect(await card()).toContain('单一曲面 6')
  // Joining works on the current selection, so the six faces have to be selected still after the
  // explosion.
  await choose('output', '#joinSurfacesPreviewButton')
  await viewer.toastText('已将 6 个原始面恢复为多重曲面')
  expect(await card()).toContain('箱 2')
})

test('a locked box is not turned inside out', async () => {
  await choose('select', '#toggleSelectionLockTool')
  await viewer.toastText('当前构件已锁定')
  await choose('output', '#reverseDirectionTool')
  await viewer.toastText('“反转方向”已启动：请选择未锁定的物件')
})

test('boxes in a group are selected and hidden as one', async () => {
  const { page } = viewer
  await choose('select', '#selectAllObjectsTool')
  await choose('output', '#groupSelection')
  await viewer.toastText(`已将 ${3 + company} 个物件设为临时群组`)
  await viewer.tap(middle)
  await expect.poll(card).toContain(`临时群组 · ${3 + company} 个物件`)
  // Measured before hiding, as the share that may stay drawn afterwards. When `company` is 0 this
  // is 0 as well, and the limits below are simply 0.01 and 0.02.
  const locked = (company * (await viewer.drawnShare())) / 2
  await choose('select', '#hideSelectionTool')
  await expect.poll(viewer.drawnShare).toBeLessThan(0.01 + locked)
  await choose('select', '#showHiddenObjectsTool')
  await expect.poll(viewer.drawnShare).toBeGreaterThan(0.02 + locked)
  await page.tap('#selectButton')
  await viewer.tap(middle)
  await choose('output', '#ungroupSelection')
  await viewer.toastText('临时群组已解散')
})

test('name, layer and colour change in the properties, and Ctrl+Z takes them back', async () => {
  const { page } = viewer
  await choose('select', '#objectPropertiesTool')
  // A line without `=` is refused. The dialog has to stay open, because the next lines fill in the
  // same fields without opening it again.
  await page.fill('#objectPropertiesUserStrings', '备注')
  await page.tap('#applyObjectProperties')
  await page.getByText('自定义属性请按“名称=内容”每行填写一项。').waitFor()
  await page.fill('#objectPropertiesUserStrings', '备注=已检查')
  await page.fill('#objectPropertiesName', '柱 7')
  await page.selectOption('#objectPropertiesLayer', { label: '梁' })
  // A busy machine may come back from the tap when the message is gone: it is waited for meanwhile.
  await Promise.all([viewer.toastText('物件属性已更新'), page.tap('#applyObjectProperties')])
  // The `s` flag lets the dot match line breaks between the name and the layer.
  expect(await card()).toMatch(/柱 7.*图层：梁/s)
  await page.keyboard.press('Control+z')
  await viewer.toastText('已撤销：修改物件属性')
  expect(await card()).toMatch(/箱 2.*图层：墙/s)
  expect(viewer.problems).toEqual([])
})

test('boxes of two layers get a new colour, and stay on their layers and selected', async () => {
  const { page } = viewer
  const apply = async () => {
    await page.tap('#applyObjectProperties')
    await viewer.toastText('物件属性已更新')
  }
  await choose('select', '#objectPropertiesTool')
  // Moving box 2 first gives a selection that spans two layers. Changing only the colour
  // afterwards must not pull the boxes onto one layer.
  await page.selectOption('#objectPropertiesLayer', { label: '梁' })
  await apply()
  await choose('select', '#selectAllObjectsTool')
  await choose('select', '#objectPropertiesTool')
  await page.fill('#objectPropertiesColor', '#00ff00')
  await apply()
  expect(await card()).toContain(`已选 ${3 + company} 个物件`)
  await viewer.tap(middle)
  await expect.poll(card).toMatch(/箱 2.*图层：梁/s)
  await choose('select', '#selectByColorTool')
  expect(await page.inputValue('#selectByColorValue')).toBe('#00ff00')
})

test('a box that moves to another layer says so at once', async () => {
  const { page } = viewer
  await page.tap('#layersButton')
  await page.locator('.layer-row', { hasText: '梁' }).dispatchEvent('contextmenu')
  await page.tap('#moveObjectsToLayerAction')
  await expect.poll(card).toMatch(/箱 2.*图层：梁/s)
  await page.keyboard.press('Control+z')
  await expect.poll(card).toMatch(/箱 2.*图层：墙/s)
  await page.tap('#closeLayers')
})

test('a number that makes no sense can be mended in the dialog that it was typed in', async () => {
  const { page } = viewer
  await choose('output', '[data-advanced-command="rebuild"]')
  // 1 lies just below the range of 2 to 512, and 12 lies within it. The second value goes into the
  // dialog that refused the first.
  await page.fill('#geometryParameterCount', '1')
  await page.tap('#applyGeometryParameter')
  await viewer.toastText('点数请输入 2–512 的整数')
  await page.fill('#geometryParameterCount', '12')
  await page.tap('#applyGeometryParameter')
  await viewer.toastText('已重建')

  await choose('output', '#rotate3dTool')
  await viewer.tap(middle)
  // The same point twice gives no axis, so it is refused. The tap 60 pixels higher then supplies a
  // valid second point.
  await viewer.tap(middle)
  await viewer.toastText('与上一点重合')
  await viewer.tap({ x: middle.x, y: middle.y - 60 })
  // 720 is two full turns and changes nothing, 1e30 is beyond the limit of 3,600, and -450 is one
  // turn and a quarter, which counts. The first two must leave the dialog open for the next angle.
  for (const [angle, answer] of [
    ['720', '旋转角度为 720 时没有变化'],
    ['1e30', '旋转角度（°）请输入 ±3,600 以内的数'],
    ['-450', '已绕三维轴旋转 -450°'],
  ] as const) {
    await page.fill('#rotate3dAngle', angle)
    await page.tap('#applyRotate3d')
    await viewer.toastText(answer)
  }
})
