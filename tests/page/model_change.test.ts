/*
 * Changes the model in an open viewer and checks what the old one leaves behind: graphics objects,
 * heap, display mode, and work the user would lose. Each test opens a viewer of its own from the
 * shared phone, takes a reading with one model open, brings in another, and compares. The two
 * tests that call heldResources pass countGraphicsObjects as the prepare step of their viewer.
 * Toasts serve as the signal that a step has ended, so their order matters: an old one has to be
 * gone before the next is waited for.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { facadeFile, freeFormFile, modelFile, practiceModels } from '../support/fixtures.ts'
import { holderOf } from '../support/heap_holders.ts'
import { hostCalls, sendHostEvent } from '../support/host_stand_in.ts'
import { SETTLED_HOST } from '../support/page_driver.ts'
import { countGraphicsObjects, heldResources } from '../support/page_resources.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

test('ten opens in a row leave behind what two do', async () => {
  const { path } = await facadeFile({ panels: 400, layers: 10 })
  const blocks = join(practiceModels, 'bar_joints.3dm')
  // The drawing with blocks is optional. Where it is not on the disk, the rounds run with the
  // façade alone, and the comparison still holds because both readings come after rounds over the
  // same list.
  const models = existsSync(blocks) ? [path, blocks] : [path]
  const viewer = await phone.openViewer({ prepare: countGraphicsObjects })
  const openBoth = async () => {
    for (const model of models) {
      await viewer.openModel(model)
      await viewer.tap({ x: 190, y: 470 })
      // The toast of this open must not be taken for that of the next.
      await viewer.page.locator('#toast.hidden').waitFor({ state: 'attached' })
    }
  }
  // Two rounds come before the first reading, so that what is made once and then kept is already
  // counted in it. With both models this is four opens before the first reading and eight more
  // before the second.
  await openBoth()
  await openBoth()
  const early = await heldResources(viewer.page)
  for (let round = 0; round < 4; round++) await openBoth()
  const late = await heldResources(viewer.page)

  // All counts must match exactly. The heap is exempt here, because it never comes out the same to
  // the byte, and gets its own limit below.
  expect(late).toEqual({ ...early, heapBytes: expect.any(Number) })
  // What the engine notes about the code it runs grows for some rounds more, then levels off; a kept model would not.
  expect(late.heapBytes).toBeLessThan(early.heapBytes * 1.15)
  expect(viewer.problems).toEqual([])
})

test('a closed model leaves the memory, also after a distance was begun on it', async () => {
  const viewer = await phone.openViewer()
  await viewer.openModel((await facadeFile({ panels: 12, layers: 3 })).path)
  // The click is sent from inside the page, which works whether or not the button can be seen; a
  // tap would wait until it could be reached.
  await viewer.page.$eval('[data-drawing-tool="distance"]', (button) => (button as HTMLElement).click())
  await viewer.page.tap('#chooseAreaAnnotation')
  await viewer.tap({ x: 190, y: 470 })
  await viewer.toastText('起点')
  // The panel must be found while its model is open. Without this, the null at the end could just
  // as well mean that the search finds nothing at all.
  expect(await holderOf(viewer.page, 'GB-11')).not.toBe(null)
  await viewer.page.locator('#toast.hidden').waitFor({ state: 'attached' })
  await viewer.openModel((await freeFormFile({ width: 2000, length: 3000, height: 400 })).path)
  expect(await holderOf(viewer.page, 'GB-11')).toBe(null)
})

test('a model that is cancelled just before it takes the place of another one leaves nothing on the graphics card', async () => {
  const viewer = await phone.openViewer({ prepare: countGraphicsObjects })
  const { page } = viewer
  await viewer.openModel((await facadeFile({ panels: 12, layers: 3 })).path)
  await viewer.settledShare()
  // The count of the façade alone, which the cancelled model has to leave unchanged.
  const { textures } = await heldResources(page)

  await page.evaluate(() => {
    // The two commas skip the first two stages; the third one is where the new model is about to
    // replace the old.
    const [, , setUp] = document.getElementById('loadingStages')!.children
    let shown = ''
    // The observer runs in the page right after a change there, so the cancel falls between two
    // steps of the set-up. Clicking from the test would be too slow to hit that moment reliably.
    const watch = new MutationObserver(() => {
      const progress = document.getElementById('loadingPercent')!.textContent!
      if (!setUp!.classList.contains('active') || progress === shown) return
      // The first progress text of this stage is merely remembered, and the next different one
      // triggers the cancel. If it read 90 and then 95, the click would come at 95. Disconnecting
      // also drops the changes that the click itself causes, so there is no second click.
      if (shown) {
        document.getElementById('cancelModelLoad')!.click()
        watch.disconnect()
      }
      shown = progress
    })
    // Attributes are watched for the class of the stage, and child lists because setting a text
    // replaces the text node.
    watch.observe(document.getElementById('loading')!, { childList: true, attributes: true, subtree: true })
  })
  // One text dot is all this model holds, so a texture made for it would show as a difference in
  // the count.
  const { path } = await modelFile('one-dot', (_core, document) => {
    document.objects().addTextDot('轴线', [0, 0, 0], null)
  })
  await viewer.chooseFile(path)
  await viewer.toastText('已取消模型加载')
  // The façade must still be the open model, or equal counts would compare two different things.
  expect(await page.textContent('#fileName')).toContain('facade-12')
  expect((await heldResources(page)).textures).toBe(textures)
})

test.skipIf(!existsSync(practiceModels))(
  'a façade after a drawing in wireframe is not see-through',
  async () => {
    const viewer = await phone.openViewer()
    // The display mode is the last word but one of the title: of four words, the third.
    const title = async () => (await viewer.page.textContent('#singleViewTitle'))!.split(/\s+/).at(-2)
    await viewer.openModel(join(practiceModels, 'lamp_drawing.3dm'))
    expect(await title()).toBe('线框')
    await viewer.openModel((await facadeFile({ panels: 12, layers: 3 })).path)
    expect(await title()).toBe('着色')
  },
)

test('a file out of a chat waits while the open model has work to lose, and comes at once when it has none', async () => {
  const { path, bytes } = await facadeFile({ panels: 12, layers: 3 })
  // One body serves for all the names below. The name goes into the query of the address and does
  // not change which file is served.
  phone.site.hostFiles.set('next', { body: bytes })
  const viewer = await phone.openViewer({
    host: {
      ...SETTLED_HOST,
      discardIncomingRecentFile: { answer: true },
      commitIncomingRecentFile: { answer: { ok: true } },
    },
  })
  const { page } = viewer
  const receive = (name: string) =>
    sendHostEvent(page, 'tavik-open-3dm', {
      url: `./host/next?${name}`,
      name,
      recentId: 'a3f0c1d2-0000-4000-8000-000000000001',
      commitRequired: true,
    })
  const question = page.locator('.dialog:has([data-answer])')
  const fileName = () => page.textContent('#fileName')

  await viewer.openModel(path)
  // An open selection filter is no work to lose, so the file must replace the model without a
  // question and close the dialog as well.
  await page.tap('#selectButton')
  await page.tap('#selectionFilterTool')
  await receive('一.3dm')
  await expect.poll(fileName).toBe('一.3dm')
  expect(await page.isVisible('#selectionFilterDialog')).toBe(false)

  await page.tap('#fieldButton')
  await page.tap('#addArrow')
  await viewer.drag([{ from: { x: 100, y: 300 }, to: { x: 200, y: 400 } }])
  await viewer.toastText('箭头已添加')
  await receive('二.3dm')
  expect(await question.locator('.readout').textContent()).toContain('“二.3dm”后，当前模型的标记和测量将丢失')
  // Going back while the question is open counts as keeping the model; true says that the page has
  // dealt with it.
  expect(await page.evaluate(() => window.TavikHandleBack?.())).toBe(true)
  await viewer.toastText('已保留当前模型')
  expect(await question.count()).toBe(0)
  expect(await page.locator('#markupItems .markup-line').count()).toBe(1)
  const discarded = (await hostCalls(page)).filter(({ method }) => method === 'discardIncomingRecentFile')
  expect(discarded).toHaveLength(1)

  await page.tap('#fieldButton')
  await page.fill('#issueNote', '只写了一半')
  await page.tap('#saveIssue')
  // This note is typed but not saved when the file arrives. The one saved before it is found again
  // further down.
  await page.fill('#issueNote', '又一条')
  await receive('三.3dm')
  expect(await question.locator('.readout').textContent()).toContain('当前模型的问题备注将丢失')
  await question.getByText('打开新模型').tap()
  await expect.poll(fileName).toBe('三.3dm')

  // What was brought back lies in the storage still.
  await receive('一.3dm')
  await expect.poll(fileName).toBe('一.3dm')
  // Until then the toast about the file may still take the place of the next one.
  await page.locator('#loading.hidden').waitFor({ state: 'attached' })
  // Bringing back a saved issue must not count as new work: the file that follows opens without a
  // question.
  await page.locator('.issue-item').getByText('查看').tap()
  await viewer.toastText('已恢复该现场问题')
  await receive('四.3dm')
  await expect.poll(fileName).toBe('四.3dm')
  expect(viewer.problems).toEqual([])
})
