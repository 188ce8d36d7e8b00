/*
 * Drives the measuring tools with simulated taps on small three.js scenes and checks the labels,
 * toasts and stored marks that result. A test builds its objects, startTool wires them into an app
 * and starts a tool, tap sends a place given as x and z to the running tool, and labels works the
 * texts out again from the stored marks, so a test can move an object after the taps and see
 * whether its mark follows. Model units are inches: one unit reads as 25.4 mm and one square unit
 * as 0.00064516 ㎡. A leading ≈ in an expected text means the value is approximate or the tapped
 * target is in doubt.
 */
import {
  BoxGeometry,
  BufferGeometry,
  CylinderGeometry,
  DoubleSide,
  ExtrudeGeometry,
  Group,
  Line,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Path,
  Plane,
  Shape,
  Vector2,
  Vector3,
} from 'three'
import { expect, test, vi } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import { buildSectionCap } from '../display/core/section/section_cap.ts'
import { createMarkList } from '../mark_list/index.ts'
import { createBoundsTrees } from '../selection/picking/bounds_trees.ts'
import { createToolModes } from '../shell/tool_modes.ts'
import { createMeasure } from './index.ts'
import type { MeasuringTool } from './records.ts'

// The ray tests of lines come with the bounds trees.
createBoundsTrees().scheduleBoundsTreeBuild(new Mesh())
// The callback is dropped, so no test may wait for a drawn frame. Matrices that a renderer would
// refresh have to be brought up to date by hand where they are read directly, as cutAlong does.
vi.stubGlobal('requestAnimationFrame', () => 0)
vi.stubGlobal('cancelAnimationFrame', () => {})

/** Starts a tool in a model that is drawn in inches, as the user does it: by the menu and the style dialog. */
function startTool(tool: MeasuringTool, objects: Object3D[], selected: Object3D[] = []) {
  const { app, pointerAt, toasts } = createSceneApp(...objects)
  const { session, measure, shell, selection } = app
  // The members are written into the objects that app already holds, so code that kept a reference
  // to app.markList, measure or shell finds them too.
  Object.assign(app.markList, createMarkList(app))
  Object.assign(measure, createMeasure(app))
  // The hint text comes last in the call and therefore wins over one that createToolModes may
  // bring.
  Object.assign(shell, createToolModes(app), { navigationHintText: () => '' })
  // The selection has to be in place before the tool starts, because a tool may measure or comment
  // on it at once, before the first tap.
  app.selection.transformableRoots = () => selected
  session.opened.currentModel!.userData = { settings: { modelUnitSystem: { value: 8 } } }
  selection.currentSelectionItems = () => selected.map((root) => ({ roots: [root] }) as never)
  measure.startMeasuringTool(tool)
  measure.chooseMeasurementStyle('annotation')
  // Read afresh from the marks at each call and never kept, which is what lets a test compare the
  // text before and after an object moves.
  const labels = () =>
    session.markList.markupRecords.map((mark) => measure.measurementLabelSpec(mark as MeasurementMark).text)
  // Without a running tool a tap does nothing and raises no error; a tool that failed to start
  // shows up only in the labels or toasts.
  const tap = (x: number, z: number) => session.shell.runningTool?.takeTap(pointerAt(x, z))
  /** False when no tool runs. */
  function finish(): boolean {
    // The tool is held before finishing, since runningTool is empty afterwards. A second call
    // therefore returns false.
    const tool = session.shell.runningTool
    tool?.finish?.()
    return tool !== null
  }
  /** What the information strip shows of the newest mark once it is selected. */
  const infoOfLastMark = () => {
    measure.showMeasurementInfo(session.markList.markupRecords.slice(-1))
    return [app.ui.objectInfoTitle.textContent, app.ui.objectInfoLine.textContent]
  }
  return { app, tap, finish, labels, infoOfLastMark, lastToast: () => toasts().at(-1) }
}

/**
 * The panel is 1 deep, from y -0.5 to 0.5, and 200 high, so its corners lie at z 100 and -100.
 * panelFrom(-150, -10) is 140 wide with its middle at x -80.
 */
function panelFrom(left: number, right: number): Mesh {
  const panel = new Mesh(new BoxGeometry(right - left, 1, 200), new MeshBasicMaterial())
  panel.position.x = (left + right) / 2
  return panel
}

/** Begins at the left; each step is a segment of the curve. */
function polyline(z: number, ...steps: number[]): Line {
  // Steps add up from x -100: polyline(0, 60, 40) has its points at -100, -40 and 0, all at z 0.
  const points = [new Vector3(-100, 0, z)]
  for (const step of steps) points.push(new Vector3(points.at(-1)!.x + step, 0, z))
  const line = new Line(new BufferGeometry().setFromPoints(points))
  line.userData = {
    objectType: 'Curve',
    attributes: { geometry: { curveType: 'PolylineCurve' } },
  }
  return line
}

test('the gap between two panels is measured at their corners and follows them', () => {
  const [left, right] = [panelFrom(-150, -10), panelFrom(10, 150)]
  const { app, tap, labels, lastToast } = startTool('distance', [left, right])
  // The finger is 4 away from the corner (-10, 100) in both directions and still takes it. The
  // corners are 20 apart, and 20 × 25.4 = 508 mm.
  tap(-14, 96)
  expect(lastToast()).toBe('起点已锁定（顶点）')
  tap(-14, 96)
  expect(lastToast()).toBe('终点与起点重合，请重新点击终点')
  // A refused tap does not use up the step: the start stays, and the next tap is again taken as
  // the end.
  expect(app.session.shell.runningTool!.points).toHaveLength(1)
  tap(14, 96)
  expect(lastToast()).toBe('终点已锁定（顶点）；距离 508 mm')
  expect(labels()).toEqual(['距离 508 mm'])

  // No further tap is made. The stored points are bound to their panels, so the gap grows to 21
  // and reads 21 × 25.4 = 533.4 mm.
  right.position.x += 1
  expect(labels()).toEqual(['距离 533.4 mm'])
})

test('between panels of different depth, the gap that one sees from the front is told beside the distance', () => {
  const [left, right] = [panelFrom(-150, -15), panelFrom(15, 150)]
  // Across, the corners are 30 apart, in depth 40, so the true distance is 50, or 1,270 mm.
  // Looking along the depth leaves only the 30, or 762 mm.
  right.position.y = 40
  const { app, tap, labels, lastToast } = startTool('distance', [left, right])
  tap(-16, 96)
  tap(16, 96)
  expect(lastToast()).toMatch(/；距离 1,270 mm$/)
  // Clearing the marks keeps the tool running, so the same two taps can be repeated with the view
  // named as front. Only then does the label gain its second line.
  app.markList.removeMarkups(app.session.markList.markupRecords)
  app.session.views.singleViewPreset = 'front'
  tap(-16, 96)
  tap(16, 96)
  expect(labels()).toEqual(['距离 1,270 mm\n前视图 762 mm'])
  expect(lastToast()).toMatch('；距离 1,270 mm；两点深浅不同，画面上看是 762 mm')
  // On no corner, the finger alone decides both.
  tap(-16, 0)
  tap(60, 60)
  expect(labels().at(-1)).toMatch(/^距离 ≈.* mm\n前视图 ≈.* mm$/)
})

test('from the front, corners count that are level with each other, though others show at the same place', () => {
  const [left, right] = [panelFrom(-150, -15), panelFrom(15, 150)]
  // Stands out by 40 and reaches back to the other one.
  right.scale.y = 40
  // The panel now spans y -40.5 to -0.5, so its back is level with the face of the left one at
  // -0.5. That pair gives 30, or 762 mm; the corner standing out farthest would give 50. The loop
  // taps in both orders, since the choice must not depend on which panel comes first.
  right.position.y = -20.5
  const { app, tap, labels, lastToast } = startTool('distance', [left, right])
  app.session.views.singleViewPreset = 'front'
  for (const x of [-16, 16]) {
    tap(x, 96)
    tap(-x, 96)
    expect(labels().at(-1)).toEqual('距离 762 mm')
    expect(lastToast()).not.toMatch('深浅不同')
  }
})

test('an angle between corners of different depth also says how it looks', () => {
  const [left, right] = [panelFrom(-150, -15), panelFrom(15, 150)]
  // With the corner at (15, 100) and the ends at (-150, 100) and (15, -100), the angle is 90° both
  // in space and on the screen, so nothing is added. From (-150, -100) the screen shows atan(165 /
  // 200) = 39.5°, while the depth of 40 makes the true angle about 40.3°.
  left.position.y = 40
  const { app, tap, labels, lastToast } = startTool('angle', [left, right])
  app.session.views.singleViewPreset = 'front'
  tap(-150, 100)
  tap(15, 100)
  tap(15, -100)
  expect(labels()).toEqual(['90°'])
  tap(-150, -100)
  tap(15, 100)
  tap(15, -100)
  expect(lastToast()).toMatch(/三点角 (.*)°；三点深浅不同，画面上看是 39.5°/)
  expect(labels().at(-1)).toMatch(/\n前视图 39.5°$/)
})

test('the coordinates of a corner are ≈ where the finger may mean the one beside it', () => {
  const { tap, labels, lastToast } = startTool('point-coordinate', [panelFrom(-150, -2), panelFrom(2, 150)])
  tap(-146, 96)
  expect(lastToast()).toBe('坐标点已锁定（顶点）；坐标已标记')
  // The joint is only 4 wide: the finger is 1 from the corner at x -2 and 5 from the one at x 2.
  // The first tap has no such neighbour, so its coordinates carry no ≈.
  tap(-3, 96)
  expect(lastToast()).toBe('附近还有别的角或边，请放大确认；坐标已标记')
  expect(labels()).toEqual(['-3810, -13, 2540 mm', '≈-51, -13, 2540 mm'])
})

/** Panels of 60 × 80 with joints between them; the middle one of the upper row begins at the origin. */
const facade = (joint: number) =>
  [-1, 0, 1].flatMap((column) =>
    [-1, 0].map((row) => {
      const panel = new Mesh(new BoxGeometry(60, 1, 80), new MeshBasicMaterial())
      // With a joint of 3 the columns span x -63 to -3, 0 to 60 and 63 to 123, and the rows z -83
      // to -3 and 0 to 80.
      panel.position.set(30 + column * (60 + joint), 0, 40 + row * (80 + joint))
      return panel
    }),
  )

// Taps beside a joint do not simply take the nearest corners. At x -5 and 65 those are -3 and 63,
// yet the panel between them is meant: 60, or 1,524 mm. Two panels with their joint make 123, or
// 3,124.2 mm. A joint of 16 is wide enough to keep its sides apart, so 0 to 76 gives 1,930.4 mm
// without ≈.
test.each([
  ['the width of a panel, with both fingers on its neighbours', 3, [-5, 3], [65, -5], '1,524'],
  ['the same by its edges', 3, [-5, 45], [66, 38], '1,524'],
  ['two panels', 3, [-5, 3], [128, 2], '≈3,124.2'],
  ['the same, where fractions of an inch are in doubt', 0.3, [-5, 3], [125, 2], '≈3,055.6'],
  ['a joint, with both fingers on one side of it', 5, [62, 45], [58, 40], '127'],
  ['from panel to panel, where a finger can tell the corners apart', 16, [1, 2], [75, 1], '1,930.4'],
] as const)('two taps measure %s', (_case, joint, [x, z], [endX, endZ], expected) => {
  const { tap, labels, lastToast } = startTool('distance', facade(joint))
  tap(x, z)
  tap(endX, endZ)
  expect(labels()).toEqual([`距离 ${expected} mm`])
  const isUnsure = expected.startsWith('≈')
  expect(lastToast()).toMatch(isUnsure ? '附近还有别的角或边，请放大确认；距离 ≈' : '已锁定')
  // Where a single panel is read, the toast also names the width with one joint, 63 × 25.4 =
  // 1,600.2 mm, as the other possible meaning. The remaining cases must not mention it.
  expect(String(lastToast()).includes('同一板块，含缝 1,600.2 mm')).toBe(expected === '1,524')
})

test('from the front, a panel is measured whose hidden corners show where the near ones do, and not the next one', () => {
  const { app, tap, labels } = startTool('distance', facade(1))
  app.session.views.singleViewPreset = 'front'
  // With a joint of 1 the tapped panel spans x -61 to -1. Its corners at y -0.5 and 0.5 show at
  // the same place from the front, and this must not push the choice on to the neighbour that
  // begins at 0.
  tap(-63, -80)
  tap(-5, -81)
  expect(labels()).toEqual(['距离 1,524 mm'])
})

test('the width of a column that is tapped at its sides is marked as only about right, and not as a matter of zoom', () => {
  const column = new Mesh(new CylinderGeometry(40, 40, 300, 64), new MeshBasicMaterial())
  // Turns the axis of the cylinder upright, along z, from -150 to 150. The taps at z 0 fall
  // halfway up and those at 150 on the end; neither place offers a corner at the sides, so the
  // toast calls the value approximate and does not ask to zoom in.
  column.rotation.x = Math.PI / 2
  const { tap, lastToast } = startTool('distance', [column])
  for (const z of [0, 150]) {
    tap(-36, z)
    tap(37, z)
    expect(lastToast()).toMatch('没有点在角上，只是约数；距离 ≈')
  }
})

test('a frame and its glass are measured as one panel', () => {
  const parts = facade(3).flatMap(({ position }) =>
    [
      [-28, 4],
      [0, 52],
      [28, 4],
    ].map(([x, width]) => {
      const part = new Mesh(new BoxGeometry(width, 1, 80), new MeshBasicMaterial())
      // Widths of 4, 52 and 4 fill the 60 of the panel without a gap. The inner seams at 26 to
      // either side of the middle must not count as joints, or the result would fall short of
      // 1,524 mm.
      part.position.copy(position).x += x!
      return part
    }),
  )
  const { tap, labels } = startTool('distance', parts)
  tap(5, 45)
  tap(56, 38)
  expect(labels()).toEqual(['距离 1,524 mm'])
})

test('a joint ends where the edges beside it end', () => {
  const [left, right] = [panelFrom(-100, -5), panelFrom(5, 100)]
  right.position.z = 60
  const { app, tap } = startTool('distance', [left, right])
  tap(-8, -62)
  tap(9, -27)
  const [mark] = app.session.markList.markupRecords as MeasurementMark[]
  // The left panel spans z -100 to 100 and the right one -40 to 160. The first tap, at z -62, is
  // below the end of the right panel, so each point is checked against the height of the panel on
  // its own side.
  for (const [x, , z] of mark!.points) expect(Math.abs(z! - (x! < 0 ? 0 : 60))).toBeLessThanOrEqual(100)
})

test('a point stays where it was taken once another view is looked at', () => {
  const { app, tap, labels, lastToast } = startTool('distance', facade(3))
  tap(-5, 3)
  expect(lastToast()).toBe('起点暂定（顶点），点下一点后确定')
  // In the table above, a first tap at the same place ended up at x 0 once the second one was
  // known. After a change of view it stays at x -3, so the distance to 63 is 66, or 1,676.4 mm.
  app.session.views.singleViewPreset = 'front'
  tap(65, 3)
  expect(labels()).toEqual(['距离 ≈1,676.4 mm'])
})

test('a distance from a place on a face is about right only, also once another view is looked at', () => {
  const { app, tap, lastToast } = startTool('distance', [panelFrom(-100, 100)])
  // The middle of a face offers no corner or edge. That the start was a free place has to be
  // remembered with the point, as the second tap, near a corner, is made under another view.
  tap(0, 0)
  app.session.views.singleViewPreset = 'front'
  tap(98, 97)
  expect(lastToast()).toMatch('没有点在角上，只是约数；距离 ≈')
})

test('two taps on a drawing measure between the ends below them, not along a line beside them', () => {
  const { app, tap } = startTool('distance', [polyline(0, 60), polyline(12, 140)])
  // The lines are 12 apart and both begin at x -100, but the first ends at -40 and only the second
  // reaches 40. The expected points therefore lie on different lines.
  tap(-100, 0)
  tap(40, 12)
  const [mark] = app.session.markList.markupRecords as MeasurementMark[]
  expect(mark!.points.map((point) => point.map(Math.round))).toEqual([
    [-100, 0, 0],
    [40, 0, 12],
  ])
})

test('a step is taken back; what is unfinished at the end makes no mark', () => {
  const { app, tap, finish, labels, lastToast } = startTool('distance', [panelFrom(-100, 100)])
  const taken = () => app.session.shell.runningTool?.points?.length
  tap(0, 0)
  app.session.shell.runningTool!.undoStep!()
  expect(taken()).toBe(0)
  tap(0, 0)
  // A tap beside the model is refused and keeps the point already taken; so is one made while
  // snapping is off. Finishing with that single point drops it and leaves no mark.
  tap(300, 0)
  expect([taken(), lastToast()]).toEqual([1, '请点在可见且未锁定的模型对象上'])
  app.session.selection.objectSnapSettings = { enabled: false, types: new Set() }
  tap(0, 0)
  expect([taken(), lastToast()]).toEqual([1, '物件锁点已关闭，请在“选物”的“物件锁点”中打开'])
  expect(finish()).toBe(true)
  expect(lastToast()).toBe('测量完成，共保留 0 个结果；未完成的一组未生成')
  expect([labels(), finish()]).toEqual([[], false])
})

test('after a step back a mark follows the objects that were tapped in the end', () => {
  const [left, right] = [panelFrom(-150, -10), panelFrom(10, 150)]
  const { app, tap, labels } = startTool('distance', [left, right])
  tap(-14, 96)
  // The step back must drop the binding to the left panel along with the point. If it stayed, the
  // new first point would be tied to the wrong panel and moving the right one would not give 21,
  // or 533.4 mm.
  app.session.shell.runningTool!.undoStep!()
  tap(14, 96)
  tap(-14, 96)
  right.position.x += 1
  expect(labels()).toEqual(['距离 533.4 mm'])
})

test('the corner of an angle is another place than its ends, until the objects come to lie on each other', () => {
  const [left, right] = [panelFrom(-150, -10), panelFrom(10, 150)]
  const { tap, labels, lastToast } = startTool('angle', [left, right])
  tap(-14, 96)
  tap(-14, 96)
  expect(lastToast()).toBe('公共角点不能与第一点重合，请重新点击角点')
  tap(14, 96)
  tap(14, 96)
  expect(lastToast()).toBe('第三点与公共角点重合，请重新点击第三点')
  tap(14, -96)
  expect(labels()).toEqual(['90°'])
  // The edge at x -10 moves to 10, so the first end falls onto the corner and that arm has no
  // length left. The label must still show the 90° and not a number computed from nothing.
  left.position.x += 20
  expect(labels()).toEqual([expect.stringContaining('90°')])
})

test('the angle between two panels follows them, also as a stored copy', () => {
  const [left, right] = [panelFrom(-150, -10), panelFrom(10, 150)]
  right.rotation.z = Math.PI / 6
  const { app, tap, labels, infoOfLastMark, lastToast } = startTool('face-angle', [left, right])
  // Both taps hit the same face, and the second is refused. The right panel is turned by 30° about
  // z, so the angle inside the bend is 180 - 30 = 150°; at 45° it becomes 135° and the other angle
  // 45°.
  tap(-80, 10)
  tap(-80, 10)
  expect(lastToast()).toBe('这是同一个面，请点击另一个面')
  tap(120, 0)
  expect(labels()).toEqual(['150°'])

  right.rotation.z = Math.PI / 4
  expect(labels()).toEqual(['135°'])
  const { markList } = app.session
  // Going through JSON removes live references and shared identities, as storing does. A mark must
  // find its objects again from plain data alone.
  markList.markupRecords = JSON.parse(JSON.stringify(markList.markupRecords))
  expect(labels()).toEqual(['135°'])
  expect(infoOfLastMark()).toEqual([
    '两面夹角测量',
    '主夹角：135° · 另一夹角：45° · 按两处显示面的切平面近似',
  ])
})

test('the total area of several objects says what it is made of', () => {
  const panels = [panelFrom(-150, -50), panelFrom(50, 150)]
  // The number counts the whole surface of each panel, not one face: 2 × (100 × 200 + 100 + 200) =
  // 40,600 square units, twice that for both, or 52.39 ㎡.
  for (const panel of panels) panel.userData = { objectType: 'Brep', brepFaceCount: 6 }
  const { app, infoOfLastMark } = startTool('area', panels, panels)
  app.measure.createTotalAreaMark()
  expect(infoOfLastMark()).toEqual(['总面积 ≈52.39 ㎡ · 共2件', '多重曲面 2 · 近似值：按显示网格计算'])
})

function closedCurve(...corners: [x: number, z: number][]): Line {
  // The first corner is repeated at the end, which closes the outline. At y -1 it lies just in
  // front of a panel, whose face is at -0.5.
  const points = [...corners, corners[0]!].map(([x, z]) => new Vector3(x, -1, z))
  const line = new Line(new BufferGeometry().setFromPoints(points))
  line.userData = { objectType: 'Curve', attributes: { geometry: { curveType: 'PolylineCurve' } } }
  return line
}

/** A circle of 50 around the origin. */
const circle = () => {
  // 128 steps of π / 64 make a full turn, so the last point falls on the first and the circle is
  // closed.
  const points = Array.from({ length: 129 }, (_, step) => (step * Math.PI) / 64).map(
    (angle) => new Vector3(50 * Math.cos(angle), 0, 50 * Math.sin(angle)),
  )
  const line = new Line(new BufferGeometry().setFromPoints(points))
  line.userData = { objectType: 'Curve', attributes: { geometry: { curveType: 'ArcCurve' } } }
  return line
}

const meshPanel = () => Object.assign(panelFrom(-100, 100), { userData: { objectType: 'Mesh' } })

test.each<[string, MeasuringTool, () => Object3D, number, string, string, string | null]>([
  ['curve', 'length', () => polyline(0, 100), -60, '长度 2,540 mm', '长度 5,080 mm', '长度 5,080 mm'],
  [
    'outline',
    'area',
    () => closedCurve([0, 0], [100, 0], [100, 100], [0, 100]),
    0,
    '面积 6.45 ㎡',
    '面积 25.81 ㎡',
    '面积 12.9 ㎡',
  ],
  ['panel', 'area', meshPanel, 0, '面积 52.13 ㎡', '面积 208.5 ㎡', '面积 104 ㎡'],
  ['circle', 'radius', circle, 50, 'R1,270 mm', 'R2,540 mm', null],
])(
  'the number of a %s follows it when it is scaled, or goes',
  (_case, tool, make, x, label, doubled, stretched) => {
    const object = make()
    const { app, tap, labels } = startTool(tool, [object])
    const { session, markList } = app
    tap(x, 0)
    expect(labels()).toEqual([label])
    // Turning and moving must leave the number alone. The later scaling acts along the object's
    // own axes, so the turn does not disturb it.
    object.rotation.y = 1
    object.position.x = 10
    expect(labels()).toEqual([label])
    object.scale.setScalar(2)
    expect(labels()).toEqual([doubled])
    session.markList.markupRecords = JSON.parse(JSON.stringify(session.markList.markupRecords))
    expect(labels()).toEqual([doubled])
    object.scale.set(2, 1, 1)
    const [mark] = session.markList.markupRecords
    expect(markList.isMarkupOnRemovedObject(mark!)).toBe(stretched === null)
    if (stretched) expect(labels()).toEqual([stretched])
    object.scale.setScalar(1)
    // The mark was set aside and not deleted: with an even scale its object counts as present
    // again and the first label returns, for the circle as well.
    expect([labels(), markList.isMarkupOnRemovedObject(mark!)]).toEqual([[label], false])
  },
)

/** The section plane as it stands when its cut is filled; its normal points to what is left. */
function cutAlong({ app }: ReturnType<typeof startTool>, plane: Plane, ...solids: Mesh[]) {
  const { display } = app.session
  // The parents are updated too, because a solid may sit inside a moved group and the cut is made
  // in world space.
  for (const solid of solids) solid.updateWorldMatrix(true, false)
  const closing = buildSectionCap(solids, plane, 1e-4)
  // The cap is built in steps by a generator. Its result is the value of the final step, so the
  // loop must run to the end before step.value is used.
  let step = closing.next()
  while (!step.done) step = closing.next()
  const surface = new Mesh(step.value.surface!, new MeshBasicMaterial({ side: DoubleSide }))
  // The surface is placed at the origin that comes with it; its points are relative to that place.
  surface.position.copy(step.value.origin)
  surface.updateMatrixWorld()
  display.sectionCapGroup.add(surface)
  Object.assign(display, {
    sectionCaps: [step.value],
    sectionClippingPlanes: [plane],
    sectionCutObjects: new Set(solids),
  })
  display.sectionPlaneState.enabled = true
  // The small tolerance keeps points that lie on the plane itself. Without it, rounding could drop
  // the edges of the cut, which are among the things measured here.
  const isKept = (point: Vector3) => plane.distanceToPoint(point) > -1e-6
  app.display.isKeptBySection = app.display.isHitKeptBySection = (_, point) => isKept(point)
  // A line stays when either end is kept, since an edge crossing the plane is shortened and not
  // removed.
  app.display.isLineKeptBySection = (_, from, to) => isKept(from) || isKept(to)
}

test('of an edge that a section shortened counts what is left, and the lines around the cut are edges too', () => {
  const block = new Mesh(new BoxGeometry(200, 100, 200), new MeshBasicMaterial())
  const started = startTool('length', [block])
  // The plane keeps what lies below z 50. The left edge, once 200 long, runs from -100 to 50 and
  // reads 150 × 25.4 = 3,810 mm; the new edge along the cut has the full width of 200, or 5,080
  // mm.
  cutAlong(started, new Plane(new Vector3(0, 0, -1), 50), block)
  started.tap(-98, 0)
  started.tap(0, 48)
  expect(started.labels()).toEqual(['长度 3,810 mm', '长度 5,080 mm'])
})

/** Seen from its small end: 80 × 80 in front, 320 × 320 by the cut, 560 × 560 behind. */
function startOnWideningBlock(tool: 'length' | 'distance') {
  const block = new Mesh(
    new CylinderGeometry(40, 280, 200, 4, 1).rotateY(Math.PI / 4),
    new MeshBasicMaterial(),
  )
  // A cylinder of four sides is a square whose half side is its radius divided by √2. The factor
  // √2 undoes this, so radius 40 gives a side of 80. The -1 turns the small end to y -100;
  // halfway, at the cut, the radius is 160 and the side 320.
  block.geometry.scale(Math.SQRT2, -1, Math.SQRT2)
  block.userData = { objectType: 'Mesh' }
  const started = startTool(tool, [block])
  cutAlong(started, new Plane(new Vector3(0, -1, 0), 0), block)
  return started
}

// The finger is 2 outside an edge each time: 160 at the cut gives 320, or 8,128 mm, and 40 at the
// small end gives 80, or 2,032 mm.
test.each([
  ['its cut', 158, '长度 8,128 mm'],
  ['its small end', 42, '长度 2,032 mm'],
])(
  'of a block that widens towards its cut, seen from the small end: a finger on %s',
  (_case, x, expected) => {
    const started = startOnWideningBlock('length')
    started.tap(x, 0)
    expect(started.labels()).toEqual([expected])
  },
)

test('of such a block a distance finds the corners of the cut', () => {
  const { tap, labels } = startOnWideningBlock('distance')
  tap(-157, 156)
  tap(156, 157)
  expect(labels()).toEqual(['距离 8,128 mm'])
})

test('on a cut the thickness of a panel is told from the joint beside it, though a box stands out farther down', () => {
  const paint = new MeshBasicMaterial()
  const panels = [-185, 0, 185].map((x) => {
    const plate = new Mesh(new BoxGeometry(180, 200, 12), paint)
    const box = new Mesh(new BoxGeometry(140, 50, 8).translate(0, 50, -10), paint)
    const panel = new Group().add(plate, box)
    panel.position.x = x
    panel.userData = { isRhinoInstance: true }
    return panel
  })
  const started = startTool('distance', panels)
  // Only the plates are cut. The boxes span y 25 to 75, wholly on the kept side, and reach down to
  // z -14, past the plates that end at -6.
  cutAlong(started, new Plane(new Vector3(0, 1, 0), 0), ...panels.map(({ children }) => children[0] as Mesh))
  const measure = (...places: readonly (readonly [number, number])[]) => {
    for (const [x, z] of places) started.tap(x, z)
    return started.labels().at(-1)
  }
  // The plate ends at x 90 and the next begins at 95. At 91, just outside the corners at z 6 and
  // -6, the thickness of 12 is clear: 304.8 mm. Toward the middle of the joint the finger could
  // mean either, so ≈ appears. The last pair crosses the joint: 5, or 127 mm.
  expect(measure([91, 7], [91, -7])).toBe('距离 304.8 mm')
  expect(measure([92, 4], [92, -5])).toMatch('≈')
  expect(measure([93, 1], [93, -4])).toMatch('≈')
  expect(measure([91, 8], [97, 7])).toBe('距离 127 mm')
})

test('a finger on the filled cut measures its face, and its sides', () => {
  const block = new Mesh(new BoxGeometry(200, 100, 200), new MeshBasicMaterial())
  const started = startTool('area', [block])
  // The filled cut counts as one face of 200 × 200, or 25.81 ㎡, and not as the surface of the
  // whole block. Its outline also serves the length tool: a finger 5 inside its side reads 200, or
  // 5,080 mm.
  cutAlong(started, new Plane(new Vector3(0, 1, 0), 0), block)
  started.tap(0, 0)
  expect(started.labels()).toEqual(['面积 25.81 ㎡'])
  expect(started.lastToast()).toMatch('已标注剖切面的面积：25.81 ㎡')
  started.app.measure.startMeasuringTool('length')
  started.app.measure.chooseMeasurementStyle('annotation')
  started.tap(95, 0)
  expect(started.labels().at(-1)).toBe('长度 5,080 mm')
})

test('the angle at a cut is that of the filled cut, not of the wall behind it', () => {
  const block = new Mesh(new BoxGeometry(100, 100, 200).rotateZ(Math.PI / 4), new MeshBasicMaterial())
  const panel = panelFrom(90, 150)
  panel.position.y = 10
  const started = startTool('face-angle', [block, panel])
  // The block is turned by 45°, so its walls slope, whereas the cut at y 0 is parallel to the face
  // of the panel. Reading a wall through the opening would give a slanted angle in place of 0°.
  cutAlong(started, new Plane(new Vector3(0, 1, 0), 0), block)
  started.tap(20, 0)
  started.tap(120, 0)
  expect(started.labels()).toEqual(['0°'])
})

/**
 * One object shared by several cases below. A test that moved or scaled it would change the
 * results of the others.
 */
const nextOutline = closedCurve([110, -50], [160, -50], [160, 50], [110, 50])

// A curve wins over the panel only when it encloses an area and the finger is near it. The outline
// begins at x 110: at 92 the finger is 18 away and on the panel, at 104 it is 6 away and past the
// panel's end at 100. Its 50 × 100 make 3.23 ㎡.
test.each([
  ['a straight line on it', polyline(0, 200), 0, '面积 52.13 ㎡'],
  ['a line on it that encloses nothing', polyline(0, 60, 60, 60), 0, '面积 52.13 ㎡'],
  ['the outline beside it', nextOutline, 92, '面积 52.13 ㎡'],
  ['that outline itself', nextOutline, 104, '面积 3.23 ㎡'],
])('the area of a panel, or of a curve: a finger near %s', (_case, line, x, expected) => {
  const panel = panelFrom(-100, 100)
  panel.userData = { objectType: 'Mesh' }
  const { tap, labels } = startTool('area', [panel, line])
  tap(x, 0)
  expect(labels()).toEqual([expected])
})

test('the edge below the finger is measured, not a curve farther away', () => {
  const { tap, labels } = startTool('length', [panelFrom(-100, 100), nextOutline])
  tap(98, 0)
  // Only the tapped side of the outline is read, 100 or 2,540 mm, and not its full length of 300.
  tap(112, 0)
  expect(labels()).toEqual(['长度 5,080 mm', '长度 2,540 mm'])
})

test.each([
  [
    'too close together to tell which one is meant',
    8,
    80,
    '长度 ≈5,080 mm',
    '附近还有 2,032 mm 的线，请放大确认：≈5,080 mm',
  ],
  ['close together, but equally long', 8, 200, '长度 5,080 mm', '已读取'],
  ['that a finger can tell apart', 14, 80, '长度 5,080 mm', '已读取'],
])('one of two lines %s', (_case, gap, length, label, told) => {
  const { tap, labels, lastToast } = startTool('length', [polyline(0, 200), polyline(gap, length)])
  tap(-60, 2)
  expect(labels()).toEqual([label])
  expect(lastToast()).toContain(told)
})

/** Upright bars at the sides, bars of 3 between them, and a glass a little behind their front. */
const framedPanel = (left: number, low: number, height: number) =>
  [
    [0, 0, 3, height],
    [57, 0, 3, height],
    [3, 0, 54, 3],
    [3, height - 3, 54, 3],
    [3, 3, 54, height - 6],
  ].map(([x, z, width, tall], index) => {
    // The four bars are 4 deep and the glass 1, so the bars stand out in front of it by 1.5.
    // Together the parts fill a panel 60 wide.
    const depth = index < 4 ? 4 : 1
    const part = new Mesh(new BoxGeometry(width, depth, tall), new MeshBasicMaterial())
    part.position.set(left + x! + width! / 2, 0, low + z! + tall! / 2)
    return part
  })

test.each([
  ['its side, with the finger on the glass', 6, 75, '长度 3,810 mm'],
  ['its lower edge, though the bar there ends at the upright ones', 30, 2, '长度 1,524 mm'],
  ['its side, or that of the lower panel beside it', 61, 60, '长度 ≈2,540 mm'],
])('from afar the outline of a frame is measured: %s', (_case, x, z, expected) => {
  // The first frame ends at x 60 with a height of 150; the second begins at 61 with a height of
  // 100. Between them the finger cannot tell 3,810 from 2,540 mm, hence the ≈ in the last case.
  const { tap, labels } = startTool('length', [...framedPanel(0, 0, 150), ...framedPanel(61, 0, 100)])
  tap(x, z)
  expect(labels()).toEqual([expected])
})

test.each([
  [6, '长度 ≈2,540 mm'],
  [3, '长度 2,540 mm'],
])(
  'the outer edge of a window frame is sure only where its inner one can hardly be seen beside it: %d',
  (border, expected) => {
    const outline = new Shape([
      new Vector2(0, 0),
      new Vector2(60, 0),
      new Vector2(60, 100),
      new Vector2(0, 100),
    ])
    const [right, high] = [60 - border, 100 - border]
    outline.holes.push(
      new Path([
        new Vector2(border, border),
        new Vector2(right, border),
        new Vector2(right, high),
        new Vector2(border, high),
      ]),
    )
    // The turn brings the height of the outline from y to z and the extrusion into the depth, from
    // y 0 to -6.
    const frame = new ExtrudeGeometry(outline, { depth: 6, bevelEnabled: false }).rotateX(Math.PI / 2)
    const { tap, labels } = startTool('length', [new Mesh(frame, new MeshBasicMaterial())])
    // The finger is 1 from the outer edge. A border of 6 puts the inner edge, 88 long, 5 away as a
    // rival. With a border of 3 it is only 2 away, yet the two then look like one line and the
    // outer 100, or 2,540 mm, is taken as sure.
    tap(1, 50)
    expect(labels()).toEqual([expected])
  },
)

/** A door is drawn in one go: the leaf, and the way that it swings. */
const swing = [1, 40, 2 * Math.PI * 155, 155]

test.each([
  ['a circle', { curveType: 'NurbsCurve', degree: 3 }, null, ['R3,937 mm']],
  ['a polygon of 40 sides', { curveType: 'NurbsCurve', degree: 1 }, null, []],
  ['an arc that is joined to a line', { curveType: 'PolyCurve' }, swing, ['R3,937 mm']],
])('the radius of %s', (_, geometry, bends, radius) => {
  const points = Array.from({ length: 41 }, (_, step) => {
    const angle = (2 * Math.PI * step) / 40
    return new Vector3(155 * Math.cos(angle), 0, 155 * Math.sin(angle))
  })
  if (bends) points.unshift(new Vector3())
  const ring = new Line(new BufferGeometry().setFromPoints(points))
  ring.userData = { objectType: 'Curve', attributes: { geometry } }
  // The arc begins at point 1, after the added centre, and covers 40 segments; its length and
  // radius follow. With this record a radius can be read from a curve that is not round as a
  // whole.
  if (bends) ring.geometry.userData['tavikCurveBends'] = bends
  const { tap, labels } = startTool('radius', [ring])
  tap(155, 0)
  expect(labels()).toEqual(radius)
})

test.each([
  ['a straight line that is nearer', [], 'R2,540 mm'],
  ['another arc that is about as near', [106], 'R≈2,540 mm'],
  ['another arc farther away', [116], 'R2,540 mm'],
])('the radius of an arc beside %s', (_case, others, expected) => {
  const arcs = [100, ...others].map((radius) => {
    const points = Array.from({ length: 31 }, (_, step) => {
      const angle = (step / 60) * Math.PI
      return new Vector3(radius * Math.cos(angle), 0, radius * Math.sin(angle))
    })
    const arc = new Line(new BufferGeometry().setFromPoints(points))
    arc.userData = { objectType: 'Curve', attributes: { geometry: { curveType: 'ArcCurve' } } }
    return arc
  })
  const { tap, labels } = startTool('radius', [...arcs, polyline(64, 200)])
  // The place lies exactly on the straight line and about 100.9 from the centre, so 0.9 from the
  // arc of 100. An arc of 106 is 5 away and puts the result in doubt; one of 116 is 15 away and
  // does not.
  tap(78, 64)
  expect(labels()).toEqual([expected])
})

test.each([
  ['is only about right', 10, undefined, 'R≈15,240 mm'],
  ['is that of the file, where it is known', 10, 600, 'R15,240 mm'],
  [
    'is refused where the points say nothing: no zoom would help',
    1,
    undefined,
    '这段弧太短，算不出可靠的半径',
  ],
])('the radius of a short arc %s', (_case, span, radius, expected) => {
  // Over 10° the arc of radius 600 bulges from its chord by about 2.3, enough for an estimate
  // marked ≈. Over 1° the bulge is about 0.02, too little to compute a radius from.
  const points = Array.from({ length: 11 }, (_, step) => {
    const angle = ((step * span) / 1800) * Math.PI
    // Far from the start of their coordinates they are less exact.
    return new Vector3(600 * Math.sin(angle), 3000, 600 * Math.cos(angle) - 600)
  })
  const arc = new Line(new BufferGeometry().setFromPoints(points))
  arc.userData = { objectType: 'Curve', attributes: { geometry: { curveType: 'ArcCurve' } } }
  if (radius) arc.geometry.userData['tavikCurveBends'] = [0, 10, (radius * span * Math.PI) / 180, radius]
  const { tap, labels, lastToast } = startTool('radius', [arc])
  tap(5, 0)
  // The expected text is a label in two cases and a toast in the third, where no mark is made;
  // both are searched together.
  expect([...labels(), lastToast()]).toContain(expected)
})

test('who taps a free curve is not told the radius of a circle farther away', () => {
  const [wave, circle] = [0, 1].map((isRound) => {
    const points = Array.from({ length: 41 }, (_, step) => {
      const angle = (step / 20) * Math.PI
      return isRound
        ? new Vector3(40 * Math.cos(angle), 0, 60 + 40 * Math.sin(angle))
        : new Vector3(5 * step - 100, 0, 4 * Math.sin(angle))
    })
    const curve = new Line(new BufferGeometry().setFromPoints(points))
    curve.userData = { objectType: 'Curve', attributes: { geometry: { curveType: 'NurbsCurve' } } }
    return curve
  })
  const { tap, labels } = startTool('radius', [wave!, circle!])
  // The wave passes through this place, while the circle's lowest point is at z 20. A free curve
  // has no radius, so the tap gives no label. At z 18 the circle is only 2 away: 40, or 1,016 mm.
  tap(0, 0)
  tap(0, 18)
  expect(labels()).toEqual(['R1,016 mm'])
})

test.each([
  ['radius', 'R2,540 mm'],
  ['length', '长度 ≈15,959 mm'],
] as const)('the %s of a rim is measured with a finger on either side of it', (tool, expected) => {
  const drum = new Mesh(new CylinderGeometry(100, 100, 50, 64), new MeshBasicMaterial())
  const { tap, labels } = startTool(tool, [drum])
  // The fingers lie 8 inside and 8 or 9 outside the rim. The length follows the true circle, 2π ×
  // 100 or 15,959 mm; the 64 chords of the mesh would add up to about 15,953.
  for (const [x, z] of [
    [92, 0],
    [109, 0],
    [0, -108],
  ] as const)
    tap(x, z)
  expect(labels()).toEqual([expected, expected, expected])
})

/** Upright, with its middle at the origin. */
function roundPost(radius: number, height: number): Mesh {
  const post = new Mesh(new CylinderGeometry(radius, radius, height, 24), new MeshBasicMaterial())
  post.rotation.x = Math.PI / 2
  post.userData = { objectType: 'Mesh' }
  return post
}

test.each([
  ['on a post means its length', 0, 0, '长度 1,524 mm'],
  ['at its end the rim', 4, 29, '长度 3,182.8 mm'],
  ['between the two either', 0, 21, '长度 ≈1,524 mm'],
  ['just beside it its length', 26, 3, '长度 1,524 mm'],
])('a finger %s', (_case, x, z, expected) => {
  const { tap, labels } = startTool('length', [roundPost(20, 60)])
  // The end is at z 30. At 29 the rim is meant, and its 24 chords add up to 125.3, or 3,182.8 mm,
  // where a true circle would give 3,191.9. At 21 rim and length are both near enough to be meant,
  // so the length gets ≈.
  tap(x, z)
  expect(labels()).toEqual([expected])
})

test('from afar the length of a round post is unsure where the finger covers the panels beside it, too', () => {
  const panels = [panelFrom(-100, -6), panelFrom(6, 100)]
  const { tap, labels, lastToast } = startTool('length', [roundPost(5, 240), ...panels])
  // The post is 10 wide and the panels begin 1 beside it. Their edges of 200, or 5,080 mm, are
  // under the finger along with the post's 240, or 6,096 mm.
  tap(0, 0)
  expect(labels()).toEqual(['长度 ≈6,096 mm'])
  expect(lastToast()).toMatch('附近还有 5,080 mm 的线')
})

test('from afar the many steps of a hole leave room for the edge beside it, which a finger may mean as well', () => {
  const outline = new Shape(
    [
      [-15, -100],
      [15, -100],
      [15, 100],
      [-15, 100],
    ].map(([x, y]) => new Vector2(x, y)),
  )
  outline.holes = [new Path().absarc(0, 0, 7, 0, 2 * Math.PI)]
  const geometry = new ExtrudeGeometry(outline, { depth: 0.002, curveSegments: 24, bevelEnabled: false })
  const rims = [0, 0.002].map((y) =>
    [0, 1, 2, 3].flatMap((third) => {
      const angle = (third * 2 * Math.PI) / 3
      return [7 * Math.cos(angle), -y, 7 * Math.sin(angle)]
    }),
  )
  // These edges are written as they lie after the turn below, because rotateX changes the
  // geometry's points but not its userData. Four points describe each rim as a mere triangle, so
  // the length has to come from the stored 14π, or 1,117.2 mm.
  geometry.userData['tavikFileEdges'] = {
    positions: { array: Float32Array.from(rims.flat()) },
    edges: rims.flatMap(() => [4, 14 * Math.PI, 7, 2]),
  }
  const plate = new Mesh(geometry.rotateX(Math.PI / 2), new MeshBasicMaterial())
  plate.userData = { objectType: 'Brep' }
  const { tap, labels } = startTool('length', [plate])
  // At x 10 the rim is 3 away and the plate's side 5, so either may be meant. In the middle of the
  // hole the rim is 7 away and the sides 15, which leaves no doubt.
  tap(10, 0)
  tap(0, 0)
  expect(labels()).toEqual(['长度 ≈1,117.2 mm', '长度 1,117.2 mm'])
})

test('two edges of a block that only look like one are not taken for the outline of a panel', () => {
  const block = new BoxGeometry(100, 300, 200).translate(0, 150, 0)
  // From the front its upper left edge, which leads back, shows just above the upper front one.
  block.applyMatrix4(new Matrix4().makeShear(0, 0, 0.32, 0.02, 0, 0))
  // The edge leading back runs from (-50, 0, 100) to (46, 300, 106), about 315 long or 8,002.1 mm.
  // Above the finger it shows near z 103, just over the front edge at 100, which reads 2,540 mm.
  const { tap, labels, lastToast } = startTool('length', [new Mesh(block, new MeshBasicMaterial())])
  tap(0, 98)
  expect(labels()).toEqual(['长度 ≈2,540 mm'])
  expect(lastToast()).toMatch('附近还有 8,002.1 mm 的线')
})

test.each([
  ['on both sides of a wall', [0, 8], '面积 ≈9.29 ㎡', '附近还有 6.98 ㎡ 的面，请放大确认'],
  ['farther apart', [0, 20], '面积 9.29 ㎡', '已计算'],
])('the area of one of two outlines %s', (_case, insets, label, told) => {
  const outlines = insets.map((inset) =>
    closedCurve([inset, inset], [120 - inset, inset], [120 - inset, 120 - inset], [inset, 120 - inset]),
  )
  const { tap, labels, lastToast } = startTool('area', outlines)
  // The outer outline is 2 away. The inner one, 104 × 104 or 6.98 ㎡, is 6 away with an inset of 8
  // and causes doubt; with an inset of 20 it is 18 away and does not.
  tap(2, 60)
  expect(labels()).toEqual([label])
  expect(lastToast()).toContain(told)
})

// The finger is in the joint, 1 from the right panel and 3 from the left. What counts is the
// rounded text: widths of 5 and 4.99 both read 1.55 ㎡, so no ≈ is needed.
test.each([
  ['equal', 98, 98, '面积 25.67 ㎡'],
  ['that read the same', 5, 4.99, '面积 1.55 ㎡'],
])('a finger on the joint between two panels measures the area of one: %s', (_case, left, right, label) => {
  const panels = [panelFrom(-2 - left, -2), panelFrom(2, 2 + right)]
  for (const panel of panels) panel.userData = { objectType: 'Mesh' }
  const { tap, labels } = startTool('area', panels)
  tap(1, 0)
  expect(labels()).toEqual([label])
})

test('the area of a glass is unsure where the finger covers its frame, too', () => {
  const parts = framedPanel(0, 0, 150)
  for (const part of parts) part.userData = { objectType: 'Mesh' }
  const { tap, labels } = startTool('area', parts)
  tap(30, 75)
  // The upright bar ends at x 3, so the finger is on the glass but only 4 from the frame. The
  // number stays that of the glass and merely gains the ≈.
  tap(7, 75)
  const [sure, unsure] = labels()
  expect(unsure).toBe(sure!.replaceAll('积 ', '积 ≈'))
})

test('the area of a block is that of the tapped part, also in a group', () => {
  const [glass, frame, panel] = [panelFrom(-100, 100), panelFrom(110, 130), panelFrom(-140, -110)]
  for (const part of [glass, frame, panel]) part.userData = { objectType: 'Extrusion' }
  const block = new Group().add(glass, frame)
  block.userData = { objectType: 'InstanceReference', isRhinoInstance: true }
  const { app, tap, labels, lastToast } = startTool('area', [block, panel], [block])
  expect(lastToast()).toContain('请点击要测量的玻璃、边框或面板')
  // Here the pick resolves to the whole block and the panel together. The area must still come
  // from the part that was hit, the glass of 200 × 200, and not from a sum over the roots.
  app.selection.resolveSelectionItem = () => ({ roots: [block, panel] }) as never
  tap(0, 0)
  expect(labels()).toEqual(['面积 52.13 ㎡'])
})

test('a selection is measured when the tool starts, each curve by itself', () => {
  const curves = [polyline(0, 10), polyline(50, 10, 20)]
  const panel = panelFrom(-10, 10)
  // The panel has no curve to offer and is counted as skipped. A curve of two segments gets one
  // mark for its total, 30 or 762 mm, unlike with the segment tool further down.
  const { labels, lastToast } = startTool('length', [...curves, panel], [...curves, panel])
  expect(labels()).toEqual(['长度 254 mm', '长度 762 mm'])
  expect(lastToast()).toBe('已逐个标注 2 条曲线，跳过 1 项；合计 1,016 mm；可继续点击')
})

test('the mark of a long curve takes little storage, and one of an earlier version looks the same', () => {
  const points = Array.from({ length: 1201 }, (_, step) => {
    const angle = (step / 1200) * Math.PI
    return new Vector3(100 * Math.cos(angle), 0, 100 * Math.sin(angle))
  })
  const curve = new Line(new BufferGeometry().setFromPoints(points))
  curve.userData = { objectType: 'Curve', attributes: { id: '8e0d4f6a-5b1c-4d7e-9f3a-2b6c8d0e1f42' } }
  const both = [curve, polyline(0, 10)]
  const { app } = startTool('length', both, both)
  const stored = JSON.stringify(app.session.markList.markupRecords[0])
  // This leaves fewer than 17 characters for each of the 1,201 points, too few to write them all
  // out in full precision.
  expect(stored.length).toBeLessThan(20_000)

  const all = points.map((point) => point.toArray())
  // Rebuilds the older form, with all points stored and no bindings. Both forms must put the label
  // at the middle of the curve, which is point 600, at a quarter turn.
  const earlier = { ...JSON.parse(stored), points: all, pointBindings: [], paths: [all], pathBindings: null }
  for (const mark of [JSON.parse(stored), earlier]) {
    const anchor = new Vector3(...app.measure.measurementLabelAnchor(mark)!)
    expect(anchor.distanceTo(points[600]!)).toBeLessThan(0.1)
    expect(app.measure.measurementPaths(mark)[0]!.length).toBe(mark.paths[0].length)
  }
})

test('more than 50 marks at once are refused', () => {
  const curves = Array.from({ length: 51 }, (_, z) => polyline(z, 10))
  const { labels, lastToast } = startTool('length', curves, curves)
  expect(labels()).toEqual([])
  expect(lastToast()).toContain('一次最多 50 个；当前有 51 个兼容对象')
})

// Unlike the length tool above, these two still tell the sum, 51 × 20 × 25.4 = 25,908 mm, although
// no marks are made.
test.each(['segment-length', 'joined-total-length'] as const)(
  '%s of more than 50 selected curves says the sum and makes no marks',
  (tool) => {
    const curves = Array.from({ length: 51 }, (_, z) => polyline(z, 10, 10))
    const { labels, lastToast } = startTool(tool, curves, curves)
    expect(labels()).toEqual([])
    expect(lastToast()).toBe('所选 51 条曲线合计 25,908 mm；一次最多标注 50 条，未生成标注，可分批选择')
  },
)

test('the curves of a selected block are marked when the tool starts, those that are hidden are not', () => {
  const block = new Group().add(polyline(0, 10, 20), polyline(50, 10), panelFrom(-10, 10))
  // Hides the second curve inside the visible block. Only the two segments of the first remain,
  // numbered in the texts of the marks; the panel contributes no curve.
  block.children[1]!.visible = false
  const { app, labels } = startTool('segment-length', [block], [block])
  expect(labels()).toEqual(['长度 254 mm', '长度 508 mm'])
  const texts = app.session.markList.markupRecords.map(({ text }) => text)
  expect(texts).toEqual(['第 1 段 254 mm', '第 2 段 508 mm'])
})

test('the segments of a curve are unsure where another curve is about as near', () => {
  const { tap, labels, lastToast } = startTool('segment-length', [polyline(0, 60, 40), polyline(8, 200, 3)])
  // The finger is 2 from the first curve and 6 from the other. The doubt is about which curve is
  // meant, so both segments of the chosen one get ≈.
  tap(-60, 2)
  expect(labels()).toEqual(['长度 ≈1,524 mm', '长度 ≈1,016 mm'])
  expect(lastToast()).toContain('附近还有别的曲线，请放大确认')
})

// The sum covers the whole curve, 3,000 × 25.4 = 76,200 mm, even where only 50 of its segments are
// marked. The closing toast counts the marks that were kept and not the segments.
test.each([
  ['segment-length', 50, '长度 25.4 mm', '已生成 50 个逐段长度标注；合计 76,200 mm；每条曲线最多 50 段'],
  ['joined-total-length', 1, '长度 76,200 mm', '已生成组合总长；合计 76,200 mm'],
] as const)('%s of a curve of 3,000 segments', (tool, count, label, toast) => {
  const { tap, finish, labels, lastToast } = startTool(tool, [polyline(0, ...Array(3000).fill(1))])
  tap(-80, 0)
  expect([labels().length, labels()[0], lastToast()]).toEqual([count, label, toast])
  finish()
  expect(lastToast()).toBe(`标注完成；已保留 ${count} 个长度标注`)
})
