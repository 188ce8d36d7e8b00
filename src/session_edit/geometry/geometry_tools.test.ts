/*
 * Runs the curve, surface, alignment and box commands on a small edited model and checks what the
 * user would notice: objects on show, selection, toasts, and what undo and redo bring back. A test
 * opens a model, selects objects or starts a tool, then calls a command or feeds taps to the
 * running tool. Curve hits, snaps and tool points are replaced on the app, which has to happen
 * before the tap that reads them. New objects come after the opened ones, so with n objects
 * opened, `model.children.slice(n)` is what was made.
 */
import { Float32BufferAttribute, type Line, type Object3D, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import { blockOf, joinedCurve, openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'
import type { App } from '../../app.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { newMarkupId } from '../../base/markup/markup_record.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import type { OpenModelState } from '../../open_model/state.ts'
import type { AlignmentKey } from '../core/alignment.ts'
import { createAlignment } from './alignment.ts'

const placesOf = (line: Object3D | undefined) =>
  readLineWorldPoints(line as Line).map((point) => point.toArray())

/** A button among the advanced commands. */
function press(app: App, advancedCommand: string) {
  // The handler gets an event whose target answers any `closest` call with the same dataset, so no
  // real button has to exist.
  const target = { closest: () => ({ dataset: { advancedCommand } }) }
  app.edit.handleAdvancedCommandClick({ target } as never)
}

/**
 * The position is of no account: what a tap hits is decided by the replaced picking methods, so
 * one tap serves all tests.
 */
const tapAt = { clientX: 0, clientY: 0, pointerId: 1 }

const cornerAt = (point: Point3) =>
  ({ ok: true, type: 'vertex', point, candidate: { screenPoint: { x: 0, y: 0 } } }) as never

/** Opens a model in which every tap hits this curve at a place along X. */
function openWithTaps(curve: Line, ...others: Object3D[]) {
  // `curve` is only what the taps hit. It is not put into the model here, so a caller passes it
  // again among `others`, or passes the block that holds it.
  const opened = openEditedModel(...others)
  const { app } = opened
  const tap = (x: number) => {
    // Replaced anew for each tap, so successive taps can hit different places. A tool has to be
    // running by then, or there is nothing to take the tap.
    app.selection.seenCurvesNear = () => [{ object: curve, point: [x, 0, 0], step: 0, distancePx: 0 }]
    app.session.shell.runningTool!.takeTap(tapAt)
  }
  return { ...opened, tap }
}

// The second tap falls on the first and is refused, but the first one stays valid: the tap at 2
// completes the pair 0.5 and 2. The stretch between them goes, leaving 0 to 0.5 and 2 to 3. The
// curve itself remains the model's first child, merely out of sight, which is why undo can show
// the very same object.
test('a trimmed curve is hidden behind its pieces, and undo brings it back', () => {
  const curve = joinedCurve(3)
  const { app, model, tap, toasts, shown, selectedRoots } = openWithTaps(curve, curve)
  app.edit.startDrawingTool('trim-curve')
  tap(0.5)
  tap(0.5)
  expect(toasts().at(-1)).toBe('两个修剪位置过近或会删除整条曲线，请重新选择')
  tap(2)
  const pieces = model.children.slice(1)
  expect(pieces.map(placesOf)).toEqual([
    [
      [0, 0, 0],
      [0.5, 0, 0],
    ],
    [
      [2, 0, 0],
      [3, 0, 0],
    ],
  ])
  expect(shown()).toEqual(pieces)
  app.edit.runHistoryStep('undo')
  expect([shown(), selectedRoots()]).toEqual([[curve], [curve]])
  app.edit.runHistoryStep('redo')
  expect(shown()).toEqual(pieces)
})

test('a closed curve is split by two taps, and nowhere else', () => {
  const triangle = joinedCurve(3)
  // Four points with the first repeated at the end: along X to (3,0), up to (3,3) and back to the
  // start.
  triangle.geometry.setAttribute(
    'position',
    new Float32BufferAttribute([0, 0, 0, 3, 0, 0, 3, 3, 0, 0, 0, 0], 3),
  )
  const { app, tap, shown } = openWithTaps(triangle, triangle)
  app.edit.startDrawingTool('split-curve')
  tap(1)
  // One cut would only open the closed curve, so after the first tap nothing has changed yet.
  expect(shown()).toEqual([triangle])
  tap(2)
  // The short piece runs from 1 to 2. The other goes the long way round, from 2 over (3,0), (3,3)
  // and (0,0) to 1, so the old start point ends up inside a piece and is no cut.
  expect(shown().map((piece) => placesOf(piece).map(([x]) => x))).toEqual([
    [2, 3, 3, 0, 1],
    [1, 2],
  ])
})

// The distances are those of the selected curve from the two taps, while the other curve lies
// exactly under both. At 3 pixels the selected curve still wins over the closer one; at 20 it does
// not. In the second case the second tap is again 3 pixels away, yet the other curve is trimmed,
// so the first tap settles which curve is meant.
test.each([
  ['the selected one is trimmed', [3, 3], 0],
  ['the other one is, once a tap beside the selected one meant it', [20, 3], 1],
])('where two curves cross, %s', (_, distances, trimmed) => {
  const curves = [joinedCurve(3), joinedCurve(3)] as const
  const { app, select, shown } = openEditedModel(...curves)
  select(curves[0])
  app.edit.startDrawingTool('trim-curve')
  distances.forEach((distancePx, index) => {
    // The two taps fall at 0.5 and 1.5, far enough apart for a valid trim.
    const hit = { point: [index + 0.5, 0, 0], step: 0 } as const
    app.selection.seenCurvesNear = () => [
      { ...hit, object: curves[1], distancePx: 0 },
      { ...hit, object: curves[0], distancePx },
    ]
    app.session.shell.runningTool!.takeTap(tapAt)
  })
  // The trimmed curve is the one that is no longer shown, since its pieces take its place.
  expect(curves.filter((curve) => !shown().includes(curve))).toEqual([curves[trimmed]])
})

test('a curve is cut where the tap snaps to, if that place lies on it', () => {
  const curve = joinedCurve(3)
  const { app, model, tap } = openWithTaps(curve, curve)
  const tapNear = (x: number, snapped: Point3) => {
    app.selection.evaluateSnap = () => cornerAt(snapped)
    tap(x)
  }
  // A model unit is 100 pixels wide here, so the tap at 0.9 is 10 pixels from the corner it snaps
  // to.
  app.views.projectToLayerPixels = ([x]) => ({ x: 100 * x!, y: 0 })
  app.edit.startDrawingTool('trim-curve')
  // The first snap lies on the curve and moves the cut from 0.9 to 1. The second, at (2,1,0), is
  // off the curve, so the cut stays at 2.5 where the finger was.
  tapNear(0.9, [1, 0, 0])
  tapNear(2.5, [2, 1, 0])
  expect(model.children.slice(1).map((piece) => placesOf(piece).map(([x]) => x))).toEqual([
    [0, 1],
    [2.5, 3],
  ])
})

// Each tap snaps to the corner at 1, and two cuts at one place would trim nothing. With 0.8 and
// 1.3 the fingers' own places are used and the corner goes. With 0.95 and 1.3 the first tap, 5
// pixels off, keeps the corner and the second does not. With 0.95 and 1.05 both mean the corner,
// and 0.8 and 0.85 are too close to each other, so no piece is made.
test.each([
  ['beside it', [0.8, 1.3], [0, 0.8, 1.3, 2, 3]],
  ['on it and beside it', [0.95, 1.3], [0, 1, 1.3, 2, 3]],
  ['on it', [0.95, 1.05], []],
  ['twice at one place beside it', [0.8, 0.85], []],
])('where two taps both snap to one corner, the fingers decide what is trimmed: %s', (_, places, left) => {
  const curve = joinedCurve(3)
  const { app, model, tap } = openWithTaps(curve, curve)
  app.views.projectToLayerPixels = ([x]) => ({ x: 100 * x!, y: 0 })
  app.selection.evaluateSnap = () => cornerAt([1, 0, 0])
  app.edit.startDrawingTool('trim-curve')
  places.forEach(tap)
  // Rounded to hundredths, so that small floating-point errors in the cut places don't matter.
  const kept = model.children
    .slice(1)
    .flatMap((piece) => placesOf(piece).map(([x]) => Math.round(100 * x!) / 100))
  expect(kept).toEqual(left)
})

test.each([
  ['hidden', ({ layerVisibilityOverrides }: OpenModelState) => layerVisibilityOverrides.set(1, false)],
  [
    'outside of the isolated ones',
    (loading: OpenModelState) => Object.assign(loading, { isolatedLayerIndices: new Set([0]) }),
  ],
])('what is made from an object stays in sight while the current layer is %s', (_, hideLayer) => {
  const curve = joinedCurve(2)
  const surface = polysurface(1)
  const { app, tap, select, selectedRoots, shown, toasts } = openWithTaps(curve, curve, surface)
  const { opened } = app.session
  // Layer 1 is the current one and out of sight, while the curve and the surface are on layer 0.
  // Only what is drawn from nothing belongs on the current layer.
  opened.currentLayerIndex = 1
  hideLayer(opened)
  app.display.runVisibilityPass()
  app.edit.startDrawingTool('line-segment')
  // Two picks, at 0 and 1, give a segment; it lands on the hidden layer, and the user is told so.
  for (const x of [0, 1]) {
    app.selection.pickToolPoint = () => ({ point: new Vector3(x, 0, 0), snapped: false })
    app.session.shell.runningTool!.takeTap(tapAt)
  }
  app.session.shell.runningTool!.finish!()
  expect(toasts().at(-1)).toContain('暂时看不到')

  app.edit.startDrawingTool('split-curve')
  tap(0.5)
  // The segment just drawn is not on show, so without the surface only the two pieces remain.
  const pieces = shown().filter((object) => object !== surface)
  expect(pieces).toHaveLength(2)
  select(pieces[1]!)
  app.edit.offsetSelectedCurves('1')
  const [offset] = selectedRoots()
  select(surface)
  app.edit.rebuildSelectedGeometry('5')
  // The split curve gave way to its pieces, but the piece that was offset and the surface that was
  // rebuilt stay beside their results. All five are on layer 0, the layer of their sources, not on
  // the current one.
  expect(shown()).toEqual([surface, ...pieces, offset, selectedRoots()[0]])
  expect(shown().map(app.opened.layerIndexOf)).toEqual([0, 0, 0, 0, 0])
})

test('a tool counts what is there, without what was undone', () => {
  const curve = joinedCurve(2)
  const { app, tap, toasts } = openWithTaps(curve, curve)
  app.selection.pickToolPoint = () => ({ point: new Vector3(), snapped: false })
  app.edit.startDrawingTool('add-point')
  app.session.shell.runningTool!.takeTap(tapAt)
  app.session.shell.runningTool!.takeTap(tapAt)
  // Undone while the tool is still running: two points less one gives the count of 1 when it
  // finishes.
  app.edit.runHistoryStep('undo')
  app.session.shell.runningTool!.finish!()
  expect(toasts().at(-1)).toBe('绘制完成，保留 1 个新物件（仅本次查看）')

  app.edit.startDrawingTool('split-curve')
  tap(0.5)
  app.edit.runHistoryStep('undo')
  app.session.shell.runningTool!.finish!()
  expect(toasts().at(-1)).toBe('处理完成；保留 0 项曲线编辑（仅本次查看）')
})

// The curve hit by the taps sits inside the block and is not itself a child of the model. The tool
// is started once and goes on across the explosion, so a refused tap does not end it.
test('a curve in a block is split only after the block came apart', () => {
  const curve = joinedCurve(1)
  const block = blockOf(curve, joinedCurve(1))
  const { app, model, tap, toasts, select } = openWithTaps(curve, block)
  app.edit.startDrawingTool('split-curve')
  tap(0.5)
  expect(toasts().at(-1)).toBe('图块内曲线请先炸开图块后再处理')
  select(curve)
  app.edit.explodeSelection()
  // A cut at an end would leave a piece without length, so it is refused even now that the curve
  // is free.
  tap(0)
  expect(toasts().at(-1)).toBe('分割点不能落在曲线端点')
  tap(0.5)
  expect(model.children).toHaveLength(3)
})

test('objects line up, and one undo takes all of them back', () => {
  const boxes = [polysurface(1), polysurface(2), polysurface(3)]
  boxes.forEach((box, index) => {
    box.position.set(index * 10, index, 0)
  })
  const { app, select, toasts } = openEditedModel(...boxes)
  const places = () => boxes.map(({ position }) => position.x)
  select(...boxes)
  createAlignment(app).alignOrDistribute('align-right')
  // The third box reaches furthest right and stays at 20. The other right edges move to meet its
  // edge, so a box that is wider by 1 ends up 1 further left: 22, 21, 20.
  expect(places()).toEqual([22, 21, 20])
  // Reading the toasts empties the list, so the next reading holds only what the second call says.
  toasts()
  createAlignment(app).alignOrDistribute('align-right')
  expect(toasts()).toEqual(['所选物件已经对齐或平均分布'])
  // The second call changed nothing and left no step behind, so this single undo reaches the first
  // alignment and takes back all three moves.
  app.edit.runHistoryStep('undo')
  expect(places()).toEqual([0, 10, 20])
})

// Seen from above, the two panels cover the same place, so aligning them there has nothing to
// move. The toast therefore names the views in which their heights could be aligned.
test('panels one above the other are in line on the ground, and the user hears how to align them on the wall', () => {
  const panels = [polysurface(1), polysurface(1)]
  panels[1]!.position.z = 30
  const { app, select, toasts } = openEditedModel(...panels)
  select(...panels)
  createAlignment(app).alignOrDistribute('align-top')
  expect(toasts()[0]).toContain('要沿立面对齐，请先切换到前视图或右视图')

  // A plane that stands upright: its second axis is the world's Z, and it looks along Y.
  const front = { ...app.markupTools.drawingPlane(), yAxis: [0, 0, 1], zAxis: [0, -1, 0] } as const
  app.markupTools.drawingPlane = () => front
  // Now the panels are 30 apart in depth only, which the front plane doesn't count. They are in
  // line, and the toast comes without the hint about views.
  panels[1]!.position.set(0, 30, 0)
  createAlignment(app).alignOrDistribute('align-top')
  expect(toasts().at(-1)).toBe('所选物件已经对齐或平均分布')
})

// The outer two stay where they are and the middle one goes halfway between them: x from 1 to 5,
// or y from 1 to 4. Its other coordinate stays 1.
test.each<[AlignmentKey, string]>([
  ['distribute-x', '0,0 5,1 10,8'],
  ['distribute-y', '0,0 1,4 10,8'],
])('%s spreads objects one way and leaves the other', (key, places) => {
  const boxes = [polysurface(1), polysurface(1), polysurface(1)]
  const { app, select } = openEditedModel(...boxes)
  boxes[1]!.position.set(1, 1, 0)
  boxes[2]!.position.set(10, 8, 0)
  select(...boxes)
  createAlignment(app).alignOrDistribute(key)
  expect(boxes.map(({ position: { x, y } }) => `${x},${y}`).join(' ')).toBe(places)
})

test('a group lines up as a whole', () => {
  const boxes = [polysurface(1), polysurface(1), polysurface(1)]
  boxes.forEach((box, index) => {
    box.position.x = index * 10
  })
  const { app, select, toasts } = openEditedModel(...boxes)
  select(boxes[0]!, boxes[1]!)
  app.edit.groupSelectionTemporarily()
  toasts()
  createAlignment(app).alignOrDistribute('align-left')
  // Both selected boxes belong to one group, which counts as a single object, so there is nothing
  // to align it with.
  expect(toasts()).toEqual(['对齐至少需要选择 2 个物件，平均分布至少需要 3 个'])
  select(boxes[0]!, boxes[2]!)
  createAlignment(app).alignOrDistribute('align-right')
  // Selecting one member brings the whole group. Its right edge is that of the second box, which
  // has to move from 10 to 20; the first box moves by the same 10 and keeps its distance.
  expect(boxes.map(({ position }) => position.x)).toEqual([10, 20, 20])
})

// Without triangles the middle object has no extent to align. It is passed over and stays at 0,
// while the left one still moves to 20.
test('a mesh without triangles does not keep the others from lining up', () => {
  const [left, empty, right] = [polysurface(1), polysurface(0), polysurface(1)]
  right.position.x = 20
  const { app, select } = openEditedModel(left, empty, right)
  select(left, empty, right)
  createAlignment(app).alignOrDistribute('align-right')
  expect([left, empty, right].map(({ position }) => position.x)).toEqual([20, 0, 20])
})

test('the smallest box of flat things comes and goes with its two dimensions', () => {
  const { app, model, select, selectedRoots, selectOwnerOf } = openEditedModel(joinedCurve(2), polysurface(1))
  const marks = () => app.session.markList.markupRecords.length
  app.markList.selectedMarkups = () => []
  // Stands in for the measuring tool, but puts the mark into the session's list as the box command
  // relies on.
  app.measure.createMeasurementMark = (kind, points, value, { text, details = null }) => {
    const mark = { id: newMarkupId(), type: 'measurement', kind, points, value, text, details }
    app.session.markList.markupRecords.push(mark as never)
    return mark as never
  }
  select(...model.children)
  app.edit.createMinimumBoundingBox()
  const lines = model.children.slice(2)
  // Curve and surface lie in one plane, so the box has no thickness and gets two dimensions
  // instead of three.
  expect([lines.length > 3, marks()]).toEqual([true, 2])
  expect(selectedRoots()).toEqual(model.children.slice(0, 2))
  const [mark] = app.session.markList.markupRecords
  app.selection.clearSelection()
  expect(selectOwnerOf(mark as never)).toBe(true)
  // A mark alone is enough to find the box: its lines come back as one selected item, the group.
  expect(app.selection.currentSelectionItems()[0]!.roots).toEqual(lines)
  app.edit.runHistoryStep('undo')
  expect([model.children.length, marks()]).toEqual([2, 0])
  expect(selectedRoots()).toEqual(model.children)
  // The test still holds the mark, but the lines are out of the model, so there is no owner to
  // select.
  expect(selectOwnerOf(mark as never)).toBe(false)
  app.edit.runHistoryStep('redo')
  // Redo brings back the same lines instead of computing a new box, and the selection is again
  // what was measured.
  expect([model.children.slice(2), marks()]).toEqual([lines, 2])
  expect(selectedRoots()).toEqual(model.children.slice(0, 2))
})

test.each<[string, (edit: App['edit']) => void]>([
  ['offset', (edit) => edit.offsetSelectedCurves('2')],
  ['rebuilt', (edit) => edit.rebuildSelectedGeometry('5')],
  ['lofted', (edit) => edit.startDrawingTool('surface-loft')],
])('undo selects again what was %s, and redo what came of it, whatever was selected since', (_, command) => {
  const [curve, opposite, other] = [joinedCurve(2), joinedCurve(2), joinedCurve(1)]
  // Moved 4 away, so that a loft has two separate curves to span.
  opposite.position.y = 4
  const { app, model, select, selectedRoots } = openEditedModel(curve, opposite, other)
  select(curve, opposite)
  command(app.edit)
  expect(model.children.length).toBeGreaterThan(3)
  const made = model.children.slice(3)
  // Another object is selected before each step, which shows that undo and redo go by what the
  // command remembered, not by the current selection.
  select(other)
  app.edit.runHistoryStep('undo')
  expect(selectedRoots()).toEqual([curve, opposite])
  select(other)
  app.edit.runHistoryStep('redo')
  expect(selectedRoots()).toEqual(made)
})

// Two objects of different kinds give two results, yet a single undo removes both and selects both
// sources again.
test('a curve and a surface that were rebuilt together are one step back', () => {
  const [curve, surface] = [joinedCurve(2), polysurface(1)]
  const { app, model, select, selectedRoots } = openEditedModel(curve, surface)
  select(curve, surface)
  app.edit.rebuildSelectedGeometry('5')
  expect(model.children).toHaveLength(4)
  expect(selectedRoots()).toEqual(model.children.slice(2))
  app.edit.runHistoryStep('undo')
  expect(model.children).toEqual([curve, surface])
  expect(selectedRoots()).toEqual([curve, surface])
})

const line = [0, 0, 0, 9, 0, 0]
/**
 * Closed: the last point repeats the first. That raises the least number of points from 2 to 3,
 * since two points enclose nothing.
 */
const outline = [...line, 9, 7, 0, 0, 0, 0]

test.each<[string, number[], (edit: App['edit']) => void, string]>([
  ['one point', line, (edit) => edit.rebuildSelectedGeometry('1'), '点数请输入 2–512 的整数'],
  ['half a point', line, (edit) => edit.rebuildSelectedGeometry('2.5'), '点数请输入 2–512 的整数'],
  [
    'an outline at one place',
    outline,
    (edit) => edit.rebuildSelectedGeometry('2'),
    '闭合曲线的点数请输入 3–512 的整数',
  ],
  ['an offset on the curve', line, (edit) => edit.offsetSelectedCurves('0'), '偏移距离为 0 时没有变化'],
  [
    'an offset out of sight',
    line,
    (edit) => edit.offsetSelectedCurves('-1e7'),
    '偏移距离（模型单位）请输入 ±81 以内的数',
  ],
])('a number that would make %s is refused with the reason', (_, corners, command, reason) => {
  const curve = joinedCurve(1)
  curve.geometry.setAttribute('position', new Float32BufferAttribute(corners, 3))
  const { app, model, select, toasts } = openEditedModel(curve)
  select(curve)
  command(app.edit)
  // A refusal leaves the model with its one curve; no half-made result is attached.
  expect([model.children, toasts().at(-1)]).toEqual([[curve], reason])
})

test.each([
  [1000, '距离（mm）'],
  [null, '距离（模型单位）'],
])('with %s mm for a model unit an offset is asked for as %s', (millimeters, label) => {
  // Opening the parameter panel asks for an animation frame; this one never runs its callback.
  vi.stubGlobal('requestAnimationFrame', () => 0)
  const curve = joinedCurve(1)
  const { app, select } = openEditedModel(curve)
  select(curve)
  // With no known size in millimetres the distance can only be given in model units, and the label
  // has to say so.
  app.opened.millimetersPerModelUnit = () => millimeters
  press(app, 'offset-curve')
  expect(app.ui.geometryParameterValueLabel.textContent).toBe(label)
})

test('an offset asks for no distance before a curve is selected', () => {
  const surface = polysurface(2)
  const { app, select, toasts } = openEditedModel(surface)
  select(surface)
  press(app, 'offset-curve')
  expect(toasts().at(-1)).toBe('“偏移曲线”已启动：请选择要偏移的曲线')
  // No parameter is pending: the tool waits for a curve first, although a surface is selected.
  expect(app.session.edit.geometryParameterCommand).toBe('')
})

test('a copy of a drawn curve keeps its width', () => {
  const { app, model, select } = openEditedModel(joinedCurve(1))
  select(model.children[0]!)
  app.edit.offsetSelectedCurves('2')
  const [, offset] = model.children
  expect(placesOf(offset)).toEqual([
    [0, 2, 0],
    [1, 2, 0],
  ])
  // The offset is selected after it was made, so this copies the offset, and the copy becomes the
  // third child. Its own single child is the part that the test's title calls its width.
  app.edit.assignSelectionToLayer(1, true)
  expect(model.children[2]!.children).toHaveLength(1)
})

test('a frame that stands on the workplane is offset in its own plane, and one that is too small is told of', () => {
  const frame = joinedCurve(4)
  // A closed frame of 9 by 7 in the XZ plane, at right angles to the ground. An offset in the
  // ground plane could not give the 7 by 5 frame expected below.
  const corners = [0, 0, 0, 9, 0, 0, 9, 0, 7, 0, 0, 7, 0, 0, 0]
  frame.geometry.setAttribute('position', new Float32BufferAttribute(corners, 3))
  const small = frame.clone()
  // `clone` of a line shares its geometry, so the geometry is cloned too; otherwise scaling would
  // shrink the first frame as well. At 0.9 by 0.7 there is no room for an inset of 1 from each
  // side.
  small.geometry = frame.geometry.clone().scale(0.1, 1, 0.1)
  const { app, model, select, toasts } = openEditedModel(frame, small)
  select(frame, small)
  toasts()
  app.edit.offsetSelectedCurves('1')
  expect(model.children.slice(2).map(placesOf)).toEqual([
    [
      [1, 0, 1],
      [8, 0, 1],
      [8, 0, 6],
      [1, 0, 6],
      [1, 0, 1],
    ],
  ])
  expect(toasts()).toEqual(['已偏移 1 条曲线；另有 1 条无法稳定偏移；原3DM不变'])
})

test('a curve is pulled onto the face that is selected, not onto the rest of its surface', () => {
  const curve = joinedCurve(3)
  const { app, model, select, selectedRoots } = openEditedModel(curve, polysurface(3))
  select(model.children[1]!)
  app.edit.explodeSelection()
  // After the explosion the faces are selected one by one; only the first is kept, together with
  // the curve.
  select(curve, selectedRoots()[0]!)
  press(app, 'pull')
  // The curve is 3 long, but the chosen face covers only 0 to 1, so the rest of the curve has
  // nothing to land on.
  expect(placesOf(model.children.at(-1))).toEqual([
    [0, 0, 0],
    [1, 0, 0],
  ])
})
