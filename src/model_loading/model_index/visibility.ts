import type { Object3D } from 'three'
import type { InheritedFacts } from '../../base/model/ancestor_cache.ts'
import { dataOf, isReplaced } from '../../base/model/object_data.ts'
import { isBlockInstance, isRenderable } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'
import { isLayerVisible } from '../core/layer_tree.ts'
import { hasTerm } from '../core/search_text.ts'
import type { ObjectLookups } from './object_lookups.ts'

/**
 * What is drawn depends on many switches: the file, layers, settings, filters, isolation, hiding, deletion. No feature
 * writes an object's visible flag; each changes its switch and asks for the visibility pass, which derives every
 * object's visibility from all of them at once.
 */
export function createVisibility(app: App, lookups: ObjectLookups) {
  const { session, shell, loading, display, navigation, measure, field, edit } = app
  const state = session.loading

  function applyObjectVisibility() {
    const filterTerms = field.fieldFilterValues().filter(Boolean)
    let hasChanged = false
    const shown: Object3D[] = []
    // The groups' own flags only; what lies inside them is decided below like everything else.
    state.currentModel?.traverse((node) => {
      if (node === state.currentModel || isRenderable(node)) return
      if (isBlockInstance(node)) {
        const visible = isInstanceVisible(node)
        hasChanged ||= visible !== node.visible
        node.visible = visible
      }
      // The file's layer hid the text or dimension as a whole when it was loaded.
      else if (dataOf(node).annotation) node.visible = true
    })
    for (const object of state.renderableObjects) {
      const visible = isObjectVisible(object, filterTerms)
      const hasTurned = visible !== dataOf(object).tavikBaseVisible
      hasChanged ||= hasTurned
      if (hasTurned && visible) shown.push(object)
      dataOf(object).tavikBaseVisible = visible
      object.visible = visible
    }
    display.modelChanged()
    shell.runAnnotationLabelPass()
    display.refreshEdgeOverlays({ restyle: false })
    loading.scheduleAnnotationLodUpdate(true)
    navigation.invalidateVisibleBounds()
    // What is analysed may have gone, or come back.
    measure.refreshEdgeAnalysis()
    if (!hasChanged) return
    navigation.coverFocus()
    navigation.keepModelInSight(shown)
  }

  function isInstanceVisible(instance: Object3D): boolean {
    if (!state.showAllOverride && !lookups.isFileVisible(instance)) return false
    const layerIndex = dataOf(instance).attributes?.layerIndex
    return (
      layerIndex === undefined || state.isolatedLayerIndices !== null || lookups.isLayerVisible(layerIndex)
    )
  }

  function isObjectVisible(object: Object3D, filterTerms: readonly string[]): boolean {
    const { tavikSourceVisible } = dataOf(object)
    const facts = lookups.inheritedFactsOf(object)
    return (
      isShownByLayers(object, facts) &&
      (state.showAllOverride || (tavikSourceVisible !== false && facts.visible)) &&
      isShownBySettings(object, facts) &&
      (filterTerms.length === 0 ||
        (facts.annotation ? labelPassesFilters : passesFilters)(object, filterTerms)) &&
      (state.isolationMode !== 'hide' || state.isolatedObjects.has(object)) &&
      !state.hiddenObjects.has(object) &&
      !edit.isSessionRemoved(object) &&
      !isReplaced(object)
    )
  }

  /** A member of a block needs its own layer and the instance's. */
  function isShownByLayers(object: Object3D, { layers }: InheritedFacts): boolean {
    const { isolatedLayerIndices: isolated } = state
    if (isolated) return isInIsolatedLayers(layers, isolated)
    return layers.length > 0
      ? layers.every(lookups.isLayerVisible)
      : dataOf(object).tavikInitialVisible !== false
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

  function isShownBySettings(object: Object3D, { annotation }: InheritedFacts): boolean {
    const { annotationsEnabled, curveObjectsEnabled } = session.shell.displaySettings
    if (annotation) return annotationsEnabled
    return curveObjectsEnabled || !lookups.isCurveObject(object)
  }

  function passesFilters(object: Object3D, terms: readonly string[]): boolean {
    const corpus = loading.objectRecordOf(object)?.corpus
    return corpus !== undefined && terms.every((term) => hasTerm(corpus, term))
  }

  /** The number of a panel goes with it; all other texts stay. */
  function labelPassesFilters(member: Object3D, terms: readonly string[]): boolean {
    const panel = session.field.componentByLabel.get(lookups.annotationOwnerOf(member))
    return !panel || panel.objects.some((object) => passesFilters(object, terms))
  }

  return { applyObjectVisibility }
}

const noOverrides: ReadonlyMap<number, boolean> = new Map()
