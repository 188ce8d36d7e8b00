import type { Object3D } from 'three'
import { finish, forEachInSteps } from '../base/interaction/steps.ts'
import type { InheritedFacts } from '../base/model/ancestor_cache.ts'
import { dataOf, isEdgeOverlay, isReplaced } from '../base/model/object_data.ts'
import { isBlockInstance, isRenderable, treeOf } from '../base/model/object_kinds.ts'
import type { App, Module } from './app.ts'
import { isLayerVisible } from './core/layer_tree.ts'
import { hasTerm } from './core/search_text.ts'
import type { ObjectLookups } from './object_lookups.ts'

/**
 * What is drawn depends on many switches: the file, layers, settings, filters, isolation, hiding, deletion. No feature
 * writes an object's visible flag; each changes its switch and asks for the visibility pass, which derives every
 * object's visibility from all of them at once.
 */
export function createVisibility(app: App, lookups: ObjectLookups) {
  const { session, notices, opened } = app
  const state = session.opened

  const applyObjectVisibility = (changed?: readonly Object3D[]) =>
    finish(applyObjectVisibilityInSteps(changed))

  function* applyObjectVisibilityInSteps(changed?: readonly Object3D[]): Generator<void, void> {
    const { filterTerms } = state
    const isPlaceShown = createPlaceCheck()
    let hasChanged = false
    const appeared: Object3D[] = []
    const decide = (node: Object3D) => {
      if (node === state.currentModel || isEdgeOverlay(node)) return
      const data = dataOf(node)
      if (isRenderable(node)) {
        const visible = isObjectVisible(node, isPlaceShown, filterTerms)
        const hasTurned = visible !== data.tavikBaseVisible
        hasChanged ||= hasTurned
        if (hasTurned && visible) appeared.push(node)
        data.tavikBaseVisible = visible
        node.visible = visible
      } else if (isBlockInstance(node)) {
        // The group's own flag only; what lies inside it is decided like everything else.
        const visible = isInstanceVisible(node)
        hasChanged ||= visible !== node.visible
        node.visible = visible
      }
      // The file's layer hid the text or dimension as a whole when it was loaded.
      else if (data.annotation) node.visible = true
    }
    // Whether a text passes the filters, what stands beside it decides.
    const isLimited = changed !== undefined && filterTerms.length === 0
    for (const root of isLimited ? changed : [state.currentModel])
      if (root) yield* forEachInSteps(treeOf(root), decide)
    notices.tell('shownChanged', { changed: isLimited ? changed : undefined, hasChanged, appeared })
  }

  function isInstanceVisible(instance: Object3D): boolean {
    if (!state.showAllOverride && !lookups.isFileVisible(instance)) return false
    const layerIndex = dataOf(instance).attributes?.layerIndex
    return (
      layerIndex === undefined || state.isolatedLayerIndices !== null || lookups.isLayerVisible(layerIndex)
    )
  }

  function isObjectVisible(
    object: Object3D,
    isPlaceShown: (facts: InheritedFacts) => boolean,
    filterTerms: readonly string[],
  ): boolean {
    const { tavikSourceVisible, tavikInitialVisible } = dataOf(object)
    const facts = lookups.inheritedFactsOf(object)
    return (
      isPlaceShown(facts) &&
      (facts.layers.length > 0 || state.isolatedLayerIndices !== null || tavikInitialVisible !== false) &&
      (state.showAllOverride || tavikSourceVisible !== false) &&
      (facts.annotation ||
        session.shell.displaySettings.curveObjectsEnabled ||
        !lookups.isCurveObject(object)) &&
      (filterTerms.length === 0 ||
        (facts.annotation ? labelPassesFilters : passesFilters)(object, filterTerms)) &&
      (state.isolationMode !== 'hide' || state.isolatedObjects.has(object)) &&
      !state.hiddenObjects.has(object) &&
      !opened.isSessionRemoved(object) &&
      !isReplaced(object)
    )
  }

  /** What holds for all objects in the same place: of thousands there are a few dozen. */
  function createPlaceCheck(): (facts: InheritedFacts) => boolean {
    const known = new Map<InheritedFacts, boolean>()
    return (facts) => {
      let isShown = known.get(facts)
      if (isShown === undefined) {
        isShown =
          isShownByLayers(facts.layers) &&
          (state.showAllOverride || facts.visible) &&
          (!facts.annotation || session.shell.displaySettings.annotationsEnabled)
        known.set(facts, isShown)
      }
      return isShown
    }
  }

  /** A member of a block needs its own layer and the instance's. */
  function isShownByLayers(layers: readonly number[]): boolean {
    const { isolatedLayerIndices: isolated } = state
    return isolated ? isInIsolatedLayers(layers, isolated) : layers.every(lookups.isLayerVisible)
  }

  /**
   * A block on an isolated layer is seen whole: the layers inside it are switched off for what else is on them. One that is
   * switched on below a layer that is off shows nothing yet, and takes nothing from the blocks either.
   */
  function isInIsolatedLayers(layers: readonly number[], isolated: ReadonlySet<number>): boolean {
    const isShown = (layer: number) => isolated.has(layer) && lookups.isLayerVisible(layer)
    return layers.some(isShown) && layers.every((layer) => isShown(layer) || isShownByFile(layer))
  }

  const isShownByFile = (layer: number) => isLayerVisible(layer, state.layerTree, noOverrides)

  function passesFilters(object: Object3D, terms: readonly string[]): boolean {
    const corpus = opened.objectRecordOf(object)?.corpus
    return corpus !== undefined && terms.every((term) => hasTerm(corpus, term))
  }

  /** The number of a panel goes with it; all other texts stay. */
  function labelPassesFilters(member: Object3D, terms: readonly string[]): boolean {
    const panel = session.opened.componentByLabel.get(lookups.annotationOwnerOf(member))
    return !panel || panel.objects.some((object) => passesFilters(object, terms))
  }

  function filterBy(terms: readonly string[]) {
    state.filterTerms = terms.filter(Boolean)
  }

  return { filterBy, applyObjectVisibility, applyObjectVisibilityInSteps } satisfies Module
}

const noOverrides: ReadonlyMap<number, boolean> = new Map()
