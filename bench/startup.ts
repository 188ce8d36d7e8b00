import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { type Phone, type Point, startPhone } from '../tests/support/page_driver.ts'
import { median, ms } from './figures.ts'

const repetitions = 7

/** The least a viewer can do: a page that only creates the renderer, and then opens the file picker wherever it is tapped. */
const emptyPage = `<!doctype html><canvas id="canvas"></canvas><input id="fileInput" type="file" hidden /><script type="module">
  import { WebGLRenderer } from './three.module.js'
  new WebGLRenderer({
    canvas: document.getElementById('canvas'),
    antialias: true,
    preserveDrawingBuffer: true,
    logarithmicDepthBuffer: true,
  })
  document.body.append(Object.assign(document.createElement('p'), { id: 'ready', textContent: '.' }))
  document.documentElement.addEventListener('click', ({ target }) => {
    if (target.id !== 'fileInput') document.getElementById('fileInput').click()
  })
</script>`

function serveEmptyPage({ site }: Phone): string {
  const three = dirname(createRequire(import.meta.url).resolve('three'))
  const script = { 'Content-Type': 'text/javascript' }
  for (const name of ['three.module.js', 'three.core.js']) {
    site.hostFiles.set(name, { body: readFileSync(join(three, name)), headers: script })
  }
  const body = new TextEncoder().encode(emptyPage)
  site.hostFiles.set('empty.html', { body, headers: { 'Content-Type': 'text/html' } })
  return `${site.address}host/empty.html`
}

/** From navigation until a tap opens the file picker, for a user who taps until it does. */
async function timeToPicker(page: Page, address: string, place: Point): Promise<number> {
  await page.goto('about:blank')
  await page.goto(address, { waitUntil: 'commit' })
  let openedAt: number | undefined
  while (openedAt === undefined) {
    await page.touchscreen.tap(place.x, place.y)
    openedAt = await page.evaluate(() => (window as { pickerOpenedAt?: number }).pickerOpenedAt)
  }
  await page.waitForLoadState()
  return openedAt
}

async function notePicker(page: Page) {
  // Nobody answers it.
  page.on('filechooser', () => {})
  await page.addInitScript(() => {
    const noted = window as { pickerOpenedAt?: number }
    addEventListener(
      'click',
      ({ target }) => {
        if ((target as Element).id === 'fileInput') noted.pickerOpenedAt ??= performance.now()
      },
      true,
    )
  })
}

/** From navigation until the page has drawn a frame and its whole program is there. */
async function timeToProgram(page: Page, address: string, element: string): Promise<number> {
  await page.goto(address)
  await page.locator(element).waitFor()
  return page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => setTimeout(() => drawn(performance.now())))),
  )
}

async function measureStart(phone: Phone) {
  const times = {
    picker: [] as number[],
    emptyPicker: [] as number[],
    program: [] as number[],
    empty: [] as number[],
  }
  const emptyAddress = serveEmptyPage(phone)
  const { address } = phone.site
  for (let round = 0; round < repetitions; round++) {
    const { page, close } = await phone.openViewer({ prepare: notePicker })
    times.program.push(await timeToProgram(page, address, '#emptyOpenButton'))
    const { x, y } = (await page.locator('#emptyOpenButton').boundingBox())!
    times.empty.push(await timeToProgram(page, emptyAddress, '#ready'))
    times.picker.push(await timeToPicker(page, address, { x: x + 9, y: y + 9 }))
    times.emptyPicker.push(await timeToPicker(page, emptyAddress, { x: x + 9, y: y + 9 }))
    await close()
  }
  return {
    picker: median(times.picker),
    emptyPicker: median(times.emptyPicker),
    program: median(times.program),
    empty: median(times.empty),
  }
}

const beside = (ours: number, empty: number) =>
  `${ms(ours)}, ${(ours / empty).toFixed(2)} × an empty page with a renderer (${ms(empty)})`

/** What the page fetches before a file is chosen, each file compressed as a server or an app package would. */
async function loadedBeforeOpen(phone: Phone): Promise<{ bytes: number; files: string[] }> {
  const files = new Map<string, number>()
  const viewer = await phone.openViewer({
    prepare: async (page) => {
      page.on('response', async (response) => {
        const body = await response.body().catch(() => Buffer.alloc(0))
        files.set(new URL(response.url()).pathname, gzipSync(body).length)
      })
    },
  })
  await viewer.page.waitForTimeout(2000)
  await viewer.close()
  return { bytes: [...files.values()].reduce((sum, size) => sum + size, 0), files: [...files.keys()] }
}

/** From a tap on a menu's button to the first frame that shows the menu. */
async function menuDelay(phone: Phone): Promise<{ frames: number; time: number }> {
  const viewer = await phone.openViewer()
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
    const start = await measureStart(phone)
    const loaded = await loadedBeforeOpen(phone)
    const menu = await menuDelay(phone)
    return {
      'a file can be chosen after': beside(start.picker, start.emptyPicker),
      'start page usable': beside(start.program, start.empty),
      'loaded before a file is chosen': `${(loaded.bytes / 1024).toFixed(0)} KiB compressed; reading core: ${loaded.files.some((file) => file.endsWith('.wasm')) ? 'yes' : 'no'}`,
      'a menu opens after': `${menu.frames} frame, ${ms(menu.time)}`,
    }
  } finally {
    await phone.close()
  }
}
