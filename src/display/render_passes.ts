import { finish } from '../base/interaction/steps.ts'
import { dataOf, isPlainMesh } from '../base/model/object_data.ts'
import type { App, Module } from './app.ts'
import type { DisplayServices } from './services.ts'

/** The one way into every pass over the whole model. */
export function createRenderPasses({ session, opened, display }: App) {
  const state = session.display

  const runRecordBuildPass: DisplayServices['runRecordBuildPass'] = (changed) => {
    display.forgetObjectList()
    return opened.withPassCache(() => opened.reindexObjects(changed))
  }

  const runDisplayModePass: DisplayServices['runDisplayModePass'] = (options) => {
    opened.withPassCache(() => finish(displayModePassInSteps(options)))
  }

  /**
   * When nothing but the display mode changed since the last rebuild, lines, points and texts that have their material
   * already keep it. Layers may have got another colour since.
   */
  function* displayModePassInSteps(options?: { refreshHighlights?: boolean }): Generator<void, void> {
    const { currentModel: model } = session.opened
    const renderables = session.display.objectsOfPass ?? session.opened.renderableObjects
    const { displayMode: mode, ...others } = session.shell.displaySettings
    const signature = JSON.stringify([others, ...session.opened.layerSessionColors])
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
      display.restrictMaterialPass(affected, () => finish(display.rebuildDisplayMaterialsInSteps(options)))
    } else {
      yield* display.rebuildDisplayMaterialsInSteps(options)
    }
    state.displayModeSwitchRecord = { model, renderables, count: renderables.length, signature, mode }
  }

  /** Nothing is isolated or cut, and one view shows it. */
  function isWholeModelPlain(): boolean {
    return (
      session.opened.isolationMode === 'normal' &&
      !session.views.quadViewActive &&
      !session.display.sectionPlaneSelected &&
      !display.isModelCut()
    )
  }

  function runMaterialPass() {
    opened.withPassCache(() => display.fastHighlightPass())
  }

  const runVisibilityPass: DisplayServices['runVisibilityPass'] = (changed) => {
    opened.withPassCache(() => display.fastVisibilityPass(changed))
  }

  const runQuadDisplayModePass: DisplayServices['runQuadDisplayModePass'] = (mode, camera, options) => {
    display.renderInDisplayMode(mode, camera, options)
  }

  return {
    runRecordBuildPass,
    runDisplayModePass,
    displayModePassInSteps,
    runMaterialPass,
    runVisibilityPass,
    runQuadDisplayModePass,
    runAnnotationLabelPass: () => display.updateAnnotationDisplay(),
    runAnnotationScalePass: () => display.updateAnnotationLabelLod(),
  } satisfies Module
}
