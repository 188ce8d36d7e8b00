/*
 * Turns a parsed object tree into the open model and collects the figures for its status line. The
 * work is a chain of generators: installModel closes the old model and hands setUp to the opened
 * module, setUp delegates to its stages with yield*, and a bare yield marks a point where the
 * driver may pause. Facts travel the same way: indexModel returns what was left out, repaired or
 * thinned, countShown adds counts by type, and showModelPage turns the merged record into text.
 * Counting comes after the layers are arranged because it asks for the layers and visibility of
 * the objects.
 */
import type { Object3D } from 'three'
import { forEachInSteps } from '../base/interaction/steps.ts'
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
import type { ModelFileDescriptor } from './records.ts'

/** Picking trees of a large model leave the phone's memory to the model itself. */
const boundsTreeTriangles = { normal: 4_000_000, large: 2_000_000, extreme: 2_000_000 }

type TypeCounts = Map<ObjectType | 'Unknown', number>

/**
 * Meshes are left out because they have a count of their own; only the figure for hidden layers
 * adds them in.
 */
const surfaceTypes: readonly (ObjectType | 'Unknown')[] = ['Brep', 'Extrusion', 'SubD']

/**
 * Replaces the shown model by a parsed one, in an order on which every part relies: the index needs the label proxies, the materials
 * need the index, edges and views need the materials and bounds. Between its steps the loading screen goes on; nothing is drawn, and
 * nobody else touches the model. If it fails or is cancelled, the model goes.
 */
export function createSceneSetup(app: App) {
  const {
    ui,
    session,
    display,
    shell,
    opened,
    layerTools,
    navigation,
    savedViews,
    selection,
    field,
    notices,
  } = app
  // The slice is kept rather than its lists, so a list replaced on it during set-up is seen by
  // later reads.
  const state = session.opened

  // As a generator it does nothing until it is first advanced, so the old model stays open until
  // then.
  function* installModel(
    model: Object3D,
    file: ModelFileDescriptor,
    secondsSinceStart: () => number,
  ): Generator<void, OpenedModelFacts> {
    try {
      opened.closeModel()
    } catch (error) {
      // The new tree has not been entered anywhere yet, so if closing the old model throws, it has
      // to be released here.
      disposeModelTree(model)
      throw error
    }
    return yield* opened.installInSteps(setUp(model, file, secondsSinceStart))
  }

  function* setUp(
    model: Object3D,
    file: ModelFileDescriptor,
    secondsSinceStart: () => number,
  ): Generator<void, OpenedModelFacts> {
    opened.enterModel(model, file)
    yield
    const found = yield* indexModel(model, file)
    yield
    yield* wearAppearance()
    yield
    yield* arrangeLayers()
    yield
    frameModel()
    yield
    const facts = { ...found, ...(yield* countShown()) }
    yield
    field.loadSiteIssues()
    // The clock is read only now, so the seconds shown include the set-up stages and not just the
    // parsing.
    showModelPage(file, facts, secondsSinceStart())
    return facts
  }

  function* indexModel(model: Object3D, file: ModelFileDescriptor) {
    display.buildPlanarLabelProxies()
    display.bindModelEdgeTaskOwner(model)
    yield* opened.buildDisplayObjectIndexInSteps()
    yield
    const { individuallyRepaired } = opened.recordAnnotationLineQuarantine()
    yield
    display.loadFileLights()
    yield

    const profile = opened.judgeModelSize()
    yield
    // The tier from judgeModelSize picks the limit: a normal model gets 4,000,000 triangles, a
    // large or extreme one 2,000,000.
    selection.scheduleBoundsTreeBuild(model, { maximumTriangles: boundsTreeTriangles[profile.tier] })
    yield
    // A ratio of 0.5 is reported below as thinned, a ratio of 1 is not.
    const pointBudget = opened.applyPointCloudBudget(profile)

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
  function* countShown() {
    // One hidden layer is enough to fail this test. An object without layer indices passes, since
    // every() is true for an empty list.
    const isOnShownLayer = (object: Object3D) => opened.layerIndicesOf(object).every(opened.isLayerVisible)
    const onShownLayers: Object3D[] = []
    const onHiddenLayers: Object3D[] = []
    yield* forEachInSteps(state.renderableObjects, (object) => {
      if (isOnShownLayer(object)) onShownLayers.push(object)
      else onHiddenLayers.push(object)
    })
    // With 10 objects, 3 on hidden layers and 2 of the other 7 hidden by themselves, shown holds
    // 5. Those 2 enter neither shown nor the hidden-layer figures.
    const shown = onShownLayers.filter(opened.isFileVisible)
    yield
    const shownTypes = yield* countTypes(shown)
    const hiddenTypes = yield* countTypes(onHiddenLayers)
    // The units differ: counts by type are per owner, whereas dashedCount is per single object and
    // annotationCount per logical annotation.
    return {
      displayCount: sum(shownTypes.values()),
      surfaceCount: countOf(shownTypes, surfaceTypes),
      meshCount: countOf(shownTypes, ['Mesh']),
      curveCount: countOf(shownTypes, ['Curve']),
      dashedCount: shown.filter((object) => dataOf(object).attributes?.isDashed).length,
      annotationCount: state.logicalAnnotations.filter(
        ({ root }) => isOnShownLayer(root) && opened.isFileVisible(root),
      ).length,
      hiddenBy: hidingSwitch(onShownLayers, shown),
      onHiddenLayers: sum(hiddenTypes.values()),
      surfacesOnHiddenLayers: countOf(hiddenTypes, ['Mesh', ...surfaceTypes]),
    }
  }

  /** Letters, lines and arrows of a dimension are one thing. */
  function* countTypes(objects: readonly Object3D[]): Generator<void, TypeCounts> {
    // The set merges parts with a common owner: four parts of one dimension add 1 to the count of
    // its type, not 4.
    const owners = new Set<Object3D>()
    yield* forEachInSteps(objects, (object) => owners.add(opened.annotationOwnerOf(object)))
    const counts: TypeCounts = new Map()
    yield* forEachInSteps(owners, (owner) => {
      const type = opened.objectTypeOf(owner)
      counts.set(type, (counts.get(type) ?? 0) + 1)
    })
    return counts
  }

  // Names what leaves the view empty, or null if the model has no renderable objects or something
  // remains to be seen. With 8 objects all on hidden layers the answer is 'layers'; if one is on a
  // shown layer but hidden itself, it is 'objects'. The empty case must be settled before the last
  // line, where every() would be true for an empty list.
  function hidingSwitch(onShownLayers: readonly Object3D[], shown: readonly Object3D[]): HiddenBy | null {
    if (state.renderableObjects.length === 0) return null
    if (shown.length === 0) return onShownLayers.length > 0 ? 'objects' : 'layers'
    const { annotationsEnabled } = session.shell.displaySettings
    return !annotationsEnabled && shown.every(opened.isAnnotationObject) ? 'annotations' : null
  }

  function* wearAppearance() {
    const settings = session.shell.displaySettings
    if (settings.followFileAppearance) display.takeFileAppearance()
    else shell.wearAppearance()
    notices.tell('settingsChanged')
    yield* display.displayModePassInSteps({ refreshHighlights: false })
  }

  // Visibility is applied before the scene bounds are updated, and frameModel runs only after this
  // stage, so the view is framed with updated bounds.
  function* arrangeLayers() {
    opened.rebuildLayerTreeFromModel()
    layerTools.showLayers({ preserveScroll: false })
    yield* display.drawStatesInSteps()
    yield* opened.applyObjectVisibilityInSteps()
    yield
    display.updateSceneBounds()
    yield
    field.scheduleSearchIndexBuild()
    display.setModelEdgesEnabled(session.shell.displaySettings.modelEdgesEnabled === true)
  }

  function frameModel() {
    // The condition does work of its own: it tries the file's perspective view, and the iso preset
    // is used only if that reports failure.
    if (!navigation.applyFilePerspectiveView()) navigation.frameViewPreset('iso')
    navigation.awaitRoom()
    display.scheduleAnnotationLodUpdate(true)
  }

  function showModelPage(file: ModelFileDescriptor, facts: OpenedModelFacts, seconds: number) {
    ui.fileName.textContent = file.name
    shell.showStatusLine(openedStatusLine(facts, seconds))
    setShown(ui.emptyState, false)
    setShown(ui.toolbar, true)
    savedViews.updateViewSessionButtons()
    display.applyDisplaySettings()
    navigation.setAxisGizmoActive(true)
  }

  return { installModel }
}

export type SceneSetup = ReturnType<typeof createSceneSetup>

/**
 * A type without objects has no entry and adds 0: with 3 Brep, 2 SubD and no Extrusion, the
 * surface types give 5.
 */
function countOf(counts: TypeCounts, types: readonly (ObjectType | 'Unknown')[]): number {
  return sum(types.map((type) => counts.get(type) ?? 0))
}

const sum = (numbers: Iterable<number>) => [...numbers].reduce((total, number) => total + number, 0)
