/*
 * Answers questions about scene objects: type, layer, lock, visibility, names and drawable parts.
 * Most answers come from the inherited facts of an object, which combine it with its ancestors, or
 * from a walk up the parents that stops at the current model. Layer answers then join those facts
 * with the layer tree and the user's overrides. Caches on the session are used only while they
 * belong to the current model, so the functions also work, more slowly, without them.
 */
import type { Object3D } from 'three'
import {
  ancestorStateOf,
  inheritedFactsOf as findInheritedFacts,
  type InheritedFacts,
  memoisedLayerAnswer,
} from '../base/model/ancestor_cache.ts'
import { resolveColorSource } from '../base/model/color_sources.ts'
import { isBuildingBlock } from '../base/model/components.ts'
import { type ModelLayer, tablesOf } from '../base/model/model_tables.ts'
import { dataOf, isEdgeOverlay } from '../base/model/object_data.ts'
import { isBlockInstance, isDescendantOf, isRenderable, kindFlags } from '../base/model/object_kinds.ts'
import type { ObjectType } from '../base/model/object_types.ts'
import type { App, Module } from './app.ts'
import { isLayerLocked, isLayerVisible, layerDisplayName } from './core/layer_tree.ts'

/**
 * A type that is missing here is shown by its raw name. The Brep entry is used only when no face
 * count was found.
 */
const objectTypeLabels: Readonly<Partial<Record<ObjectType | 'Unknown', string>>> = {
  Brep: 'Brep（面数未识别）',
  Surface: '单一曲面（Surface）',
  Extrusion: '挤出曲面（Extrusion）',
  SubD: '细分曲面（SubD）',
  Mesh: '网格模型（Mesh）',
  Curve: '曲线（Curve）',
  Point: '注解点 / 点（Point）',
  PointSet: '点集（PointSet）',
  TextDot: '注解点（TextDot）',
  Annotation: '文本 / 尺寸标注（Annotation）',
  InstanceReference: '块实例（Instance）',
  Text: '文字（Text）',
  DimLinear: '线性尺寸（DimLinear）',
  DimAngular: '角度尺寸（DimAngular）',
  DimRadial: '半径 / 直径尺寸（DimRadial）',
  DimOrdinate: '坐标尺寸（DimOrdinate）',
  Leader: '引线（Leader）',
}

/**
 * Answers for any scene object what comes from it and its ancestors. All walks end below the model root. Inside a
 * whole-model pass the pass cache answers for objects that were asked about before.
 */
export function createObjectLookups({ session, opened }: App) {
  const state = session.opened

  /** The first answer from the object and its ancestors below the model root, nearest first. */
  function nearest<T>(
    object: Object3D | null | undefined,
    answerOf: (node: Object3D) => T | undefined,
  ): T | undefined {
    for (let node = object ?? null; node && node !== state.currentModel; node = node.parent) {
      const answer = answerOf(node)
      // Any falsy answer sends the walk on to the parent, so 0 and an empty string never count as
      // found. Questions where 0 is valid, such as the layer index, cannot be asked this way.
      if (answer) return answer
    }
    return undefined
  }

  function inheritedFactsOf(object: Object3D): InheritedFacts {
    const { currentModel, objectLockOverrides } = state
    return findInheritedFacts(object, currentModel, objectLockOverrides, session.opened.renderPassCache)
  }

  function isAnnotationObject(object: Object3D): boolean {
    return inheritedFactsOf(object).annotation
  }

  function annotationOwnerOf(object: Object3D): Object3D {
    // The cached facts settle it for most callers without the second lookup; an object outside of
    // annotations is its own owner.
    if (!inheritedFactsOf(object).annotation) return object
    const { currentModel, objectLockOverrides } = state
    const { renderPassCache } = session.opened
    return ancestorStateOf(object, currentModel, objectLockOverrides, renderPassCache).owner ?? object
  }

  function instanceRootOf(object: Object3D): Object3D | null {
    if (!inheritedFactsOf(object).inBlock) return null
    let outermost: Object3D | null = null
    for (let node: Object3D | null = object; node && node !== state.currentModel; node = node.parent) {
      // Does not stop at the first block: each one further up replaces the last, so a panel in a
      // rail in a unit gives the unit.
      if (isBlockInstance(node)) outermost = node
    }
    return outermost
  }

  // Finds the outermost block that counts as a component. Buildings and blocks taken apart are
  // passed over without ending the walk, so a unit inside a building block gives the unit.
  function componentBlockOf(object: Object3D): Object3D | null {
    let block: Object3D | null = null
    for (let node: Object3D | null = object; node && node !== state.currentModel; node = node.parent) {
      if (isBlockInstance(node) && isComponentBlock(node)) block = node
    }
    return block
  }

  function isComponentBlock(block: Object3D): boolean {
    const isTakenApart = opened.groups.isImportedGroupingIgnored({
      owner: block,
      key: block.uuid,
    })
    return !isTakenApart && !isBuilding(block)
  }

  function isBuilding(block: Object3D): boolean {
    let answer = state.isBuilding.get(block)
    // False is a stored answer as well; only undefined means that the block has not been examined
    // yet.
    if (answer === undefined) {
      answer = isBuildingBlock(block)
      state.isBuilding.set(block, answer)
    }
    return answer
  }

  /** Asked for every object of a frame that changed: nearly all name their layer themselves. */
  function layerIndexOf(object: Object3D): number {
    // The ?? matters: layer 0 is a valid layer and must not fall through to the inherited one.
    return dataOf(object).attributes?.layerIndex ?? inheritedFactsOf(object).layer
  }

  // Follows the color source upwards: while it says 'parent', the nearest ancestor with attributes
  // takes over. A member on layer 1 that is colored by its parent, a block on layer 2 with another
  // color source, gives 2. If no such ancestor is left, the last object reached decides.
  function colorLayerOf(object: Object3D): number {
    let colored = object
    while (resolveColorSource(dataOf(colored).attributes) === 'parent') {
      const above = nearest(colored.parent, (node) => (dataOf(node).attributes ? node : undefined))
      if (!above) break
      colored = above
    }
    return layerIndexOf(colored)
  }

  function layerIndicesOf(object: Object3D): readonly number[] {
    return inheritedFactsOf(object).layers
  }

  function isFileVisible(object: Object3D): boolean {
    return inheritedFactsOf(object).visible
  }

  function isObjectLocked(object: Object3D): boolean {
    return inheritedFactsOf(object).locked
  }

  function isLayerVisibleNow(layerIndex: number): boolean {
    const { layerTree: tree, layerVisibilityOverrides: overrides } = state
    // Before the tree is built nothing is held back: layers count as visible here and as unlocked
    // below.
    if (!tree) return true
    return memoisedLayerAnswer(passCache(), 'layerVisibility', tree, overrides, layerIndex, isLayerVisible)
  }

  function isLayerLockedNow(layerIndex: number): boolean {
    const { layerTree: tree, layerLockOverrides: overrides } = state
    if (!tree) return false
    return memoisedLayerAnswer(passCache(), 'layerLocks', tree, overrides, layerIndex, isLayerLocked)
  }

  function passCache() {
    const cache = session.opened.renderPassCache
    // A cache filled for another model would answer with that model's layers, so it is treated as
    // none.
    return cache?.model === state.currentModel ? cache : null
  }

  function isEffectivelyLocked(object: Object3D | null | undefined): boolean {
    if (!object) return false
    const { locked, layers } = inheritedFactsOf(object)
    // One locked layer in the list is enough, even if the object itself is free.
    return locked || isAnyLocked(layers)
  }

  function isAnyLocked(layers: readonly number[]): boolean {
    // Keyed by the list itself, not by its contents, so the answer is reused for objects that
    // share the same array.
    const known = passCache()?.lockedLists
    let answer = known?.get(layers)
    if (answer === undefined) {
      answer = layers.some(isLayerLockedNow)
      known?.set(layers, answer)
    }
    return answer
  }

  function modelLayers(): ModelLayer[] {
    return tablesOf(state.currentModel).layers ?? []
  }

  function objectLayerPath(object: Object3D): string {
    const index = layerIndexOf(object)
    // For an index past the table the layer is undefined; the index goes along so that a name can
    // still be made.
    return layerDisplayName(modelLayers()[index], index)
  }

  function objectTypeOf(object: Object3D | null | undefined): ObjectType | 'Unknown' {
    return nearest(object, (node) => dataOf(node).objectType) ?? 'Unknown'
  }

  function objectTypeLabel(object: Object3D): string {
    const type = objectTypeOf(object)
    // Faces are looked up for a Brep only. A count of 1 makes it a single surface, 3 gives
    // '多重曲面（Brep · 3 面）', and none or 0 falls through to the table.
    const faces = type === 'Brep' ? findBrepFaceCount(object) : null
    if (faces === 1) return '单一曲面（Brep · 1 面）'
    if (faces) return `多重曲面（Brep · ${faces} 面）`
    return objectTypeLabels[type] ?? type
  }

  function findBrepFaceCount(object: Object3D): number | null {
    return nearest(object, (node) => dataOf(node).brepFaceCount) ?? null
  }

  function isCurveObject(object: Object3D): boolean {
    // An overlay is ruled out first, since it would otherwise take the type 'Curve' from the
    // object it hangs below.
    return !isEdgeOverlay(object) && objectTypeOf(object) === 'Curve'
  }

  // A label that the camera alone left out still counts as visible here, whereas isDrawnNow goes
  // by the plain flags.
  function isVisibleInModel(object: Object3D | null | undefined): boolean {
    return isShownThroughout(object, isVisibleOrLeftOut)
  }

  function isDrawnNow(object: Object3D): boolean {
    return isShownThroughout(object, isVisible)
  }

  function isShownThroughout(
    object: Object3D | null | undefined,
    isShown: (node: Object3D) => boolean,
  ): boolean {
    // The walk below stops before the model, so the model's own flag has to be checked here.
    if (!object || state.currentModel?.visible === false) return false
    for (let node: Object3D | null = object; node && node !== state.currentModel; node = node.parent)
      if (!isShown(node)) return false
    return true
  }

  const isVisible = (node: Object3D) => node.visible
  const isVisibleOrLeftOut = (node: Object3D) => node.visible || isLeftOutByCamera(node)

  /** Labels outside of the view or too small in it, and the one of a text's two forms that is not used. */
  function isLeftOutByCamera(node: Object3D): boolean {
    // The base flag holds what layers, hiding and filters decided. If it is true while the node is
    // invisible, the node was not hidden by any of these. Where the flag is not set yet, the node
    // counts as hidden.
    return dataOf(node).tavikBaseVisible === true && isAnnotationObject(node)
  }

  function findAnnotationText(object: Object3D | null | undefined): string {
    const text = nearest(object, (node) => {
      const { annotation, annotationText, attributes } = dataOf(node)
      const { plainText, text } = attributes?.geometry ?? {}
      // All sources of one node are tried before its parent is asked, and blank ones are skipped.
      // A label without words thus gives the text of its annotation.
      return [annotation?.text || annotationText, plainText, text, node.name].find((words) => words?.trim())
    })
    return text?.trim() ?? ''
  }

  /** A panel number found by search, or an edited label, goes before what the file says. */
  function objectDisplayName(object: Object3D): string {
    const { primarySelectedObject, selectionDisplayName } = session.opened
    if (object === primarySelectedObject && selectionDisplayName) return selectionDisplayName
    return (
      (isAnnotationObject(object) && findAnnotationText(object)) ||
      dataOf(object).attributes?.name ||
      dataOf(object).instanceDefinition?.name ||
      object.name ||
      objectTypeLabel(object)
    )
  }

  function describeRenderKind(object: Object3D): string {
    const { isMesh, isLine, isPoints, isSprite } = kindFlags(object)
    if (dataOf(object).isRhinoInstance || dataOf(object).instanceDefinition) return 'Rhino图块整体显示'
    // Stands before the mesh check, so a mesh within an annotation is described as part of it.
    // Sprites and lines are let through to their own descriptions.
    if (!isSprite && !isLine && isAnnotationObject(object)) return '标注线与屏幕文字渲染'
    if (isMesh) return '手机端三角渲染（原始类型不变）'
    if (isLine) return '线条渲染'
    if (isPoints) return '点渲染'
    if (!isSprite) return object.type
    return dataOf(object).tavikLabelMode === 'world' ? '模型空间文字渲染' : '屏幕文字渲染'
  }

  /** Without overlays, but with what hangs below them. Shared between the members of a block during a select-all. */
  function collectDrawableObjects(object: Object3D | null | undefined): Object3D[] {
    if (!object) return []
    const cache = session.opened.selectAllCache
    const known = cache?.model === state.currentModel ? cache.values : null
    let drawables = known?.get(object)
    if (!drawables) {
      const found: Object3D[] = []
      // The traversal goes on below an overlay, so only the overlay itself is missing from the
      // result.
      object.traverse((node) => {
        if (isRenderable(node) && !isEdgeOverlay(node)) found.push(node)
      })
      drawables = found
      known?.set(object, drawables)
    }
    // A copy, because the cached array is handed out again and a caller that changed it would
    // change later answers.
    return [...drawables]
  }

  return {
    inheritedFactsOf,
    objectTypeOf,
    objectTypeLabel,
    isAnnotationObject,
    annotationOwnerOf,
    instanceRootOf,
    componentBlockOf,
    isComponentBlock,
    layerIndexOf,
    colorLayerOf,
    layerIndicesOf,
    objectLayerPath,
    isFileVisible,
    isDescendantOf,
    isCurveObject,
    isVisibleInModel,
    isDrawnNow,
    objectDisplayName,
    findBrepFaceCount,
    describeRenderKind,
    collectDrawableObjects,
    findAnnotationText,
    modelLayers,
    isLayerVisible: isLayerVisibleNow,
    isLayerLocked: isLayerLockedNow,
    isObjectLocked,
    isEffectivelyLocked,
  } satisfies Module
}

export type ObjectLookups = ReturnType<typeof createObjectLookups>
