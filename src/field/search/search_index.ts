import type { Object3D } from 'three'
import { runWhenIdle } from '../../base/interaction/idle_work.ts'
import { dataOf, isReplaced } from '../../base/model/object_data.ts'
import type { App } from '../app.ts'
import type { FieldComponentRecord } from '../records.ts'
import { indexComponents } from './component_index.ts'
import type { IndexRules } from './component_parts.ts'

/** Keeps the panel-number index of the open model: built anew whenever names, layers, texts or objects change. */
export function createSearchIndex({ session, loading }: App) {
  const state = session.field
  /** Stops the build that is still to come or half done. */
  let stopBuild: (() => void) | null = null

  const rules: IndexRules = {
    // What is deleted may come back: whoever searches leaves it out.
    isIndexed: (object) => !isReplaced(object),
    isComponentBlock: (block) => loading.isComponentBlock(block),
    sessionGroupOf(object) {
      const { tavikBrepExplosionId, tavikCurveExplosionId } = dataOf(object)
      if (tavikBrepExplosionId) return `brep-explosion:${tavikBrepExplosionId}`
      return tavikCurveExplosionId ? `curve-explosion:${tavikCurveExplosionId}` : ''
    },
    layerPathOf: (layerIndex) => loading.layerDisplayName(layerIndex),
  }

  function scheduleSearchIndexBuild() {
    cancelSearchIndexBuild()
    state.fieldSearchIndex = null
    state.fieldRecordByObject = new WeakMap()
    state.componentByLabel = new WeakMap()
    state.searchIndexNoticeShown = false
    const model = session.loading.currentModel
    if (!model) return
    const build = buildIndex(model)
    // A tap asks the index what belongs together, so it must stand at once wherever that is quick enough.
    if (session.loading.modelPerformancePolicy.deferSearchIndex) stopBuild = runWhenIdle(build)
    else while (!build.next().done);
  }

  function cancelSearchIndexBuild() {
    stopBuild?.()
    stopBuild = null
  }

  function* buildIndex(model: Object3D): Generator<void, void> {
    try {
      const { min, max } = session.navigation.modelBounds
      const records = yield* indexComponents(model, min.distanceTo(max), rules)
      const recordByObject = new WeakMap<Object3D, FieldComponentRecord>()
      const componentByLabel = new WeakMap<Object3D, FieldComponentRecord>()
      for (const record of records) {
        yield
        for (const object of record.objects) recordByObject.set(object, record)
        for (const { owner } of record.labels) componentByLabel.set(owner, record)
      }
      // The filters find a panel by everything that is known of its component.
      for (const record of session.loading.objectRecords) {
        yield
        loading.noteComponentText(
          record.object,
          recordByObject.get(record.object)?.searchText.toLowerCase() ?? '',
        )
      }
      state.fieldSearchIndex = { records }
      state.fieldRecordByObject = recordByObject
      state.componentByLabel = componentByLabel
    } catch (error) {
      console.warn('现场构件索引建立失败，继续使用基础搜索。', error)
      state.fieldSearchIndex = null
    }
    stopBuild = null
  }

  return {
    scheduleSearchIndexBuild,
    cancelSearchIndexBuild,
    isIndexPending: () => stopBuild !== null,
  }
}
