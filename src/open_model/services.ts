import type { Object3D, Sprite } from 'three'
import type { InheritedFacts } from '../base/model/ancestor_cache.ts'
import type { FieldComponentRecord } from '../base/model/component_record.ts'
import type { ColorRecord } from '../base/model/decoded_objects.ts'
import type { ModelLayer } from '../base/model/model_tables.ts'
import type { LabelOptions } from '../base/model/object_data.ts'
import type { ObjectSearchRecord } from '../base/model/object_search_record.ts'
import type { ObjectType } from '../base/model/object_types.ts'
import type { GroupRegistry } from './core/group_registry.ts'
import type { SurfaceGroups } from './core/surface_groups.ts'
import type {
  CurrentLayer,
  DimensionAnchorReport,
  IsolationMode,
  LayerState,
  LayerTreeNode,
  LayerTreeState,
  ModelPerformanceProfile,
  OpenFileInfo,
  RequestedLayer,
} from './records.ts'
import type { NewSelection } from './selected.ts'

/** What the folders above may call. */
export interface OpenModelServices {
  // The model as a whole

  /** The model is in the scene now, and the session works on it. */
  enterModel(model: Object3D, file: OpenFileInfo): void

  /** Prepares a new model. Until that is done nobody may draw it, or ask what it holds; when it fails the model goes. */
  installInSteps<Result>(steps: Generator<void, Result>): Generator<void, Result>

  /** Decides the budgets of the open model by the size of its file and by what the index holds. */
  judgeModelSize(): ModelPerformanceProfile

  /** Takes the model out of the session, and frees it. */
  closeModel(): void

  /** Closes the menus; without a model says so, naming the feature, and answers false. */
  requireOpenModel(feature?: string): boolean

  /** Millimetres per unit of the open model; null when its unit is unknown. */
  millimetersPerModelUnit(): number | null

  // The index of the model

  /** Builds every list of the model index, for a newly opened model. */
  buildDisplayObjectIndexInSteps(): Generator<void, void>

  /**
   * The same for these objects and all below them alone: they came, went or have other records now. Call it through
   * `runRecordBuildPass`. Answers what is drawn of them, and of the annotations that they belong to.
   */
  reindexObjects(roots: readonly Object3D[]): readonly Object3D[]

  /** An annotation shows another text now. */
  reindexLabel(sprite: Sprite, text: string): void

  /** Where objects, their texts and dimensions stand after they were moved, and how large texts are after they changed. */
  refreshIndexedPlaces(roots: readonly Object3D[]): void

  /** The search record of a renderable. */
  objectRecordOf(object: Object3D): ObjectSearchRecord | null

  /** All in whose corpus the text stands, without putting every corpus together. The text is in lower case. */
  recordsWithText(text: string): ObjectSearchRecord[]

  /** What the panel-number index knows of an object's component: search and filters find the object by that, too. */
  noteComponentText(object: Object3D, text: string): void

  /** Judges whether the anchors of the dimensions lie away from the model. */
  recordAnnotationLineQuarantine(): DimensionAnchorReport

  /** Thins the point clouds so that together they keep to the profile's budget. */
  applyPointCloudBudget(profile: ModelPerformanceProfile): {
    totalPoints: number
    renderedPoints: number
    ratio: number
  }

  // What an object is

  /** The nearest one; "Unknown" for an object outside of the model. */
  objectTypeOf(object: Object3D | null | undefined): ObjectType | 'Unknown'

  /** The object type as shown to the user; a Brep with its number of faces. */
  objectTypeLabel(object: Object3D): string

  /** The name shown to the user for an object. */
  objectDisplayName(object: Object3D): string

  /** How the object is drawn, as shown to the user. */
  describeRenderKind(object: Object3D): string

  /** Number of faces of the Brep that the object draws, null when unknown. */
  findBrepFaceCount(object: Object3D): number | null

  /** True for curves, lines, arcs and circles that belong to no annotation. */
  isCurveObject(object: Object3D): boolean

  /** True for texts, dots, leaders and dimensions, and for what draws them. */
  isAnnotationObject(object: Object3D): boolean

  /** The text that an annotation shows, else the object's name, else an empty text. */
  findAnnotationText(object: Object3D | null | undefined): string

  /** A text label with material, scale and the keys needed to draw it again; the caller places it. */
  createLabelSprite(text: string, drawColor: ColorRecord, options?: LabelOptions): Sprite

  // What an object belongs to, and what belongs to it

  /** What comes from an object and all around it. Within a pass, objects for which that is the same share the answer. */
  inheritedFactsOf(object: Object3D): InheritedFacts

  /** True when the object is the ancestor or lies below it. */
  isDescendantOf(object: Object3D | null | undefined, ancestor: Object3D | null | undefined): boolean

  /** The node that stands for the whole annotation; the object itself when it belongs to none. */
  annotationOwnerOf(object: Object3D): Object3D

  /** The outermost block instance around the object. */
  instanceRootOf(object: Object3D): Object3D | null

  /** The placed block that is one component with the object in it, the outermost one. */
  componentBlockOf(object: Object3D): Object3D | null

  /** False for a block that a whole building was drawn in, and for one that the user took apart: what is in them counts. */
  isComponentBlock(block: Object3D): boolean

  /** Meshes, lines, points and sprites of the subtree, without overlays. */
  collectDrawableObjects(object: Object3D | null | undefined): Object3D[]

  /** Index of the nearest layer, -1 for none. */
  layerIndexOf(object: Object3D): number

  /** Index of the layer whose colour the object shows: that of its block for members that take their colour from it. */
  colorLayerOf(object: Object3D): number

  /** Every layer index of the object and its ancestors, nearest first. */
  layerIndicesOf(object: Object3D): readonly number[]

  /** Full path, else name, of the object's nearest layer. */
  objectLayerPath(object: Object3D): string

  // Layers, and their names

  /** Layer records of the open model, session layers included. */
  modelLayers(): ModelLayer[]

  /** The layer's node, null when there is none. */
  layerNodeAt(layerIndex: number): LayerTreeNode | null

  /** Full path, else name, else number of a layer. */
  layerDisplayName(layerIndex: number): string

  /** Starts the layer state of a newly opened model. */
  rebuildLayerTreeFromModel(): void

  /** Adds a layer below another one, or at the root, and answers its index. */
  addLayer(layer: ModelLayer, parent: LayerTreeNode | null): number

  /** Gives a layer another name: the paths of its sublayers and all search texts follow. */
  renameLayer(node: LayerTreeNode, name: string): void

  // The switches of layers. The caller redraws the panel and runs the passes

  /** Whether the layer and its ancestors are shown in this session. */
  isLayerVisible(layerIndex: number): boolean

  /** Whether the layer or an ancestor is locked in this session. */
  isLayerLocked(layerIndex: number): boolean

  /** The live values that the tests of layers for new objects take. */
  layerTreeState(): LayerTreeState

  /** Switches a layer on or off. While layers are shown alone, it joins or leaves them. */
  setLayerShown(layerIndex: number, shown: boolean): void

  /** Switches all layers on, or off. */
  setAllLayersShown(shown: boolean): void

  /** Shows this layer with its sublayers, and no others. */
  showLayerAlone(layerIndex: number): void

  /** Locks a layer, or unlocks it. */
  setLayerLocked(layerIndex: number, locked: boolean): void

  /** Gives a layer a colour of the session: "#" and six hexadecimal digits. */
  setLayerColor(layerIndex: number, color: string): void

  /** Layers get back the colours of the file; the caller redraws the model and the panel. */
  forgetLayerColors(): void

  /** The panel hides what is below the layer, or shows it again. The id is that of the layer's node. */
  toggleLayerFold(id: string): void

  /** What a stored view keeps of the layers. */
  layerStates(): LayerState[]

  /** Takes it over; the caller redraws the panel and runs the passes. */
  restoreLayerStates(stored: readonly LayerState[]): void

  // The layer for new objects

  /** The layer that takes new objects. One that was deleted gives way to the first that can take them. */
  currentLayer(): CurrentLayer

  /** Makes another layer the current one. */
  setCurrentLayer(layer: Pick<CurrentLayer, 'id' | 'index'>): void

  /** Whether a layer can take new objects. */
  requestLayer(layerIndex: number): RequestedLayer

  // What is shown

  /**
   * Recomputes what is drawn from all switches at once; for these objects of the model alone when nothing else changed. Call it
   * through `runVisibilityPass`.
   */
  applyObjectVisibility(changed?: readonly Object3D[]): void

  /** The same with pauses; inside `withPassCacheInSteps`. */
  applyObjectVisibilityInSteps(changed?: readonly Object3D[]): Generator<void, void>

  /** From now on objects are shown that have all of these words; the caller runs the visibility pass. */
  filterBy(terms: readonly string[]): void

  /** True when the file shows the object and all its ancestors. */
  isFileVisible(object: Object3D): boolean

  /** True when nothing hides the object, its ancestors or the model itself, wherever the camera looks. */
  isVisibleInModel(object: Object3D | null | undefined): boolean

  /** The same, but false for labels that are left out at the moment. */
  isDrawnNow(object: Object3D): boolean

  /** Which switch hides these objects, and where it is; the end of a sentence. */
  whyHidden(objects: readonly Object3D[]): string

  /** Why nothing of the model is seen, and how it comes back; empty when something is. */
  describeEmptyView(): string

  // Objects that the user hides, shows alone or locks

  /** Hides the object for this viewing, or takes that back. */
  setHidden(object: Object3D, hidden: boolean): void

  /** Shows again what the user has hidden, and on demand also what the file hides. The caller runs the visibility pass. */
  showHidden(options?: { alsoOfFile?: boolean }): void

  /** Nothing is set apart, or others are ghosted, or all but these objects are hidden. The caller runs the passes. */
  isolate(mode: IsolationMode, objects?: Iterable<Object3D>): void

  /** Whether "hide" keeps anything apart. */
  isHideIsolationActive(): boolean

  /** Ends "ghost" when the selection goes; the caller runs the passes. */
  endGhosting(): void

  /** While others are hidden, the object is seen as well: what the user makes never comes up hidden. */
  showAmongIsolated(object: Object3D): void

  /** Locked by itself or an ancestor, session locks included; layers don't count. */
  isObjectLocked(object: Object3D): boolean

  /** Locked by itself, an ancestor or any of its layers. Picks, selections and edits respect it. */
  isEffectivelyLocked(object: Object3D | null | undefined): boolean

  /** Locks or unlocks the object whatever the file says; undefined: as the file says. */
  setLockOverride(object: Object3D, locked: boolean | undefined): void

  /** What stands in the place of an object, or was copied from it, is hidden, isolated and locked like it. */
  passOnObjectFlags(source: Object3D, heir: Object3D): void

  /** The object is neither hidden, isolated nor locked any more: it leaves the scene for good. */
  dropObjectFlags(object: Object3D): void

  /** Puts all of it aside, for an object with all below it that may come back. */
  keepObjectFlags(root: Object3D): void

  /** The way back, as far as the user has not shown everything since; false for an object that comes for the first time. */
  returnObjectFlags(root: Object3D): boolean

  // Removed objects

  /** True when the object or an ancestor was deleted in the session, or lies on a layer deleted in the session. */
  isSessionRemoved(object: Object3D): boolean

  /** Marks objects, and optionally whole layers, as deleted in the session; the caller runs the visibility pass. */
  markSessionRemoved(objects: Iterable<Object3D>, layerIndices?: Iterable<number>): void

  /** Takes the marks back. */
  unmarkSessionRemoved(objects: Iterable<Object3D>, layerIndices?: Iterable<number>): void

  // Selection, groups and components

  /** Selects these items and nothing else; without any, nothing is selected. Nothing is redrawn. */
  select(selection: NewSelection): void

  /** What is selected stays, and is described anew: what is not given holds on. */
  describeSelection(
    description: Partial<Pick<NewSelection, 'items' | 'displayName' | 'componentRecord'>>,
  ): void

  /** What one pick selects: the groups that the user made, and those of the file that the user dissolved. */
  readonly groups: GroupRegistry

  /** Surfaces that the user joined. */
  readonly surfaceGroups: SurfaceGroups

  /** Takes over which component an object belongs to, and which one a text names. */
  noteComponents(
    byObject: WeakMap<Object3D, FieldComponentRecord>,
    byLabel: WeakMap<Object3D, FieldComponentRecord>,
  ): void

  /** Until they are found anew, no object belongs to a component. */
  forgetComponents(): void

  // Passes over many objects

  /** All passes inside share what they find out about objects and their ancestors. None may be regrouped meanwhile. */
  withPassCache<Result>(passes: () => Result): Result

  /** The same for passes that pause, as while a model is opened. */
  withPassCacheInSteps<Result>(passes: Generator<void, Result>): Generator<void, Result>

  /** Runs the select-all gathering with answers shared between the members of a block. */
  withSelectAllCache<T>(gather: () => T): T
}
