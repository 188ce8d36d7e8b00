/*
 * Runs work over the open model inside an ancestor cache that lives in the shell state while the
 * work lasts. The record, display mode, material, visibility and clip range passes enter through
 * one wrapper, so a pass begun inside another on the same model shares its cache; the quad and
 * annotation passes and the thumbnail call straight through. The display mode pass also leaves a
 * record of what it built, by which the next one decides whether it may rebuild less.
 */
import { finish } from '../base/interaction/steps.ts'
import { createRenderPassCache } from '../base/model/ancestor_cache.ts'
import { dataOf, isPlainMesh } from '../base/model/object_data.ts'
import type { App } from './app.ts'
import type { ShellServices } from './services.ts'

/**
 * The one way into every pass over the whole model. An entry point opens a cache in which the ancestors of an object are
 * looked up only once.
 */
export function createRenderPasses({ session, loading, display, navigation, selection }: App) {
  const state = session.shell

  const withPassCache: ShellServices['withPassCache'] = (pass) => {
    const outer = state.renderPassCache
    const model = session.loading.currentModel
    // A new cache is made only when the outer one belongs to another model or there is none.
    // Without an open model the state holds null during the pass.
    if (outer?.model !== model) state.renderPassCache = model && createRenderPassCache(model)
    try {
      return pass()
    } finally {
      // Also after a throw, so that no cache outlives the outermost pass.
      state.renderPassCache = outer
    }
  }

  // The cache is opened anew for each step and closed before the yield: whatever runs between two
  // steps may change the model, and ancestors looked up earlier could be wrong by then.
  const withPassCacheInSteps: ShellServices['withPassCacheInSteps'] = function* (passes) {
    for (;;) {
      const step = withPassCache(() => passes.next())
      if (step.done) return step.value
      yield
    }
  }

  const runRecordBuildPass: ShellServices['runRecordBuildPass'] = (changed) => {
    display.forgetObjectList()
    return withPassCache(() => loading.reindexObjects(changed))
  }

  const runDisplayModePass: ShellServices['runDisplayModePass'] = (options) => {
    // The generator opens no cache itself. Here one spans the whole run; whoever takes it in steps
    // needs `withPassCacheInSteps` around it.
    withPassCache(() => finish(displayModePassInSteps(options)))
  }

  /**
   * When nothing but the display mode changed since the last rebuild, lines, points and texts that have their material
   * already keep it. Layers may have got another colour since.
   */
  function* displayModePassInSteps(options?: { refreshHighlights?: boolean }): Generator<void, void> {
    const { currentModel: model } = session.loading
    const renderables = session.display.objectsOfPass ?? session.loading.renderableObjects
    const { displayMode: mode, ...others } = state.displaySettings
    // Every setting except the mode counts: even another background colour changes the signature
    // and leads to a full rebuild. So does a second call with the same mode.
    const signature = JSON.stringify([others, ...session.loading.layerSessionColors])
    const last = state.displayModeSwitchRecord
    const onlyModeChanged =
      last !== null &&
      last.model === model &&
      last.renderables === renderables &&
      last.count === renderables.length &&
      last.signature === signature &&
      last.mode !== mode &&
      isWholeModelPlain()
    // A rebuild that fails half-way must not be built upon.
    state.displayModeSwitchRecord = null
    if (onlyModeChanged) {
      const affected = renderables.filter(
        (object) => isPlainMesh(object) || !dataOf(object).tavikBaseMaterial,
      )
      // The restriction holds for a plain callback, from which nothing can yield, so this shorter
      // rebuild runs in one go even when the caller asked for steps.
      display.restrictMaterialPass(affected, () => finish(display.rebuildDisplayMaterialsInSteps(options)))
    } else {
      yield* display.rebuildDisplayMaterialsInSteps(options)
    }
    // Reached only when the rebuild ran to its end. After a throw or an abandoned run the record
    // stays null, and the next pass rebuilds everything.
    state.displayModeSwitchRecord = { model, renderables, count: renderables.length, signature, mode }
  }

  /** Nothing is isolated or cut, and one view shows it. */
  function isWholeModelPlain(): boolean {
    return (
      session.loading.isolationMode === 'normal' &&
      !session.navigation.quadViewActive &&
      !session.display.sectionPlaneSelected &&
      !display.isModelCut()
    )
  }

  function runMaterialPass() {
    withPassCache(() => display.fastHighlightPass())
  }

  const runVisibilityPass: ShellServices['runVisibilityPass'] = (changed) => {
    withPassCache(() => display.fastVisibilityPass(changed))
  }

  function runClipRangePass() {
    withPassCache(() => navigation.updateCameraClipRange())
  }

  const runQuadDisplayModePass: ShellServices['runQuadDisplayModePass'] = (mode, camera, options) => {
    display.renderInDisplayMode(mode, camera, options)
  }

  function captureViewSessionThumbnailSafely(): string {
    try {
      selection.endPointingOut()
      // With four views no main frame is drawn before the capture.
      if (!session.navigation.quadViewActive)
        display.renderMainFrame(session.navigation.activeCamera, display.isDynamicBoundsActive())
      return navigation.captureViewSessionThumbnail()
    } catch (error) {
      console.warn('The snapshot has no picture', error)
      // The caller gets an empty string for a failed picture, never an exception.
      return ''
    } finally {
      display.requestRedraw()
    }
  }

  // Unlike the pass cache, this one is fresh on every call, even a nested one; the outer one
  // returns afterwards.
  function withSelectAllCache<T>(gather: () => T): T {
    const outer = state.selectAllCache
    const model = session.loading.currentModel
    state.selectAllCache = model && { model, values: new WeakMap(), items: new WeakMap() }
    try {
      return withPassCache(gather)
    } finally {
      state.selectAllCache = outer
    }
  }

  return {
    withPassCache,
    withPassCacheInSteps,
    runRecordBuildPass,
    runDisplayModePass,
    displayModePassInSteps,
    runMaterialPass,
    runVisibilityPass,
    runClipRangePass,
    runQuadDisplayModePass,
    runAnnotationLabelPass: () => display.updateAnnotationDisplay(),
    runAnnotationScalePass: () => loading.updateAnnotationLabelLod(),
    captureViewSessionThumbnailSafely,
    withSelectAllCache,
  }
}
