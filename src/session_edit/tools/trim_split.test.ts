/*
 * Splits and trims curves with taps in a whole app, where views, projection and snapping are the
 * real ones. `curve` and `arc` build the objects, and `cutBeside` opens them, turns the view, taps
 * a few pixels beside each place and returns the points of the new pieces. The tests compare the
 * ends of these pieces with the places where the curves really meet.
 */
import { BufferAttribute, BufferGeometry, type Line, type Object3D, Vector3 } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { blockOf, editedLayers, joinedCurve } from '../../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../../tests/support/whole_app.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import type { ViewKey } from '../../base/view/view_keys.ts'

beforeEach(stubPage)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function curve(...points: Point3[]): Line {
  const line = joinedCurve(1)
  line.geometry = new BufferGeometry().setAttribute(
    'position',
    new BufferAttribute(new Float32Array(points.flat()), 3),
  )
  // The points are replaced, so bends that belong to the former ones must not stay.
  line.geometry.userData['tavikCurveBends'] = []
  return line
}

/** Half a circle around the origin, open towards −Y, drawn as coarsely as files are. */
function arc(radius: number, steps = 90): Line {
  const line = curve(
    ...Array.from({ length: steps + 1 }, (_, step): Point3 => {
      const angle = (Math.PI * step) / steps
      return [radius * Math.cos(angle), radius * Math.sin(angle), 0]
    }),
  )
  // From the first point to the last it is one bend, with its true length and radius.
  line.geometry.userData['tavikCurveBends'] = [0, steps, Math.PI * radius, radius]
  return line
}

/** Selects the first object of a model, starts a tool, and has a finger come down beside each of these places. */
function cutBeside(tool: string, view: ViewKey, objects: readonly Object3D[], ...places: Point3[]) {
  const { app, openModel } = createWholeApp(() => {})
  const { selection, navigation, views, edit, session } = app
  const model = openModel(editedLayers, ...objects)
  navigation.frameViewPreset(view)
  // Lets a turn of the view that runs on timers come to its end, for the places are projected
  // below as the view then stands.
  vi.runAllTimers()
  selection.selectItems([selection.resolveSelectionItem(objects[0]!)])
  edit.startDrawingTool(tool)
  for (const place of places) {
    const { x, y } = views.projectToLayerPixels(place)!
    // About 6 px from the place, as a finger seldom hits it.
    const tap = { clientX: x + 5, clientY: y - 4, pointerId: 1, pointerType: 'touch' }
    session.shell.runningTool!.takeTap(tap)
  }
  // New pieces come after the objects that the model was opened with.
  return model.children.slice(objects.length).map((piece) => readLineWorldPoints(piece as Line))
}

const alongX = () => curve([-2000, 0, 0], [2000, 0, 0])
const alongY = (x: number, z = 0) => curve([x, -900, z], [x, 900, z])
const closed = curve([300, -900, 0], [300, 900, 0], [900, 900, 0], [900, -900, 0], [300, -900, 0])
/**
 * Its line has x = 0 inside the block and crosses at 300 only if the block's own position is
 * counted.
 */
const block = blockOf(alongY(0)).translateX(300)

test.each<[string, ViewKey[], Object3D[], Point3]>([
  ['a line', ['top', 'iso', 'front'], [alongX(), alongY(300)], [300, 0, 0]],
  ['a line in a block', ['top', 'iso'], [alongX(), block], [300, 0, 0]],
  ['a closed outline', ['top', 'iso'], [alongX(), closed], [300, 0, 0]],
  ['an arc', ['top', 'iso'], [curve([-900, 600, 0], [1900, 600, 0]), arc(1000)], [800, 600, 0]],
  [
    'a line that ends on its arc',
    ['top', 'iso'],
    [arc(1000), curve([0, 0, 0], [600, 800, 0])],
    [600, 800, 0],
  ],
  ['a line that only seems to cross', ['top'], [alongX(), alongY(300, 500)], [300, 0, 0]],
  ['a line, and seems to cross another', ['top'], [alongX(), alongY(300), alongY(305, 500)], [300, 0, 0]],
])(
  'a finger beside the place where a curve crosses %s splits it exactly there',
  (_, views, objects, place) => {
    for (const view of views) {
      const [piece] = cutBeside('split-curve', view, objects, place)
      // On the arc of radius 1000 a chord of 2° lies up to 0.15 inside the curve, so a crossing
      // with the drawn chords would miss this limit.
      expect(piece!.at(-1)!.distanceTo(new Vector3(...place))).toBeLessThan(1e-3)
    }
  },
)

test('two curves that cross are trimmed to a corner, each from the crossing to its end', () => {
  const corner: Point3 = [300, 0, 0]
  // In pairs: crossing and end of the part to be cut off, first for one curve, then for the other,
  // while the same tool keeps running.
  const places: Point3[] = [corner, [2000, 0, 0], corner, [300, -900, 0]]
  const pieces = cutBeside('trim-curve', 'top', [alongX(), alongY(300)], ...places)
  expect(pieces.map((points) => points.map((point) => point.toArray().map(Math.round)))).toEqual([
    [[-2000, 0, 0], corner],
    [corner, [300, 900, 0]],
  ])
})

test('a finger that comes down clearly beside the end of a line splits it there', () => {
  const [piece] = cutBeside('split-curve', 'top', [alongX()], [1700, 0, 0])
  // The end at 2000 must not draw the cut to it.
  expect(Math.abs(piece!.at(-1)!.x - 1700)).toBeLessThan(100)
})

test('two fingers on both sides of one corner trim what lies between them', () => {
  const bent = curve([-2000, 0, 0], [300, 0, 0], [300, 1900, 0])
  // A pixel is about 6.4 units here, so the fingers land some 32 farther right and 26 higher: 204
  // becomes 236, and 40 becomes 66. Both cuts lie about 10 px from the corner and must not snap to
  // it.
  const pieces = cutBeside('trim-curve', 'top', [bent], [204, 0, 0], [300, 40, 0])
  expect(pieces.map((points) => points.map((point) => point.toArray().map(Math.round)))).toEqual([
    [
      [-2000, 0, 0],
      [236, 0, 0],
    ],
    [
      [300, 66, 0],
      [300, 1900, 0],
    ],
  ])
})
