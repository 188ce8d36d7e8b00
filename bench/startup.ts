/*
 * Measures in a real browser how soon the viewer can be used after navigation, and what it fetches
 * until then. One phone serves all measurements, which run one after another, and each opens
 * viewers of its own and closes them again. Start times are set against a page that only creates a
 * renderer, so that the program's own share shows. Page times come from the page's own
 * performance.now(), which counts from the navigation, so no start time has to be carried over
 * from Node.js.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { type Phone, startPhone } from '../tests/support/page_driver.ts'
import { median, ms } from './figures.ts'

const repetitions = 7
/**
 * Goes to the browser as its throttling rate, where 1 is full speed and 4 makes the processor four
 * times slower.
 */
const slowProcessor = 4

/** The least a viewer can do: a page that only creates the renderer. */
const emptyPage = `<!doctype html><canvas id="canvas"></canvas><script type="module">
  import { WebGLRenderer } from './three.module.js'
  new WebGLRenderer({
    canvas: document.getElementById('canvas'),
    antialias: true,
    preserveDrawingBuffer: true,
    logarithmicDepthBuffer: true,
  })
  document.body.append(Object.assign(document.createElement('p'), { id: 'ready', textContent: '.' }))
</script>`

function serveEmptyPage({ site }: Phone): string {
  const three = dirname(createRequire(import.meta.url).resolve('three'))
  const script = { 'Content-Type': 'text/javascript' }
  // Both files are needed: three.module.js imports three.core.js from beside it.
  for (const name of ['three.module.js', 'three.core.js']) {
    site.hostFiles.set(name, { body: readFileSync(join(three, name)), headers: script })
  }
  const body = new TextEncoder().encode(emptyPage)
  site.hostFiles.set('empty.html', { body, headers: { 'Content-Type': 'text/html' } })
  return `${site.address}host/empty.html`
}

/** From navigation until the page has drawn a frame and its whole program is there. */
async function timeToProgram(page: Page, address: string, element: string): Promise<number> {
  await page.goto(address)
  await page.locator(element).waitFor()
  // A frame callback runs before its frame is painted. The timeout set inside it runs as a later
  // task, so the time is taken after the frame's own work and not before it.
  return page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => setTimeout(() => drawn(performance.now())))),
  )
}

async function medianStart(phone: Phone): Promise<{ ours: number; empty: number }> {
  const ours: number[] = []
  const empty: number[] = []
  const emptyAddress = serveEmptyPage(phone)
  for (let round = 0; round < repetitions; round++) {
    const viewer = await phone.openViewer()
    // Both pages are timed in the same viewer in every round, so that a slow moment of the machine
    // is likely to touch both figures.
    ours.push(await timeToProgram(viewer.page, phone.site.address, '#emptyOpenButton'))
    empty.push(await timeToProgram(viewer.page, emptyAddress, '#ready'))
    await viewer.close()
  }
  return { ours: median(ours), empty: median(empty) }
}

/** From navigation until a tap opens the file picker, for a user who taps until it does. */
async function medianPicker(phone: Phone, slowness: number): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < repetitions; round++) {
    const { page, close } = await phone.openViewer({ prepare: notePicker })
    // Only the very first start shows a hint below the button.
    await page.reload()
    // The button's place is taken from a page that is already laid out, because the taps below
    // begin before the new page has a button to ask. The corner of its box plus 9 pixels lies just
    // inside it.
    const { x, y } = (await page.locator('#emptyOpenButton').boundingBox())!
    const session = await page.context().newCDPSession(page)
    await session.send('Emulation.setCPUThrottlingRate', { rate: slowness })
    await page.goto('about:blank')
    // Returns as soon as the new document begins to load, so that the first taps can come too
    // early, as an impatient user's would. The slowdown is set before, and therefore covers the
    // whole start.
    await page.goto(phone.site.address, { waitUntil: 'commit' })
    let openedAt: number | undefined
    while (openedAt === undefined) {
      await page.touchscreen.tap(x + 9, y + 9)
      // Stays undefined until a tap has reached the file input. The result is the page's own time
      // of that click, so the round trips of this loop add nothing to it beyond the spacing of the
      // taps.
      openedAt = await page.evaluate(() => (window as { pickerOpenedAt?: number }).pickerOpenedAt)
    }
    times.push(openedAt)
    await close()
  }
  return median(times)
}

async function notePicker(page: Page) {
  // Nobody answers it.
  page.on('filechooser', () => {})
  // An init script runs in each new document before the page's scripts, so it is there again after
  // the reload and the later navigations. The time noted belongs to the current document alone.
  await page.addInitScript(() => {
    const noted = window as { pickerOpenedAt?: number }
    const note = ({ target }: Event) => {
      if ((target as Element).id === 'fileInput') noted.pickerOpenedAt ??= performance.now()
    }
    // Listening on the window in the capture phase hears the click before handlers further down
    // can stop it.
    addEventListener('click', note, true)
  })
}

/** What the page fetches before a file is chosen, each file compressed as a server or an app package would. */
async function loadedBeforeOpen(phone: Phone): Promise<{ bytes: number; files: string[] }> {
  const files = new Map<string, number>()
  const viewer = await phone.openViewer({
    prepare: async (page) => {
      page.on('response', async (response) => {
        // A response without a readable body, such as a redirect, counts as empty instead of
        // ending the measurement. A path fetched twice is counted once, with its latest size.
        const body = await response.body().catch(() => Buffer.alloc(0))
        files.set(new URL(response.url()).pathname, gzipSync(body).length)
      })
    },
  })
  // Leaves time for late requests and for the handlers above, which nobody awaits.
  await viewer.page.waitForTimeout(2000)
  await viewer.close()
  return { bytes: [...files.values()].reduce((sum, size) => sum + size, 0), files: [...files.keys()] }
}

/** From a tap on a menu's button to the first frame that shows the menu. */
async function menuDelay(phone: Phone): Promise<{ frames: number; time: number }> {
  const viewer = await phone.openViewer()
  // The click and the wait run in one call inside the page, so no round trip to Node.js is
  // counted. A menu that the click shows at once gives 1 frame, the least possible, since the
  // height is first read after a frame callback.
  const delay = await viewer.page.evaluate(async () => {
    const menu = document.getElementById('fileMenu')!
    const started = performance.now()
    document.getElementById('openButton')!.click()
    let frames = 0
    do {
      await new Promise(requestAnimationFrame)
      frames++
    } while (menu.getBoundingClientRect().height === 0)
    return { frames, time: performance.now() - started }
  })
  await viewer.close()
  return delay
}

export async function measureStartup(): Promise<Record<string, string>> {
  const phone = await startPhone()
  try {
    const start = await medianStart(phone)
    const loaded = await loadedBeforeOpen(phone)
    const menu = await menuDelay(phone)
    return {
      'start page usable': `${ms(start.ours)}, ${(start.ours / start.empty).toFixed(2)} × an empty page with a renderer (${ms(start.empty)})`,
      'its button opens the file picker after': ms(await medianPicker(phone, 1)),
      [`the same, processor slowed ${slowProcessor} ×`]: ms(await medianPicker(phone, slowProcessor)),
      'loaded before a file is chosen': `${(loaded.bytes / 1024).toFixed(0)} KiB compressed; reading core: ${loaded.files.some((file) => file.endsWith('.wasm')) ? 'yes' : 'no'}`,
      'a menu opens after': `${menu.frames} frame, ${ms(menu.time)}`,
    }
  } finally {
    // Also runs when a measurement throws, so the browser and the site do not stay behind.
    await phone.close()
  }
}
