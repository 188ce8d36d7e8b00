import type { Point3 } from '../../src/base/geometry/points.ts'
import { type Phone, type Point, startPhone, type Viewer } from '../../tests/support/page_driver.ts'
import { createRandom } from '../random.ts'
import { tapInTurn } from '../taps_in_turn.ts'
import { type Area, readProjection, watchCameras } from './cameras.ts'
import { type KnownSize, type MeasuringTool, type Scene, scenes } from './scenes.ts'

/** Fingers miss what they aim at by up to so many pixels, in any direction. */
const mostMissPx = 9

/** So many browsers work at once. */
const phones = 4

/** How wide a panel shows, in pixels. */
const zoomLevels = { 'close by': 160, 'a few panels wide': 80, 'far off': 40 }

const outcomes = ['right', 'right, but ≈', 'wrong, but ≈', 'wrong', 'refused'] as const

interface Trial {
  readonly scene: string
  readonly view: string
  readonly zoom: string
  readonly tool: MeasuringTool
  readonly kind: string
  readonly expected: number
  /** Where the fingers came down. */
  readonly taps: readonly Point[]
  readonly told: string
  readonly outcome: (typeof outcomes)[number]
}

/** What is free of panels and titles of the page. */
const wholeView: Area = { x: 10, y: 245, width: 392, height: 560 }

async function press({ page }: Viewer, ...buttons: string[]) {
  for (const button of buttons) await page.tap(button)
}

/** Each brings the model into view. */
const views: Readonly<Record<string, (viewer: Viewer, side: Scene['side']) => Promise<void>>> = {
  free: async () => {},
  fixed: (viewer, side) => press(viewer, '#viewButton', `[data-view="${side}"]`),
  'one of four': (viewer, side) =>
    press(viewer, '#viewButton', '#quadViewButton', `[data-quad-view="${side}"] .quad-view-title`),
  cut: async (viewer) => {
    await press(viewer, '#viewButton', '#sectionPreviewButton')
    await press(viewer, '[data-section-plane-orientation="horizontal"]')
    await viewer.tap({ x: 20, y: 300 })
    await viewer.tap({ x: 390, y: 700 })
    await viewer.toastText('剖切面已建立')
    await press(viewer, '#sectionClippingShowPlane', '#closeSectionClipping')
  },
}

const cellOf = async ({ page }: Viewer, side: Scene['side']): Promise<Area> =>
  (await page.locator(`[data-quad-input="${side}"]`).boundingBox())!

/** Where the model can be tapped while a tool runs: the four views make room for its steps. */
async function areaOf(viewer: Viewer, view: string, side: Scene['side']): Promise<Area> {
  if (view !== 'one of four') return wholeView
  await viewer.page.waitForTimeout(400)
  const { x, y, width, height } = await cellOf(viewer, side)
  return { x: x + 6, y: y + 54, width: width - 12, height: height - 100 }
}

/**
 * Taps at known sizes in each scene and view, and counts what the page says. Takes several minutes. `part`: of the names of scenes;
 * a few of them are tried more thoroughly.
 */
export async function measureKnownSizes(part: string): Promise<Record<string, string>> {
  const trials = await tryKnownSizes(part, part ? 5 : 1)
  const counted = (name: string, isWanted: (trial: Trial) => boolean) => {
    const wanted = trials.filter(isWanted)
    const countOf = (outcome: Trial['outcome']) => wanted.filter((trial) => trial.outcome === outcome).length
    return [name, outcomes.map((outcome) => `${countOf(outcome)} ${outcome}`).join('; ')]
  }
  const misread = trials.filter(({ outcome }) => outcome === 'wrong')
  return Object.fromEntries([
    ...Object.keys(zoomLevels).map((name) => counted(name, ({ zoom }) => zoom === name)),
    ...[...new Set(trials.map(({ scene }) => scene))]
      .sort()
      .map((name) => counted(name, ({ scene }) => scene === name)),
    ...misread.map(({ scene, view, zoom, kind, expected, told }, index) => [
      `wrong ${index + 1}`,
      `${scene}, ${view}, ${zoom}, ${kind}: ${told} instead of ${expected.toFixed(1)}`,
    ]),
  ])
}

/** Scenes whose names hold `part`. `tries`: of each kind of size, in each view and at each zoom; the taps take little of the time. */
async function tryKnownSizes(part: string, tries: number): Promise<Trial[]> {
  const waiting = Object.entries(scenes).filter(([name]) => name.includes(part))
  const trials: Trial[] = []
  async function tryWaiting() {
    const phone = await startPhone()
    try {
      for (let next = waiting.shift(); next; next = waiting.shift())
        trials.push(...(await tryScene(phone, ...next, tries)))
    } finally {
      await phone.close()
    }
  }
  await Promise.all(Array.from({ length: Math.min(phones, waiting.length) }, tryWaiting))
  return trials
}

async function tryScene(phone: Phone, name: string, scene: Scene, tries: number): Promise<Trial[]> {
  const trials: Trial[] = []
  for (const view of Object.keys(views)) {
    if (view === 'cut' && !scene.sizes.some(({ isOnCut }) => isOnCut)) continue
    for (const trial of await tryView(phone, name, scene, view, tries))
      trials.push({ ...trial, scene: name, view })
  }
  return trials
}

async function tryView(phone: Phone, name: string, scene: Scene, view: string, tries: number) {
  const viewer = await phone.openViewer({ prepare: watchCameras })
  await viewer.openModel((await scene.file()).path)
  await views[view]!(viewer, scene.side)
  await startTool(viewer, 'distance')

  const area = await areaOf(viewer, view, scene.side)
  const random = createRandom(`${name} ${view}`)
  const inView = view === 'cut' ? leftByCut(scene) : scene.sizes.filter(({ isOnCut }) => !isOnCut)
  // In the middle of a drawing there may be nothing, and the cut lies at the upper end of what it leaves.
  const onCut = inView.filter(({ isOnCut }) => isOnCut)
  const likely = onCut.length > 0 ? onCut : scene.isClear ? inView : []
  const focus = likely.length > 0 ? likely[Math.floor(random() * likely.length)]!.aims[0] : undefined
  const trials: Omit<Trial, 'scene' | 'view'>[] = []
  for (const [zoom, pixels] of Object.entries(zoomLevels)) {
    await zoomTo(viewer, area, scene, Math.min(pixels, area.width / 2.2), focus)
    const show = await readProjection(viewer.page, area)
    const reachable = inView.filter(
      (size) => size.aims.every((aim) => isWithin(area, show(aim))) && (scene.isClear?.(size, show) ?? true),
    )
    for (const [tool, kind] of kindsOf(reachable)) {
      await startTool(viewer, tool)
      const ofKind = reachable.filter((size) => size.tool === tool && size.kind === kind)
      for (let round = 0; round < tries; round++) {
        const size = ofKind[Math.floor(random() * ofKind.length)]!
        const taps = size.aims.map((aim) => missed(show(aim), random))
        const told = await measure(viewer, taps)
        trials.push({ zoom, tool, kind, expected: size.value, taps, told, outcome: judge(size, told) })
      }
    }
  }
  await viewer.close()
  return trials
}

function kindsOf(sizes: readonly KnownSize[]): (readonly [MeasuringTool, string])[] {
  return [...new Map(sizes.map(({ tool, kind }) => [`${tool} ${kind}`, [tool, kind] as const])).values()]
}

async function startTool(viewer: Viewer, tool: MeasuringTool) {
  const { page } = viewer
  if (await page.isVisible('#finishDrawingTool')) await page.tap('#finishDrawingTool')
  else if (await page.isVisible('#cancelDrawingTool')) await page.tap('#cancelDrawingTool')
  await press(viewer, '#outputButton')
  const tab = page.locator('#outputMeasureTab')
  if ((await tab.getAttribute('aria-selected')) === 'false') await tab.tap()
  await press(viewer, `[data-drawing-tool="${tool}"]`, '#chooseAreaAnnotation')
}

function leftByCut({ sizes }: Scene): KnownSize[] {
  const heights = sizes.flatMap(({ aims }) => aims.map(([, , z]) => z))
  const cut = (Math.min(...heights) + Math.max(...heights)) / 2
  return sizes.filter(({ aims, isOnCut }) => isOnCut || aims.every(([, , z]) => z < cut))
}

const isWithin = ({ x, y, width, height }: Area, place: Point) =>
  place.x > x + mostMissPx &&
  place.x < x + width - mostMissPx &&
  place.y > y + mostMissPx &&
  place.y < y + height - mostMissPx

function missed({ x, y }: Point, random: () => number): Point {
  const angle = 2 * Math.PI * random()
  const miss = mostMissPx * Math.sqrt(random())
  return { x: x + miss * Math.cos(angle), y: y + miss * Math.sin(angle) }
}

/** A view goes on moving for a moment when the fingers have left it. */
async function settledProjection({ page }: Viewer, area: Area, point: Point3) {
  let before = { x: Number.NaN, y: Number.NaN }
  for (;;) {
    await page.waitForTimeout(400)
    const show = await readProjection(page, area)
    const { x, y } = show(point)
    if (Math.hypot(x - before.x, y - before.y) < 0.1) return show
    before = { x, y }
  }
}

/** Two fingers bring the middle of the area, or what is to be there, as close as is asked for. */
async function zoomTo(viewer: Viewer, area: Area, { unit, sizes }: Scene, pixels: number, focus?: Point3) {
  const middle = { x: area.x + area.width / 2, y: area.y + area.height / 2 }
  for (let pinch = 0; pinch < 12; pinch++) {
    const show = await settledProjection(viewer, area, sizes[0]!.aims[0]!)
    const away = (point: Point3) => Math.hypot(show(point).x - middle.x, show(point).y - middle.y)
    const from =
      focus ??
      sizes.map(({ aims }) => aims[0]!).reduce((best, next) => (away(next) < away(best) ? next : best))
    const [start, end] = [show(from), show([from[0] + unit, from[1], from[2]])]
    const factor = pixels / Math.hypot(end.x - start.x, end.y - start.y)
    if (Math.abs(factor - 1) < 0.05 && (!focus || away(focus) < 20)) return
    const reach = area.height / 3
    const [before, after] =
      factor > 1 ? [reach / Math.min(factor, 2.5), reach] : [reach, reach * Math.max(factor, 0.4)]
    const grip = focus ? within(area, start, before) : middle
    await viewer.drag(
      [-1, 1].map((side) => ({
        from: { x: grip.x, y: grip.y + side * before },
        to: { x: middle.x, y: middle.y + side * after },
      })),
    )
  }
}

/** The nearest place to a point from which two fingers still reach the area, one above the other. */
const within = ({ x, y, width, height }: Area, point: Point, reach: number): Point => ({
  x: Math.min(Math.max(point.x, x), x + width),
  y: Math.min(Math.max(point.y, y + reach), y + height - reach),
})

/** What the page says to the taps. */
async function measure(viewer: Viewer, places: readonly Point[]): Promise<string> {
  const { page } = viewer
  await page.locator('#toast').evaluate((toast) => toast.replaceChildren())
  // The dialog in which the tool was begun has just closed there.
  await page.locator('.tap-shield').first().waitFor({ state: 'detached' })
  await tapInTurn(viewer, places)
  const told = ((await page.textContent('#toast')) ?? '').replaceAll('\u00a0', ' ')
  while (await page.isVisible('#undoDrawingStep')) await page.tap('#undoDrawingStep')
  // With hundreds of marks the page would draw more slowly from tap to tap.
  await page.evaluate(() => document.getElementById('clearMarkup')!.click())
  const confirm = page.locator('.button[data-answer="yes"]')
  if (await confirm.isVisible()) await confirm.tap()
  // The next tap follows at once, and is no second one.
  await page.locator('.tap-shield').evaluateAll((shields) => {
    for (const shield of shields) shield.remove()
  })
  return told
}

/** How the page tells a value, and how much it may be off by. */
const answers: Readonly<Record<MeasuringTool, readonly [told: RegExp, tolerance: number]>> = {
  distance: [/距离 (≈?)([\d,.]+) mm/, 0.51],
  angle: [/三点角 (≈?)([\d,.]+)°/, 0.051],
  length: [/：[^\d≈]*(≈?)([\d,.]+) mm/, 1],
  radius: [/R(≈?)([\d,.]+) mm/, 1],
  area: [/：[^\d≈]*(≈?)([\d,.]+) ㎡/, 0.01],
}

function judge({ tool, value }: KnownSize, told: string): Trial['outcome'] {
  const [answer, tolerance] = answers[tool]
  const [, unsure, number] = answer.exec(told) ?? []
  if (!number) return 'refused'
  const isRight = Math.abs(Number(number.replaceAll(',', '')) - value) < tolerance
  if (isRight) return unsure ? 'right, but ≈' : 'right'
  return unsure ? 'wrong, but ≈' : 'wrong'
}
