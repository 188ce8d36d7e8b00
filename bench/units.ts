import type { Page } from 'playwright-core'
import { unitFacadeFile } from '../tests/support/fixtures.ts'
import { type Phone, startPhone, type Viewer } from '../tests/support/page_driver.ts'
import { ms } from './figures.ts'
import { longestTaskOf, lookingForFileMs } from './probes.ts'

const units = 6000
const layerCounts = [6, 20]
/** A phone's processor against the one that measures. */
const slowness = 4

const press = (selector: string) => (viewer: Viewer) =>
  viewer.page.locator(selector).evaluate((element: HTMLElement) => element.click())

/** The text stays when the toast is gone. */
const said = (viewer: Viewer, begin: string) =>
  viewer.page.waitForFunction(
    (text) => document.getElementById('toast')!.textContent!.startsWith(text),
    begin,
    { timeout: 200_000 },
  )

async function undo(viewer: Viewer) {
  await press('#undoSessionEdit')(viewer)
  await said(viewer, '已撤销')
}

async function copyToLayer(viewer: Viewer) {
  await press('#layersButton')(viewer)
  await viewer.page.locator('.layer-row').first().dispatchEvent('contextmenu')
  await press('#copyObjectsToLayerAction')(viewer)
  await press('#closeLayers')(viewer)
  await said(viewer, '已复制')
}

/** Right after opening: the index that later searches look into is still being built. */
async function search(viewer: Viewer) {
  await viewer.page.locator('#boardSearch').evaluate((field: HTMLInputElement) => {
    field.value = 'DY-12'
  })
  await press('#searchBoard')(viewer)
}

const actions: readonly [name: string, act: (viewer: Viewer) => Promise<unknown>][] = [
  ['the first search', search],
  ['selecting a unit', (viewer) => viewer.tap({ x: 206, y: 460 })],
  ['selecting another one', (viewer) => viewer.tap({ x: 180, y: 480 })],
  ['the first zoom to a unit', press('#focusSelected')],
  ['selecting all', press('#selectAllObjectsTool')],
  ['copying all', copyToLayer],
  ['undoing the copy', undo],
]

/** Until a frame that began later has been drawn. */
const nextFrame = (page: Page) =>
  page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))))

/** On a page of its own: to collect all garbage takes compiled code along, and what comes next is slower than it ever is for people. */
async function heapBytes(phone: Phone, path: string): Promise<number> {
  const viewer = await phone.openViewer()
  await viewer.openModel(path)
  const session = await viewer.page.context().newCDPSession(viewer.page)
  await session.send('HeapProfiler.enable')
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  await viewer.close()
  return usedSize
}

async function measureOne(phone: Phone, layers: number): Promise<Record<string, string>> {
  const { path } = await unitFacadeFile({ units, layers })
  const viewer = await phone.openViewer()
  await viewer.page.waitForTimeout(lookingForFileMs)
  const session = await viewer.page.context().newCDPSession(viewer.page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: slowness })
  const figures: Record<string, string> = {
    opening: ms(await longestTaskOf(viewer.page, () => viewer.openModel(path), slowness)),
  }
  for (const [name, act] of actions) {
    let shownAfter = 0
    const longest = await longestTaskOf(
      viewer.page,
      async () => {
        const started = Date.now()
        await act(viewer)
        await nextFrame(viewer.page)
        shownAfter = Date.now() - started
      },
      slowness,
    )
    figures[name] = ms(longest)
    figures[`${name}, until it shows`] = ms(shownAfter)
  }
  await viewer.close()
  figures['heap of the open model'] = `${((await heapBytes(phone, path)) / 1048576).toFixed(0)} MiB`
  return figures
}

/**
 * A façade of placed blocks on a few and on many layers, with a slow processor: how long the page's thread is kept busy at a stretch,
 * when the result is seen, and what the page holds.
 */
export async function measureUnits(): Promise<Record<string, string>> {
  const phone = await startPhone()
  try {
    const figures: Record<string, string> = {}
    for (const layers of layerCounts)
      for (const [title, figure] of Object.entries(await measureOne(phone, layers)))
        figures[`${layers} layers: ${title}`] = figure
    return figures
  } finally {
    await phone.close()
  }
}
