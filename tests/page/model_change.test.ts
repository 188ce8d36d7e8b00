import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { facadeFile, practiceModels } from '../support/fixtures.ts'
import { type Phone, startPhone } from '../support/page_driver.ts'
import { countGraphicsObjects, heldResources } from '../support/page_resources.ts'

let phone: Phone
beforeAll(async () => {
  phone = await startPhone()
})
afterAll(() => phone.close())

test('ten opens in a row leave behind what two do', async () => {
  const { path } = await facadeFile({ panels: 400, layers: 10 })
  const blocks = join(practiceModels, 'bar_joints.3dm')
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
  await openBoth()
  await openBoth()
  const early = await heldResources(viewer.page)
  for (let round = 0; round < 4; round++) await openBoth()
  const late = await heldResources(viewer.page)

  expect(late).toEqual({ ...early, heapBytes: expect.any(Number) })
  // What the engine notes about the code it runs grows for some rounds more, then levels off; a kept model would not.
  expect(late.heapBytes).toBeLessThan(early.heapBytes * 1.15)
  expect(viewer.problems).toEqual([])
  await viewer.close()
})

test.skipIf(!existsSync(practiceModels))(
  'a façade after a drawing in wireframe is not see-through',
  async () => {
    const viewer = await phone.openViewer()
    const title = async () => (await viewer.page.textContent('#singleViewTitle'))!.split(/\s+/).at(-2)
    await viewer.openModel(join(practiceModels, 'lamp_drawing.3dm'))
    expect(await title()).toBe('线框')
    await viewer.openModel((await facadeFile({ panels: 12, layers: 3 })).path)
    expect(await title()).toBe('着色')
    await viewer.close()
  },
)
