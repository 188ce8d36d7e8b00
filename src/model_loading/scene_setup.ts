/*
 * Puts a freshly parsed model into the session as a generator that pauses between its steps, and
 * answers with the facts for the status line. The old model is unloaded first; then the new one
 * enters the scene, is indexed, dressed, arranged by layers and framed, and only then counted and
 * announced. The steps pass little to each other directly: they meet in `session.loading`, where
 * one step leaves the lists and the policy that later ones read. A failure on the way unloads the
 * half-installed model and is thrown on.
 */
import type { Object3D, Points } from 'three'
import { disposeModelTree } from '../base/model/disposal.ts'
import { type ModelTables, tablesOf } from '../base/model/model_tables.ts'
import { dataOf } from '../base/model/object_data.ts'
import type { ObjectType } from '../base/model/object_types.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'
import {
  countLeftOut,
  countMissingObjects,
  type HiddenBy,
  type OpenedModelFacts,
  openedStatusLine,
} from './core/open_messages.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'
import type { ModelFileDescriptor, ViewDisplayModeTable } from './records.ts'

/** Picking trees of a large model leave the phone's memory to the model itself. */
const boundsTreeTriangles = { normal: 4_000_000, large: 2_000_000, extreme: 2_000_000 }

/**
 * Meshes stay out because they have a count of their own; only the count for hidden layers adds
 * them to these.
 */
const surfaceTypes: readonly (ObjectType | 'Unknown')[] = ['Brep', 'Extrusion', 'SubD']

/**
 * Replaces the shown model by a parsed one, in an order on which every part relies: the index needs the label proxies, the materials
 * need the index, edges and views need the materials and bounds. Between its steps the loading screen goes on; nothing is drawn, and
 * nobody else touches the model.
 */
export function createSceneSetup(app: App) {
  const { ui, session, shell, loading, display, navigation, selection, field } = app
  const state = session.loading

  // The caller has to run it to the end, since the facts come only as the return value. Each pass
  // cache is closed before the next `yield`, so no cached answer outlives a pause.
  function* installModel(
    model: Object3D,
    file: ModelFileDescriptor,
    viewDisplayModes: ViewDisplayModeTable,
    secondsSinceStart: () => number,
  ): Generator<void, OpenedModelFacts> {
    try {
      loading.unloadCurrentModel()
    } catch (error) {
      // The new model is not in the state yet, so no later unload would find it; it has to be
      // freed here.
      disposeModelTree(model)
      throw error
    }
    state.isInstalling = true
    try {
      enterModel(model, file, viewDisplayModes)
      yield
      const found = shell.withPassCache(() => indexModel(model, file))
      yield
      for (const step of [wearAppearance, arrangeLayers, frameModel]) {
        shell.withPassCache(step)
        yield
      }
      // Counted after the last step, because the layer switches are set up by `arrangeLayers`.
      const facts = { ...found, ...shell.withPassCache(countShown) }
      field.loadSiteIssues()
      showModelPage(file, facts, secondsSinceStart())
      return facts
    } catch (error) {
      // Half a model cannot be used: better none.
      loading.unloadCurrentModel()
      throw error
    } finally {
      state.isInstalling = false
    }
  }

  function enterModel(model: Object3D, file: ModelFileDescriptor, viewDisplayModes: ViewDisplayModeTable) {
    // Stands first so that `unloadCurrentModel` finds and frees the model if anything after this
    // line throws.
    state.currentModel = model
    display.mergeViewDisplayModes(model, viewDisplayModes)
    state.openFileInfo = { name: file.name, size: file.size, lastModified: file.lastModified }
    session.shell.scene.add(model)
  }

  function indexModel(model: Object3D, file: ModelFileDescriptor) {
    display.buildPlanarLabelProxies()
    shell.runRecordBuildPass()
    const { individuallyRepaired } = loading.recordAnnotationLineQuarantine()
    display.loadFileLights()

    // Read only after the record pass: unloading left these lists empty, and the tier depends on
    // their lengths.
    const { renderableObjects, logicalAnnotations } = state
    const profile = buildModelPerformanceProfile({
      fileBytes: file.size,
      renderables: renderableObjects.length,
      annotations: logicalAnnotations.length,
      points: countPoints(renderableObjects),
    })
    // Stored for later steps too: `frameModel` takes its choice of the opening view from it.
    state.modelPerformancePolicy = profile
    selection.scheduleBoundsTreeBuild(model, { maximumTriangles: boundsTreeTriangles[profile.tier] })
    // A ratio below 1 means that points were left out: 0.5 reports thinned clouds, 1 does not.
    const pointBudget = loading.applyPointCloudBudget(profile)

    const { decodeStats, warnings } = tablesOf(model) as ModelTables
    return {
      fileBytes: file.size,
      tier: profile.tier,
      leftOut: countLeftOut(decodeStats),
      missingObjects: countMissingObjects(warnings, decodeStats.unknownObjects),
      repairedDimensions: individuallyRepaired,
      pointsThinned: pointBudget.ratio < 1,
    }
  }

  /** The layers must be known. */
  function countShown() {
    // An object without any layer counts as shown, since `every` is true for an empty list.
    // Otherwise one hidden layer among its own and its ancestors' is enough to leave it out.
    const isOnShownLayer = (object: Object3D) => loading.layerIndicesOf(object).every(loading.isLayerVisible)
    const onShownLayers = state.renderableObjects.filter(isOnShownLayer)
    // Filtered in two stages because `hidingSwitch` compares both lists to tell hidden layers from
    // hidden objects.
    const shown = onShownLayers.filter(loading.isFileVisible)
    // Counts owners, not drawn parts: a dimension made of three lines and a label adds 1.
    // `dashedCount` below goes by the drawn objects instead, so the two need not add up.
    const shownTypes = typesOf(shown)
    const count = (...wanted: (ObjectType | 'Unknown')[]) =>
      shownTypes.filter((type) => wanted.includes(type)).length
    const hiddenTypes = typesOf(state.renderableObjects.filter((object) => !isOnShownLayer(object)))
    return {
      displayCount: shownTypes.length,
      surfaceCount: count(...surfaceTypes),
      meshCount: count('Mesh'),
      curveCount: count('Curve'),
      dashedCount: shown.filter((object) => dataOf(object).attributes?.isDashed).length,
      annotationCount: state.logicalAnnotations.filter(
        ({ root }) => isOnShownLayer(root) && loading.isFileVisible(root),
      ).length,
      hiddenBy: hidingSwitch(onShownLayers, shown),
      onHiddenLayers: hiddenTypes.length,
      surfacesOnHiddenLayers: hiddenTypes.filter((type) => type === 'Mesh' || surfaceTypes.includes(type))
        .length,
    }
  }

  /** Letters, lines and arrows of a dimension are one thing. */
  function typesOf(objects: readonly Object3D[]) {
    // An object that belongs to no annotation is its own owner, so the set merges only the parts
    // of annotations.
    const owners = new Set(objects.map((object) => loading.annotationOwnerOf(object)))
    return [...owners].map((owner) => loading.objectTypeOf(owner))
  }

  // Names the one switch to blame for an empty or nearly empty picture. With 10 renderables, 4 of
  // them on shown layers and none visible, the answer is `objects`; with 0 on shown layers it is
  // `layers`.
  function hidingSwitch(onShownLayers: readonly Object3D[], shown: readonly Object3D[]): HiddenBy | null {
    // Without this an empty model would be blamed on its layers.
    if (state.renderableObjects.length === 0) return null
    if (shown.length === 0) return onShownLayers.length > 0 ? 'objects' : 'layers'
    const { annotationsEnabled } = session.shell.displaySettings
    // With annotations switched off, a single shown mesh or curve is enough for null, as something
    // can then still be seen.
    return !annotationsEnabled && shown.every(loading.isAnnotationObject) ? 'annotations' : null
  }

  function wearAppearance() {
    const settings = session.shell.displaySettings
    if (settings.followFileAppearance) display.takeFileAppearance()
    else shell.wearAppearance()
    shell.syncSettingsControls()
    shell.runDisplayModePass({ refreshHighlights: false })
  }

  function arrangeLayers() {
    shell.runLayerTreePass()
    // `frameModel` falls back on the bounds computed here, so this step has to run before it.
    navigation.updateSceneBounds()
    field.scheduleSearchIndexBuild()
    display.setModelEdgesEnabled(session.shell.displaySettings.modelEdgesEnabled === true)
  }

  function frameModel() {
    // A perspective view from the file wins; the iso preset is framed only when none was applied.
    if (!navigation.applyFilePerspectiveView()) {
      const mainOnly = state.modelPerformancePolicy.initialFocus === 'saved-perspective-or-primary-3d'
      const box = mainOnly ? navigation.currentVisibleBounds({ mainOnly }) : null
      // A missing box gives `undefined` and an empty one `true`; neither equals `false`, so both
      // fall back to the bounds of the whole model.
      navigation.frameViewPreset('iso', box?.isEmpty() === false ? box : session.navigation.modelBounds)
    }
    navigation.awaitRoom()
    // Forced, and after the camera is placed, so that labels are chosen at once for the view just
    // framed.
    loading.scheduleAnnotationLodUpdate(true)
  }

  function showModelPage(file: ModelFileDescriptor, facts: OpenedModelFacts, seconds: number) {
    ui.fileName.textContent = file.name
    shell.showStatusLine(openedStatusLine(facts, seconds))
    setShown(ui.emptyState, false)
    setShown(ui.toolbar, true)
    navigation.updateViewSessionButtons()
    shell.applyDisplaySettings()
    navigation.setAxisGizmoActive(true)
  }

  return { installModel }
}

export type SceneSetup = ReturnType<typeof createSceneSetup>

function countPoints(renderables: readonly Object3D[]): number {
  let count = 0
  for (const object of renderables) {
    const points = object as Points
    // Other objects and clouds without a position attribute add 0: clouds of 3,000 and 5,000
    // points beside a mesh give 8,000.
    if (points.isPoints) count += points.geometry.getAttribute('position')?.count ?? 0
  }
  return count
}
