import type { App } from '../app.ts'

/** What goes along with every change of the set of objects: before it, the model's own look; after it, all that is kept. */
export function createStructureRefresh({ session, shell, loading, display, navigation, field }: App) {
  /** The index takes what an object wears for its own: highlight and section must be gone by then. */
  function beginStructureEdit() {
    display.restoreBaseMaterials()
    display.disposeModelEdges()
  }

  function rebuildAfterStructureEdit() {
    shell.runRecordBuildPass()
    shell.runDisplayModePass()
    navigation.updateSceneBounds()
    field.scheduleSearchIndexBuild()
    shell.runVisibilityPass()
    display.setModelEdgesEnabled(session.shell.displaySettings.modelEdgesEnabled)
    loading.scheduleAnnotationLodUpdate(true)
    field.scheduleMarkupRedraw()
  }

  return { beginStructureEdit, rebuildAfterStructureEdit }
}

export type StructureRefresh = ReturnType<typeof createStructureRefresh>
