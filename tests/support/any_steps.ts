import { BoxGeometry, type Line, Matrix4, Mesh, MeshStandardMaterial, type Object3D, Vector3 } from 'three'
import { vi } from 'vitest'
import type { AnnotationRecord } from '../../src/base/model/decoded_objects.ts'
import { readLineWorldPoints } from '../../src/base/model/drawn_geometry.ts'
import { kindFlags } from '../../src/base/model/object_kinds.ts'
import { VIEW_KEYS } from '../../src/base/view/view_keys.ts'
import { buildAnnotation } from '../../src/model_loading/loader/annotation_objects.ts'
import { LabelMaker } from '../../src/model_loading/loader/label_sprites.ts'
import { refreshAfterLockChange } from '../../src/model_loading/locks/lock_refresh.ts'
import { applyPivotDelta, captureTransformSnapshot } from '../../src/session_edit/core/transform_snapshot.ts'
import { attributesOf, recordOf } from './decoded_records.ts'
import { blockOf, dot, editedLayers, joinedCurve, polysurface, text } from './edited_model.ts'
import { labelSurface } from './label_surface.ts'
import { createWholeApp } from './whole_app.ts'

interface Step {
  readonly name: string
  readonly run: () => unknown
}

type Steps = Readonly<Record<string, () => unknown>>

/** Always the same numbers from 0 to 1 for the same start. */
function numbersFrom(start: number): () => number {
  let state = start
  return () => {
    state = (state * 1103515245 + 12345) % 2 ** 31
    return state / 2 ** 31
  }
}

function solid(): Mesh {
  const mesh = new Mesh(new BoxGeometry(2, 1, 3), new MeshStandardMaterial())
  mesh.userData = { objectType: 'Extrusion', attributes: { id: 'solid', layerIndex: 1 } }
  return mesh
}

/** A text that lies in its plane, or a dimension: both as the loader makes them. */
function drawing(kind: 'Text' | 'DimLinear'): Object3D {
  const annotation = {
    kind,
    text: '缝宽',
    plane: { origin: [0, 0, 0], xAxis: [1, 0, 0], yAxis: [0, 1, 0], zAxis: [0, 0, 1] },
    textPoint: [1, 0, 0],
    textDirection: null,
    displayLines: kind === 'Text' ? [] : [{ from: [0, 0, 0], to: [2, 0, 0] }],
    style: {
      textHeight: 0.5,
      textGap: 0.1,
      dimensionScale: 1,
      textLayout: {
        location: 0,
        orientation: 0,
        angleStyle: 1,
        verticalAlignment: 3,
        horizontalAlignment: 0,
      },
    },
  } as unknown as AnnotationRecord
  const record = recordOf('Annotation', annotation, attributesOf(kind))
  return buildAnnotation(record as never, new LabelMaker(labelSurface))
}

function someObjects(): Object3D[] {
  const objects = [
    polysurface(2),
    polysurface(3),
    joinedCurve(3),
    joinedCurve(2),
    blockOf(polysurface(1), joinedCurve(2)),
    text('A', 3),
    dot('B'),
    solid(),
    drawing('Text'),
    drawing('DimLinear'),
  ]
  for (const [number, object] of objects.entries())
    object.position.set(4 * (number % 3), 3 * (number >> 1), 0)
  return objects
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
  const among = <T>(list: readonly T[]) => list[Math.floor(next() * list.length)]!
  const { app, toasts, openModel } = createWholeApp(drawFrame)
  const { ui, session, shell, loading, display, navigation, selection, edit } = app
  shell.askUser = async () => true

  const layers = [0, 1, 2]
  const shown = () => session.loading.renderableObjects.filter(loading.isVisibleInModel)
  const free = () => shown().filter((object) => !loading.isEffectivelyLocked(object))

  function select() {
    const objects = free()
    if (objects.length === 0) return
    const chosen = [...new Set([among(objects), among(objects)])]
    selection.selectItems(chosen.map((object) => selection.resolveSelectionItem(object)))
  }

  /** While a finger drags. It is lifted before anything else is done. */
  let endDrag: (() => void) | null = null
  const liftFinger = () => endDrag?.()
  function drag() {
    const before = captureTransformSnapshot(edit.transformableRoots())
    if (!before.ok) return
    const pivot = new Matrix4()
    if (next() < 0.3) pivot.makeRotationZ(next() / 4)
    for (const way of [next(), 1 + next()]) {
      applyPivotDelta(before, new Matrix4(), pivot.setPosition(way, 0, 0))
      display.scheduleSectionCapRebuild()
      display.objectsDragged(before.roots, pivot)
      shell.runFrame(performance.now())
    }
    endDrag = () => {
      endDrag = null
      edit.refreshAfterTransform(before.roots)
      edit.recordTransformEdit('移动', before)
    }
  }

  function scale() {
    const before = captureTransformSnapshot(edit.transformableRoots())
    if (!applyPivotDelta(before, new Matrix4(), new Matrix4().makeScale(1, 0.5 + next(), 1)).ok) return
    edit.refreshAfterTransform(before.roots)
    edit.recordTransformEdit('缩放', before)
  }

  function copy() {
    const to = new Vector3(next(), 1 + next(), 0)
    edit.startPointToPointTransform('copy')
    for (const point of [new Vector3(), to]) {
      selection.pickToolPoint = () => ({ point, snapped: false })
      edit.handlePointToPointTap(tap)
    }
  }

  function cut() {
    const curve = among(free().filter((object) => kindFlags(object).isLine && loading.isCurveObject(object)))
    if (!curve) return
    const [from, to] = readLineWorldPoints(curve as Line) as [Vector3, Vector3]
    const point = from.clone().lerp(to, 0.3 + next() / 2)
    selection.curveHitAt = () => ({ object: curve, point, distance: 1 })
    edit.startTrimSplit('split')
    edit.handleTrimSplitTap(tap)
    edit.finishTrimSplit()
  }

  function draw() {
    const point = new Vector3(next(), next(), 0)
    selection.pickToolPoint = () => ({ point, snapped: false })
    edit.startCurveDrawing('add-point')
    edit.handleCurveDrawingTap(tap)
    edit.finishCurveDrawing()
  }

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
    const { id, text: beforeText } = among(edit.listTextRecords()) ?? {}
    if (id && beforeText) edit.replaceTexts([{ id, beforeText, afterText: among(['A', 'B', '标高']) }])
  }

  function assignLayer() {
    session.loading.layerActionSheetIndex = among(layers)
    edit.assignSelectionToLayer(next() < 0.4)
  }

  function editLayer(action: 'rename' | 'delete') {
    const index = among(layers)
    const { deletedLayerIndices: deleted } = session.edit
    if (deleted.has(index) || (action === 'delete' && deleted.size > 1)) return
    Object.assign(session.loading, { layerActionSheetIndex: index, layerEditAction: action })
    ui.layerEditName.value = among(['steel', 'x', 'y'])
    loading.applyLayerEdit()
  }

  function switchLayer() {
    session.loading.layerVisibilityOverrides.set(among(layers), next() < 0.7)
    loading.renderLayerPanel()
    loading.deselectHidden()
  }

  function lockLayer() {
    session.loading.layerLockOverrides.set(among(layers), next() < 0.3)
    refreshAfterLockChange(app)
    loading.renderLayerPanel()
  }

  function colorLayer() {
    const layer = among(layers)
    session.loading.layerSessionColors.set(layer, among(['#00ff00', '#ff00ff', '#000000']))
    display.scheduleLayerDisplayRefresh(layer)
  }

  function isolateLayer() {
    session.loading.layerActionSheetIndex = among(layers)
    if (next() < 0.6) loading.isolateLayerSubtree()
    else loading.setAllLayersVisible(true)
  }

  function cutModel() {
    const state = { enabled: next() < 0.6, flipped: next() < 0.5 }
    const quaternion: [number, number, number, number] = [0, Math.SQRT1_2, 0, Math.SQRT1_2]
    display.restoreSectionPlane({ created: true, state, position: [1, 1, 0], quaternion, scale: [9, 9, 1] })
  }

  function changeMode() {
    const mode = among(['shaded', 'rendered', 'transparent', 'wireframe'] as const)
    if (session.navigation.quadViewActive) navigation.setQuadDisplayMode(mode, [among(VIEW_KEYS)])
    else shell.changeSettings({ displayMode: mode })
  }

  const edits: Steps = {
    drag,
    scale,
    copy,
    cut,
    draw,
    changeProperties,
    changeTexts,
    assignLayer,
    offset: () => edit.offsetSelectedCurves(0.5),
    rebuild: () => edit.rebuildSelectedGeometry(4),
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
    colorLayer,
    isolateLayer,
    cutModel,
    isolate: () => loading.setIsolationMode(among(['hide', 'ghost', 'normal'])),
    hide: loading.hideCurrentComponent,
    restoreAll: loading.restoreAllObjects,
    lock: loading.toggleSelectionLock,
    clearLocks: loading.clearManualLocks,
    changeMode,
    fourViews: () => navigation.setQuadViewEnabled(next() < 0.5),
    showEdges: () => shell.changeSettings({ modelEdgesEnabled: next() < 0.7 }),
    showCurves: () => shell.changeSettings({ curveObjectsEnabled: next() < 0.8 }),
  }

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
    vi.runAllTimers()
    for (const _ of ['on the move', 'at rest']) {
      vi.advanceTimersByTime(500)
      shell.runFrame(performance.now())
    }
  }
  function open() {
    openModel(editedLayers, ...someObjects())
    // With room for what is moved: texts out of view are left out at some later time.
    navigation.frameViewPreset('top', session.navigation.modelBounds.clone().expandByScalar(10))
    rest()
  }

  open()
  if (next() < 0.3) navigation.setQuadViewEnabled(true)
  // What was done to a model that was open before must leave nothing behind.
  if (next() < 0.3) {
    for (let count = 0; count < 10; count++) await nextStep().run()
    liftFinger()
    open()
  }
  return {
    app,
    toasts,
    nextStep,
    isDragging: () => endDrag !== null,
    liftFinger,
    rest,
    shown,
  }
}

const tap = { clientX: 0, clientY: 0, pointerId: 1 }
