/*
 * Plays a user who tries things out on a whole app, with chance that repeats for the same start
 * number. `openAnyModel` opens a mixed model and returns `nextStep`, which picks a step without
 * running it; the caller runs the step and then lets time pass with `pause` or `rest`. The choices
 * draw from one generator, so one more or one fewer call of `next` changes what follows. The steps
 * work on one session, and a drag stays open after its step until `liftFinger` completes it.
 */
import { type Line, Matrix4, Vector3 } from 'three'
import { vi } from 'vitest'
import { readLineWorldPoints } from '../../src/base/model/drawn_geometry.ts'
import { kindFlags } from '../../src/base/model/object_kinds.ts'
import { VIEW_KEYS } from '../../src/base/view/view_keys.ts'
import { refreshAfterLockChange } from '../../src/layer_tools/lock_refresh.ts'
import { applyPivotDelta, captureTransformSnapshot } from '../../src/session_edit/core/transform_snapshot.ts'
import { someGlass, someObjects, someUnits } from './any_objects.ts'
import { editedLayers } from './edited_model.ts'
import { createWholeApp } from './whole_app.ts'

/**
 * `run` may return a promise: the loop that warms up the app awaits it, and a caller must do so
 * too before the next step.
 */
interface Step {
  readonly name: string
  readonly run: () => unknown
}

type Steps = Readonly<Record<string, () => unknown>>

/** Always the same numbers from 0 to 1 for the same start. */
function numbersFrom(start: number): () => number {
  // Start 1 gives state 1103527590 and returns about 0.514. The product can pass 2 ** 53 and be
  // rounded, but equally on each run. A start must not be negative, for the remainder would keep
  // its sign and `among` would read before the list.
  let state = start
  return () => {
    state = (state * 1103515245 + 12345) % 2 ** 31
    return state / 2 ** 31
  }
}

/**
 * A model of all kinds of objects, and somebody who tries things out on it: always the same ones for the same start. Needs
 * `stubPage`.
 */
export async function openAnyModel(
  start: number,
  drawFrame: Parameters<typeof createWholeApp>[0] = () => {},
) {
  const next = numbersFrom(start)
  // As `next` stays below 1, the index stays below the length. An empty list gives undefined in
  // spite of the `!`, so callers whose list can be empty check the result. A number is drawn even
  // then.
  const among = <T>(list: readonly T[]) => list[Math.floor(next() * list.length)]!
  const isLarge = next() < 0.3
  const hasMuchGlass = next() < 0.05
  const isFacade = next() < 0.3
  const { app, toasts, openModel } = createWholeApp(drawFrame, { isLarge })
  const {
    ui,
    session,
    shell,
    pageControls,
    display,
    opened,
    layerTools,
    planeTools,
    navigation,
    selection,
    measure,
    field,
    edit,
  } = app
  // Questions are answered with yes at once, so that a step does not wait for a dialog that nobody
  // closes.
  shell.askUser = async () => true

  const layers = [0, 1, 2]
  const shown = () => session.opened.renderableObjects.filter(opened.isVisibleInModel)
  const free = () => shown().filter((object) => !opened.isEffectivelyLocked(object))

  // Both picks can be the same object; the set then holds it once. In a façade a choice of 0.5
  // takes the picks, 0.7 takes all free objects, and 0.9 takes all but the picks.
  function select() {
    const objects = free()
    if (objects.length === 0) return
    const two = [among(objects), among(objects)]
    const choice = isFacade ? next() : 0
    // Of a façade sometimes all, or all but these.
    const chosen =
      choice < 0.6 ? new Set(two) : objects.filter((object) => choice < 0.8 || !two.includes(object))
    selection.selectItems(Array.from(chosen, (object) => selection.resolveSelectionItem(object)))
  }

  /** While a finger drags. It is lifted before anything else is done. */
  let endDrag: (() => void) | null = null
  const liftFinger = () => endDrag?.()
  // Leaves the drag open: the objects have moved, but nothing is in the history until `endDrag`
  // runs. Without a usable snapshot nothing starts.
  function drag() {
    const before = captureTransformSnapshot(selection.transformableRoots())
    if (!before.ok) return
    const isScaled = next() < 0.3
    const pivot = isScaled ? new Matrix4().makeScale(0.5 + next(), 0.5 + next(), 1) : new Matrix4()
    // `makeRotationZ` overwrites the whole matrix, so a scaled pivot must not get here.
    if (!isScaled && next() < 0.4) pivot.makeRotationZ(next() / 4)
    for (const way of [next(), 1 + next()]) {
      // Both moves start from the same snapshot and an identity matrix, not from each other.
      // `setPosition` replaces only the translation, so the scale or rotation chosen above stays
      // in the pivot.
      applyPivotDelta(before, new Matrix4(), pivot.setPosition(way, 0, 0))
      display.scheduleSectionCapRebuild()
      display.objectsDragged(before.roots, pivot)
      if (isScaled || display.isModelCut()) display.scheduleAnnotationLodUpdate()
      pageControls.runFrame(performance.now())
    }
    // Clears itself first, so lifting the finger twice records once. The two moves above become a
    // single history entry.
    endDrag = () => {
      endDrag = null
      edit.refreshAfterTransform(before.roots)
      edit.recordTransformEdit('移动', before)
    }
  }

  // A stretch along y by 0.5 to 1.5 that is recorded at once, with no finger left down.
  function scale() {
    const before = captureTransformSnapshot(selection.transformableRoots())
    if (!applyPivotDelta(before, new Matrix4(), new Matrix4().makeScale(1, 0.5 + next(), 1)).ok) return
    edit.refreshAfterTransform(before.roots)
    edit.recordTransformEdit('缩放', before)
  }

  /** Who copies all again and again waits longer each time. */
  const isCrowded = () => session.opened.renderableObjects.length > 250

  // Copies by two taps, from the origin to a point at least 1 away along y. The picking function
  // is replaced before each tap, so the tool gets the planned point. The running tool is read anew
  // for each tap, as it may be missing or have ended.
  function copy() {
    if (isCrowded()) return
    const to = new Vector3(next(), 1 + next(), 0)
    edit.startDrawingTool('copy-point')
    for (const point of [new Vector3(), to]) {
      selection.pickToolPoint = () => ({ point, snapped: false })
      session.shell.runningTool?.takeTap(tap)
    }
  }

  function cut(kind: 'trim' | 'split') {
    const curve = among(free().filter((object) => kindFlags(object).isLine && opened.isCurveObject(object)))
    if (!curve) return
    const [from, to] = readLineWorldPoints(curve as Line) as [Vector3, Vector3]
    edit.startDrawingTool(`${kind}-curve`)
    // The first part lies between 0.1 and 0.43, the second between 0.6 and 0.93, so the taps
    // neither meet nor touch the ends of the curve's first segment. Both numbers are drawn before
    // the loop, even if it stops early.
    for (const part of [0.1 + next() / 3, 0.6 + next() / 3]) {
      // One tap is enough to split an open curve.
      if (!opened.isVisibleInModel(curve)) break
      const point = from.clone().lerp(to, part).toArray()
      selection.seenCurvesNear = () => [{ object: curve as Line, point, step: 0, distancePx: 0 }]
      session.shell.runningTool?.takeTap(tap)
    }
    session.shell.runningTool?.finish?.()
  }

  function draw() {
    const point = new Vector3(next(), next(), 0)
    selection.pickToolPoint = () => ({ point, snapped: false })
    edit.startDrawingTool('add-point')
    session.shell.runningTool?.takeTap(tap)
    session.shell.runningTool?.finish?.()
  }

  // Fills each field of the form before submitting, so nothing typed by an earlier step slips in.
  // Locking is kept rare because `free` leaves locked objects out, and later selections need some.
  function changeProperties() {
    ui.objectPropertiesName.value = among(['', 'x', 'y'])
    ui.objectPropertiesLayer.value = String(among(layers))
    ui.objectPropertiesColorSource.value = among(['layer', 'object'])
    ui.objectPropertiesColor.value = among(['#112233', '#445566'])
    ui.objectPropertiesVisible.checked = next() < 0.8
    ui.objectPropertiesLocked.checked = next() < 0.1
    ui.objectPropertiesUserStrings.value = ''
    edit.submitObjectProperties({ preventDefault() {} } as Event)
  }

  function changeTexts() {
    ui.batchAnnotationColor.value = among(['#112233', '#445566'])
    ui.batchAnnotationSize.value = among(['', '20', '30'])
    edit.commitBatchAnnotationStyle()
  }

  function replaceText() {
    // With no texts in the list, the empty object leaves `id` undefined and the step does nothing.
    const { id, text: beforeText } = among(edit.listTextRecords()) ?? {}
    if (id && beforeText) edit.replaceTexts([{ id, beforeText, afterText: among(['GB-1', 'GB-3', '标高']) }])
  }

  function assignLayer() {
    edit.assignSelectionToLayer(among(layers), next() < 0.4 && !isCrowded())
  }

  function editLayer(action: 'rename' | 'delete') {
    const index = among(layers)
    const { deletedLayerIndices: deleted } = session.opened
    // A deleted layer is left alone. Deleting goes on with none or one gone and stops at two, so
    // one of the three layers remains.
    if (deleted.has(index) || (action === 'delete' && deleted.size > 1)) return
    Object.assign(session.layerTools, { layerActionSheetIndex: index, layerEditAction: action })
    ui.layerEditName.value = among(['steel', 'x', 'y'])
    layerTools.applyLayerEdit()
  }

  // The override is written straight into the session, so the panel and the selection must be
  // brought up to date here.
  function switchLayer() {
    session.opened.layerVisibilityOverrides.set(among(layers), next() < 0.7)
    layerTools.renderLayerPanel()
    layerTools.deselectHidden()
  }

  function lockLayer() {
    session.opened.layerLockOverrides.set(among(layers), next() < 0.3)
    refreshAfterLockChange(app)
    layerTools.renderLayerPanel()
  }

  /** Also a single one of a placed block. */
  function lockPart() {
    // Chosen from all objects, not from `free`, so that a locked part can also be unlocked again.
    const part = among(session.opened.renderableObjects)
    if (part) session.opened.objectLockOverrides.set(part, next() < 0.6)
    refreshAfterLockChange(app)
  }

  function colorLayer() {
    const layer = among(layers)
    session.opened.layerSessionColors.set(layer, among(['#00ff00', '#ff00ff', '#000000']))
    display.scheduleLayerDisplayRefresh(layer)
  }

  function filter() {
    ui.floorFilter.value = among(['', 'steel', 'gb-1', 'x'])
    field.applyFilters()
  }

  function isolateLayer() {
    session.layerTools.layerActionSheetIndex = among(layers)
    if (next() < 0.6) layerTools.isolateLayerSubtree()
    else layerTools.setAllLayersVisible(true)
  }

  function cutModel() {
    const state = { enabled: next() < 0.6, flipped: next() < 0.5 }
    // A quarter turn about y, in the order x, y, z, w: it turns the z axis onto x.
    const quaternion: [number, number, number, number] = [0, Math.SQRT1_2, 0, Math.SQRT1_2]
    planeTools.restoreSectionPlane({
      created: true,
      state,
      position: [1, 1, 0],
      quaternion,
      scale: [9, 9, 1],
    })
  }

  function lookFromElsewhere() {
    // Cloned because `expandByScalar` changes the box in place, and the session still needs its
    // real bounds.
    const room = session.display.modelBounds.clone().expandByScalar(5 + 20 * next())
    const nearlyFromTheSide = new Vector3(0.1, -1, 0.05)
    const direction = among([new Vector3(0, 0, 1), new Vector3(1, -1, 1), nearlyFromTheSide])
    navigation.frameCameraToBox(room, direction.normalize())
  }

  function changeMode() {
    const mode = among(['shaded', 'rendered', 'transparent', 'wireframe'] as const)
    if (session.views.quadViewActive) navigation.setQuadDisplayMode(mode, [among(VIEW_KEYS)])
    else display.changeSettings({ displayMode: mode })
  }

  function analyzeEdges() {
    const change = among([
      measure.startEdgeAnalysis,
      measure.startEdgeAnalysis,
      measure.addEdgeAnalysisObjects,
      measure.removeEdgeAnalysisObjects,
      measure.stopEdgeAnalysis,
      () => measure.setEdgeAnalysisMode(among(['all', 'naked', 'non-manifold'])),
    ])
    // Until an analysis runs, only the two start entries have an effect; the other four of the six
    // are skipped.
    if (session.measure.edgeAnalysisActive || change === measure.startEdgeAnalysis) change()
  }

  // `nextStep` picks by position among the keys, so adding or moving an entry changes what a known
  // start number leads to.
  const edits: Steps = {
    drag,
    scale,
    copy,
    cut: () => cut('split'),
    trim: () => cut('trim'),
    draw,
    changeProperties,
    changeTexts,
    assignLayer,
    offset: () => edit.offsetSelectedCurves('0.5'),
    rebuild: () => edit.rebuildSelectedGeometry('4'),
    reset: edit.resetSessionAdjustments,
    explode: edit.explodeSelection,
    join: edit.joinSelection,
    group: edit.groupSelectionTemporarily,
    dissolve: edit.dissolveSelectedGroup,
    reverse: edit.reverseSelectionDirection,
    delete: edit.deleteSelectionForSession,
    deleteLayer: () => editLayer('delete'),
    restoreDeleted: edit.restoreSessionDeletedObjects,
  }
  /** What the undo history knows nothing of. */
  const views: Steps = {
    replaceText,
    renameLayer: () => editLayer('rename'),
    switchLayer,
    lockLayer,
    lockPart,
    colorLayer,
    isolateLayer,
    filter,
    cutModel,
    analyzeEdges,
    isolate: () => layerTools.setIsolationMode(among(['hide', 'ghost', 'normal'])),
    hide: layerTools.hideCurrentComponent,
    restoreAll: layerTools.restoreAllObjects,
    lock: layerTools.toggleSelectionLock,
    clearLocks: layerTools.clearManualLocks,
    lookFromElsewhere,
    changeMode,
    changeBackground: () =>
      display.changeSettings({ backgroundColor: among(['#000000', '#112233', '#00ff00', '#ffffff']) }),
    fourViews: () => navigation.setQuadViewEnabled(next() < 0.5),
    showEdges: () => display.changeSettings({ modelEdgesEnabled: next() < 0.7 }),
    showCurves: () => display.changeSettings({ curveObjectsEnabled: next() < 0.8 }),
  }

  // Of all steps 35 % select, 25 % walk the history with undo twice as likely as redo, 27 % edit
  // and 13 % change views; 0.7, for example, edits. The finger is lifted already here, not when
  // the step runs. Steps draw further numbers while running, so run each before asking for the
  // next.
  function nextStep(): Step {
    liftFinger()
    const choice = next()
    if (choice < 0.35) return { name: 'select', run: select }
    if (choice < 0.6) {
      const direction = among(['undo', 'undo', 'redo'] as const)
      return { name: direction, run: () => edit.runHistoryStep(direction) }
    }
    const steps = choice < 0.87 ? edits : views
    const name = among(Object.keys(steps))
    return { name, run: steps[name]! }
  }

  /** The page does what it has left for later frames and free moments, and draws until it is at rest. */
  function rest() {
    // Works only with fake timers, which both this and `pause` move forward by hand.
    vi.runAllTimers()
    for (const _ of ['on the move', 'at rest']) {
      vi.advanceTimersByTime(500)
      pageControls.runFrame(performance.now())
    }
  }
  /** What passes before the next step. In a large model the user goes on before all is done. */
  function pause() {
    // In a large model about 70 % of pauses last one frame of 16 ms, so the next step meets work
    // that is still waiting.
    if (!isLarge || next() < 0.3) return rest()
    vi.advanceTimersByTime(16)
    pageControls.runFrame(performance.now())
  }
  function open() {
    openModel(
      editedLayers,
      ...someObjects(),
      ...(hasMuchGlass ? someGlass() : []),
      ...(isFacade ? someUnits() : []),
    )
    // With room for what is moved: texts out of view are left out at some later time.
    navigation.frameViewPreset('top', session.display.modelBounds.clone().expandByScalar(10))
    rest()
  }

  open()
  if (next() < 0.3) navigation.setQuadViewEnabled(true)
  // What was done to a model that was open before must leave nothing behind.
  if (next() < 0.3) {
    for (let count = 0; count < 10; count++) await nextStep().run()
    // The last of the ten steps may be a drag; left open, it would later be recorded against
    // objects of the model that was replaced.
    liftFinger()
    open()
  }
  return {
    app,
    toasts,
    nextStep,
    // A function, because `endDrag` changes after this object is returned.
    isDragging: () => endDrag !== null,
    liftFinger,
    pause,
    rest,
    shown,
  }
}

const tap = { clientX: 0, clientY: 0, pointerId: 1 }
