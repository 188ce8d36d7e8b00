/*
 * Puts a cache for the current model into the session state while a callback or one generator step
 * runs, then puts the former value back, even when the work throws. The select-all variant wraps
 * its own cache around such a pass.
 */
import { createRenderPassCache } from '../base/model/ancestor_cache.ts'
import type { App, Module } from './app.ts'
import type { OpenModelServices } from './services.ts'

/** For a pass over many objects: what is looked up around them is looked up only once. */
export function createPassCache({ session }: App) {
  const state = session.opened

  const withPassCache: OpenModelServices['withPassCache'] = (pass) => {
    const outer = state.renderPassCache
    const model = state.currentModel
    // A nested pass on the same model goes on with the outer cache.
    if (outer?.model !== model) state.renderPassCache = model && createRenderPassCache(model)
    try {
      return pass()
    } finally {
      state.renderPassCache = outer
    }
  }

  const withPassCacheInSteps: OpenModelServices['withPassCacheInSteps'] = function* (passes) {
    for (;;) {
      // The former cache is back before each pause, so what runs meanwhile doesn't see this step's
      // answers.
      const step = withPassCache(() => passes.next())
      if (step.done) return step.value
      yield
    }
  }

  function withSelectAllCache<T>(gather: () => T): T {
    const outer = state.selectAllCache
    const model = state.currentModel
    state.selectAllCache = model && { model, values: new WeakMap(), items: new WeakMap() }
    try {
      return withPassCache(gather)
    } finally {
      state.selectAllCache = outer
    }
  }

  return { withPassCache, withPassCacheInSteps, withSelectAllCache } satisfies Module
}
