/*
 * Draws lines from a place on or near the model to one where there is nothing to snap to, and
 * judges where their ends lie in space. For each model and view, `drawLines` finds such places
 * from the objects' boxes on the screen, taps them and reads the line back from the scenes that
 * the page draws. `judge` then compares its ends with the model's box and with the eye. The counts
 * of all models are added up for each view.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { Box3, type Line, Matrix4, type Mesh, type Object3D, Vector3 } from 'three'
import type { Point3 } from '../src/base/geometry/points.ts'
import { facadeFile, practiceModels } from '../tests/support/fixtures.ts'
import { type Point, startPhone, type Viewer } from '../tests/support/page_driver.ts'
import { type Area, readProjection, type WatchedWindow, watchCameras } from './measuring/cameras.ts'
import { createRandom } from './random.ts'
import { tapInTurn } from './taps_in_turn.ts'

const fromPractice = [
  'city_solids',
  'house_volumes',
  'bar_joints',
  'deck_panels',
  'winterzimmer',
  'dpp',
  'lamp_surfaces',
  'enclosure',
]

/** Lines that are drawn in each view of each model. */
const tries = 10

/** So far around what is seen of the model, in pixels, a finger may still mean it. */
const reachPx = 36

const wholeView: Area = { x: 10, y: 245, width: 392, height: 560 }

const press = async ({ page }: Viewer, ...buttons: string[]) => {
  for (const button of buttons) await page.tap(button)
}

/**
 * Starts from the same view each time, so that turns don't add up. A negative `down` drags the
 * finger upwards.
 */
const turned = (down: number) => async (viewer: Viewer) => {
  await press(viewer, '#viewButton', '[data-view="iso"]')
  await viewer.drag([{ from: { x: 206, y: 500 }, to: { x: 206, y: 500 + down } }])
}

/** Each but the last is left by the one that follows. */
const views: Readonly<Record<string, (viewer: Viewer) => Promise<unknown>>> = {
  'free, as opened': async () => {},
  'free, high': turned(120),
  'free, low': turned(-55),
  top: (viewer) => press(viewer, '#viewButton', '[data-view="top"]'),
  front: (viewer) => press(viewer, '#viewButton', '[data-view="front"]'),
  'front of four': (viewer) =>
    press(viewer, '#viewButton', '#quadViewButton', '[data-quad-view="front"] .quad-view-title'),
}

/**
 * In the coordinates of the world, so that ends of drawn lines can be compared with it directly.
 */
interface Seen {
  readonly eye: Vector3
  readonly box: Box3
  /** Of every object, as eight corners. */
  readonly corners: readonly (readonly Point3[])[]
}

/**
 * An outcome's place in this list is also the index of its count in `measureFreeTaps`.
 */
const outcomes = ['refused', 'far away', 'much nearer or farther', 'moved in depth unseen', 'sound'] as const

/**
 * Draws lines that end where there is nothing to snap to, and counts those that go elsewhere than they seem to: “far away” is
 * farther from the model than two of its diagonals, “much nearer or farther” less than half or more than twice the start's distance from
 * the eye.
 */
export async function measureFreeTaps(part: string): Promise<Record<string, string>> {
  const files: [name: string, path: string][] = [
    ['façade', (await facadeFile({ panels: 40, layers: 4 })).path],
    ...fromPractice.map((name): [string, string] => [name, join(practiceModels, `${name}.3dm`)]),
  ]
  const counts = new Map(Object.keys(views).map((view) => [view, outcomes.map(() => 0)]))
  const phone = await startPhone()
  try {
    // Practice models that aren't on the disk are passed over in silence, so the totals depend on
    // which are there.
    for (const [name, path] of files.filter((file) => file[0].includes(part) && existsSync(file[1]))) {
      const viewer = await phone.openViewer({ prepare: watchCameras })
      await viewer.openModel(path)
      // One viewer serves all views of a model, so their order counts: the view "as opened" has to
      // come before any that turns the model.
      for (const view of Object.keys(views))
        for (const outcome of await drawLines(viewer, view, createRandom(`${name} ${view}`)))
          counts.get(view)![outcomes.indexOf(outcome)]!++
      await viewer.close()
    }
  } finally {
    await phone.close()
  }
  return Object.fromEntries(
    [...counts].map(([view, ofView]) => [
      view,
      outcomes.map((outcome, index) => `${ofView[index]} ${outcome}`).join('; '),
    ]),
  )
}

async function drawLines(viewer: Viewer, view: string, random: () => number) {
  const { page } = viewer
  await views[view]!(viewer)
  await press(viewer, '#outputButton', '#outputModelTab', '[data-drawing-tool="line-segment"]')
  // One projection serves all lines of this view, so the view has to be at rest before it is read.
  await page.waitForTimeout(1500)

  const area = view.includes('four') ? await cellOf(viewer, 'front') : wholeView
  const project = await readProjection(page, area)
  const { eye, box, corners } = await readModel(viewer)
  // A rectangle around eight projected corners is usually larger than the object looks, so a place
  // outside all of them, with the margin, is well clear of the model.
  const rects = corners.map((points) => rectAround(points.map(project)))
  const isFree = ({ x, y }: Point) =>
    rects.every(
      ([left, top, right, bottom]) =>
        x < left - reachPx || x > right + reachPx || y < top - reachPx || y > bottom + reachPx,
    )
  // Gives up after 400 places, for instance where the model fills the area and leaves nothing
  // free.
  const placeWhere = (isWanted: (place: Point) => boolean): Point | undefined => {
    for (let go = 0; go < 400; go++) {
      const place = { x: area.x + random() * area.width, y: area.y + random() * area.height }
      if (isWanted(place)) return place
    }
    return undefined
  }
  const taken: (typeof outcomes)[number][] = []
  for (let go = 0; go < tries; go++) {
    const start = placeWhere((place) => !isFree(place))
    const end = placeWhere(isFree)
    // The remaining lines are left out, so the counts of a view can add up to fewer than `tries`
    // for each model.
    if (!start || !end) break
    await tapInTurn(viewer, [start, end])
    const line = await readLine(viewer)
    if (!line) taken.push('refused')
    else {
      // Only the free views are judged by the distance from the eye. For the fixed ones null makes
      // `judge` look at the axis of depth.
      taken.push(judge(line, box, view.startsWith('free') ? eye : null, view))
      // Undone, or `readLine` would find this line again after a later one was refused.
      await page.keyboard.press('Control+z')
    }
    // Points of an unfinished line are taken back until none is left, so that the next start isn't
    // taken for an end.
    while (await page.isVisible('#undoDrawingStep')) await page.tap('#undoDrawingStep')
  }
  await page.tap('#finishDrawingTool')
  return taken
}

async function cellOf({ page }: Viewer, side: string): Promise<Area> {
  const { x, y, width, height } = (await page.locator(`[data-quad-input="${side}"]`).boundingBox())!
  // Leaves 6 pixels at each side, 54 at the top and 46 at the bottom.
  return { x: x + 6, y: y + 54, width: width - 12, height: height - 100 }
}

function rectAround(points: readonly Point[]): [left: number, top: number, right: number, bottom: number] {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}

function judge(
  [start, end]: readonly Point3[],
  box: Box3,
  eye: Vector3 | null,
  view: string,
): (typeof outcomes)[number] {
  const [from, to] = [new Vector3(...start!), new Vector3(...end!)]
  const diagonal = box.min.distanceTo(box.max)
  // Measured from the box, not its middle: with a diagonal of 10 m an end may be up to 20 m
  // outside.
  if (box.distanceToPoint(to) > 2 * diagonal) return 'far away'
  // From a start 10 m from the eye, an end at 21 m gives 2.1 and one at 4 m gives 0.4, and both
  // are reported. Without an eye it is 1, which passes.
  const deeper = eye ? to.distanceTo(eye) / from.distanceTo(eye) : 1
  if (deeper > 2 || deeper < 0.5) return 'much nearer or farther'
  // The top view looks along Z and both front views along Y. A shift along that axis can't be seen
  // there, so more than a thousandth of the diagonal is reported, 10 mm for 10 m.
  const depth = view === 'top' ? 'z' : 'y'
  return !eye && Math.abs(to[depth] - from[depth]) > 0.001 * diagonal ? 'moved in depth unseen' : 'sound'
}

/** What the page is about to draw of the model. */
async function readModel({ page }: Viewer): Promise<Seen> {
  // This function runs in the page, where the imports of this module don't exist. So it returns
  // plain arrays, and the vectors are made from them afterwards.
  const { eye, found } = await page.evaluate(() => {
    const { drawnCameras, drawnScenes } = window as never as WatchedWindow
    const found: { min: number[]; max: number[]; matrix: number[] }[] = []
    const look = (node: Object3D) => {
      // Leaves out the children as well, as three.js does when it draws.
      if (!node.visible) return
      const { geometry } = node as Mesh
      if (geometry && node.userData['objectType'] && !('isSprite' in node)) {
        geometry.computeBoundingBox()
        const { min, max } = geometry.boundingBox!
        found.push({ min: min.toArray(), max: max.toArray(), matrix: node.matrixWorld.toArray() })
      }
      for (const child of node.children) look(child)
    }
    for (const scene of drawnScenes) look(scene)
    const camera = [...drawnCameras.values()].at(-1)!
    // A matrix is stored by columns, so the elements 12 to 14 are the camera's position.
    return { found, eye: camera.matrixWorld.toArray().slice(12, 15) }
  })
  const box = new Box3()
  const corners = found.map(({ min, max, matrix }) => {
    const toWorld = new Matrix4().fromArray(matrix)
    // Each bit of `corner` chooses between min and max on one axis: 5 is 101 in binary, which
    // means max X, min Y and max Z. The box around the whole model grows along the way.
    return Array.from({ length: 8 }, (_, corner) => {
      const place = new Vector3(
        ...([0, 1, 2].map((axis) => (corner & (1 << axis) ? max : min)[axis]) as [number, number, number]),
      ).applyMatrix4(toWorld)
      box.expandByPoint(place)
      return place.toArray()
    })
  })
  return { eye: new Vector3().fromArray(eye), box, corners }
}

/** The ends of the line that was drawn last. */
function readLine({ page }: Viewer): Promise<Point3[] | null> {
  return page.evaluate(() => {
    // Overwritten by each match, so the last one in the order of the scene is kept. Null means
    // that no line was made.
    let drawn: Line | null = null
    for (const scene of (window as never as WatchedWindow).drawnScenes)
      scene.traverse((node) => {
        if ('isLine' in node && node.name.startsWith('线段')) drawn = node as Line
      })
    if (!drawn) return null
    const line: Line = drawn
    // Brings the line's matrix and those of its parents up to date, as the page may not have drawn
    // since the line was added.
    line.updateWorldMatrix(true, false)
    const places = line.geometry.getAttribute('position')
    // `Vector3` can't be imported here, so a clone of the line's position serves as one. Its
    // values are overwritten at once by the end's.
    return [0, 1].map((index) =>
      line.position
        .clone()
        .fromBufferAttribute(places as never, index)
        .applyMatrix4(line.matrixWorld)
        .toArray(),
    )
  })
}
