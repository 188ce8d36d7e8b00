import { Box3, type BufferAttribute, type Line, Matrix4, type Mesh, type Object3D, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import {
  blockOf,
  dot,
  joinedCurve,
  openEditedModel,
  polysurface,
  text,
} from '../../tests/support/edited_model.ts'
import { drawnVertices, readLineWorldPoints } from '../base/model/drawn_geometry.ts'
import { isReplaced } from '../base/model/object_data.ts'
import { kindFlags } from '../base/model/object_kinds.ts'
import { computePreciseWorldBox } from '../base/model/precise_bounds.ts'
import { findLabelSprite } from './core/label_target.ts'
import { applyPivotDelta, captureTransformSnapshot } from './core/transform_snapshot.ts'

/** More of them find rarer faults: ANY_EDITS=2000. */
const sessions = Number(process.env['ANY_EDITS'] ?? 30)
const stepsOfSession = 60

/** The edits that change how the model is put together, and nothing of what one sees. */
const keepingExtent = new Set(['explode', 'join', 'group', 'dissolve', 'reverse', 'cut'])

/** Always the same numbers from 0 to 1 for the same start. */
function numbersFrom(start: number): () => number {
  let state = start
  return () => {
    state = (state * 1103515245 + 12345) % 2 ** 31
    return state / 2 ** 31
  }
}

function openAnyModel(next: () => number) {
  const among = <T>(list: readonly T[]) => list[Math.floor(next() * list.length)]!
  const objects = [
    polysurface(2),
    polysurface(3),
    joinedCurve(3),
    joinedCurve(2),
    blockOf(polysurface(1), joinedCurve(2)),
    text('A', 3),
    dot('B'),
  ]
  const opened = openEditedModel(...objects)
  const { app, select } = opened
  const { ui, session, shell, loading, selection, edit } = app
  const { surfaceExplosions, curveExplosions, deletedLayerIndices } = session.edit
  app.measure.millimetersPerModelUnit = () => 1
  shell.askUser = async () => true
  const anyLayer = () => among([0, 1, 2])
  const seen = () => opened.shown().filter((object) => !loading.isEffectivelyLocked(object))

  /** What an edit can change about an object, apart from whether it is shown and locked: that changes without history, too. */
  function lookOf(object: Object3D): string {
    const nodes = [object, object.parent!].map(({ userData }) => userData)
    const records = nodes.map(({ attributes, tavikObjectColorOverride: color }) => [
      attributes?.layerIndex,
      attributes?.name,
      color,
    ])
    const label = findLabelSprite(object)?.userData['tavikLabelRecipe']
    const position = (object as Mesh).geometry?.getAttribute('position') as BufferAttribute | undefined
    const direction =
      position &&
      drawnVertices((object as Mesh).geometry)
        .slice(0, 2)
        .map((vertex) => new Vector3().fromBufferAttribute(position, vertex).toArray())
    const place = object.matrixWorld.elements.slice(0, 15).map((element) => Math.round(element * 1e6) / 1e6)
    const written = [
      label?.rawText,
      label?.options.worldHeight ?? label?.options.pixelHeight,
      label?.drawColor,
    ]
    const isSized = kindFlags(object).isSprite === true
    return JSON.stringify([object.id, isSized ? place.slice(12) : place, direction, records, written])
  }

  const present = () =>
    session.loading.renderableObjects.filter(
      (object) => selection.isAttachedToModel(object) && !isReplaced(object),
    )
  const look = () => {
    opened.model.updateMatrixWorld(true)
    return present().map(lookOf).sort().join('\n')
  }
  const switches = () => {
    const { hiddenObjects, objectLockOverrides } = session.loading
    return present()
      .map((object) => `${object.id} ${hiddenObjects.has(object)} ${objectLockOverrides.get(object)}`)
      .sort()
      .join('\n')
  }

  const move = () => {
    const before = captureTransformSnapshot(edit.transformableRoots())
    if (!before.ok) return
    applyPivotDelta(before, new Matrix4(), new Matrix4().makeTranslation(1 + next(), 0, 0))
    edit.recordTransformEdit('移动', before)
  }
  const changeProperties = () => {
    ui.objectPropertiesName.value = among(['', 'x', 'y'])
    ui.objectPropertiesLayer.value = String(anyLayer())
    ui.objectPropertiesColorSource.value = among(['layer', 'object'])
    ui.objectPropertiesColor.value = among(['#112233', '#445566'])
    ui.objectPropertiesVisible.checked = next() < 0.8
    ui.objectPropertiesLocked.checked = next() < 0.1
    ui.objectPropertiesUserStrings.value = ''
    edit.submitObjectProperties({ preventDefault() {} } as Event)
  }
  const changeTexts = () => {
    ui.batchAnnotationColor.value = among(['#112233', '#445566'])
    ui.batchAnnotationSize.value = among(['', '20', '30'])
    edit.commitBatchAnnotationStyle()
  }
  const cutCurves = new Set<number>()
  const cut = () => {
    const curve = among(seen().filter((object) => kindFlags(object).isLine && loading.isCurveObject(object)))
    if (!curve) return
    const points = readLineWorldPoints(curve as Line)
    const at = points[0]!.clone().lerp(points[1]!, 0.3 + next() / 2)
    selection.curveHitAt = () => ({ object: curve, point: at, distance: 1 })
    cutCurves.add(curve.id)
    edit.startTrimSplit('split')
    edit.handleTrimSplitTap({ clientX: 0, clientY: 0, pointerId: 1 })
    edit.finishTrimSplit()
  }
  const draw = () => {
    selection.pickToolPoint = () => ({ point: new Vector3(next(), next(), 0), snapped: false })
    edit.startCurveDrawing('add-point')
    edit.handleCurveDrawingTap({ clientX: 0, clientY: 0, pointerId: 1 })
    edit.finishCurveDrawing()
  }
  const deleteLayer = () => {
    const index = anyLayer()
    if (deletedLayerIndices.size > 1 || deletedLayerIndices.has(index)) return
    session.loading.layerActionSheetIndex = index
    session.loading.layerEditAction = 'delete'
    loading.applyLayerEdit()
  }
  const showAllLayers = () => {
    session.loading.isolatedLayerIndices = null
    for (const index of [0, 1, 2]) session.loading.layerVisibilityOverrides.set(index, true)
    loading.renderLayerPanel()
  }
  const isolateLayer = () => {
    session.loading.layerActionSheetIndex = anyLayer()
    if (next() < 0.6) loading.isolateLayerSubtree()
    else showAllLayers()
  }
  const switchLayer = () => {
    session.loading.layerVisibilityOverrides.set(anyLayer(), next() < 0.7)
    loading.renderLayerPanel()
    // As the layer panel does.
    if (![...session.selection.selectedMembers].every(loading.isVisibleInModel)) selection.clearSelection()
  }
  const assign = () => {
    session.loading.layerActionSheetIndex = anyLayer()
    edit.assignSelectionToLayer(next() < 0.4)
  }
  const selectAny = () => {
    const shown = seen()
    if (shown.length > 0) select(...new Set([among(shown), among(shown)]))
  }

  const edits: Readonly<Record<string, () => unknown>> = {
    move,
    assign,
    changeProperties,
    changeTexts,
    cut,
    draw,
    reset: edit.resetSessionAdjustments,
    explode: edit.explodeSelection,
    join: edit.joinSelection,
    group: edit.groupSelectionTemporarily,
    dissolve: edit.dissolveSelectedGroup,
    reverse: edit.reverseSelectionDirection,
    delete: edit.deleteSelectionForSession,
    restoreDeleted: edit.restoreSessionDeletedObjects,
  }
  const views: Readonly<Record<string, () => unknown>> = {
    deleteLayer,
    isolateLayer,
    switchLayer,
    restoreAll: loading.restoreAllObjects,
    isolate: () => loading.setIsolationMode(among(['hide', 'normal'])),
    hide: loading.hideCurrentComponent,
    lock: loading.toggleSelectionLock,
    clearLocks: loading.clearManualLocks,
  }

  /** Back to one whole, lit and unlocked model, as far as that is no matter of the undo history. */
  function showEverything() {
    loading.restoreAllObjects()
    showAllLayers()
  }
  function joinEverything() {
    surfaceExplosions!.restoreAll()
    curveExplosions!.restoreAll()
    shell.runRecordBuildPass()
    shell.runVisibilityPass()
  }
  /** What the model index says, places aside. */
  const indexed = () => {
    const { renderableObjects, objectRecords, annotationLabelRecords, logicalAnnotations } = session.loading
    return [
      ...renderableObjects.map(({ id }) => `drawn ${id}`),
      ...objectRecords.map(({ object, name, layerName, type, corpus }) =>
        ['record', object.id, name, layerName, type, corpus].join(' '),
      ),
      ...annotationLabelRecords.map((record) => `text ${record.object.id} ${record.text}`),
      ...logicalAnnotations.map(
        ({ root, members }) => `annotation ${root.id} ${members.map(({ id }) => id)}`,
      ),
    ]
      .sort()
      .join('\n')
  }
  /** What only a look at the whole model finds. */
  function missedByIndex(): string[] {
    selection.clearSelection()
    app.display.restoreBaseMaterials()
    const known = indexed()
    shell.runRecordBuildPass()
    return difference(known, indexed())
  }
  /** The room that everything shown takes up, texts aside. */
  const extent = () => {
    const drawn = opened.shown().filter((object) => !loading.isAnnotationObject(object))
    const box = drawn.reduce((sum, object) => sum.union(computePreciseWorldBox(object)), new Box3())
    return [...box.min, ...box.max].map((value) => Math.round(value * 1000)).join()
  }
  const selectsUnseen = () =>
    selection
      .currentSelectionItems()
      .some(({ roots }) => !roots.flatMap(loading.collectDrawableObjects).some(loading.isVisibleInModel))
  return {
    ...opened,
    among,
    edits,
    views,
    selectAny,
    look,
    switches,
    showEverything,
    joinEverything,
    missedByIndex,
    selectsUnseen,
    cutCurves,
    extent,
  }
}

function difference(expected: string, given: string): string[] {
  const [one, other] = [expected.split('\n'), given.split('\n')]
  const missing = one.filter((line) => !other.includes(line)).map((line) => `- ${line}`)
  return [...missing, ...other.filter((line) => !one.includes(line)).map((line) => `+ ${line}`)]
}

/** Does edits in any order, as somebody who tries things out; the first thing that is not as it should be. */
async function tryThingsOut(start: number): Promise<string> {
  const next = numbersFrom(start)
  const opened = openAnyModel(next)
  const { app, among, edits, views, selectAny, look, switches, selectsUnseen, cutCurves, extent, toasts } =
    opened
  const { edit } = app
  const asInFile = look()
  const done: string[] = []
  const fault = (what: string, lines: readonly string[] = toasts().slice(-3)) =>
    [`${start}: ${what} after ${done.join(' ')}`, ...lines].join('\n')

  for (let count = 0; count < stepsOfSession; count++) {
    const choice = next()
    if (choice < 0.35) {
      selectAny()
      continue
    }
    if (choice < 0.6) {
      const before = `${look()}\n${switches()}`
      const direction = among(['undo', 'undo', 'redo'] as const)
      done.push(direction)
      const isDone = edit.runHistoryStep(direction)
      const changed = difference(before, `${look()}\n${switches()}`)
      if (isDone && changed.length === 0) return fault('told of a change that was none')
      if (!isDone && changed.length > 0) return fault('changed without a word', changed)
    } else {
      const kind = choice < 0.87 ? edits : views
      const name = among(Object.keys(kind))
      done.push(name)
      const before = keepingExtent.has(name) ? extent() : ''
      await kind[name]!()
      if (before && extent() !== before) return fault('something vanished', [before, extent()])
    }
    if (selectsUnseen()) return fault('something unseen is selected')
  }

  const missed = opened.missedByIndex()
  if (missed.length > 0) return fault('the index does not know what changed', missed)
  opened.showEverything()
  const redoAll = () => {
    while (edit.runHistoryStep('redo'));
  }
  const undoAll = () => {
    while (edit.runHistoryStep('undo'));
  }
  redoAll()
  const last = look()
  undoAll()
  redoAll()
  // "Restore all" shows a curve again that was cut, beside its pieces. Redoing the cut hides it.
  const isCut = (line: string) => cutCurves.has(Number(line.slice(1, line.indexOf(','))))
  const changed = difference(last, look()).filter((line) => !isCut(line.slice(2)))
  if (changed.length > 0) return fault('redo does not bring the last state back', changed)
  undoAll()
  opened.joinEverything()
  if (look() === asInFile) return ''
  return fault('undo does not bring back what is in the file', difference(asInFile, look()))
}

test('whatever was done can be undone to the last edit, and redone', async () => {
  vi.stubGlobal('requestAnimationFrame', () => 0)
  const faults: string[] = []
  for (let start = 1; start <= sessions; start++) faults.push(await tryThingsOut(start))
  vi.unstubAllGlobals()
  expect(faults.filter(Boolean)).toEqual([])
}, 600_000)
