/*
 * Plays touch gestures on generated models and checks that the view afterwards reacts, stands
 * still or selects as it should. The first test draws its gestures from a seeded sequence and ends
 * in expectWorkingView, which needs a view that still answers to taps and drags. The later tests
 * send single touch events in a fixed order, often with a finger still down between two checks,
 * and compare pictures of the canvas from drawnModel. The tests with fixed coordinates depend on
 * the layout of the page and on the view that is set before them.
 */
import { expect, test } from 'vitest'
import { facadeFile, modelFile } from '../support/fixtures.ts'
import type { Point, Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

async function openFacade() {
  const viewer = await phone.openModel(facadeFile({ panels: 12, layers: 3 }))
  await viewer.settledShare()
  return viewer
}

/** The same numbers at every run, so that a failure can be played again. */
function createRandom(seed: number) {
  let state = seed
  return () => {
    // A linear congruential step keeps the state from 0 to 2147483647 for a seed that is not
    // negative, so the result is at least 0 and below 1. Seed 1 gives 1103527590 and thus about
    // 0.514. Large products are rounded, but in the same way at every run.
    state = (state * 1103515245 + 12345) % 2147483648
    return state / 2147483648
  }
}

test('after hundreds of odd gestures a tap still selects and a drag still moves the view', async () => {
  const viewer = await openFacade()
  const random = createRandom(20261223)
  // Points lie from 20 up to 390 across and from 120 up to 740 down; near shifts a point by at
  // most 8 pixels along each axis.
  const place = (): Point => ({ x: 20 + random() * 370, y: 120 + random() * 620 })
  const near = ({ x, y }: Point): Point => ({ x: x + random() * 16 - 8, y: y + random() * 16 - 8 })
  // The gestures draw their further points from the same sequence when they are played. Adding,
  // removing or reordering an entry, or drawing one number more, therefore changes the run that
  // the seed gives.
  const gestures: readonly [name: string, play: (start: Point) => Promise<unknown>][] = [
    ['a tap', (start) => viewer.tap(start)],
    ['a drag', (start) => viewer.drag([{ from: start, to: place() }], 2)],
    ['a trembling finger', (start) => viewer.drag([{ from: start, to: near(start) }], 1)],
    [
      'two fingers',
      (start) =>
        viewer.drag([
          { from: start, to: place() },
          { from: place(), to: place() },
        ]),
    ],
    [
      'a palm that the system takes away',
      async (start) => {
        await viewer.touch('touchStart', [start, place(), place(), place(), place()])
        await viewer.touch('touchCancel', [])
      },
    ],
    [
      'a second finger that comes later and stays when the first has gone',
      async (start) => {
        // The id ties the later points to this finger. The last touchMove lists it alone, so the
        // first finger is gone while the touch goes on.
        const second = { ...place(), id: 1 }
        await viewer.touch('touchStart', [start])
        await viewer.touch('touchStart', [start, second])
        await viewer.touch('touchMove', [near(start), { ...place(), id: 1 }])
        await viewer.touch('touchMove', [second])
        await viewer.touch('touchEnd', [])
      },
    ],
    [
      'a drag in which the window loses the focus',
      async (start) => {
        await viewer.touch('touchStart', [start])
        await viewer.touch('touchMove', [place()])
        // The blur falls between the move and the end, so the page gets a touchEnd for a gesture
        // that the loss of focus has already interrupted.
        await viewer.page.evaluate(() => window.dispatchEvent(new Event('blur')))
        await viewer.touch('touchEnd', [])
      },
    ],
  ]
  const played: string[] = []
  try {
    for (let round = 0; round < 300; round++) {
      const start = place()
      // The result of random() stays below 1, so the index never passes the last of the seven
      // entries; 0.5 gives floor(3.5) = 3, the two fingers.
      const [name, play] = gestures[Math.floor(random() * gestures.length)]!
      // Noted before it is played, so a gesture that throws is in the list as well.
      played.push(`${round + 1}. ${name}, from ${Math.round(start.x)}, ${Math.round(start.y)}`)
      await play(start)
      // Stopping at once leaves the gesture after which the problem showed up as the last one in
      // the list.
      if (viewer.problems.length > 0) break
    }
    await new Promise((settled) => setTimeout(settled, 1200))
    await expectWorkingView(viewer)
  } catch (error) {
    throw new Error(`The last gestures before it went wrong:\n${played.slice(-10).join('\n')}`, {
      cause: error,
    })
  }
})

async function expectWorkingView(viewer: Viewer) {
  expect(viewer.problems).toEqual([])
  // Whatever the gestures did to the camera.
  await viewer.page.tap('#viewButton')
  // A fixed view comes first, since the coordinates below only mean something from a known camera
  // position.
  await viewer.page.tap('#viewMenu [data-view="front"]')
  await viewer.tap({ x: 300, y: 108 })
  // A hidden element never becomes visible, which is what waitFor expects by default, so the wait
  // asks for attached.
  await viewer.page.locator('#objectInfo.hidden').waitFor({ state: 'attached' })
  await viewer.tap({ x: 185, y: 480 })
  await expect.poll(() => viewer.page.textContent('#objectInfo')).toMatch(/GB-\d+/)

  const canvasPicture = () => viewer.page.locator('#canvas').screenshot()
  const before = await canvasPicture()
  await viewer.drag([{ from: { x: 200, y: 460 }, to: { x: 260, y: 520 } }])
  // The picture may change some time after the drag, so new screenshots are taken until one
  // differs in its bytes.
  await expect.poll(async () => before.equals(await canvasPicture())).toBe(false)
  expect(viewer.problems).toEqual([])
}

/** What is drawn of the model, without what lies over it, once the page had time to draw. */
const drawnModel = ({ page }: Viewer) =>
  page.evaluate(async () => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    return (document.getElementById('canvas') as HTMLCanvasElement).toDataURL()
  })

const besideModel = { x: 60, y: 700 }

test('a finger laid on a view that still turns after a flick stops it', async () => {
  const viewer = await openFacade()
  await viewer.drag([{ from: { x: 120, y: 560 }, to: { x: 260, y: 600 } }], 3)
  // No wait may come before this touch, or the view could come to rest by itself and the test
  // would prove nothing.
  await viewer.touch('touchStart', [besideModel])
  await viewer.touch('touchEnd', [])
  const stopped = await drawnModel(viewer)
  await viewer.page.waitForTimeout(200)
  // Comparing to a boolean keeps two very long picture strings out of the failure message.
  expect((await drawnModel(viewer)) === stopped).toBe(true)
})

test('the back button ends a window selection, and the finger that drew it does nothing more', async () => {
  const viewer = await openFacade()
  const before = await drawnModel(viewer)
  await viewer.touch('touchStart', [besideModel])
  const window = viewer.page.locator('#zoomWindowRect')
  await window.waitFor()
  await viewer.touch('touchMove', [{ x: 300, y: 300 }])
  // The call answers true when it had something to end; the last line of the test expects false,
  // as nothing is left by then.
  expect(await viewer.page.evaluate('TavikHandleBack()')).toBe(true)
  expect(await window.isVisible()).toBe(false)
  // The finger is still down after the selection has ended, so its further move and its release
  // must neither turn the view nor select a panel.
  await viewer.touch('touchMove', [{ x: 200, y: 460 }])
  await viewer.touch('touchEnd', [])
  await viewer.page.waitForTimeout(400)
  expect((await drawnModel(viewer)) === before).toBe(true)
  expect(await viewer.page.isVisible('#objectInfo')).toBe(false)
  expect(await viewer.page.evaluate('TavikHandleBack()')).toBe(false)
})

test('in the four views a trembling finger does not turn what a tool is about to take, and no button of the guide moves', async () => {
  const viewer = await openFacade()
  const { page } = viewer
  await page.tap('#viewButton')
  await page.tap('#quadViewButton')
  await page.tap('#outputButton')
  await page.tap('#outputModelTab')
  await page.tap('[data-drawing-tool="polyline"]')
  const cell = (await page.locator('[data-quad-input="iso"]').boundingBox())!
  const point = { x: cell.x + cell.width / 2, y: cell.y + cell.height * 0.7 }
  const cancel = () => page.locator('#cancelDrawingTool').boundingBox()
  await viewer.settledShare()
  const [before, button] = [await drawnModel(viewer), await cancel()]
  await viewer.touch('touchStart', [point])
  // A shift of 6 and 5 pixels is about 7.8 pixels long and must still count as holding still.
  await viewer.touch('touchMove', [{ x: point.x + 6, y: point.y + 5 }])
  expect((await drawnModel(viewer)) === before).toBe(true)
  await viewer.touch('touchEnd', [])
  await page.locator('#undoDrawingStep').waitFor()
  // The undo button has appeared by now, and the cancel button must keep its place and size all
  // the same.
  expect(await cancel()).toEqual(button)
  expect(viewer.problems).toEqual([])
})

/** Two boxes of 3 m in millimetres, one 70 m behind the other as the free view sees them. */
const nearAndFarFile = () =>
  modelFile('near-and-far', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    document.layers().addLayer('墙', { r: 60, g: 140, b: 200, a: 255 })
    // The corners differ by 50000 along both axes, which is about 70711 mm in a straight line.
    for (const [name, x, y] of [
      ['近', 25000, -25000],
      ['远', -25000, 25000],
    ] as const) {
      const attributes = new core.ObjectAttributes()
      attributes.name = `箱 ${name}`
      const box = new core.BoundingBox([x, y, 0], [x + 3000, y + 3000, 3000])
      document.objects().addBrep(box.toBrep(), attributes)
    }
  })

test.each([
  ['近', { x: 205, y: 582 }],
  ['远', { x: 205, y: 410 }],
])('two fingers bring the box that they hold to full width and not through it: %s', async (name, held) => {
  const viewer = await phone.openViewer()
  await viewer.openModel((await nearAndFarFile()).path)
  const beside = (x: number): Point => ({ x: held.x + x, y: held.y })
  for (let round = 0; round < 3; round++) {
    // Each round moves the fingers from 40 to 120 pixels apart, a factor of 3, so three rounds ask
    // for 27 times the size. The held point stays midway between them.
    await viewer.drag([-1, 1].map((side) => ({ from: beside(20 * side), to: beside(60 * side) })))
  }
  await viewer.settledShare()
  // Hits at 120 pixels on both sides show that the box is at least 240 pixels wide there. The tap
  // at the edge comes first so that the second hit does not rest on the selection from the first.
  for (const place of [beside(-120), beside(120)]) {
    await viewer.tap({ x: 20, y: 130 })
    await viewer.tap(place)
    await expect.poll(() => viewer.page.textContent('#objectInfo')).toContain(`箱 ${name}`)
  }
  expect(viewer.problems).toEqual([])
})
