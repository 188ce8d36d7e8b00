import { facadeFile, freeFormFile } from '../tests/support/fixtures.ts'
import { holderOf } from '../tests/support/heap_holders.ts'
import { startPhone, type Viewer } from '../tests/support/page_driver.ts'

/** A panel's name, which only the closed model has. */
const panelName = 'GB-11'

/** On the façade, as it opens. */
const places = [
  { x: 150, y: 440 },
  { x: 262, y: 452 },
  { x: 250, y: 520 },
  { x: 160, y: 510 },
]

/** Buttons that leave the page, or wait for a person. */
const others = /file|open|share|privacy|tutorial/i

/**
 * What still holds a closed model after each tool was used on it, with and without a panel selected. `npm run bench -- "closed
 * model:distance"` tries the tools with "distance" in their names.
 */
export async function findHeldModels(part: string): Promise<Record<string, string>> {
  const [{ path: closed }, { path: next }] = await Promise.all([
    facadeFile({ panels: 12, layers: 3 }),
    freeFormFile({ width: 2000, length: 3000, height: 400 }),
  ])
  const phone = await startPhone()
  const found: Record<string, string> = {}
  try {
    let viewer = await phone.openViewer()
    await viewer.openModel(closed)
    const buttons = await viewer.page.$$eval(
      'button.command, button[data-drawing-tool], button[data-tool], button[data-action]',
      (all) =>
        all.map(({ id, dataset }) => {
          const [name, value] = Object.entries(dataset)[0] ?? []
          return id ? `#${id}` : `[data-${name?.replace(/[A-Z]/g, '-$&').toLowerCase()}="${value}"]`
        }),
    )
    const tools = ['nothing', ...new Set(buttons)].filter((tool) => tool.includes(part) && !others.test(tool))
    for (const tool of tools) {
      await useTool(viewer, tool)
      await replace(viewer, next)
      const holder = await holderOf(viewer.page, panelName)
      if (holder) {
        found[tool] = holder
        // What is held now would be found again after the next tool.
        await viewer.close()
        viewer = await phone.openViewer()
      }
      await replace(viewer, closed)
    }
    return { tried: `${tools.length} tools`, ...found }
  } finally {
    await phone.close()
  }
}

async function useTool({ page, tap }: Viewer, tool: string) {
  // Most commands work on what is selected.
  await tap(places[0]!)
  if (tool === 'nothing') return
  await page.$eval(tool, (button) => (button as HTMLElement).click())
  const style = page.locator('#chooseAreaAnnotation')
  if (await style.isVisible()) await style.tap()
  for (const place of places) await tap(place)
}

async function replace({ page, chooseFile, toastText }: Viewer, path: string) {
  await chooseFile(path)
  const answer = page.locator('.dialog [data-answer="yes"]')
  const opened = toastText('已打开：')
  await Promise.race([answer.tap({ timeout: 60_000 }).catch(() => {}), opened])
  await opened
  await page.locator('#loading.hidden').waitFor({ state: 'attached' })
  await page.locator('#toast.hidden').waitFor({ state: 'attached' })
}
