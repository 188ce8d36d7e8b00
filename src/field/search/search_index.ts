import { Box3, type Object3D } from 'three'
import { runWhenIdle } from '../../base/interaction/idle_work.ts'
import type { FieldComponentRecord } from '../../base/model/component_record.ts'
import { isReplaced } from '../../base/model/object_data.ts'
import { forRecurringTexts } from '../../base/model/recurring_texts.ts'
import type { AnnotationLabelRecord } from '../../open_model/records.ts'
import type { App, Module } from '../app.ts'
import { type LooseLabel, nearShare, numberOfLabel } from './board_labels.ts'
import { indexComponents } from './component_index.ts'
import type { IndexRules } from './component_parts.ts'

/** The parts of a panel share it. */
const lowerCaseOf = forRecurringTexts((text) => text.toLowerCase())

/**
 * Keeps the panel-number index of the open model: built anew whenever names, layers, texts or objects change. `onBuiltLater` is told
 * when it stands at last, where nobody could wait for it.
 */
export function createSearchIndex(
  { session, display, opened, layerTools, selection, edit }: App,
  onBuiltLater: () => void = () => {},
) {
  const state = session.field
  const diagonals = new WeakMap<Object3D, number>()
  /** Stops the build that is still to come or half done. */
  let stopBuild: (() => void) | null = null

  const rules: IndexRules = {
    // What is deleted may come back: whoever searches leaves it out.
    isIndexed: (object) => !isReplaced(object),
    isComponentBlock: (block) => opened.isComponentBlock(block),
    wholeOf: (part) => edit.wholeOf(part),
    layerPathOf: (layerIndex) => opened.layerDisplayName(layerIndex),
    isLayerShown: (layerIndex) => opened.isLayerVisible(layerIndex),
    isFileVisible: (object) => opened.isFileVisible(object),
  }

  /** As it was in the file: a panel that is moved away must not let texts name what stands farther from them. */
  function diagonalOf(model: Object3D): number {
    const { min, max } = session.display.modelBounds
    const diagonal = diagonals.get(model) ?? min.distanceTo(max)
    diagonals.set(model, diagonal)
    return diagonal
  }

  function scheduleSearchIndexBuild() {
    state.fieldSearchIndex = null
    opened.forgetComponents()
    state.searchIndexNoticeShown = false
    buildAnew()
  }

  /** Until the new index stands, a former one goes on naming the components. */
  function buildAnew() {
    cancelSearchIndexBuild()
    const model = session.opened.currentModel
    if (!model) return
    const build = buildIndex(model)
    // A tap asks the index what belongs together, so it must stand at once wherever that is quick enough.
    if (session.opened.modelPerformancePolicy.deferSearchIndex) stopBuild = runWhenIdle(buildLater(build))
    else while (!build.next().done);
  }

  function* buildLater(build: Generator<void, void>): Generator<void, void> {
    yield* build
    selection.refreshSelectedComponent()
    // Which text names the selected panel is known only now: that one comes before the others.
    display.scheduleAnnotationLodUpdate(true)
    onBuiltLater()
  }

  /** Those on panels that were moved stay theirs: only texts that were moved, and loose ones beside them, have to look for a panel. */
  function renumberMoved(roots: readonly Object3D[]) {
    const { annotationLabelRecords, fieldRecordByObject } = session.opened
    if (annotationLabelRecords.length === 0) return
    // It may have looked at them already.
    if (stopBuild) return buildAnew()
    const moved = new Set<Object3D>()
    const components = new Set<FieldComponentRecord>()
    const reach = new Box3()
    for (const root of roots)
      root.traverse((object) => {
        moved.add(object)
        const record = opened.objectRecordOf(object)
        if (record) reach.union(record.box)
        const component = fieldRecordByObject.get(object)
        if (component) components.add(component)
      })
    reach.expandByScalar(nearShare * diagonalOf(session.opened.currentModel!))
    const isMoved = ({ object, text }: AnnotationLabelRecord) =>
      moved.has(object) && numberOfLabel({ text, layerPath: opened.objectLayerPath(object) }) !== ''
    const isBeside = ({ point, component }: LooseLabel) =>
      reach.containsPoint(point) || (component !== undefined && components.has(component))
    const isOutdated =
      state.fieldSearchIndex?.looseLabels.some(isBeside) || annotationLabelRecords.some(isMoved)
    if (!isOutdated) return
    buildAnew()
    if (!stopBuild) selection.refreshSelectedComponent()
  }

  function cancelSearchIndexBuild() {
    stopBuild?.()
    stopBuild = null
  }

  function* buildIndex(model: Object3D): Generator<void, void> {
    try {
      const index = yield* indexComponents(model, diagonalOf(model), rules)
      const recordByObject = new WeakMap<Object3D, FieldComponentRecord>()
      const componentByLabel = new WeakMap<Object3D, FieldComponentRecord>()
      for (const record of index.records) {
        yield
        for (const object of record.objects) recordByObject.set(object, record)
        // Edits select a block by itself, taps by one of its parts.
        const block = record.groupIds.length === 0 && opened.componentBlockOf(record.objects[0]!)
        if (block) recordByObject.set(block, record)
        for (const { owner } of record.labels) componentByLabel.set(owner, record)
      }
      // The filters find a panel by everything that is known of its component.
      for (const record of session.opened.objectRecords) {
        yield
        opened.noteComponentText(
          record.object,
          lowerCaseOf(recordByObject.get(record.object)?.searchText ?? ''),
        )
      }
      state.fieldSearchIndex = index
      opened.noteComponents(recordByObject, componentByLabel)
    } catch (error) {
      console.warn('现场构件索引建立失败，继续使用基础搜索。', error)
      state.fieldSearchIndex = null
    }
    stopBuild = null
    filterAnew()
  }

  function filterAnew() {
    if (session.opened.filterTerms.length === 0) return
    display.runVisibilityPass()
    layerTools.deselectHidden()
  }

  return {
    scheduleSearchIndexBuild,
    renumberMoved,
    cancelSearchIndexBuild,
    isIndexPending: () => stopBuild !== null,
  } satisfies Module
}
