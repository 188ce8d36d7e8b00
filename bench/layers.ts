/*
 * Times two taps around the layer panel: hiding one layer in a model of many panels, and opening
 * the panel in a model of many layers. Each figure is the median of several rounds, and every
 * round takes its tap back so that the next starts from the same state.
 */
import type { Page } from 'playwright-core'
import { facadeFile } from '../tests/support/fixtures.ts'
import { startPhone } from '../tests/support/page_driver.ts'
import { median, ms } from './figures.ts'

const repetitions = 7

/** How long the page is busy with a tap: its handlers, style and layout. Drawing the next frame is not part of it. */
function tapTime(page: Page, selector: string): Promise<number> {
  return page.evaluate((target) => {
    const element = document.querySelector<HTMLElement>(target)!
    const started = performance.now()
    element.click()
    // Asking for a box forces the pending style and layout work to be done now, within the
    // measured time.
    document.body.getBoundingClientRect()
    return performance.now() - started
  }, selector)
}

async function medianTapTime(page: Page, selector: string, undo: string): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < repetitions; round++) {
    times.push(await tapTime(page, selector))
    await tapTime(page, undo)
    // Gives work that the taps put off time to run outside the next measurement.
    await page.waitForTimeout(200)
  }
  return median(times)
}

/** The layer panel of large files. */
export async function measureLayers(): Promise<Record<string, string>> {
  const phone = await startPhone()
  try {
    const few = await phone.openViewer()
    await few.openModel((await facadeFile({ panels: 20_000, layers: 4 })).path)
    // The bulbs are in this panel, so it is opened first.
    await tapTime(few.page, '#layersButton')
    const bulb = '#layerList .layer-visible'
    // The same bulb hides the layer and shows it again, so it serves as its own undo. Of several
    // matches, tapTime takes the first.
    const hide = await medianTapTime(few.page, bulb, bulb)
    await few.close()

    const many = await phone.openViewer()
    await many.openModel((await facadeFile({ panels: 1000, layers: 500 })).path)
    const open = await medianTapTime(many.page, '#layersButton', '#closeLayers')
    await many.close()
    return { 'hiding a layer of 5,000 panels': ms(hide), 'opening the panel of 500 layers': ms(open) }
  } finally {
    await phone.close()
  }
}
