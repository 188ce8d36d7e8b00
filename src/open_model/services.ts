import type { Object3D, Sprite } from 'three'
import type { InheritedFacts } from '../base/model/ancestor_cache.ts'
import type { ColorRecord } from '../base/model/decoded_objects.ts'
import type { ModelLayer } from '../base/model/model_tables.ts'
import type { LabelOptions } from '../base/model/object_data.ts'
import type { ObjectSearchRecord } from '../base/model/object_search_record.ts'
import type { ObjectType } from '../base/model/object_types.ts'
import type { GroupRegistry } from './core/group_registry.ts'
import type { SurfaceGroups } from './core/surface_groups.ts'
import type { DisplayIndex } from './display_index.ts'
import type {
  DimensionAnchorReport,
  LayerState,
  LayerTreeNode,
  LayerTreeState,
  ModelPerformanceProfile,
  RequestedLayer,
} from './records.ts'

/** What the folders above may call. */
export interface OpenModelServices {
  /** A text label with material, scale and the keys needed to draw it again; the caller places it. */
  createLabelSprite(text: string, drawColor: ColorRecord, options?: LabelOptions): Sprite

  /** What comes from an object and all around it. Within a pass, objects for which that is the same share the answer. */
  inheritedFactsOf(object: Object3D): InheritedFacts

  /** The nearest one; "Unknown" for an object outside of the model. */
  objectTypeOf(object: Object3D | null | undefined): ObjectType | 'Unknown'

  /** The object type as shown to the user; a Brep with its number of faces. */
  objectTypeLabel(object: Object3D): string

  /** True for texts, dots, leaders and dimensions, and for what draws them. */
  isAnnotationObject(object: Object3D): boolean

  /** The node that stands for the whole annotation; the object itself when it belongs to none. */
  annotationOwnerOf(object: Object3D): Object3D

  /** The outermost block instance around the object. */
  instanceRootOf(object: Object3D): Object3D | null

  /** The placed block that is one component with the object in it, the outermost one. */
  componentBlockOf(object: Object3D): Object3D | null

  /** False for a block that a whole building was drawn in, and for one that the user took apart: what is in them counts. */
  isComponentBlock(block: Object3D): boolean

  /** Index of the nearest layer, -1 for none. */
  layerIndexOf(object: Object3D): number

  /** Index of the layer whose colour the object shows: that of its block for members that take their colour from it. */
  colorLayerOf(object: Object3D): number

  /** Every layer index of the object and its ancestors, nearest first. */
  layerIndicesOf(object: Object3D): readonly number[]

  /** Full path, else name, of the object's nearest layer. */
  objectLayerPath(object: Object3D): string

  /** True when the file shows the object and all its ancestors. */
  isFileVisible(object: Object3D): boolean

  /** True when the object is the ancestor or lies below it. */
  isDescendantOf(object: Object3D | null | undefined, ancestor: Object3D | null | undefined): boolean

  /** True for curves, lines, arcs and circles that belong to no annotation. */
  isCurveObject(object: Object3D): boolean

  /** True when nothing hides the object, its ancestors or the model itself, wherever the camera looks. */
  isVisibleInModel(object: Object3D | null | undefined): boolean

  /** The same, but false for labels that the camera leaves out at the moment. */
  isDrawnNow(object: Object3D): boolean

  /** The name shown to the user for an object. */
  objectDisplayName(object: Object3D): string

  /** Number of faces of the Brep that the object draws, null when unknown. */
  findBrepFaceCount(object: Object3D): number | null

  /** How the object is drawn, as shown to the user. */
  describeRenderKind(object: Object3D): string

  /** Meshes, lines, points and sprites of the subtree, without overlays. */
  collectDrawableObjects(object: Object3D | null | undefined): Object3D[]

  /** The text that an annotation shows, else the object's name, else an empty text. */
  findAnnotationText(object: Object3D | null | undefined): string

  /** Layer records of the open model, session layers included. */
  modelLayers(): ModelLayer[]

  /** Builds every list of the model index, for a newly opened model. */
  buildDisplayObjectIndexInSteps(): Generator<void, void>

  /**
   * The same for these objects and all below them alone: they came, went or have other records now. Call it through
   * `runRecordBuildPass`. Answers what is drawn of them, and of the annotations that they belong to.
   */
  reindexObjects(roots: readonly Object3D[]): readonly Object3D[]

  /** An annotation shows another text now. */
  reindexLabel(sprite: Sprite, text: string): void

  /** What the panel-number index knows of an object's component: search and filters find the object by that, too. */
  noteComponentText(object: Object3D, text: string): void

  /** All in whose corpus the text stands, without putting every corpus together. The text is in lower case. */
  recordsWithText(text: string): ObjectSearchRecord[]

  /** Where objects, their texts and dimensions stand after they were moved, and how large texts are after they changed. */
  refreshIndexedPlaces(roots: readonly Object3D[]): void

  /** Judges the anchors of the dimensions and stores the report on the model root. */
  recordAnnotationLineQuarantine(): DimensionAnchorReport

  /** The search record of a renderable. */
  objectRecordOf(object: Object3D): ObjectSearchRecord | null

  /**
   * Recomputes what is drawn from all switches at once; for these objects of the model alone when nothing else changed. Call it
   * through `runVisibilityPass`.
   */
  applyObjectVisibility(changed?: readonly Object3D[]): void

  /** The same with pauses; inside `withPassCacheInSteps`. */
  applyObjectVisibilityInSteps(changed?: readonly Object3D[]): Generator<void, void>

  /** Thins the point clouds so that together they keep to the profile's budget. */
  applyPointCloudBudget(profile: ModelPerformanceProfile): {
    totalPoints: number
    renderedPoints: number
    ratio: number
  }

  /** Whether the layer and its ancestors are shown in this session. */
  isLayerVisible(layerIndex: number): boolean

  /** Whether the layer or an ancestor is locked in this session. */
  isLayerLocked(layerIndex: number): boolean

  /** The live values that the tests of layers for new objects take. */
  layerTreeState(): LayerTreeState

  /** Starts the layer state of a newly opened model. */
  rebuildLayerTreeFromModel(): void

  /** Rebuilds the tree after layers were added and keeps the session's state. */
  rebuildLayerTree(): void

  /** What a stored view keeps of the layers. */
  layerStates(): LayerState[]

  /** Takes it over; the caller redraws the panel and runs the passes. */
  restoreLayerStates(stored: readonly LayerState[]): void

  /** While layers are shown alone, another one joins or leaves them; nothing without such an isolation. */
  changeIsolatedLayer(layer: number, isolated: boolean): void

  /** Layers get back the colours of the file; the caller redraws the model and the panel. */
  forgetLayerColors(): void

  /** Whether a layer can take new objects. */
  requestLayer(layerIndex: number): RequestedLayer

  /** The layer's node, null when there is none. */
  layerNodeAt(layerIndex: number): LayerTreeNode | null

  /** Full path, else name, else number of a layer. */
  layerDisplayName(layerIndex: number): string

  /** Locked by itself or an ancestor, session locks included; layers don't count. */
  isObjectLocked(object: Object3D): boolean

  /** Locked by itself, an ancestor or any of its layers. Picks, selections and edits respect it. */
  isEffectivelyLocked(object: Object3D | null | undefined): boolean

  /** Hides the object for this viewing, or takes that back. */
  setHidden(object: Object3D, hidden: boolean): void

  /** Locks or unlocks the object whatever the file says; undefined: as the file says. */
  setLockOverride(object: Object3D, locked: boolean | undefined): void

  /** What stands in the place of an object, or was copied from it, is hidden, isolated and locked like it. */
  passOnObjectFlags(source: Object3D, heir: Object3D): void

  /** What the user makes is seen, also while others are hidden. */
  showAmongIsolated(object: Object3D): void

  /** Forgets all of it, for an object that leaves the scene for good. */
  dropObjectFlags(object: Object3D): void

  /** Puts all of it aside, for an object with all below it that redo may bring back. */
  keepObjectFlags(root: Object3D): void

  /** The way back, as far as the user has not shown everything since; false for an object that comes for the first time. */
  returnObjectFlags(root: Object3D): boolean

  // Groups

  /** What one pick selects: the groups that the user made, and those of the file that the user dissolved. */
  readonly groups: GroupRegistry

  /** Surfaces that the user joined. */
  readonly surfaceGroups: SurfaceGroups

  // Removed objects

  /** True when the object or an ancestor was deleted in the session, or lies on a layer deleted in the session. */
  isSessionRemoved(object: Object3D): boolean

  /** Marks objects, and optionally whole layers, as deleted in the session; the caller runs the visibility pass. */
  markSessionRemoved(objects: Iterable<Object3D>, layerIndices?: Iterable<number>): void

  /** Takes the marks back. */
  unmarkSessionRemoved(objects: Iterable<Object3D>, layerIndices?: Iterable<number>): void

  /** Closes the menus; without a model says so, naming the feature, and answers false. */
  requireOpenModel(feature: string): boolean

  /** Millimetres per unit of the open model; null when its unit is unknown. */
  millimetersPerModelUnit(): number | null

  /** All passes inside share what they find out about objects and their ancestors. None may be regrouped meanwhile. */
  withPassCache<Result>(passes: () => Result): Result

  /** The same for passes that pause, as while a model is opened. */
  withPassCacheInSteps<Result>(passes: Generator<void, Result>): Generator<void, Result>

  /** Runs the select-all gathering with answers shared between the members of a block. */
  withSelectAllCache<T>(gather: () => T): T

  /** From now on objects are shown that have all of these words; the caller runs the visibility pass. */
  filterBy(terms: readonly string[]): void

  /** Takes the model out of the session, and frees it. */
  closeModel(): void

  /** Which switch hides these objects, and where it is; the end of a sentence. */
  whyHidden(objects: readonly Object3D[]): string

  /** Why nothing of the model is seen, and how it comes back; empty when something is. */
  describeEmptyView(): string

  /** Ends "ghost" when the selection goes; the caller runs the passes. */
  endGhosting(): void

  /** Whether "hide" keeps anything apart. */
  isHideIsolationActive(): boolean

  /** The search text of an object without what the component index adds. */
  baseSearchText: DisplayIndex['baseSearchText']
}
