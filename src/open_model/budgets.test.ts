/*
 * Checks what is left out when a model is heavy: labels of annotations, passes while the camera
 * moves, and points of clouds. Real modules for opening, labels and layers are laid over a
 * recording app before each test. The tests put annotations or clouds into the session, run a
 * pass, and read the result from the visibility of members or from the geometry.
 */
import { Box3, BufferGeometry, Group, LineSegments, Object3D, Points, Sprite, Vector3 } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { createLabelLod } from '../display/label_lod.ts'
import { createLayerTools } from '../layer_tools/index.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'
import { createOpenModel } from './index.ts'
import { spreadOrder } from './point_budget.ts'
import type { LogicalAnnotation } from './records.ts'

let app: App
let calls: ReturnType<typeof createRecordingApp>['calls']

beforeEach(() => {
  ;({ app, calls } = createRecordingApp())
  Object.assign(app.ui, { canvas: { clientHeight: 1000 }, viewport: {} })
  // These services come first, because the label module is handed app.opened in the next step.
  Object.assign(app.opened, createOpenModel(app))
  Object.assign(app.display, createLabelLod(app, app.opened))
  Object.assign(app.layerTools, createLayerTools(app))
  app.session.opened.currentModel = new Group()
  // Looks along −Z from the origin; 1000 px show 82.8 units at a distance of 100.
  const camera = app.session.views.perspectiveCamera
  camera.position.set(0, 0, 0)
  camera.up.set(0, 1, 0)
  camera.lookAt(0, 0, -1)
})

// Runs after a failed test too, so a fake clock never reaches the next one.
afterEach(() => vi.useRealTimers())

/** A label with its dimension line, `span` units long, at a place. */
function dimension(place: [number, number, number], span: number, objectType = 'DimLinear') {
  const root = new Object3D()
  root.userData = { objectType }
  // The order matters to the tests: the label is member 0, its line member 1.
  const members = [new Sprite(), new LineSegments()]
  // Marks a member as one that may be shown at all. A later test clears it to hide an annotation.
  for (const member of members) member.userData['tavikBaseVisible'] = true
  const annotation: LogicalAnnotation = {
    root,
    members,
    anchor: new Vector3(...place),
    bounds: new Box3(),
    worldSpan: span,
    hasScreenSpaceLabel: false,
  }
  app.session.opened.logicalAnnotations.push(annotation)
  return annotation
}

const shown = ({ members }: LogicalAnnotation) => members.map((member) => member.visible)

test('only what the camera sees is shown, whatever its size; the four views show all', () => {
  // 0.001 units at this distance are about 0.012 px, so size alone would not keep it.
  const inView = dimension([0, 0, -100], 0.001)
  const behind = dimension([0, 0, 100], 50)
  app.display.updateAnnotationLabelLod()
  expect([inView, behind].map(shown)).toEqual([
    [true, true],
    [false, false],
  ])
  // With four views, what lies behind this camera may be in front of another one.
  app.session.views.quadViewActive = true
  app.display.updateAnnotationLabelLod()
  expect(shown(behind)).toEqual([true, true])
  expect(calls.map(([name]) => name)).toContain('display.runAnnotationLabelPass')
})

test('a heavy drawing keeps its largest labels, all lines, all texts and what is selected', () => {
  const profile = buildModelPerformanceProfile({ annotations: 8_000 })
  // Room for two labels makes six annotations enough to go over the limit.
  app.session.opened.modelPerformancePolicy = { ...profile, maxVisibleLabels: 2 }
  const small = dimension([0, 0, -100], 1)
  const text = dimension([0, 0, -100], 1, 'Text')
  const selected = dimension([0, 0, -100], 1)
  const far = dimension([0, 0, -100], 5)
  // Same span as the one before but one unit closer, so it looks slightly larger and wins the
  // second place.
  const near = dimension([1, 0, -99], 5)
  const largest = dimension([0, 0, -100], 20)
  // The selection holds members, so a selected sprite has to stand for its whole annotation.
  app.session.opened.selectedMembers.add(selected.members[0]!)
  app.display.updateAnnotationLabelLod()
  // The largest and the near one fill both places. The text and the selected one are shown on top
  // of these and take no place away.
  expect([largest, near, far, small, text, selected].map((annotation) => shown(annotation)[0])).toEqual([
    true,
    true,
    false,
    false,
    true,
    true,
  ])
  // Over the limit an annotation loses its label only; the line stays.
  expect(shown(far)).toEqual([false, true])
})

test('what was hidden and is shown again waits until there is room for its label', () => {
  const hidden = dimension([0, 0, -100], 50)
  for (const { userData } of hidden.members) userData['tavikBaseVisible'] = false
  app.display.updateAnnotationLabelLod()
  // A hidden annotation is noted as left out, and the next pass after it is shown again brings its
  // label back.
  expect(app.session.display.annotationsLeftOut.has(hidden)).toBe(true)
  for (const { userData } of hidden.members) userData['tavikBaseVisible'] = true
  app.display.updateAnnotationLabelLod()
  expect(shown(hidden)).toEqual([true, true])
})

test('while the camera moves, passes come every 120 ms, and one after the last move', () => {
  vi.useFakeTimers({ now: 1_000_000 })
  // Counts the passes and still does the real label update in each.
  const pass = vi.fn(() => app.display.updateAnnotationLabelLod())
  Object.assign(app.display, { runAnnotationScalePass: pass })
  app.display.scheduleAnnotationLodUpdate()
  // There are no annotations yet, so even a long wait brings no pass.
  vi.advanceTimersByTime(500)
  expect(pass).not.toHaveBeenCalled()

  dimension([0, 0, -100], 1)
  // 100 moves at 10 ms make one second, and 1000 / 120 gives about 8 passes. A timer restarted by
  // every move would give none before the end.
  for (let time = 0; time < 1000; time += 10) {
    app.display.scheduleAnnotationLodUpdate()
    vi.advanceTimersByTime(10)
  }
  expect(pass.mock.calls.length).toBeGreaterThanOrEqual(8)
  expect(pass.mock.calls.length).toBeLessThanOrEqual(10)
  const before = pass.mock.calls.length
  // The last move still has a pass waiting, so the labels match the final view.
  vi.advanceTimersByTime(500)
  expect(pass).toHaveBeenCalledTimes(before + 1)
  // With true the pass is due at once instead of after the interval.
  app.display.scheduleAnnotationLodUpdate(true)
  vi.advanceTimersByTime(0)
  expect(pass).toHaveBeenCalledTimes(before + 2)
})

test('clouds over the budget are thinned evenly, each by its share', () => {
  const cloud = (count: number) =>
    new Points(new BufferGeometry().setFromPoints(Array.from({ length: count }, () => new Vector3())))
  const clouds = [cloud(800), cloud(400), cloud(1)]
  app.session.opened.renderableObjects = clouds
  // Half of the 1201 points, so the shares are 400, 200 and one half. The lone point is kept
  // whole, which makes 601.
  const profile = { ...buildModelPerformanceProfile(), pointBudget: 600.5 }
  expect(app.opened.applyPointCloudBudget(profile)).toEqual({
    totalPoints: 1201,
    renderedPoints: 601,
    ratio: 0.5,
  })
  expect(clouds.map(({ geometry }) => geometry.drawRange.count)).toEqual([400, 200, 1])
  // Every second point is taken, so the cloud thins out everywhere instead of losing its second
  // half.
  expect([...clouds[0]!.geometry.index!.array.slice(0, 3)]).toEqual([0, 2, 4])

  const within = cloud(3)
  app.session.opened.renderableObjects = [within]
  app.opened.applyPointCloudBudget(profile)
  // A cloud within the budget is drawn as it came, without an index.
  expect(within.geometry.index).toBeNull()
  expect(within.geometry.drawRange.count).toBe(3)
})

test.each([
  [10, 0.3],
  [7, 0.9],
  [5, 0.001],
])('%i points at %f: every point stands in the order once', (count, ratio) => {
  // A missing point could never be drawn from this order, and a repeated one would be drawn twice,
  // even at ratios close to 0 or 1.
  const order = spreadOrder(count, ratio)
  expect(order[0]).toBe(0)
  expect([...order].sort((a, b) => a - b)).toEqual(Array.from({ length: count }, (_, point) => point))
})
