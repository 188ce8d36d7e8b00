/*
 * Walks through the first use of the viewer: privacy consent, opening a model, turning it, tapping
 * a part, and meeting files that cannot be opened. Each test gets its viewer from the shared phone
 * and checks what the user sees: texts, the state of elements, and how much of the canvas is
 * drawn. Models from practice are tried too when their folder exists.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { facadeFile, practiceModels } from '../support/fixtures.ts'
import { hostCalls } from '../support/host_stand_in.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

const middle = { x: 206, y: 460 }

test('the first start asks for the privacy choice, the second one remembers it', async () => {
  const viewer = await phone.openViewer({
    settledUser: false,
    host: { setPrivacyConsent: { answer: JSON.stringify({ ok: true }) } },
  })
  const { page } = viewer
  await page.locator('#privacyChoicePanel:not(.hidden)').waitFor()
  await page.tap('#acceptPrivacyChoice')
  // A hidden element does not count as visible, so the wait asks for it to be attached; the
  // default would wait in vain.
  await page.locator('#privacyChoicePanel.hidden').waitFor({ state: 'attached' })
  expect(await page.isVisible('#emptyOpenButton')).toBe(true)
  expect((await hostCalls(page)).map((call) => call.method)).toContain('setPrivacyConsent')

  await page.reload()
  await page.locator('#emptyState:not(.hidden)').waitFor()
  expect(await page.isVisible('#privacyChoicePanel')).toBe(false)
  expect(viewer.problems).toEqual([])
})

test('a façade opens, turns under the finger, and a tap names the panel', async () => {
  const { path } = await facadeFile({ panels: 12, layers: 3 })
  const viewer = await phone.openViewer()
  const { page } = viewer
  expect(await viewer.openModel(path)).toMatch(/^已打开：/)
  expect(await page.textContent('#fileName')).toContain('facade-12')
  await expect.poll(viewer.drawnShare).toBeGreaterThan(0.05)

  const before = await page.locator('#canvas').screenshot()
  await viewer.drag([{ from: middle, to: { x: 300, y: 420 } }])
  // Compares the bytes of two screenshots: one changed pixel is enough, and polling leaves time
  // for the turn to be drawn.
  await expect.poll(async () => before.equals(await page.locator('#canvas').screenshot())).toBe(false)

  await viewer.tap({ x: 185, y: 480 })
  await expect.poll(() => page.textContent('#objectInfo')).toMatch(/GB-\d+/)
  expect(await page.textContent('#objectInfo')).toMatch(/\dF 面板/)
  // A tap beside the model clears the selection, so the info box must go.
  await viewer.tap({ x: 20, y: 250 })
  await page.locator('#objectInfo.hidden').waitFor({ state: 'attached' })
  expect(viewer.problems).toEqual([])
})

describe('a bad file leaves the open model alone', () => {
  const text = new TextEncoder().encode('这不是模型，只是一段文字。'.repeat(20))
  test.each([
    ['another extension', '说明.txt', () => text],
    ['a text with the name of a model', '说明.3dm', () => text],
    ['an empty file', '空.3dm', () => new Uint8Array()],
    ['half a file', '一半.3dm', (good: Uint8Array) => good.slice(0, good.length / 2)],
  ])('%s', async (_case, name, bytes) => {
    const good = await facadeFile({ panels: 12, layers: 3 })
    const viewer = await phone.openViewer()
    await viewer.openModel({ name: '幕墙.3dm', bytes: good.bytes })
    // Measured before the bad file comes, as the yardstick for the last check: two decimals let
    // the share differ by less than 0.005.
    const shown = await viewer.drawnShare()
    await viewer.chooseFile({ name, bytes: bytes(good.bytes) })
    // The files may be refused in different words; one of these fragments anywhere on the page is
    // enough.
    await expect
      .poll(() => viewer.page.textContent('body').then((all) => /仅支持|无法|失败|损坏|不是/.test(all ?? '')))
      .toBe(true)
    await viewer.page.locator('#loading.hidden').waitFor({ state: 'attached' })
    expect(await viewer.page.textContent('#fileName')).toContain('幕墙.3dm')
    expect(await viewer.drawnShare()).toBeCloseTo(shown, 2)
  })
})

describe.skipIf(!existsSync(practiceModels))('files from practice', () => {
  // Kept out of the list below, because a view with nothing shown cannot be filled; it has its own
  // test.
  const allHidden = 'waffle_shelf.3dm'
  // The body of a skipped describe still runs to collect its tests, so listing the folder needs
  // its own check.
  const names = existsSync(practiceModels)
    ? readdirSync(practiceModels).filter((name) => name.endsWith('.3dm') && name !== allHidden)
    : []
  test.each(names)('%s opens and fills the view', async (name) => {
    const viewer = await phone.openViewer()
    await viewer.openModel({ name, bytes: new Uint8Array(readFileSync(join(practiceModels, name))) })
    expect(await viewer.page.textContent('#fileName')).toContain(name)
    await expect.poll(viewer.drawnReach).toBeGreaterThan(0.3)
    expect(viewer.problems).toEqual([])
  })

  test('a file whose objects are all hidden names the button that shows them', async () => {
    const viewer = await phone.openViewer()
    await viewer.chooseFile(join(practiceModels, allHidden))
    await viewer.page.getByText('物件全部是隐藏的，请点“选物”中的“显示物件”').waitFor()
    await viewer.page.getByText('知道了').tap()
    await viewer.page.tap('#selectButton')
    await viewer.page.tap('#showHiddenObjectsTool')
    await expect.poll(viewer.drawnShare).toBeGreaterThan(0.005)
    expect(viewer.problems).toEqual([])
  })
})
