/*
 * Opens one model twenty times in a single viewer and reports the buffers, textures, workers and
 * heap held after the second and the last open, so that growth between the two shows what replaced
 * models leave behind.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { facadeFile, practiceModels } from '../tests/support/fixtures.ts'
import { startPhone } from '../tests/support/page_driver.ts'
import { countGraphicsObjects, heldResources } from '../tests/support/page_resources.ts'

const opens = 20

/** What stays behind when a model with many blocks is opened and replaced again and again. */
export async function measureModelChange(): Promise<Record<string, string>> {
  const blocks = join(practiceModels, 'site_blocks.3dm')
  const path = existsSync(blocks) ? blocks : (await facadeFile({ panels: 400, layers: 10 })).path
  const phone = await startPhone()
  try {
    const viewer = await phone.openViewer({ prepare: countGraphicsObjects })
    const figures: Record<string, string> = {}
    for (let open = 1; open <= opens; open++) {
      await viewer.openModel(path)
      await viewer.page.locator('#toast.hidden').waitFor({ state: 'attached' })
      // The second open is the first that replaces a model. Comparing it with open 20 keeps what
      // the first open sets up from counting as growth.
      if (open !== 2 && open !== opens) continue
      const held = await heldResources(viewer.page)
      figures[`after ${open} opens`] =
        `${held.buffers} buffers, ${held.textures} textures, ${held.workers} workers, ${(held.heapBytes / 1048576).toFixed(1)} MiB heap`
    }
    return figures
  } finally {
    await phone.close()
  }
}
