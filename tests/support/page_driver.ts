import {
  type Browser,
  type BrowserContext,
  type CDPSession,
  chromium,
  type Locator,
  type Page,
} from 'playwright-core'
import { type HostAnswers, installHost, QUIET_HOST } from './host_stand_in.ts'
import { type Site, serveSite } from './site.ts'

export interface Point {
  x: number
  y: number
}

/** Draws without a graphics card. */
const SOFTWARE_GRAPHICS = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist']

const QUIET_BROWSER = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
]

/** Taps that are farther apart are two taps. */
const doubleTapMs = 340

export function launchBrowser(extraFlags: readonly string[] = []): Promise<Browser> {
  return chromium.launch({
    executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
    args: [...SOFTWARE_GRAPHICS, ...QUIET_BROWSER, ...extraFlags],
  })
}

export interface ViewerOptions {
  viewport?: { width: number; height: number }
  /** Methods of the host app; none: the page runs in a plain browser. */
  host?: HostAnswers | null
  /** Whether the privacy policy was accepted and the tutorial seen in an earlier session. Default: true. */
  settledUser?: boolean
  storage?: Record<string, string>
  /** Runs before the page loads. */
  prepare?: (page: Page) => Promise<unknown>
}

const SETTLED_STORAGE = {
  'tavik-privacy-choice-v1': JSON.stringify({
    choice: 'accepted',
    policyVersion: '2026-09-15-v5',
    chosenAt: '2026-10-01T08:00:00.000Z',
    restoredFromNative: false,
  }),
  'tavik-tutorial-v10': 'seen',
  // Tests look at what is drawn of the model.
  'tavik-display-settings-v5': JSON.stringify({ worldGridEnabled: false }),
}

/** The host app of a user who has accepted the privacy policy. */
export const SETTLED_HOST: HostAnswers = {
  ...QUIET_HOST,
  getPrivacyConsentStateJson: {
    answer: JSON.stringify({ ok: true, accepted: true, policyVersion: '2026-09-15-v5' }),
  },
}

/** Starts the browser and serves the built page; open as many viewers as needed, each like a phone of its own. */
export async function startPhone() {
  const [browser, site] = await Promise.all([launchBrowser(), serveSite()])
  return {
    browser,
    site,
    openViewer: (options?: ViewerOptions) => openViewer(browser, site, options),
    async close() {
      await browser.close()
      await site.close()
    },
  }
}

export type Phone = Awaited<ReturnType<typeof startPhone>>

/** Opens the page as a phone's web view would and drives it as a person does: real touches, texts read off the page. */
export async function openViewer(browser: Browser, site: Site, options: ViewerOptions = {}) {
  const { viewport = { width: 412, height: 915 }, settledUser = true, storage = {} } = options
  const context = await browser.newContext({
    viewport,
    hasTouch: true,
    isMobile: true,
    deviceScaleFactor: 1,
    locale: 'zh-CN',
  })
  const page = await context.newPage()
  const problems: string[] = []
  page.on('pageerror', (error) => problems.push(String(error)))
  page.on('console', (message) => {
    const text = message.text()
    // What the graphics card refuses to draw is only a warning to the browser.
    if (message.type() === 'error' || text.includes('GL_INVALID')) problems.push(text)
  })
  const host = options.host === undefined ? (settledUser ? SETTLED_HOST : QUIET_HOST) : options.host
  if (host) await installHost(page, host)
  const stored = { ...(settledUser ? SETTLED_STORAGE : {}), ...storage }
  await page.addInitScript((entries: Record<string, string>) => {
    for (const [key, value] of Object.entries(entries)) localStorage[key] ??= value
  }, stored)
  await options.prepare?.(page)
  await page.goto(site.address)
  return createViewer(context, page, await context.newCDPSession(page), problems)
}

/** Each of them longer than what still counts as a tap. */
function stepsOf(fingers: readonly { from: Point; to: Point }[]): number {
  const longest = Math.max(...fingers.map(({ from, to }) => Math.hypot(to.x - from.x, to.y - from.y)))
  return Math.min(8, Math.max(1, Math.floor(longest / 14)))
}

export type Viewer = Awaited<ReturnType<typeof openViewer>>

/** Where a finger goes that presses it; waits until it stands still. */
export async function settledMiddle(button: Locator): Promise<Point> {
  await button.tap({ trial: true })
  const { x, y, width, height } = (await button.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

function createViewer(context: BrowserContext, page: Page, touchscreen: CDPSession, problems: string[]) {
  /**
   * One change of the fingers on the screen; `points` are those that are down afterwards, each with its own id when fingers
   * come and go one by one. A touch that ends or is cancelled takes all of them away.
   */
  const touch = (
    type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
    points: readonly (Point & { id?: number })[],
  ) =>
    touchscreen.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(({ x, y, id }, index) => ({ x, y, id: id ?? index })),
    })

  /**
   * Moves one or more fingers from where they go down to where they go up, in full swing as people do. A busy page answers each
   * step late, so the first one leaves the place of the press: fingers that stay there for long are long presses.
   */
  async function drag(fingers: readonly { from: Point; to: Point }[], steps = stepsOf(fingers)) {
    await touch(
      'touchStart',
      fingers.map(({ from }) => from),
    )
    const move = (part: number) => {
      const between = (start: number, end: number) => start + (end - start) * part
      return touch(
        'touchMove',
        fingers.map(({ from, to }) => ({ x: between(from.x, to.x), y: between(from.y, to.y) })),
      )
    }
    for (let step = 1; step <= steps; step++) await move(step / steps)
    await touch('touchEnd', [])
  }

  let lastTapAt = 0

  /** A tap, or a long press when the finger is held down. Two taps are never so close that they make a double tap. */
  async function tap(point: Point, heldMs = 0) {
    await forgetLastTap()
    await press(point, heldMs)
    lastTapAt = Date.now()
  }

  async function forgetLastTap() {
    await page.waitForTimeout(Math.max(0, lastTapAt + doubleTapMs - Date.now()))
    // A busy page takes what follows for a second tap for longer.
    await page.locator('.tap-shield').first().waitFor({ state: 'detached' })
  }

  // Taps on the page and on its locators all come here.
  const frame = page.mainFrame()
  const tapElement = frame.tap.bind(frame)
  /** People see first what came up under their finger. */
  frame.tap = async (...element) => {
    await forgetLastTap()
    await tapElement(...element)
    lastTapAt = Date.now()
  }

  /** The second tap does not wait until a busy page has answered the first one. */
  async function doubleTap(point: Point, secondHeldMs = 0) {
    await forgetLastTap()
    const first = press(point)
    await new Promise((next) => setTimeout(next, 100))
    await Promise.all([first, press(point, secondHeldMs)])
    lastTapAt = Date.now()
  }

  async function press(point: Point, heldMs = 0) {
    const pressed = touch('touchStart', [point])
    if (heldMs > 0) {
      // The time counts from when the page has seen the finger: a busy one would take a long press for a tap.
      await pressed
      await page.waitForTimeout(heldMs)
    }
    // A busy page answers late: waiting for it would make a long press of a tap.
    await Promise.all([pressed, touch('touchEnd', [])])
  }

  /** From now on each event of this type, or only the next one, leaves the page unable to answer anything for so long. */
  const keepBusy = (type: 'pointerdown' | 'click', ms: number, options: AddEventListenerOptions) =>
    page.evaluate(
      ([type, ms, options]) => {
        const wait = () => {
          for (const end = performance.now() + ms; performance.now() < end; );
        }
        document.addEventListener(type, wait, options)
      },
      [type, ms, options] as const,
    )

  /** Chooses a file as the system's file picker would hand it over. */
  async function chooseFile(file: string | { name: string; bytes: Uint8Array }) {
    const chosen =
      typeof file === 'string'
        ? file
        : { name: file.name, mimeType: 'application/octet-stream', buffer: Buffer.from(file.bytes) }
    await page.setInputFiles('#fileInput', chosen)
  }

  const toast = () => page.locator('#toast:not(.hidden)')

  /** Waits for a toast that begins with the text, and gives the whole of it. */
  async function toastText(begin: string, timeout = 60_000): Promise<string> {
    const found = page.locator('#toast:not(.hidden)', { hasText: begin })
    await found.waitFor({ timeout })
    return ((await found.textContent()) ?? '').replaceAll('\u00a0', ' ')
  }

  /** Opens a model and waits until it stands in the view. */
  async function openModel(file: string | { name: string; bytes: Uint8Array }): Promise<string> {
    await chooseFile(file)
    const text = await toastText('已打开：')
    await page.locator('#loading.hidden').waitFor({ state: 'attached' })
    // The frame that shows the page without the loading screen may be the first one of the model.
    await page.evaluate(() => new Promise(requestAnimationFrame))
    return text
  }

  /** What on the canvas differs from its most common colour. */
  const drawn = () =>
    page.evaluate(() => {
      const source = document.getElementById('canvas') as HTMLCanvasElement
      const side = 206
      const copy = Object.assign(document.createElement('canvas'), { width: side, height: side })
      const context = copy.getContext('2d')!
      context.drawImage(source, 0, 0, side, side)
      const pixels = new Uint32Array(context.getImageData(0, 0, side, side).data.buffer)
      const counts = new Map<number, number>()
      for (const pixel of pixels) counts.set(pixel, (counts.get(pixel) ?? 0) + 1)
      const most = Math.max(...counts.values())
      const places = [...pixels.keys()].filter((place) => counts.get(pixels[place]!) !== most)
      const columns = new Set(places.map((place) => place % side))
      const rows = new Set(places.map((place) => Math.floor(place / side)))
      return { share: places.length / pixels.length, reach: Math.max(columns.size, rows.size) / side }
    })

  /** The share of the canvas that something is drawn on. */
  const drawnShare = async () => (await drawn()).share
  /** Of the view's columns, or of its rows, the share in which something is drawn: thin lines reach as far as a wall. */
  const drawnReach = async () => (await drawn()).reach

  /** What is drawn once it stays the same: a busy machine shows the last movement late. */
  async function settledShare(): Promise<number> {
    let before = -1
    let share = await drawnShare()
    while (share !== before) {
      before = share
      await page.waitForTimeout(500)
      await page.evaluate(() => new Promise(requestAnimationFrame))
      share = await drawnShare()
    }
    return share
  }

  /** Phones take the graphics card away from a page in the background, and give it back later. */
  const loseGraphics = () =>
    page.evaluate(async () => {
      const canvas = document.getElementById('canvas') as HTMLCanvasElement
      const card = canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!
      card.loseContext()
      await new Promise((lost) => setTimeout(lost, 300))
      card.restoreContext()
    })

  return {
    page,
    problems,
    loseGraphics,
    touch,
    drag,
    tap,
    doubleTap,
    keepBusy,
    chooseFile,
    openModel,
    toast,
    toastText,
    drawnShare,
    drawnReach,
    settledShare,
    close: () => context.close(),
  }
}
