/*
 * Taps at both ends of known distances, as a finger would, and compares what the page tells with
 * the true length. `tryDistances` goes through the scenes and views, and `tryView` opens a viewer
 * for each pair, sets up the view before the distance tool, and then tries each zoom level. The
 * projection is read again after zooming, since it says where model points are on the screen.
 * Misses and choices come from a generator seeded with scene and view, so that runs can be
 * compared.
 */
import type { Point3 } from '../../src/base/geometry/points.ts'
import { type Phone, type Point, startPhone, type Viewer } from '../../tests/support/page_driver.ts'
import { type Area, readProjection, watchCameras } from './cameras.ts'
import { type KnownDistance, type Scene, scenes } from './scenes.ts'

/** Fingers miss what they aim at by up to so many pixels, in any direction. */
const mostMissPx = 9

const triesOfKind = 1

/** How wide a panel shows, in pixels. */
const zoomLevels = { 'close by': 160, 'a few panels wide': 80, 'far off': 40 }

/**
 * The first four combine two questions: whether the number is right, and whether the page put ≈
 * before it.
 */
const outcomes = ['right', 'right, but ≈', 'wrong, but ≈', 'wrong', 'refused'] as const

/**
 * `expected` is in millimetres; `told` is the text of the page's message, empty if there was none.
 */
export interface Trial {
  readonly scene: string
  readonly view: string
  readonly zoom: string
  readonly kind: string
  readonly expected: number
  readonly told: string
  readonly outcome: (typeof outcomes)[number]
}

/** What is free of panels and titles of the page. */
const wholeView: Area = { x: 10, y: 245, width: 392, height: 560 }

/**
 * One after the other, since a button may show only after the one before it was tapped.
 */
async function press({ page }: Viewer, ...buttons: string[]) {
  for (const button of buttons) await page.tap(button)
}

/** Each brings the model into view. */
const views: Readonly<Record<string, (viewer: Viewer, side: Scene['side']) => Promise<void>>> = {
  free: async () => {},
  fixed: (viewer, side) => press(viewer, '#viewButton', `[data-view="${side}"]`),
  'one of four': async (viewer, side) => {
    await press(viewer, '#viewButton', '#quadViewButton')
    // The cell has a box only while the four views are shown, so it is read after they were
    // opened.
    const { x, y, width, height } = await cellOf(viewer, side)
    await viewer.tap({ x: x + width / 2, y: y + height / 2 })
  },
  // Two taps draw the cut, and the message is awaited before the buttons for the finished plane
  // are used.
  cut: async (viewer) => {
    await press(viewer, '#viewButton', '#sectionPreviewButton')
    await press(viewer, '[data-section-plane-orientation="horizontal"]')
    await viewer.tap({ x: 20, y: 300 })
    await viewer.tap({ x: 390, y: 700 })
    await viewer.toastText('剖切面已建立')
    await press(viewer, '#sectionClippingFlip', '#sectionClippingShowPlane', '#closeSectionClipping')
  },
}

const cellOf = async ({ page }: Viewer, side: Scene['side']): Promise<Area> =>
  (await page.locator(`[data-quad-input="${side}"]`).boundingBox())!

/** Where the model can be tapped while a tool runs: the four views make room for its steps. */
async function areaOf(viewer: Viewer, view: string, side: Scene['side']): Promise<Area> {
  if (view !== 'one of four') return wholeView
  const { x, y, width, height } = await cellOf(viewer, side)
  // Leaves 6 pixels at each side, 44 at the top and the other 46 of the 90 at the bottom.
  return { x: x + 6, y: y + 44, width: width - 12, height: height - 90 }
}

/** Numbers between 0 and 1, the same with each run. */
function createRandom(seed: string): () => number {
  // A state of 0 would give nothing but zeros, so it starts at 1. The products stay near 10^14,
  // which a number holds exactly. The state is below the modulus, so results are below 1 and can
  // be scaled to an index without running past the end.
  let state = 1
  for (const letter of seed) state = (state * 48271 + letter.codePointAt(0)!) % 2147483647
  return () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
}

/** Taps at known distances in each scene and view, and counts what the page says. Takes several minutes. */
export async function measureDistances(): Promise<Record<string, string>> {
  const trials = await tryDistances()
  const counted = (name: string, isWanted: (trial: Trial) => boolean) => {
    const wanted = trials.filter(isWanted)
    const countOf = (outcome: Trial['outcome']) => wanted.filter((trial) => trial.outcome === outcome).length
    return [name, outcomes.map((outcome) => `${countOf(outcome)} ${outcome}`).join('; ')]
  }
  // Wrong numbers without ≈ are also listed one by one, as the page gave no hint of doubt there.
  // Their running number keeps the keys apart.
  const misread = trials.filter(({ outcome }) => outcome === 'wrong')
  return Object.fromEntries([
    ...Object.keys(zoomLevels).map((name) => counted(name, ({ zoom }) => zoom === name)),
    ...Object.keys(scenes).map((name) => counted(name, ({ scene }) => scene === name)),
    ...misread.map(({ scene, view, zoom, kind, expected, told }, index) => [
      `wrong ${index + 1}`,
      `${scene}, ${view}, ${zoom}, ${kind}: ${told} instead of ${expected.toFixed(1)}`,
    ]),
  ])
}

/** `chosen`: a part of the names of scenes. */
export async function tryDistances(chosen = ''): Promise<Trial[]> {
  const phone = await startPhone()
  const trials: Trial[] = []
  try {
    for (const [name, scene] of Object.entries(scenes).filter(([name]) => name.includes(chosen))) {
      for (const view of Object.keys(views)) {
        if (view === 'cut' && !scene.distances.some(({ isOnCut }) => isOnCut)) continue
        for (const trial of await tryView(phone, name, scene, view))
          trials.push({ ...trial, scene: name, view })
      }
    }
  } finally {
    await phone.close()
  }
  return trials
}

async function tryView(phone: Phone, name: string, scene: Scene, view: string) {
  const viewer = await phone.openViewer({ prepare: watchCameras })
  await viewer.openModel((await scene.file()).path)
  await views[view]!(viewer, scene.side)
  await press(viewer, '#outputButton')
  const tab = viewer.page.locator('#outputMeasureTab')
  // Tapped only if another tab is selected.
  if ((await tab.getAttribute('aria-selected')) === 'false') await tab.tap()
  await press(viewer, '[data-drawing-tool="distance"]', '#chooseAreaAnnotation')

  const area = await areaOf(viewer, view, scene.side)
  const random = createRandom(`${name} ${view}`)
  // Without a cut there is no edge at that height to aim at, so distances on it are left out of
  // the other views.
  const inView = view === 'cut' ? leftByCut(scene) : scene.distances.filter(({ isOnCut }) => !isOnCut)
  const trials: Omit<Trial, 'scene' | 'view'>[] = []
  for (const [zoom, pixels] of Object.entries(zoomLevels)) {
    // At least 2.2 panels have to fit across, so that both ends of a width can be in the area. An
    // area 180 pixels wide lowers 160 to about 82.
    await zoomTo(viewer, area, scene, Math.min(pixels, area.width / 2.2))
    const show = await readProjection(viewer.page, area)
    const reachable = inView.filter(({ from, to }) => [from, to].every((end) => isWithin(area, show(end))))
    // One try for each kind that is in reach at this zoom. A kind with no such distance adds no
    // trial.
    for (const kind of new Set(reachable.map((distance) => distance.kind))) {
      const ofKind = reachable.filter((distance) => distance.kind === kind)
      for (let round = 0; round < triesOfKind; round++) {
        const distance = ofKind[Math.floor(random() * ofKind.length)]!
        const told = await measure(
          viewer,
          [distance.from, distance.to].map((end) => missed(show(end), random)),
        )
        trials.push({ zoom, kind, expected: distance.length, told, outcome: judge(distance, told) })
      }
    }
  }
  await viewer.close()
  return trials
}

/**
 * Keeps what is below the cut and what lies on it. In a façade with joints of 10 the heights go
 * from 0 to 15040, so the cut is at 7520: row 1 ends at 6010 and stays, while the full height of
 * row 2 ends at 9020 and goes. Widths at exactly 7520 stay only if they are marked as on the cut.
 */
function leftByCut({ distances }: Scene): KnownDistance[] {
  const heights = distances.flatMap(({ from, to }) => [from[2], to[2]])
  const cut = (Math.min(...heights) + Math.max(...heights)) / 2
  return distances.filter(({ from, to, isOnCut }) => isOnCut || Math.max(from[2], to[2]) < cut)
}

/**
 * The margin is the largest miss, so a finger that misses still lands in the area.
 */
const isWithin = ({ x, y, width, height }: Area, place: Point) =>
  place.x > x + mostMissPx &&
  place.x < x + width - mostMissPx &&
  place.y > y + mostMissPx &&
  place.y < y + height - mostMissPx

function missed({ x, y }: Point, random: () => number): Point {
  const angle = 2 * Math.PI * random()
  // The root spreads the misses evenly over the disc: a quarter of them fall within half the
  // radius. Without it half of them would, crowded around the middle.
  const miss = mostMissPx * Math.sqrt(random())
  return { x: x + miss * Math.cos(angle), y: y + miss * Math.sin(angle) }
}

/** A view goes on moving for a moment when the fingers have left it. */
async function settledProjection({ page }: Viewer, area: Area, point: Point3) {
  // Comparing with NaN is false, so the view is read at least twice, 400 ms apart, before it
  // counts as settled.
  let before = { x: Number.NaN, y: Number.NaN }
  for (;;) {
    await page.waitForTimeout(400)
    const show = await readProjection(page, area)
    const { x, y } = show(point)
    if (Math.hypot(x - before.x, y - before.y) < 0.1) return show
    before = { x, y }
  }
}

/** Two fingers bring the middle of the area as close as is asked for. */
async function zoomTo(viewer: Viewer, area: Area, { unit, distances }: Scene, pixels: number) {
  const middle = { x: area.x + area.width / 2, y: area.y + area.height / 2 }
  // Each pinch is followed by a new measurement, as its effect isn't exact. After twelve the view
  // is taken as it is.
  for (let pinch = 0; pinch < 12; pinch++) {
    const show = await settledProjection(viewer, area, distances[0]!.from)
    const away = (point: Point3) => Math.hypot(show(point).x - middle.x, show(point).y - middle.y)
    // The scale is taken at the known point nearest to the middle, since in perspective it differs
    // from place to place.
    const { from } = distances.reduce((best, next) => (away(next.from) < away(best.from) ? next : best))
    const [start, end] = [show(from), show([from[0] + unit, from[1], from[2]])]
    // Above 1 the panel still shows too small. Within 5 percent is close enough.
    const factor = pixels / Math.hypot(end.x - start.x, end.y - start.y)
    if (Math.abs(factor - 1) < 0.05) return
    const reach = area.height / 3
    // One pinch changes the scale by 2.5 times at most. In an area 560 high `reach` is about 187,
    // so for a factor of 4 each finger goes from 75 to 187 pixels from the middle.
    const [before, after] =
      factor > 1 ? [reach / Math.min(factor, 2.5), reach] : [reach, reach * Math.max(factor, 0.4)]
    await viewer.drag(
      [-1, 1].map((side) => ({
        from: { x: middle.x, y: middle.y + side * before },
        to: { x: middle.x, y: middle.y + side * after },
      })),
    )
  }
}

/** What the page says to two taps. */
async function measure({ page, touch }: Viewer, ends: readonly Point[]): Promise<string> {
  // Emptied first, or the message of an earlier try could pass for the answer to this one.
  await page.locator('#toast').evaluate((toast) => toast.replaceChildren())
  for (const end of ends) {
    await touch('touchStart', [end])
    await touch('touchEnd', [])
  }
  // `judge` looks for an ordinary space before the unit, so non-breaking ones are replaced.
  const told = ((await page.textContent('#toast')) ?? '').replaceAll('\u00a0', ' ')
  // Without an answer a point may still be waiting for its partner. It is taken back, or the next
  // try would begin with it.
  if (!told.includes('距离') && (await page.isVisible('#undoDrawingStep'))) await page.tap('#undoDrawingStep')
  return told
}

/**
 * "距离 ≈1,200.5 mm" for a length of 1200 is "right, but ≈": the comma is dropped, and 0.5 is less
 * than the 1 mm allowed. A message without such a number counts as refused.
 */
function judge({ length }: KnownDistance, told: string): Trial['outcome'] {
  const [, unsure, number] = /距离 (≈?)([\d,.]+) mm/.exec(told) ?? []
  if (!number) return 'refused'
  const isRight = Math.abs(Number(number.replaceAll(',', '')) - length) < 1
  if (isRight) return unsure ? 'right, but ≈' : 'right'
  return unsure ? 'wrong, but ≈' : 'wrong'
}
