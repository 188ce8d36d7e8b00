import type { Box3, Camera, LineSegments, Matrix4, Mesh, Object3D, Sprite, Vector3 } from 'three'
import type { EdgeLines } from '../base/geometry/feature_edges.ts'
import type { Point3 } from '../base/geometry/points.ts'
import type { NumberRange } from '../base/interaction/typed_number.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import type { SectionSnapshot } from '../base/view/section_snapshot.ts'
import type { DisplaySettings } from '../base/view/settings_record.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { ViewCamera } from '../views/records.ts'
import type { EdgeTaskTracker } from './core/edge_tasks.ts'
import type { NavigationActivityTracker } from './core/navigation_activity.ts'
import type { EdgeTaskSnapshot, SectionPlaneState, ShownThing, WorkplaneRecord } from './records.ts'
import type { SectionCaps } from './section/section_caps.ts'
import type { SectionScene } from './section/section_scene.ts'

/** What the folders above may call. */
export interface DisplayServices {
  // Start-up, in this order

  /** Dresses the section plane, the workplane grid and the world grid and adds them to the scene. */
  createSceneObjects(): void

  /** Builds the viewer's own lights and adds them to the scene. */
  createViewerLights(): void

  // Redraw. Say what happened, and the next frame shows it; `redraw.ts` tells what that promises.

  /** Objects of the model came, went or changed in form, place, material or visibility; or the lights did. */
  modelChanged(): void

  /** While `change` runs, `modelChanged` means nothing but the looks of these objects. */
  restyle(objects: readonly Object3D[], change: () => void): void

  /** The same for objects that came or went, or changed in anything else, with what is below them. */
  replace(objects: readonly Object3D[], change: () => void): void

  /** Something that is drawn around the model changed: labels, grids, the gizmo, the frame of the section. */
  overlayChanged(): void

  /** One of the four views looks from elsewhere. The camera of the single view is watched. */
  cameraMoved(): void

  /**
   * A finger drags these objects, all of them as it does `pivot`; the list is the same one for the whole drag. When it lets
   * go of them, the model has changed.
   */
  objectsDragged(roots: readonly Object3D[], pivot: Matrix4): void

  /** None of these, but the canvas must be filled anew: it was resized or drawn over, or the four views were rearranged. */
  requestRedraw(): void

  // Drawing

  /** Draws the single view unless the picture on the canvas still holds. */
  renderMainView(): void

  /** Draws the scene with a camera now; `dynamicBounds`: with boxes in place of the model. */
  renderMainFrame(camera: Camera, dynamicBounds?: boolean): void

  /** Makes ready, with pauses, what takes long in the first frame of a large model. */
  prepareFrameInSteps(): Generator<void, void>

  /** Draws one frame of the four views. */
  renderQuadViews(options?: { interactionActive?: boolean; sceneInteractionActive?: boolean }): void

  /** Runs the draws of a picture that has so many pixels for a CSS pixel of the view: what is thin grows with it. */
  drawForPicture(pixelScale: number, draw: () => void): void

  /** Draws the scene in one display mode, for a quad view or a capture. */
  runQuadDisplayModePass(mode: DisplayMode, camera: Camera, options?: { dynamicBounds?: boolean }): void

  /** Nothing is drawn in the single view for as long as this says so; `forced` is asked for a picture that shall be drawn all the same. */
  holdFramesWhile(isHeld: (camera: Camera, forced?: boolean) => boolean): void

  isFrameHeld(camera: Camera, forced?: boolean): boolean

  // Navigation in progress

  readonly navigationActivity: Pick<NavigationActivityTracker, 'bind' | 'clear'>

  /** Boxes stand in for the model right now. */
  isDynamicBoundsActive(): boolean

  /** In quad view: a pointer gesture or a gizmo drag is in progress. */
  quadInteractionActive(): boolean

  /** In quad view: a gizmo is being dragged. */
  quadSceneInteractionActive(): boolean

  // Settings, and what the file says about the display

  /**
   * Changes settings, does what has to follow, and saves them. With `forThisModel` they hold only until another model is
   * opened.
   */
  changeSettings(changes: Partial<DisplaySettings>, options?: { forThisModel?: boolean }): void

  /** Brings all settings into a page or a model that was only just opened, and saves them. */
  applyDisplaySettings(): void

  /** The canvas takes the size of its place on the page, in the resolution of the settings. */
  fitCanvas(): void

  /** Shows the open file in its own display modes, as far as it has any. */
  takeFileAppearance(): void

  /** Builds the open file's lights. */
  loadFileLights(): void

  // Passes over the whole model

  /** Rebuilds the records of these objects and of what is below them; answers what is drawn of them. */
  runRecordBuildPass(changed: readonly Object3D[]): readonly Object3D[]

  /** Rebuilds the materials for the display mode. */
  runDisplayModePass(options?: { refreshHighlights?: boolean }): void

  /** The same with pauses; inside `withPassCacheInSteps`. */
  displayModePassInSteps(options?: { refreshHighlights?: boolean }): Generator<void, void>

  /** Colours selected and locked objects. */
  runMaterialPass(): void

  /** The same, with pauses, for a model of which everything wears its base materials. */
  drawStatesInSteps(): Generator<void, void>

  /** Decides what is drawn: of the whole model, or of these objects when nothing else changed. */
  runVisibilityPass(changed?: readonly Object3D[]): void

  /** Places annotation texts anew. */
  runAnnotationLabelPass(): void

  /** Runs a change of the selection: its first passes cover only what changed. */
  runSelectionTransition<Result>(change: () => Result): Result

  /** Runs a material pass for changed objects, or for all where the section cuts: it dresses all of them at once. */
  runPassFor(objects: readonly Object3D[], pass: () => void): void

  /** Empties the filters; true when they had hidden anything. */
  clearFilters(): boolean

  // Materials

  /** Ends every temporary material state: section clipping, highlight, render order, label size. */
  restoreBaseMaterials(): void

  /** Releases the display materials of an object made in this session and puts its loaded material back. */
  disposeSessionObjectMaterials(object: Object3D): void

  /** Gives meshes whose display mode depends on the view their material for the current view. */
  refreshDisplayModeOverrides(): void

  /** Releases every material made for the quad views. */
  clearQuadModeCaches(): void

  /** Recolours a layer's objects on the next frame. */
  scheduleLayerDisplayRefresh(layerIndex: number): void

  // Annotations

  /** Schedules the label level of detail: at most every 120 ms, at once when forced. */
  scheduleAnnotationLodUpdate(forced?: boolean): void

  /**
   * Sizes and turns the labels for the camera; wrapped by `runAnnotationLabelPass`. In a picture with more pixels for each
   * CSS pixel of the view, smaller ones can be read; text dots keep apart in the one of the four views that is `pictured`.
   */
  updateAnnotationDisplay(pixelScale?: number, pictured?: ViewKey): void

  /** Gives texts that lie in a plane their flat stand-in; before the model index is built. */
  buildPlanarLabelProxies(): void

  /** Takes a rebuilt label's picture and size over to its flat stand-in. */
  refreshPlanarLabelProxy(sprite: Sprite): void

  // Edges

  readonly edgeTaskTracker: EdgeTaskTracker

  /** Binds edge work to a model root; on every index build. */
  bindModelEdgeTaskOwner(root: Object3D | null): EdgeTaskSnapshot

  /** Starts or stops the building of edges; the setting itself is changed through `changeSettings`. */
  setModelEdgesEnabled(enabled: boolean): void

  /** The display mode of the settings needs edges. */
  globalEdgesRequired(): boolean

  /** For a mesh of a model that is still being read: finds its edges, unless edges are switched off. */
  findEdgesAhead(mesh: Mesh): void

  /** Starts the frame-sliced building of edges. */
  scheduleEdgeBatch(options?: { force?: boolean }): void

  /** The next step of the batch that runs, without waiting for its frame. */
  runEdgeStepNow(): void

  cancelModelEdgeBuild(): void

  /**
   * Re-evaluates which edge lines show. Without `restyle` they look as before: other objects are selected or seen, and no more
   * changed.
   */
  refreshEdgeOverlays(options?: { scheduleSectionRebuild?: boolean; restyle?: boolean }): void

  /** Draws these lines over everything, each where its object stands, in place of those of the analysis before. */
  showAnalysedEdges(lines: ReadonlyMap<Object3D, EdgeLines>): void

  // What can be seen, and where

  /**
   * A box of its own around what is visible and a section leaves of it, without a few small things that strayed far away.
   * `withCutAway`: as without a section.
   */
  currentVisibleBounds(options?: { withCutAway?: boolean }): Box3

  /** The same for the near and far planes of a camera: parallel views leave out what strayed far away. */
  boundsToClip(camera: ViewCamera): Box3

  /**
   * The lengths that make sense in the open model, as the user types them: what is larger, or moved farther, makes a speck of the model in
   * any picture of both. Of a length that may be negative or zero the caller says so. `isMove`: what strayed far away may be brought back.
   */
  lengthRange(name: string, options?: { isMove?: boolean }): NumberRange

  /** Recomputes the scene's boxes after objects came, went, moved or changed. */
  updateSceneBounds(): void

  /** The box around what is visible is found anew when it is asked for. */
  invalidateVisibleBounds(): void

  /** What the user works on from now on: views, tools and picks take their measure from it. An empty box changes nothing. */
  setWorkingBounds(box: Box3 | null): void

  /** What the user may see now, with the object where there is one. Mostly the first few of thousands do for an answer. */
  shownThings(): Generator<ShownThing>

  // The section plane

  /** Puts the section plane there. The cut itself follows with `applySectionClipping`. */
  placeSectionPlane(place: Pick<SectionSnapshot, 'position' | 'quaternion' | 'scale'>, settings: object): void

  /** It cuts otherwise from the next `applySectionClipping` on. */
  changeSectionPlane(changes: Partial<SectionPlaneState>): void

  /** The slab follows the typing; a depth of 0 on the way to another one does not switch it off for good. */
  previewSectionDepth(depthMillimeters: number): void

  /** Makes the placed plane what is selected, or no longer; the selected objects are not touched. */
  setSectionPlaneSelected(selected: boolean): void

  /** Takes the plane away, and the cut with it. */
  removeSectionPlane(): void

  /** What of the section plane stands in the scene. */
  readonly sectionScene: SectionScene

  readonly sectionCaps: SectionCaps

  // Its cut

  /** Cuts the model with the plane. */
  applySectionClipping(): void

  /** Undoes the cut on all materials. */
  restoreSectionMaterials(): void

  /** Refreshes the cut on the next frame, once. `moved`: the plane stands where it was, and these objects alone have moved. */
  scheduleSectionRefresh(options?: { rebuildMaterials?: boolean; moved?: readonly Object3D[] }): void

  /** The same while something moves: at once where that is quick, else when the calls have stopped. */
  scheduleSectionCapRebuild(): void

  /** The section plane cuts, or objects still wear what they got for it. */
  isModelCut(): boolean

  /** True when a world point of an object lies on the kept side of the cut, or the cut does not concern it. */
  isKeptBySection(object: Object3D, point: Vector3): boolean

  /** The same for a straight line of an object: what lies in the plane of the cut itself is cut away. */
  isLineKeptBySection(object: Object3D, from: Vector3, to: Vector3): boolean

  /** And for the place where a ray hits an object, as strictly. */
  isHitKeptBySection(object: Object3D, point: Vector3): boolean

  /** True for something flat that lies in the plane of the cut, as what was drawn there does: it stays, whichever side is kept. */
  liesOnCut(object: Object3D): boolean

  /** True when the cut leaves nothing of an object. */
  isCutAway(object: Object3D): boolean

  /** The box around what the cut leaves of an object, given its box; empty when nothing is left. */
  boxKeptBySection(object: Object3D, box: Box3): Box3

  // Workplane and world grid

  /** Points are placed and drawings start on this plane, and its grid shows where it lies. */
  setWorkplane(workplane: WorkplaneRecord): void

  setWorldGridEnabled(enabled: boolean, options?: { announce?: boolean }): void

  /** Shows the plane that a view looks at; default the single view's preset. */
  showWorldGridPlaneForView(view?: ViewKey): void

  syncWorldGridControls(): void

  /** One line object in the look of the grids. */
  createGridLine(points: readonly Point3[], color: number | string, opacity: number): LineSegments

  // The transform gizmo

  /** Puts the transform gizmo into the scene: its handles, and the object that it moves them by. */
  addGizmo(pivot: Object3D, handles: Object3D): void

  /** While a handle is dragged the views don't navigate. */
  setGizmoDragged(isDragged: boolean): void
}
