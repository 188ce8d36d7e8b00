/*
 * Runs the drawing tools on small models and looks at what they leave behind: the running tool,
 * its points, the toasts and the geometry in the model. Most tests replace `pickToolPoint` before
 * each tap, so the place comes from the test and the coordinates of the tap don't matter. The tool
 * has to be started after the selection that it works on, and each tap goes to the tool that runs
 * at that moment. The first two tests compare the names in the page's markup with the modes that
 * the tools report.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { Box3, CircleGeometry, type Line, type Mesh, OrthographicCamera, Ray, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { joinedCurve, openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'
import type { App } from '../../app.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { isTextMarkupType } from '../../base/markup/markup_record.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { measureRenderCurveLength } from '../../measure/core/curve_length.ts'
import { createMeasurementKinds } from '../../measure/kinds/index.ts'
import { segmentLengthTexts } from '../../measure/segment_length.ts'
import type { ToolPoint } from '../../selection/records.ts'
import { surfaceModes } from './surface_kinds.ts'

const parts = new URL('../../page/parts/', import.meta.url)
const markup = readdirSync(parts).map((name) => readFileSync(new URL(name, parts), 'utf8'))
/**
 * The attribute must be followed at once by a value in double quotes, so `data-tool` does not also
 * find `data-drawing-tool`. Empty values are passed over.
 */
const namesIn = (attribute: string) =>
  markup.flatMap((part) =>
    [...part.matchAll(new RegExp(`${attribute}="([^"]+)"`, 'g'))].map((found) => found[1]!),
  )

test('every button that names a drawing tool starts that tool', () => {
  const { app } = openEditedModel(joinedCurve(1))
  // Only the keys count here: `in` below sorts out the names that belong to measuring.
  const measuring = { ...createMeasurementKinds(app, {} as never), ...segmentLengthTexts }
  const drawing = namesIn('data-drawing-tool').filter(
    (name) => !isTextMarkupType(name) && !(name in measuring),
  )
  const started = drawing.map((name) => {
    app.edit.startDrawingTool(name)
    return app.session.shell.runningTool?.mode
  })
  // Names and modes stand in the same order, so a button that starts the wrong tool shows up at
  // its own place.
  expect(started).toEqual(drawing)
})

test('every button that a running tool marks has the name of one', () => {
  const curve = joinedCurve(1)
  const { app, select } = openEditedModel(curve)
  // Selected before any tool starts, for a tool that works on a selection ends without one.
  select(curve)
  const modes = namesIn('data-tool').map((name) => {
    app.edit.startDrawingTool(name)
    return app.session.shell.runningTool?.mode
  })
  // Only contained, not equal: one name may come up in several buttons, and not every mode that is
  // reached needs a mark.
  expect(modes).toEqual(expect.arrayContaining(namesIn('data-tool')))
  // These buttons carry the mode without its prefix, and are compared with the list of modes
  // without starting anything.
  const surfaces = namesIn('data-surface-tool').map((name) => `surface-${name}`)
  expect(surfaceModes).toEqual(expect.arrayContaining(surfaces))
})

test('nothing is moved any more that is hidden meanwhile, or no longer selected', () => {
  const [curve, other] = [joinedCurve(1), joinedCurve(1)]
  const { app, select } = openEditedModel(curve, other)
  for (const change of [app.layerTools.hideCurrentComponent, () => select(other)]) {
    select(curve)
    app.edit.startDrawingTool('move-point')
    expect(app.session.shell.toolMode).toBe('move-point')
    change()
    expect(app.session.shell.toolMode).toBe('select')
    // The first round has hidden the curve, and the second one has to select it again.
    app.layerTools.showHiddenObjects()
  }
})

test('three points of the selection come onto three others, and targets in one line or on these points are asked for again', () => {
  const curve = joinedCurve(1)
  const { app, select, toasts } = openEditedModel(curve)
  const tap = (...places: [x: number, y: number, z: number][]) => {
    for (const place of places) {
      // A new vector for each pick, as tools keep the points they take and may shift them in
      // place.
      app.selection.pickToolPoint = () => ({ point: new Vector3(...place), snapped: false })
      app.session.shell.runningTool!.takeTap!({ clientX: 0, clientY: 0, pointerId: 1 })
    }
  }
  select(curve)
  app.edit.startDrawingTool('orient3pt')
  tap([0, 0, 0], [1, 0, 0], [0, 1, 0])
  // All three lie on one upright line, so they give no plane. Only the targets are asked for
  // again; the three points on the object stay.
  tap([5, 5, 5], [5, 5, 6], [5, 5, 7])
  expect(toasts().at(-1)).toBe('三个点不能共线；请重新指定三个目标点')
  // The second target lies at 2 instead of 1, but only directions count: origin, x axis and y axis
  // are the same as before, so nothing would move.
  tap([0, 0, 0], [2, 0, 0], [0, 1, 0])
  expect(toasts().at(-1)).toBe('物件已在目标位置；请重新指定三个目标点')
  // The x axis now points up and the y axis towards -x. The curve from (0, 0, 0) to (1, 0, 0) ends
  // at height 6, not 9, because it is turned and not stretched.
  tap([5, 5, 5], [5, 5, 9], [4, 5, 5])
  const places = readLineWorldPoints(curve).map((point) => point.toArray().map(Math.round))
  expect(places).toEqual([
    [5, 5, 5],
    [5, 5, 6],
  ])
})

test('a move or a circle that nobody would see asks for its last point again', () => {
  const curve = joinedCurve(1)
  const { app, select, toasts } = openEditedModel(curve)
  // One unit along x shows as 10 px, whatever y and z are.
  app.views.projectToLayerPixels = (point) => ({ x: 10 * [...point][0]!, y: 0 })
  select(curve)
  app.edit.startDrawingTool('move-point')
  const tapAt = (x: number) => {
    app.selection.pickToolPoint = () => ({ point: new Vector3(x, 0, 0), snapped: false })
    app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
    return toasts().at(-1)
  }
  tapAt(0)
  // 0.1 shows as 1 px, less than the 2 px that `isSeenApart` asks for by default. The first point
  // is kept, so the next tap at 10 px completes the move.
  expect(tapAt(0.1)).toContain('请放大视图或重新指定目标点')
  expect(tapAt(1)).toContain('已完成点到点移动')
  expect(readLineWorldPoints(curve)[0]!.x).toBe(1)
  app.edit.startDrawingTool('circle')
  // Held from before the first tap: the tool empties this very array when the circle is done.
  const { points } = app.session.shell.runningTool!
  const taken = [0, 0.1, 1].map((x) => {
    app.selection.pickToolPoint = () => ({ point: new Vector3(x, 0, 0), snapped: false })
    app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
    return points!.length
  })
  // The centre is taken, 0.1 is refused without losing it, and 1 completes the circle, which
  // leaves no points.
  expect(taken).toEqual([1, 1, 0])
})

test('three points in a plan come to lie as high as the first of them on the model: what is brought there stays level', () => {
  const curve = joinedCurve(1)
  const { app, select } = openEditedModel(curve)
  const before = readLineWorldPoints(curve)
  select(curve)
  app.edit.startDrawingTool('orient3pt')
  // Seen from above, the depth is open along z.
  const above = { normal: new Vector3(0, 0, 1), depthless: new Vector3(0, 0, -1) }
  const places = [
    [0, 0, 0],
    [1, 0, 0],
    [0, 1, 0],
    [5, 5, 0],
    [8, 5, 6],
    [5, 9, 6],
  ] as const
  for (const [index, place] of places.entries()) {
    // Index 3 is the first target. It lies at height 0 until the next target, at height 6, is
    // tapped. The three points on the object must not count among its former ones, since they have
    // a depth of their own and `shareDepth` moves nothing unless all former points are open.
    const kind = index === 3 ? { snapped: false, free: above } : { snapped: true, snap: {} }
    app.selection.pickToolPoint = () => ({ point: new Vector3(...place), ...kind }) as unknown as ToolPoint
    app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
  }
  // (5, 5, 0) is shifted by 6 / -1 times (0, 0, -1) to (5, 5, 6). All targets are then equally
  // high and their axes are those of the source, so only a shift remains; with the first left at 0
  // the curve would tilt.
  const way = new Vector3(5, 5, 6)
  expect(readLineWorldPoints(curve)).toEqual(before.map((point) => point.add(way)))
})

test.each<[string, (app: App) => unknown, number[][]]>([
  [
    'a line starts',
    ({ edit }) => edit.startDrawingTool('line-segment'),
    [
      [5, 7, 2],
      [9, 7, 4],
    ],
  ],
  [
    'a move starts',
    ({ edit }) => edit.startDrawingTool('move-point'),
    [
      [4, 0, 2],
      [5, 0, 2],
    ],
  ],
])('in front of a wall %s as deep as the corner where it ends', (_, start, places) => {
  const curve = joinedCurve(1)
  const { app, model, select } = openEditedModel(curve)
  // The eye looks along +y. Both taps see the same direction, without which the first place would
  // not be shifted.
  const front = { ...app.markupTools.drawingPlane(), zAxis: [0, -1, 0] } as const
  Object.assign(app.markupTools, { currentViewMarkupPlane: () => front })
  select(curve)
  start(app)
  // The way to the corner is (4, 7, 2), of which 7 is depth. So (5, 0, 2) becomes (5, 7, 2), and a
  // move goes by (4, 0, 2) instead of sinking into the wall.
  const picks = [
    {
      point: new Vector3(5, 0, 2),
      snapped: false,
      free: { normal: new Vector3(0, -1, 0), depthless: new Vector3(0, 1, 0) },
    },
    { point: new Vector3(9, 7, 4), snapped: true, snap: {} },
  ]
  for (const picked of picks) {
    app.selection.pickToolPoint = () => picked as unknown as ToolPoint
    app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
  }
  // The last child is the new line, or the moved curve itself, as nothing else is in the model
  // then.
  expect(readLineWorldPoints(model.children.at(-1) as Line).map((point) => point.toArray())).toEqual(places)
})

test.each<[string, (app: App) => unknown]>([
  ['rectangle', ({ edit }) => edit.startDrawingTool('rectangle')],
  ['surface', ({ edit }) => edit.startDrawingTool('surface-plane')],
])(
  'a %s between two corners of a roof lies on the roof, on whichever surfaces the fingers came down',
  (_, start) => {
    const roof = polysurface(1)
    const { app, model } = openEditedModel(roof)
    start(app)
    // The first finger comes down on the wall below the eaves. That normal doesn't fit both
    // corners, as they are 4 apart in y, but the roof's does: -0.6 · 4 + 0.8 · 3 = 0.
    const corners: [place: Point3, normal: Point3][] = [
      [
        [0, 0, 3],
        [0, -1, 0],
      ],
      [
        [8, 4, 6],
        [0, -0.6, 0.8],
      ],
    ]
    for (const [place, normal] of corners) {
      const picked = { point: new Vector3(...place), snapped: true, snap: {} }
      // Answers the same wherever it is asked, so the place halfway between the corners gives the
      // roof as well.
      app.selection.meshHitAt = () => ({ object: roof, face: { normal: new Vector3(...normal) } }) as never
      app.selection.pickToolPoint = () => picked as unknown as ToolPoint
      app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
    }
    const { min, max } = new Box3().setFromObject(model.children[1]!)
    expect([min, max].map((end) => end.toArray().map(Math.round))).toEqual([
      [0, 0, 3],
      [8, 4, 6],
    ])
    // The box alone would not prove the slope. The roof rises by 3 for every 4 in y, so 4z - 3y
    // stays the same on it, and is 0 because the positions count from a place on the roof.
    const places = (model.children[1] as Mesh).geometry.getAttribute('position')
    const heights = Array.from(
      { length: places.count },
      (_place, index) => 4 * places.getZ(index) - 3 * places.getY(index),
    )
    expect(heights.map(Math.round)).toEqual(heights.map(() => 0))
  },
)

test('what is pulled up in a front view to a corner farther back stands upright', () => {
  const line = joinedCurve(1)
  const { app, model, select } = openEditedModel(line)
  const camera = new OrthographicCamera()
  camera.lookAt(0, 1, 0)
  app.views.interactionContextOf = () => ({ view: 'front', camera }) as never
  // Neither a face nor a line tells of a surface, so the direction must come from the view.
  Object.assign(app.selection, { meshHitAt: () => null, seenCurvesNear: () => [] })
  select(line)
  app.edit.startDrawingTool('surface-extrude-crv')
  for (const place of [
    [0, 0, 0],
    [0, 5, 3],
  ] as const) {
    app.selection.pickToolPoint = () => ({ point: new Vector3(...place), snapped: true, snap: {} }) as never
    app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
  }
  const { min, max } = new Box3().setFromObject(model.children[1]!)
  // The corner is 3 higher and 5 farther back; the depth is dropped, since nobody sees it from the
  // front.
  expect([max.y - min.y, max.z - min.z].map(Math.round)).toEqual([0, 3])
})

test('a straight line is pulled upwards in a front view', () => {
  const line = joinedCurve(1)
  const { app, select } = openEditedModel(line)
  const front = { ...app.markupTools.drawingPlane(), zAxis: [0, -1, 0] } as const
  app.markupTools.drawingPlane = () => front
  select(line)
  app.edit.startDrawingTool('surface-extrude-crv')
  const rises: (Ray | undefined)[] = []
  for (const z of [0, 3]) {
    app.selection.pickToolPoint = (_tap, rise) => {
      rises.push(rise)
      return { point: new Vector3(0, 0, z), snapped: false }
    }
    app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
  }
  // The first tap is free. The second is bound to the ray that goes straight up from the first
  // place, although a front plane would allow any direction in it.
  expect(rises).toEqual([undefined, new Ray(new Vector3(), new Vector3(0, 0, 1))])
})

test('a line that comes back to its start has an area, unless it is not flat', () => {
  const { app, model, select, toasts } = openEditedModel(joinedCurve(1))
  const draw = (...places: Point3[]) => {
    app.edit.startDrawingTool('polyline')
    for (const place of places) {
      app.selection.pickToolPoint = () => ({ point: new Vector3(...place), snapped: false })
      app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
    }
    const start = app.session.shell.runningTool!.startToClose!()!
    // A copy, so the tool can know its start only by the place and not by the object.
    app.selection.pickToolPoint = () => ({ point: start.clone(), snapped: false })
    app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
    expect(app.session.shell.runningTool!.startToClose!()).toBeNull()
    // The closing tap doesn't end the tool; the line joins the model when it is finished.
    app.session.shell.runningTool!.finish!()
    select(model.children.at(-1)!)
    // Needs no tap: with a selected outline the start alone builds the surface or refuses.
    app.edit.startDrawingTool('surface-planar-srf')
    return toasts().at(-1)
  }
  expect(draw([0, 0, 5], [4, 0, 5], [4, 4, 5], [0, 4, 5])).toContain('平面曲面已建立')
  // One corner is 1 higher than the other three.
  expect(draw([0, 0, 5], [4, 0, 5], [4, 4, 6], [0, 4, 5])).toContain('不在同一平面上')
})

test('a round rim is copied whole', () => {
  const panel = polysurface(1)
  panel.geometry = new CircleGeometry(10, 96)
  const { app, model } = openEditedModel(panel)
  const ends = [new Vector3(10, 0, 0), new Vector3(10, 0.1, 0)] as const
  // Only a short piece of the rim is reported below the finger; the rest has to be followed from
  // there.
  app.selection.seenEdgesNear = () => [{ object: panel, point: [10, 0, 0], ends, distancePx: 2 }]
  app.edit.startDrawingTool('duplicate-edge')
  app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
  const copied = measureRenderCurveLength(model.children[1] as Line)
  // The 96 chords add up to about 62.821 and the circle to 62.832. Three decimals tell them apart,
  // so the copy has to be measured as a circle.
  expect(copied?.value).toBeCloseTo(20 * Math.PI, 3)
})

test('a group of which an object is hidden while it is being moved stays where it is, with a word', () => {
  const [panel, mate, hidden] = [polysurface(1), polysurface(1), polysurface(1)]
  const { app, select, selectedRoots, toasts } = openEditedModel(panel, mate, hidden)
  select(panel, mate, hidden)
  app.edit.groupSelectionTemporarily()
  app.edit.startDrawingTool('move-point')
  // Reads off what was said up to now, so that only the word about the cancelling is compared
  // below.
  toasts()
  app.opened.setHidden(hidden, true)
  app.display.runVisibilityPass()
  expect(app.session.shell.runningTool).toBeNull()
  expect(toasts()).toEqual(['所选物件已变化，命令已取消，物件没有改变'])
  // The panel stays selected and still takes its mate along, while the hidden object has dropped
  // out of what can be moved.
  expect([selectedRoots(), app.selection.transformableRoots()]).toEqual([[panel], [panel, mate]])
})

test('when the panel that is being moved is let go, as with its layer, the move ends with a word', () => {
  const panel = polysurface(1)
  const { app, select, toasts } = openEditedModel(panel)
  select(panel)
  app.edit.startDrawingTool('move-point')
  toasts()
  app.selection.clearSelection()
  expect(app.session.shell.runningTool).toBeNull()
  expect(toasts()).toEqual(['所选物件已变化，命令已取消，物件没有改变'])
})
