/*
 * Checks what the rest of the app shows after edits: places, names, drawn edges, cuts, colours and
 * the history. `openRow` opens a whole app with surfaces in a row and hands out helpers that
 * select, carry by two taps and read the last picture. Deferred work and drawing happen only when
 * `rest` is called, so a test must rest between an edit and a look at the picture; `carry` does so
 * itself.
 */
import { BufferGeometry, type Camera, Line, type Object3D, Vector3 } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { drawnPoints } from '../../tests/support/drawn_points.ts'
import { dot, editedLayers, joinedCurve, polysurface } from '../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../tests/support/whole_app.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { captureTransformSnapshot } from './core/transform_snapshot.ts'

beforeEach(stubPage)
// Fake timers and stubbed globals are given back, or they would reach into the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Surfaces in a row, seen from above. */
function openRow(count: number, ...others: Object3D[]) {
  const pictures = new Map<Camera, string[]>()
  const opened = createWholeApp((renderer, scene, camera) => {
    // Each drawing replaces the former one of the same camera, so `picture` gives the latest only.
    pictures.set(camera, drawnPoints(renderer, scene, camera))
  })
  const { app, openModel } = opened
  const { session, pageControls, navigation, selection, edit } = app
  // Three units apart: the panels stand at x = 0, 3, 6 and so on.
  const panels = Array.from({ length: count }, (_, number) => polysurface(1).translateX(3 * number))
  openModel(editedLayers, ...panels, ...others)
  navigation.frameViewPreset('top', session.display.modelBounds.clone().expandByScalar(3))
  // Timers first, then one frame, so that the frame draws what the timers have changed.
  const rest = () => {
    vi.runAllTimers()
    pageControls.runFrame(performance.now())
  }
  rest()
  const select = (...objects: Object3D[]) =>
    selection.selectItems(objects.map((object) => selection.resolveSelectionItem(object)))
  /** As two taps do it, along the row. */
  function carry(kind: 'move' | 'copy', way: number) {
    edit.startDrawingTool(`${kind}-point`)
    for (const x of [0, way]) {
      // The picked point is fixed, so the coordinates of the tap do not matter. The points 0 and
      // `way` carry the selection by `way` along x.
      selection.pickToolPoint = () => ({ point: new Vector3(x, 0, 0), snapped: false })
      session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
    }
    rest()
  }
  const picture = () => pictures.get(session.views.activeCamera)!
  // Element 12 of the column-major world matrix is the x position.
  const placesOf = (objects: readonly Object3D[]) =>
    objects.map(({ matrixWorld }) => matrixWorld.elements[12])
  const shown = () => session.opened.renderableObjects.filter(app.opened.isVisibleInModel)
  return { ...opened, panels, rest, select, carry, picture, placesOf, shown }
}

// The first panel goes from 0 to 9 while the second stays at 3. A copy leaves the original at 0
// and comes last in the list.
test.each([
  ['move', [9, 3]],
  ['copy', [0, 3, 9]],
] as const)('two points %s what is selected', (kind, expected) => {
  const { panels, select, carry, placesOf, shown } = openRow(2)
  select(panels[0]!)
  carry(kind, 9)
  expect(placesOf(shown())).toEqual(expected)
})

test('a panel has the name of a lone number for as long as it stands beside it', () => {
  const { app, panels, select, carry } = openRow(2, dot('GB-9').translateX(60))
  const { runHistoryStep, resetSessionAdjustments } = app.edit
  select(panels[0]!)
  const name = () => app.ui.objectInfoTitle.textContent
  const formerName = name()
  // From 0 to 59, one unit short of the number at 60, which is near enough to take its name.
  const moveThere = () => carry('move', 59)
  // Undo and reset bring the panel back to 0, where the next round starts. The last way carries it
  // on to 39, away from the number.
  for (const leave of [() => runHistoryStep('undo'), resetSessionAdjustments, () => carry('move', -20)]) {
    moveThere()
    expect(name()).toBe('GB-9')
    leave()
    expect(name()).toBe(formerName)
  }
})

test('the copy of a panel that is shown alone is seen, and the view knows how far the model reaches now', () => {
  const { app, panels, select, carry, placesOf, shown } = openRow(2)
  select(panels[0]!)
  app.layerTools.setIsolationMode('hide')
  carry('copy', 30)
  expect(placesOf(shown())).toEqual([0, 30])
  // The copy stands at 30 and reaches one unit further; bounds from before the edit would end much
  // earlier.
  expect(app.session.display.modelBounds.max.x).toBe(31)
})

test('a new surface shows its edges as the others do', () => {
  const { app, panels, select, picture, rest } = openRow(1)
  const edges = () => picture().filter((line) => line.includes('edge')).length
  const before = edges()
  select(panels[0]!)
  app.edit.rebuildSelectedGeometry('4')
  // The first count was taken with nothing selected, so the selection is cleared before the
  // second.
  app.selection.clearSelection()
  rest()
  expect([before > 0, edges()]).toEqual([true, 2 * before])
})

test.each([3, 40])('a curve and a surface that come apart into %d parts are drawn as before', (count) => {
  const { app, openModel, select, picture, rest } = openRow(0)
  const [curve, surface] = [joinedCurve(count), polysurface(count).translateY(2)]
  openModel(editedLayers, curve, surface)
  // Only the first word of each drawn line is compared, and as a set, so it does not matter how
  // many parts draw the same place.
  const places = () => new Set(picture().map((line) => line.split(' ')[0]))
  rest()
  const before = places()
  select(curve, surface)
  app.edit.explodeSelection()
  rest()
  // Compared twice, with the parts still selected and after the selection is cleared, because both
  // states must cover the same places.
  expect(places()).toEqual(before)
  app.selection.clearSelection()
  rest()
  expect(places()).toEqual(before)
})

test('the filled cut goes along with what is moved', () => {
  const { app, panels, select, carry } = openRow(1)
  const { planeTools, session } = app
  // A quarter turn about y, which makes the plane's normal point along x. At x = 0.5 it passes
  // through the panel at 0 and misses it once it is carried to 9.
  const quaternion: [number, number, number, number] = [0, Math.SQRT1_2, 0, Math.SQRT1_2]
  const state = { enabled: true }
  planeTools.restoreSectionPlane({
    created: true,
    state,
    position: [0.5, 0, 0],
    quaternion,
    scale: [9, 9, 1],
  })
  const hasOutline = () => session.display.sectionCapGroup.children.length > 0
  expect(hasOutline()).toBe(true)
  select(panels[0]!)
  carry('move', 9)
  expect(hasOutline()).toBe(false)
  app.edit.resetSessionAdjustments()
  expect(hasOutline()).toBe(true)
})

test('a curve that is drawn on a cut is cut once it is carried off, and whole when it comes back', () => {
  const line = new Line(new BufferGeometry().setFromPoints([new Vector3(0, 0, 0), new Vector3(0, 1, 0)]))
  const { app, select, carry } = openRow(1, line)
  const { planeTools, session } = app
  const quaternion: [number, number, number, number] = [0, Math.SQRT1_2, 0, Math.SQRT1_2]
  planeTools.restoreSectionPlane({
    created: true,
    state: { enabled: true },
    position: [0, 0, 0],
    quaternion,
    scale: [9, 9, 1],
  })
  // The line lies at x = 0, exactly in the plane, and is not in the set of cut objects. Carried to
  // -2 it enters the set, and undo takes it out again.
  const isCut = () => session.display.sectionCutObjects.has(line)
  select(line)
  expect(isCut()).toBe(false)
  carry('move', -2)
  expect(isCut()).toBe(true)
  app.edit.runHistoryStep('undo')
  expect(isCut()).toBe(false)
})

test('a cut that another one replaces, that is reset or deleted comes back, with the steps before it', () => {
  const { app, rest } = openRow(3)
  const { planeTools, edit, session } = app
  // Depth and position both follow `x`, so two stored cuts with different numbers differ in what
  // `shown` compares.
  const stored = (x: number) => ({
    created: true,
    state: { enabled: true, depthMillimeters: x, customDepth: true },
    position: [x, 0, 0] as [number, number, number],
    quaternion: [0.1, 0.7, 0.2, 0.6] as [number, number, number, number],
    scale: [9, 9, 1] as [number, number, number],
  })
  const shown = () => {
    const { created, state, position } = planeTools.sectionSnapshot()
    return JSON.stringify([created, state, position])
  }
  planeTools.restoreSectionPlane(stored(1))
  const first = shown()
  const handle = session.display.sectionPlaneHandle
  // Taken before the handle moves, because the recorded step needs the former place to return to.
  const before = captureTransformSnapshot([handle])
  handle.position.x = 2
  edit.recordTransformEdit('移动', before)
  const moved = shown()
  const losses = {
    view: () => planeTools.restoreSectionPlane(stored(4)),
    uncutView: () => planeTools.restoreSectionPlane({ ...stored(4), created: false }),
    reset: () => planeTools.recenterSectionPlane(),
    deletion: () => planeTools.deleteSectionPlane(),
    // Two taps at opposite corners, (0, 0) and (10, 10), complete the drawing.
    drawing() {
      planeTools.startSectionPlaneDrawing('horizontal')
      for (const place of [0, 10]) {
        app.markupTools.pickMarkupPlanePoint = () => ({
          ok: true,
          point: [place, place, 0],
          local: [place, place],
        })
        session.shell.runningTool!.takeTap({} as PointerRecord)
      }
    },
  }
  for (const [name, lose] of Object.entries(losses)) {
    lose()
    rest()
    const replaced = shown()
    expect(replaced, name).not.toBe(moved)
    // Two undos pass the loss and then the move, down to the first cut; two redos climb back to
    // the replacement. The last undo restores the moved cut, from which the next loss in the loop
    // starts.
    const steps = (['undo', 'undo', 'redo', 'redo', 'undo'] as const).map((step) => {
      edit.runHistoryStep(step)
      return shown()
    })
    expect(steps, name).toEqual([moved, first, moved, replaced, moved])
  }
})

test('a cut stays when an undo that would bring another one fails half-way', () => {
  const { app } = openRow(1)
  const { planeTools, edit, display } = app
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  planeTools.recenterSectionPlane()
  const stored = planeTools.sectionSnapshot()
  planeTools.restoreSectionPlane({ ...stored, created: true, position: [1, 0, 0] })
  planeTools.restoreSectionPlane({ ...stored, created: true, position: [2, 0, 0] })
  // Only the first placing throws; later calls reach the real method, so the present cut can be
  // put back.
  vi.spyOn(display, 'placeSectionPlane').mockImplementationOnce(() => {
    throw new Error('no memory')
  })
  // The failed undo reports false, and the cut at 2 stays where it was instead of going to 1.
  expect(edit.runHistoryStep('undo')).toBe(false)
  expect(planeTools.sectionSnapshot()).toMatchObject({ created: true, position: [2, 0, 0] })
  log.mockRestore()
})

test('of a smallest box that fails half-way nothing is left', () => {
  const { app, panels, select } = openRow(1)
  const { session, measure, edit } = app
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const mark = measure.createMeasurementMark
  let count = 0
  measure.createMeasurementMark = (...given) => {
    // The second mark fails when one exists already, so the empty records below prove that the
    // first was taken away again. A count of 2 shows that no further mark was tried.
    if (++count === 2) throw new Error('no memory')
    return mark(...given)
  }
  select(panels[0]!)
  edit.createMinimumBoundingBox()
  expect([count, session.markList.markupRecords, session.opened.currentModel!.children]).toEqual([
    2,
    [],
    panels,
  ])
  log.mockRestore()
})

test('the view of an issue that shows the present cut again is no step', () => {
  const { app } = openRow(1)
  const { planeTools, edit, session } = app
  planeTools.recenterSectionPlane()
  const { sectionPlaneHandle: handle, sectionPlaneState } = session.display
  session.display.sectionPlanePlaced = true
  // Thirty-nine different attitudes are stored and restored at once. Had one of them been recorded
  // as a change, the undo below would find a step and return true.
  for (let turn = 1; turn < 40; turn++) {
    handle.rotateX(0.1 * turn).rotateY(0.07)
    planeTools.restoreSectionPlane({ ...planeTools.sectionSnapshot(), state: sectionPlaneState })
  }
  expect(edit.runHistoryStep('undo')).toBe(false)
})

test('an edge analysis in another mode draws other lines', () => {
  const { app, panels, select, picture, rest } = openRow(1)
  const analysed = () => picture().filter((line) => line.includes('edge 860')).length
  select(panels[0]!)
  app.measure.startEdgeAnalysis()
  const countIn = (mode: string) => {
    app.measure.setEdgeAnalysisMode(mode)
    rest()
    return analysed()
  }
  // Four sides; the line between the two triangles is no edge.
  expect(['naked', 'all', 'non-manifold'].map(countIn)).toEqual([8, 8, 0])
})

test('adjustments are reset to where each object stood at first, also when another one was moved before', () => {
  const { app, panels, select, carry, placesOf } = openRow(2)
  // The first panel goes from 0 to 5 and on to 25, the second from 3 to 23. A reset that used only
  // the last step would leave the first at 5.
  select(panels[0]!)
  carry('move', 5)
  select(...panels)
  carry('move', 20)
  app.edit.resetSessionAdjustments()
  expect(placesOf(panels)).toEqual([0, 3])
})

test('a colour that is taken back leaves the faces of what came apart since, too', () => {
  const { app, openModel, select } = openRow(0)
  const surface = polysurface(2)
  openModel(editedLayers, surface)
  const colors = () =>
    app.session.opened.renderableObjects.map(({ userData }) => userData['tavikObjectColorOverride'])
  select(surface)
  // The form is filled in completely, since submitting applies it as a whole and the colour is the
  // only thing looked at afterwards.
  for (const field of ['Name', 'Layer', 'UserStrings'] as const)
    app.ui[`objectProperties${field}`].value = field === 'Layer' ? '0' : ''
  app.ui.objectPropertiesLocked.checked = false
  app.ui.objectPropertiesColorSource.value = 'object'
  app.ui.objectPropertiesColor.value = '#112233'
  app.ui.objectPropertiesVisible.checked = true
  app.edit.submitObjectProperties({ preventDefault() {} } as Event)
  select(surface)
  app.edit.explodeSelection()
  expect(colors()).toEqual(['#112233', '#112233', '#112233'])
  // A single undo reaches the colour although the surface came apart after it, and it must clear
  // all three objects, not just the one that was selected when the colour was set.
  app.edit.runHistoryStep('undo')
  expect(colors()).toEqual([undefined, undefined, undefined])
})
