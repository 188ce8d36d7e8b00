/*
 * Moves one façade panel by its gizmo, with fingers, exact distances and a copy from point to
 * point, and checks that undo, reset or an interruption restores its place. Before each test a
 * façade is opened, panel GB-26 selected and the gizmo switched on, so each starts from the same
 * position and view. The helpers work on the viewer set there: arrowTip finds a handle on the
 * screen, the test drags or taps it, and readPlace reads the result from the dialog in
 * millimetres. The fixed points are pixels of the page and hold only for the view in which this
 * façade opens.
 */
import { beforeEach, expect, test } from 'vitest'
import { inCompany } from '../support/company.ts'
import { facadeFile } from '../support/fixtures.ts'
import { findArrowTip } from '../support/gizmo_tip.ts'
import type { Point, Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

/** On the 26th panel of the façade, and on two of its corners' neighbours. */
const panel = { x: 206, y: 460 }
/**
 * The copy test takes this corner as its base point and the next one as its target.
 */
const panelCorner = { x: 206, y: 427 }
const facadeCorner = { x: 116, y: 331 }

const phone = sharedPhone()
/**
 * Set anew before each test. While the file is being loaded it is still empty, so nothing may read
 * it outside a test or a function that a test calls.
 */
let viewer: Viewer

beforeEach(async () => {
  viewer = await phone.openModel(facadeFile({ panels: 40, layers: 4 }))
  await viewer.tap(panel)
  // The gizmo needs a selected object, so the selection has to be shown before the switch is
  // touched.
  await expect.poll(() => viewer.page.textContent('#objectInfo')).toContain('GB-26')
  await switchGizmo(true)
})

/**
 * Brings the gizmo into the wanted state from either one: the button toggles, so it is tapped only
 * when its pressed state differs. It lies in the menu of the select button, which has to be opened
 * first.
 */
async function switchGizmo(on: boolean) {
  const { page } = viewer
  await page.tap('#selectButton')
  const isOn = (await page.getAttribute('#toggleTransformGizmo', 'aria-pressed')) === 'true'
  if (isOn !== on) await page.tap('#toggleTransformGizmo')
  // The menu may or may not have closed by itself; left open, it could take the taps that follow.
  if (await page.isVisible('#selectMenu')) await page.tap('#selectButton')
}

/**
 * The arrow may not be drawn yet, so the search is repeated until it finds a tip. The poll stores
 * its last find in tip, which is therefore set by the time it is returned.
 */
async function arrowTip(axis: 'X' | 'Z'): Promise<Point> {
  let tip: Point | null = null
  await expect.poll(async () => (tip = await findArrowTip(viewer.page, axis))).not.toBeNull()
  return tip!
}

/** Where the gizmo stands in millimetres, as its dialog says. */
async function readPlace(): Promise<number[]> {
  const { page } = viewer
  // Tapping an arrow without dragging opens the dialog, and cancelling it moves nothing. This
  // needs the gizmo to be on.
  await viewer.tap(await arrowTip('Z'))
  const text = (await page.textContent('#transformPrecisionPivot'))!
  await page.tap('#cancelTransformPrecision')
  // Commas group the thousands and would split a number: 6,700 has to become 6700 before the
  // digits are matched. Signs and decimals are kept.
  return [...text.replaceAll(',', '').matchAll(/-?\d+(\.\d+)?/g)].map(([number]) => Number(number))
}

/**
 * Where the gizmo of GB-26 stands before a move, as x, y and z.
 */
const start = [6700, 20, 7540]

test('a finger drags a panel along an arrow, and undo brings it back', async () => {
  const tip = await arrowTip('X')
  // The finger goes down as well as right, yet x alone may change; the other two must stay exactly
  // as they were.
  await viewer.drag([{ from: tip, to: { x: tip.x + 60, y: tip.y + 20 } }])
  const [x, ...others] = await readPlace()
  expect(x).toBeGreaterThan(start[0]! + 1000)
  expect(others).toEqual(start.slice(1))
  await viewer.page.keyboard.press('Control+z')
  expect(await viewer.toastText('已撤销')).toBe('已撤销：操作轴移动 1 个物件（仅本次查看）')
  expect(await readPlace()).toEqual(start)
})

test('a second finger neither ends a drag nor moves the view', async () => {
  const tip = await arrowTip('X')
  const halfWay = { x: tip.x + 30, y: tip.y + 10 }
  await viewer.touch('touchStart', [tip])
  await viewer.touch('touchMove', [halfWay])
  // Each call lists all the fingers on the screen, so the first one is repeated where it was while
  // the second is put down.
  await viewer.touch('touchStart', [halfWay, { x: 60, y: 300 }])
  await viewer.touch('touchMove', [halfWay, { x: 60, y: 500 }])
  await viewer.touch('touchMove', [
    { x: tip.x + 60, y: tip.y + 20 },
    { x: 160, y: 500 },
  ])
  // An empty list means that no finger is left, so both are lifted at once.
  await viewer.touch('touchEnd', [])
  const [x] = await readPlace()
  expect(x).toBeGreaterThan(start[0]! + 2000)
  await viewer.page.keyboard.press('Control+z')
  // With the panel back in place, its arrow can be at the same pixel only if the view has not
  // moved either.
  expect(await arrowTip('X')).toEqual(tip)
})

// The interruptions are wrapped in functions because there is no viewer yet when this table is
// built.
test.each<[string, () => Promise<unknown>]>([
  ['the system takes the finger away', () => viewer.touch('touchCancel', [])],
  ['the page loses the focus', () => viewer.page.evaluate(() => window.dispatchEvent(new Event('blur')))],
  ['the back button', () => viewer.page.evaluate('TavikHandleBack()')],
  ['undo on a keyboard', () => viewer.page.keyboard.press('Control+z')],
])('a drag leaves nothing half moved: %s', async (_, interrupt) => {
  const tip = await arrowTip('X')
  await viewer.touch('touchStart', [tip])
  await viewer.touch('touchMove', [{ x: tip.x + 40, y: tip.y + 14 }])
  await viewer.touch('touchMove', [{ x: tip.x + 60, y: tip.y + 20 }])
  await interrupt()
  // The finger is still down and does nothing more; the system may have none left to move.
  await viewer.touch('touchMove', [{ x: tip.x + 80, y: tip.y + 20 }]).catch(() => {})
  await viewer.touch('touchEnd', []).catch(() => {})
  // Some interruptions may switch the gizmo off, and readPlace needs it. Where it is still on,
  // this changes nothing.
  await switchGizmo(true)
  expect(await readPlace()).toEqual(start)
})

test('a tap on an arrow takes an exact distance', async () => {
  const { page } = viewer
  await viewer.tap(await arrowTip('X'))
  await page.getByText('精确移动 · X轴').waitFor()
  // A sign is refused because the direction is chosen by a button.
  await page.fill('#transformPrecisionInput', '-250')
  await page.tap('#confirmTransformPrecision')
  await page.getByText('请输入非负数，再用正向或负向按钮选择方向').waitFor()
  // This reads as 10,000,000,000 and so lies beyond either of the two limits.
  await page.fill('#transformPrecisionInput', '1e10')
  await page.tap('#confirmTransformPrecision')
  await page.getByText(`移动距离（mm）请输入 0–${inCompany ? '3,100,000,000' : '160,000'}`).waitFor()
  await page.tap('#transformPrecisionNegative')
  await page.fill('#transformPrecisionInput', '250')
  await page.tap('#confirmTransformPrecision')
  await viewer.toastText('沿 X轴负向移动 250 mm；仅本次查看有效，原3DM文件未改写')
  // 250 mm in the negative direction: 6700 − 250 = 6450.
  expect(await readPlace()).toEqual([6450, 20, 7540])
  await page.tap('#transformReset')
  await viewer.toastText('已还原 1 个物件在本次会话中的调整')
  expect(await readPlace()).toEqual(start)
})

test('the panel can be closed, and stays so for the next object, while the handles go on', async () => {
  const { page } = viewer
  await page.tap('#closeTransformPanel')
  await viewer.toastText('面板已收起')
  await viewer.tap({ x: 289, y: 610 })
  await expect.poll(() => page.textContent('#objectInfo')).toContain('GB-10')
  await arrowTip('X')
  expect(await page.isVisible('#transformPanel')).toBe(false)
  // Closing the panel lasts until the gizmo is switched off and on again.
  await switchGizmo(false)
  await switchGizmo(true)
  await page.locator('#transformPanel').waitFor()
})

test('the view makes room where the panel would lie on the handles of a low object', async () => {
  await viewer.tap({ x: 289, y: 610 })
  await expect.poll(() => viewer.page.textContent('#objectInfo')).toContain('GB-10')
  const panelPlace = await viewer.page.locator('#transformPanel').boundingBox()
  // y grows downwards, so a smaller value means that the tip lies above the upper edge of the
  // panel.
  expect((await arrowTip('X')).y).toBeLessThan(panelPlace!.y)
})

test('a copy goes from corner to corner, and undo takes it away again', async () => {
  const { page } = viewer
  await page.tap('#outputButton')
  await page.tap('#outputModifyTab')
  await page.tap('#copySelectionPointToPoint')
  await viewer.tap(panelCorner)
  await viewer.toastText('基点已锁定（顶点）')
  await viewer.tap(facadeCorner)
  await viewer.toastText('已复制 1 个物件到目标点')
  // Five panels to the left and one floor up. The panels' corners are 20 mm apart: the tap may take either.
  const [x, y, z] = await readPlace()
  expect([600, 620]).toContain(x)
  expect(y).toBe(20)
  expect([10540, 10560]).toContain(z)
  await page.keyboard.press('Control+z')
  await viewer.toastText('已撤销：点到点复制 1 个物件')
  expect(await readPlace()).toEqual(start)
  expect(viewer.problems).toEqual([])
})

test('the dialog opens under the finger without being pressed by it', async () => {
  const { page } = viewer
  const tip = await arrowTip('X')
  // Where the button that closes the dialog is going to be.
  const [right, down] = [364 - tip.x, 562 - tip.y]
  // Two fingers moving alike shift the view, here by just enough to bring the arrow under the
  // future button. A tip at 250, 400 needs 114 to the right and 162 down, so the first finger goes
  // from 60, 200 to 174, 362.
  const fingers = [60, 260].map((x) => ({ from: { x, y: 200 }, to: { x: x + right, y: 200 + down } }))
  await viewer.drag(fingers)
  await viewer.tap(await arrowTip('X'))
  // Time enough for a late click of the same tap to close the dialog, if it were to hit the
  // button.
  await page.waitForTimeout(400)
  const isOpen = await page.isVisible('#transformPrecisionDialog')
  if (isOpen) await page.tap('#cancelTransformPrecision')
  // The view is moved back before the result is checked, so this happens even when the check
  // fails.
  await viewer.drag(fingers.map(({ from, to }) => ({ from: to, to: from })))
  expect(isOpen).toBe(true)
})
