/*
 * Runs each edit in a whole app, lets its undo and redo fail at several points, and checks that
 * everything is then as before and that the same step still works. The edits each leave something
 * to undo; one helper turns the state of the app into comparable strings, another counts the calls
 * through the app's services and throws at a chosen one. A step that succeeds is counted first,
 * and the calls to fail are then picked as shares of that count.
 */
import { type Line, Matrix4, type Mesh, type Object3D } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dot, editedLayers, joinedCurve, polysurface, text } from '../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../tests/support/whole_app.ts'
import type { App } from '../app.ts'
import { applyPivotDelta, captureTransformSnapshot } from './core/transform_snapshot.ts'

beforeEach(() => {
  stubPage()
  // Failures are provoked on purpose here, so what they log is kept out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function openModel() {
  const objects = { panel: polysurface(2), curve: joinedCurve(2), tag: dot('GB-1'), height: text('标高', 1) }
  const { app, toasts, openModel } = createWholeApp(() => {})
  openModel(editedLayers, ...Object.values(objects))
  // Every question put through askUser is answered with yes, so that no edit waits for a dialog
  // that nobody would answer.
  app.shell.askUser = async () => true
  const select = (...selected: Object3D[]) =>
    app.selection.selectItems(selected.map((object) => app.selection.resolveSelectionItem(object)))
  return { ...objects, app, toasts, select }
}

type Opened = ReturnType<typeof openModel>

/** As a drag does: first the objects, then the record of it. */
function move({ edit }: App) {
  // Has to be taken before the objects move: it is both what the delta is applied to and what the
  // record goes back to.
  const before = captureTransformSnapshot(edit.transformTargets().roots)
  applyPivotDelta(before, new Matrix4(), new Matrix4().makeTranslation(7, 0, 0))
  edit.refreshAfterTransform(before.roots)
  edit.recordTransformEdit('移动', before)
}

const placePlane = ({ planeTools }: App, x: number) =>
  planeTools.restoreSectionPlane({
    created: true,
    state: { enabled: true },
    position: [x, 1, 0],
    quaternion: [0, 0, 0, 1],
    scale: [9, 9, 1],
  })

/**
 * The keys end up in the titles of the tests. An edit may return a promise, which the test waits
 * for.
 */
const edits: Readonly<Record<string, (opened: Opened) => unknown>> = {
  'a move'({ app, select, panel }) {
    select(panel)
    move(app)
  },
  'another layer'({ app, select, panel, tag }) {
    select(panel, tag)
    app.edit.assignSelectionToLayer(1, false)
  },
  copies({ app, select, panel, tag }) {
    select(panel, tag)
    app.edit.assignSelectionToLayer(1, true)
  },
  properties({ app, select, panel, tag }) {
    select(panel, tag)
    const { ui } = app
    for (const [field, value] of [
      [ui.objectPropertiesName, ''],
      [ui.objectPropertiesLayer, '2'],
      [ui.objectPropertiesColorSource, 'object'],
      [ui.objectPropertiesColor, '#112233'],
      [ui.objectPropertiesUserStrings, ''],
    ] as const)
      field.value = value
    ui.objectPropertiesVisible.checked = false
    ui.objectPropertiesLocked.checked = true
    app.edit.submitObjectProperties({ preventDefault() {} } as Event)
  },
  async 'deleted objects'({ app, select, panel, tag }) {
    select(panel, tag)
    await app.edit.deleteSelectionForSession()
  },
  async 'restored objects'({ app, select, panel }) {
    select(panel)
    await app.edit.deleteSelectionForSession()
    app.edit.restoreSessionDeletedObjects()
  },
  'the look of texts'({ app, select, tag, height }) {
    select(tag, height)
    app.ui.batchAnnotationColor.value = '#112233'
    app.ui.batchAnnotationSize.value = '30'
    app.edit.commitBatchAnnotationStyle()
  },
  'a new curve'({ app, select, curve }) {
    select(curve)
    app.edit.offsetSelectedCurves('0.5')
  },
  'a split curve'({ app, select, curve }) {
    select(curve)
    const tapped = { object: curve as Line, point: [0.5, 0, 0], step: 0, distancePx: 0 } as const
    // Takes the place of the search for curves near the finger, so the tap below hits this curve
    // whatever lies at the click position 0, 0.
    app.selection.seenCurvesNear = () => [tapped]
    app.edit.startDrawingTool('split-curve')
    app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
  },
  'another direction'({ app, select, curve, panel }) {
    select(curve, panel)
    app.edit.reverseSelectionDirection()
  },
  'a box with its sizes'({ app, select, panel }) {
    select(panel)
    app.edit.createMinimumBoundingBox()
  },
  'a deleted layer'({ app }) {
    // Sets directly what the layer sheet would have left behind: layer 0 is the one to work on,
    // and it is to be deleted.
    Object.assign(app.session.layerTools, { layerActionSheetIndex: 0, layerEditAction: 'delete' })
    app.layerTools.applyLayerEdit()
  },
  'another section plane'({ app }) {
    placePlane(app, 1)
    // The plane already stands at x = 1, so undo has a former place to bring back instead of
    // merely taking the plane away.
    placePlane(app, 0.4)
  },
  'a deleted section plane'({ app }) {
    placePlane(app, 1)
    app.planeTools.deleteSectionPlane()
  },
  'a moved section plane'({ app }) {
    placePlane(app, 1)
    app.session.display.sectionPlaneSelected = true
    move(app)
  },
  'deleted marks'({ app }) {
    const marks = ['a', 'b'].map(
      (id) => ({ id, type: 'arrow', color: '', x1: 0, y1: 0, x2: 1, y2: 1 }) as const,
    )
    app.markList.addMarkups(marks)
    app.markList.selectMarkups(['a', 'b'])
    app.field.deleteSelectedMarkups()
  },
}

/**
 * Describes the model, its records and the history as strings, so that two moments can be compared
 * with toEqual. An object counts by its id, its states, its records, its world matrix and its
 * geometry.
 */
function lookOf({ opened, session, planeTools, selection }: App): readonly string[] {
  const { currentModel, renderableObjects, deletedLayerIndices } = session.opened
  const objects: string[] = []
  // The matrices read below are world matrices, which would be out of date for objects moved since
  // the last update.
  currentModel!.updateMatrixWorld(true)
  currentModel!.traverse((object) => {
    const { attributes, tavikObjectColorOverride, tavikLabelRecipe, tavikEdgeOverlay } = object.userData
    if (tavikEdgeOverlay) return
    const is = [selection.isAttachedToModel, opened.isVisibleInModel, opened.isEffectivelyLocked]
    const records = [attributes, tavikObjectColorOverride, tavikLabelRecipe]
    // How large a text is drawn, the camera decides.
    const place = 'isSprite' in object ? [] : object.matrixWorld.elements
    // The uuid stands for the geometry itself: an equal copy in its place counts as a difference,
    // so undo has to bring back the very same one.
    const shape = (object as Mesh).geometry?.uuid
    objects.push(JSON.stringify([object.id, is.map((ask) => ask(object)), records, place, shape]))
  })
  // Objects, the index and marks are sorted because their order does not matter here; deleted
  // roots and layers are compared in the order they are held.
  return [
    ...objects.sort(),
    `index ${renderableObjects.map(({ id }) => id).sort()}`,
    `deleted ${[...session.edit.deletedRoots].map(({ id }) => id)}, layers ${[...deletedLayerIndices]}`,
    `marks ${session.markList.markupRecords.map(({ id }) => id).sort()}`,
    `plane ${JSON.stringify(planeTools.sectionSnapshot())}`,
    `history ${JSON.stringify(session.edit.sessionHistory.snapshot())}`,
  ]
}

/** Counts the calls between the folders, and lets one of them fail. */
function breakableCalls({ ui, session, notices, ...folders }: App) {
  // The functions of ui, session and notices are left out, so they neither count nor fail. A
  // failing number of 0 lets every call through, since the count is already 1 at the first call.
  const calls = { count: 0, failing: 0 }
  for (const services of Object.values<object>(folders)) {
    for (const [name, service] of Object.entries(services)) {
      if (typeof service !== 'function') continue
      const call = (...given: unknown[]) => {
        if (++calls.count === calls.failing) throw new Error(name)
        return service(...given)
      }
      // Replaced on the service object itself: calls that look the function up there are caught,
      // while references taken out earlier still reach the original.
      Object.assign(services, { [name]: call })
    }
  }
  return calls
}

test.each(Object.entries(edits))(
  'wherever undo or redo of %s fails, all is as before, and it can be tried again',
  async (_, doEdit) => {
    const opened = openModel()
    const { app, toasts } = opened
    await doEdit(opened)
    // Work that the edit put off is finished before the calls are wrapped, so it does not mix with
    // the count of the step.
    vi.runAllTimers()
    const calls = breakableCalls(app)
    const { sessionHistory: history } = app.session.edit
    const { undoLabel } = history.snapshot()
    for (const [direction, opposite, name] of [
      ['undo', 'redo', '撤销'],
      ['redo', 'undo', '重做'],
    ] as const) {
      const before = lookOf(app)
      Object.assign(calls, { count: 0, failing: 0 })
      expect(history[direction]()).toMatchObject({ ok: true, label: undoLabel })
      // Has to be read before lookOf runs, as that calls wrapped services too and would raise the
      // count.
      const { count } = calls
      const after = lookOf(app)
      expect(after).not.toEqual(before)
      history[opposite]()
      // With 10 calls counted, these shares make calls 1, 4, 6, 9 and 10 fail, from the first
      // steps up to the very last.
      for (const part of [0.1, 0.35, 0.6, 0.85, 1]) {
        const failing = Math.ceil(part * count)
        const { undo, redo } = history
        // The step is wrapped so that the count starts at zero right where the measured one did,
        // whatever runHistoryStep calls beforehand. The originals are put back afterwards.
        Object.assign(history, {
          [direction]: () => {
            Object.assign(calls, { count: 0, failing })
            return { undo, redo }[direction]()
          },
        })
        const isDone = app.edit.runHistoryStep(direction)
        Object.assign(history, { undo, redo })
        // Disarmed before the checks: lookOf goes through the wrapped services and could otherwise
        // reach the failing call itself.
        calls.failing = 0
        // Some work is only put off when it fails.
        if (!isDone) {
          expect(toasts.at(-1)).toBe(`未能${name}“${undoLabel}”，模型保持原状`)
          expect(lookOf(app)).toEqual(before)
          history[direction]()
        }
        expect(lookOf(app)).toEqual(after)
        history[opposite]()
      }
      // Leaves the step done: after the round for undo, the edit is undone, which the round for
      // redo starts from.
      history[direction]()
    }
  },
)
