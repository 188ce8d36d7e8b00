/*
 * Checks selection by category on small scenes built from lines, meshes and groups. The helpers
 * put the file's data into userData, from which the category and the closed state are read. The
 * tests then compare the selected roots and the toasts, which also carry the counts of locked
 * items. Two of them edit the model first, by exploding a block or grouping objects, and check
 * that later selections follow the new state.
 */
import { BufferGeometry, Group, Line, Mesh, type Object3D, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { lockedMode } from '../../tests/support/decoded_records.ts'
import { blockOf, joinedCurve, openEditedModel, polysurface } from '../../tests/support/edited_model.ts'
import { createSceneApp } from '../../tests/support/scene_app.ts'

type Point = [number, number, number]
const openPoints: Point[] = [
  [0, 0, 0],
  [9, 0, 0],
  [9, 0, 9],
]
/**
 * Ends where it starts, while the open points run from 0,0,0 to 9,0,9.
 */
const closedPoints: Point[] = [...openPoints, [0, 0, 0]]

function curve(name: string, points: Point[], attributes: object = {}) {
  const line = new Line(new BufferGeometry().setFromPoints(points.map((point) => new Vector3(...point))))
  return named(line, name, { objectType: 'Curve', attributes })
}

function named<T extends Object3D>(object: T, name: string, data: object): T {
  object.name = name
  Object.assign(object.userData, data)
  return object
}

test('curves are open or closed by what the file says, else by their ends', () => {
  const segment = curve('segment of a closed curve', openPoints, { geometry: { isClosed: true } })
  // The mark of an exploded curve makes the stated isClosed count for nothing, so the three open
  // points decide and the segment is found as open.
  segment.userData['tavikCurveExplosionId'] = 'explosion'
  const { app, toasts } = createSceneApp(
    curve('stated closed', openPoints, { geometry: { isClosed: true } }),
    curve('stated open', closedPoints, { geometry: { isClosed: false } }),
    curve('meets itself', closedPoints),
    curve('does not', openPoints),
    segment,
    named(new Mesh(), 'no curve', { objectType: 'Mesh' }),
  )
  const found = (category: string) => {
    app.selection.selectByType(category)
    return app.selection.currentSelectionItems().map(({ root }) => root.name)
  }
  // What the file states beats the points: "stated closed" has open ends, and "stated open"
  // returns to its start.
  expect(found('closed-curve')).toEqual(['stated closed', 'meets itself'])
  expect(found('open-curve')).toEqual(['stated open', 'does not', 'segment of a closed curve'])
  // The plain category takes the two closed and the three open curves; the mesh stays out.
  expect(found('curve')).toHaveLength(5)
  expect(toasts()).toEqual(['已选取 2 个封闭曲线', '已选取 3 个开放曲线', '已选取 5 个曲线'])
  expect(() => found('tree')).toThrow('Unsupported selection category: tree')
})

test('a block is one thing, visible with any of its parts and locked with any of them', () => {
  const part = (data: object = {}) => named(new Mesh(), '', { objectType: 'Brep', ...data })
  const block = (name: string, ...parts: Object3D[]) =>
    named(new Group().add(...parts), name, { objectType: 'InstanceReference', isRhinoInstance: true })
  const hiddenPart = part()
  hiddenPart.visible = false
  const { app, toasts } = createSceneApp(
    block('half hidden', hiddenPart, part()),
    block('half locked', part({ attributes: { mode: lockedMode } }), part()),
  )
  app.selection.selectByType('block')
  // The second block has only one locked part and is still skipped whole, counted once.
  const { selectionItems, selectedMembers } = app.session.opened
  expect(selectionItems.map(({ root }) => root.name)).toEqual(['half hidden'])
  // The hidden part is selected along with the visible one, since the block is taken as a whole.
  expect(selectedMembers.size).toBe(2)
  // The parts are Breps inside blocks, so they are not found as polysurfaces of their own.
  app.selection.selectByType('polysurface')
  expect(toasts()).toEqual(['已选取 1 个图块；跳过 1 个锁定项', '当前可见范围没有可选对象'])
})

test('the parts of a block that came apart have types of their own', () => {
  const [panel, joint] = [polysurface(2), joinedCurve(2)]
  const block = blockOf(panel, joint)
  const { app, select, selectedRoots } = openEditedModel(block)
  const found = () =>
    ['block', 'polysurface', 'curve'].map((category) => {
      // A category without a match leaves the selection alone, so without this the roots of the
      // category before would be reported again.
      app.selection.clearSelection()
      app.selection.selectByType(category)
      return selectedRoots()
    })
  expect(found()).toEqual([[block], [], []])
  select(panel)
  app.edit.explodeSelection()
  expect(found()).toEqual([[], [panel], [joint]])
})

test('what was selected by its type stays without its group, whatever is done with it', async () => {
  const [panel, joint, loose] = [polysurface(2), joinedCurve(2), joinedCurve(3)]
  const { app, select, selectedRoots } = openEditedModel(panel, joint, loose)
  const { selection, edit, shell } = app
  // Questions are answered with yes at once, so no step waits for a dialog.
  shell.askUser = async () => true
  select(panel, joint)
  edit.groupSelectionTemporarily()
  selection.selectByType('curve')
  // The steps build on each other. Selecting curves takes joint and loose but not panel, though
  // joint is grouped with it. Inverting leaves panel, and deletion with undo must bring back the
  // same two. After the second toggle panel stands for the whole group, joint included, which is
  // why the last inversion finds nothing left.
  const steps: [() => unknown, Object3D[]][] = [
    [selection.invertSelection, [panel]],
    [selection.selectPrevious, [joint, loose]],
    [edit.deleteSelectionForSession, []],
    [() => edit.runHistoryStep('undo'), [joint, loose]],
    [() => selection.toggleInSelection(joint), [loose]],
    // A tap means the group.
    [() => selection.toggleInSelection(joint), [loose, panel]],
    [selection.invertSelection, []],
  ]
  for (const [step, expected] of steps) {
    await step()
    expect(selectedRoots()).toEqual(expected)
  }
})

test('measurements are selected as marks', () => {
  const { app, calls, toasts } = createSceneApp()
  app.session.markList.markupRecords = [
    { id: 'm1', type: 'measurement', color: '' },
    { id: 'a1', type: 'arrow', color: '' },
    { id: 'm2', type: 'measurement', color: '' },
  ]
  app.selection.selectByType('measurement')
  // The arrow is left out, and the ids keep the order of the records.
  expect(calls).toContainEqual(['markList.selectMarkups', ['m1', 'm2']])
  expect(toasts()).toEqual(['已选取 2 个测量标注，可批量改字号或删除'])
})
