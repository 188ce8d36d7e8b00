import type { Camera, Object3D, Sprite } from 'three'
import type { InheritedFacts } from '../base/model/ancestor_cache.ts'
import type { ColorRecord } from '../base/model/decoded_objects.ts'
import type { ModelLayer } from '../base/model/model_tables.ts'
import type { LabelOptions } from '../base/model/object_data.ts'
import type { ObjectSearchRecord } from '../base/model/object_search_record.ts'
import type { ObjectType } from '../base/model/object_types.ts'
import type { SelectionItem } from '../selection/records.ts'
import type {
  CurrentLayer,
  DimensionAnchorReport,
  IncomingModelFile,
  IsolationMode,
  LayerState,
  LayerSubtreeItems,
  LayerTreeNode,
  LayerTreeState,
  ModelLoadJournalEntry,
  ModelOpenSource,
  ModelPerformanceProfile,
  RequestedLayer,
} from './records.ts'

/**
 * What the neighbours may call. Plain state (`currentModel`, `renderableObjects`, `layerTree` …) is read from
 * `session.loading`. Pure tests over a layer tree: `core/layer_tree.ts`.
 */
export interface ModelLoadingServices
  extends OpenFlowServices,
    ObjectLookupServices,
    IndexServices,
    LayerServices,
    LockServices,
    ObjectFlagServices,
    IsolationServices {}

export interface OpenFlowServices {
  /** Opens a model from any source; true when it is shown. Never rejects: failures are told to the user. */
  openModel(source: ModelOpenSource): Promise<boolean>
  /** Starts the reading core while the user looks for a file in the system's file picker. */
  prepareParser(): void
  /** No file was picked after all. */
  dismissParser(): void
  /** Opens a file of the system's file picker; false without one. */
  openPickedModel(file: File | null | undefined): Promise<boolean>
  /** Puts a file from the host app into the queue of files to open. */
  queueIncomingModel(file: IncomingModelFile | null | undefined): void
  /** Opens the system's file picker; says so instead while a load runs. */
  chooseModelFile(): void
  /** "Keep waiting" on the loading screen's question. */
  continueModelLoad(): void
  /** "Cancel" on the loading screen. */
  cancelModelLoad(): void
  /** Answers the dialog that asks whether the open model may be released. */
  resolveReleaseDialog(release: boolean): void
  /** Tells that nothing can be drawn any more until the page is loaded anew, or takes that back. */
  tellViewLost(isLost: boolean): void
  /** The notice about a file that could not be opened, or is not shown. */
  isLoadNoticeOpen(): boolean
  /** As its own button does. */
  dismissLoadNotice(): void
  /** Shows what the journal of the last open holds, once at start-up. */
  restoreModelLoadJournal(): ModelLoadJournalEntry | null
  /** Asks the host to open a recent file again; it then arrives as an incoming file. */
  reopenRecentFile(recentId: string): void
  /** The host promised one that has not come yet. */
  isRecentFileAwaited(): boolean
  /** Says so. */
  tellAwaited(): void
  /** Redraws the file menu's list of recent files. */
  refreshRecentFileList(): void
  /** Asks, then lets the host forget its recent files; the files themselves stay. */
  clearRecentFiles(): void
  /** Fills the start page: texts, the newest recent file, the one-time gesture hint. */
  refreshEmptyStatePage(): void
  /** True while the first picture of a large model is still being prepared and the camera has not moved. */
  isInitialDisplayHeld(camera: Camera, forced?: boolean): boolean
  /** Takes the open model out of the session and frees it; safe without a model. */
  unloadCurrentModel(): void
  /** Resets tools, selection, markups and panels for a model change. */
  resetModelSessionState(): void
  /** A text label with material, scale and the keys needed to draw it again; the caller places it. */
  createLabelSprite(text: string, drawColor: ColorRecord, options?: LabelOptions): Sprite
}

/** Facts of a scene object that come from it and its ancestors below the model root. */
export interface ObjectLookupServices {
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
}

export interface IndexServices {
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
  /** Schedules the label level of detail: at most every 120 ms, at once when forced. */
  scheduleAnnotationLodUpdate(forced?: boolean): void
  /** Decides which labels the current camera shows. Call it through `runAnnotationScalePass`. */
  updateAnnotationLabelLod(): void
  /** The owners of all selected annotations. */
  selectedAnnotationRoots(): Set<Object3D>
  /** Thins the point clouds so that together they keep to the profile's budget. */
  applyPointCloudBudget(profile: ModelPerformanceProfile): {
    totalPoints: number
    renderedPoints: number
    ratio: number
  }
}

export interface LayerServices {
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
  /** The session's current layer for new objects, written to the panel's status line. */
  refreshCurrentLayerStatus(): CurrentLayer
  /** Whether a layer can take new objects. */
  requestLayer(layerIndex: number): RequestedLayer
  /** Opens the layer panel and closes what would cover it. */
  openLayersPanel(): void
  /** Redraws the layer rows and runs the visibility pass. */
  renderLayerPanel(options?: { preserveScroll?: boolean }): void
  /** Redraws the layer rows alone. */
  showLayers(options?: { preserveScroll?: boolean }): void
  /** Ends a selection of which something is hidden altogether: the next command would change what nobody sees. */
  deselectHidden(): void
  /** Ends layer isolation and shows or hides every layer. */
  setAllLayersVisible(shown: boolean): void
  /** Fits the slider for long layer names to the list. */
  syncLayerListScrollbar(): void
  /** The layer's node, null when there is none. */
  layerNodeAt(layerIndex: number): LayerTreeNode | null
  /** Full path, else name, else number of a layer. */
  layerDisplayName(layerIndex: number): string
  /** The objects of a layer and its sublayers, as selection items. Which layer counts: the object's own when not given. */
  collectLayerObjects(
    layerIndex: number,
    layerOf?: (object: Object3D) => number,
  ): LayerSubtreeItems<SelectionItem>
  /** Opens the actions of a layer. */
  openLayerActionSheet(layerIndex: number, opener?: HTMLElement | null): void
  /** Closes the action sheet and its dialog. */
  closeLayerActionSheet(options?: { restoreFocus?: boolean }): void
  /** Closes the layer dialog and shows the action sheet again. */
  returnToLayerActionSheet(): void
  /** Makes the sheet's layer the current one; false when it cannot be. */
  setSessionCurrentLayer(): boolean
  /** Layers of the open model were made, renamed or deleted. */
  hasEditedLayers(): boolean
  /** Opens the dialog for one edit of the sheet's layer. */
  openLayerEditDialog(action: 'rename' | 'create' | 'delete'): void
  /** Writes where a new layer would go. */
  describeLayerCreatePlacement(): void
  /** Applies the edit of the layer dialog. */
  applyLayerEdit(): void
  /** Brings the deleted layers back, with all that was on them. */
  restoreDeletedLayers(): void
  /** Selects the visible, unlocked objects of the sheet's layer and its sublayers. */
  selectLayerObjects(): void
  /** Shows only the sheet's layer, its sublayers and its ancestors. */
  isolateLayerSubtree(): void
}

export interface LockServices {
  /** Locked by itself or an ancestor, session locks included; layers don't count. */
  isObjectLocked(object: Object3D): boolean
  /** Locked by itself, an ancestor or any of its layers. Picks, selections and edits respect it. */
  isEffectivelyLocked(object: Object3D | null | undefined): boolean
  /** Locks the selected objects, or unlocks them when all are locked. */
  toggleSelectionLock(): void
  /** Lifts every lock that the user set. */
  clearManualLocks(): void
  /** Starts the unlock tool, or leaves it when it runs; true when it did either. */
  startUnlockObjectTool(): boolean
}

/** For edits that make, copy and replace objects; the caller runs the passes. */
export interface ObjectFlagServices {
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
}

export interface IsolationServices {
  /** Which switch hides these objects, and where it is; the end of a sentence. */
  whyHidden(objects: readonly Object3D[]): string
  /** Why nothing of the model is seen, and how it comes back; empty when something is. */
  describeEmptyView(): string
  /** Shows everything, ghosts or hides what is not selected. */
  setIsolationMode(mode: IsolationMode): void
  /** Ends "ghost" when the selection goes; the caller runs the passes. */
  endGhosting(): void
  /** Others are hidden or ghosted no more. The caller runs the passes. */
  endIsolation(): void
  /** Ends "hide" when none of the isolated objects is left: the picture would stay empty. */
  endIsolationOfNothing(): void
  /** Ends "hide", or says that nothing is isolated. */
  cancelIsolation(): void
  /** Whether "hide" keeps anything apart. */
  isHideIsolationActive(): boolean
  /** Hides the selected objects for this session. */
  hideCurrentComponent(): void
  /** Shows what this session, the isolation or the file hides. */
  showHiddenObjects(): void
  /** Brings back everything hidden, removed or isolated in this session. */
  restoreAllObjects(): void
}
