import type { Box3, Camera, LineSegments, Matrix4, Mesh, Object3D, Sprite, Vector3 } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import type { SectionSnapshot } from '../base/view/section_snapshot.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { EdgeTaskTracker } from './core/edge_tasks.ts'
import type { NavigationActivityTracker } from './core/navigation_activity.ts'
import type { EdgeTaskSnapshot, SectionOrientation } from './records.ts'

/** What the neighbours may call. */
export interface DisplayServices {
  // Start-up, in this order

  /** Dresses the section plane, the workplane grid and the world grid and adds them to the scene. */
  createSceneObjects(): void
  /** Builds the viewer's own lights and adds them to the scene. */
  createViewerLights(): void

  // When the model goes

  /** Gives its objects back as the file has them, and forgets what was made for them. */
  forgetModel(): void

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
  /** Texts of the model were sized, turned, shown or left out for the camera. */
  textsPlaced(): void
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
  /** Draws the scene as if the display mode were another one; call it through `shell.runQuadDisplayModePass`. */
  renderInDisplayMode(mode: DisplayMode, camera: Camera, options?: { dynamicBounds?: boolean }): void

  /** Runs the draws of a picture that has so many pixels for a CSS pixel of the view: what is thin grows with it. */
  drawForPicture(pixelScale: number, draw: () => void): void

  // Navigation in progress

  readonly navigationActivity: Pick<NavigationActivityTracker, 'bind' | 'clear'>
  /** Frees the boxes that stand in for the model while the view moves. */
  forgetNavigationBoxes(): void
  /** Boxes stand in for the model right now. */
  isDynamicBoundsActive(): boolean
  /** In quad view: a pointer gesture or a gizmo drag is in progress. */
  quadInteractionActive(): boolean
  /** In quad view: a gizmo is being dragged. */
  quadSceneInteractionActive(): boolean

  // Merged copies that are drawn in place of the model's objects

  /** Forgets them and their model. */
  disposeStaticBatches(): void
  /** They are compared with the whole model again before the next frame, whatever `restyle` and `replace` say. */
  invalidateStaticBatches(): void

  // Materials. Whole-model passes run through the shell's pass entry points.

  /** Objects of the model came or went: what is known of all of them together is found out anew. */
  forgetObjectList(): void
  /** Gives an object its material for the display mode and shows it. */
  applyDisplayModeMaterial(object: Object3D): void
  /** The same for many, of which those that look alike share the work. */
  applyDisplayMaterials(objects: Iterable<Object3D>): void
  /** The same for every renderable; wrapped by `shell.runDisplayModePass`. */
  rebuildDisplayMaterialsInSteps(options?: { refreshHighlights?: boolean }): Generator<void, void>
  /** Ends every temporary material state: section clipping, highlight, render order, label size. */
  restoreBaseMaterials(): void
  /** The same for those who look at each object anyway. They call `end` when none wears anything else any more. */
  beginRestoring(): { restore(object: Object3D): void; end(): void }
  /** Releases the display materials of an object made in this session and puts its loaded material back. */
  disposeSessionObjectMaterials(object: Object3D): void
  /**
   * Draws selection, locks and ghosting over the base materials. `letGo`: nothing else changed than that these are no longer selected
   * and others are, and there is no annotation among them.
   */
  applyHighlightMaterials(options?: { letGo?: readonly Object3D[] }): void
  /** The same, with pauses, for a model of which everything wears its base materials. */
  drawStatesInSteps(): Generator<void, void>
  /** The same, limited to what a selection change touched where that is enough; wrapped by `shell.runMaterialPass`. */
  fastHighlightPass(): void
  /** The visibility pass, skipped where a selection change cannot matter; wrapped by `shell.runVisibilityPass`. */
  fastVisibilityPass(changed?: readonly Object3D[]): void
  /** Runs a material pass as if these objects were the whole model. */
  restrictMaterialPass(objects: readonly Object3D[], pass: () => void): void
  /** The section plane cuts, or objects still wear what they got for it. */
  isModelCut(): boolean
  /** Runs a material pass for changed objects, or for all where the section cuts: it dresses all of them at once. */
  runPassFor(objects: readonly Object3D[], pass: () => void): void
  /** Gives meshes whose display mode depends on the view their material for the current view. */
  refreshDisplayModeOverrides(): void
  /** Releases every material made for the quad views. */
  clearQuadModeCaches(): void

  // What the file says about the display

  /** Shows the open file in its own display modes, as far as it has any. */
  takeFileAppearance(): void

  // Lights

  /** Builds the open file's lights. */
  loadFileLights(): void
  clearFileLights(): void
  /** Sets the lights for a display mode, by default that of the settings. */
  applyDisplayModeLights(mode?: DisplayMode): void

  // Annotations

  /** Gives texts that lie in a plane their flat stand-in; before the model index is built. */
  buildPlanarLabelProxies(): void
  /**
   * Sizes and turns the labels for the camera; wrapped by `shell.runAnnotationLabelPass`. In a picture with more pixels for each
   * CSS pixel of the view, smaller ones can be read; text dots keep apart in the one of the four views that is `pictured`.
   */
  updateAnnotationDisplay(pixelScale?: number, pictured?: ViewKey): void
  /** Takes a rebuilt label's picture and size over to its flat stand-in. */
  refreshPlanarLabelProxy(sprite: Sprite): void

  // Model edges

  readonly edgeTaskTracker: EdgeTaskTracker
  /** Binds edge work to a model root; on every index build. */
  bindModelEdgeTaskOwner(root: Object3D | null): EdgeTaskSnapshot
  /** Starts or stops the building of edges; the setting itself is changed through `shell.changeSettings`. */
  setModelEdgesEnabled(enabled: boolean): void
  /** The display mode or a quad view needs edges. */
  modelEdgesRequired(): boolean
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
  /** Takes colours and width of the edges from the settings. */
  refreshEdgeMaterials(): void
  /** Gives the edges new materials after the follow-layer-colour switch. */
  disposeEdgeMaterialCaches(): void
  /** Removes every edge line. */
  disposeModelEdges(options?: { preserveOwner?: boolean }): void
  /** Recolours a layer's objects on the next frame. */
  scheduleLayerDisplayRefresh(layerIndex: number): void

  // Section plane

  /** Menu entry: the create dialog, or the panel of the placed plane. */
  openSectionPlaneFeature(): void
  openSectionPlaneCreateDialog(): void
  closeSectionPlaneCreateDialog(options?: { restoreFocus?: boolean }): void
  startSectionPlaneDrawing(orientation: SectionOrientation): void
  /** Takes a corner of the rectangle being drawn; true when the tap was used. */
  handleSectionDrawTap(tap: PointerRecord): boolean
  /** False when none is being drawn. */
  cancelSectionPlaneDrawing(options?: { announce?: boolean }): boolean
  openSectionPanel(): void
  closeSectionPanel(): void
  /** Fills the panel from the state and shows or hides the plane's frame. */
  syncSectionPanel(): void
  /** Reads the panel into the state and cuts again. */
  applySectionPanelInputs(options?: { rebuildMaterials?: boolean }): void
  /** Makes the placed plane what is selected, or no longer; the selected objects are not touched. */
  setSectionPlaneSelected(selected: boolean): void
  /** The plane as it is stored with a view. */
  sectionSnapshot(): SectionSnapshot
  /** Places the plane as a stored view had it, or takes it away. Answers what the user should know about it, if anything. */
  restoreSectionPlane(stored: SectionSnapshot): string
  /** Whatever puts another plane in the place of the present one is a step of the undo history, `isKept` then. */
  replaceSectionPlane<Answer>(label: string, replace: () => Answer): { answer: Answer; isKept: boolean }
  /** Drops the plane without a word. */
  resetSectionPlane(): void
  /** Switches the placed plane's cut off or on and says so; its place is kept. */
  toggleSectionPlane(): void
  /** The panel's reset: the plane back to the middle of the model, cutting, not flipped, without a depth of its own. */
  recenterSectionPlane(): void
  /** Shows a typed depth, in millimetres, before it is taken over. */
  previewSectionDepth(depthMillimeters: number): void
  /** Deletes the placed plane; false without one. */
  deleteSectionPlane(options?: { announce?: boolean }): boolean
  /** Cuts the model with the plane. */
  applySectionClipping(): void
  /** Undoes the cut on all materials. */
  restoreSectionMaterials(): void
  /** Refreshes the cut on the next frame, once. */
  scheduleSectionRefresh(options?: { rebuildMaterials?: boolean }): void
  /** Closes the cut anew if anything about it has changed. */
  rebuildSectionCaps(): void
  /** The same while something moves: at once where that is quick, else when the calls have stopped. */
  scheduleSectionCapRebuild(): void
  /** True when a world point of an object lies on the kept side of the cut, or the cut does not concern it. */
  isKeptBySection(object: Object3D, point: Vector3): boolean
  /** True when the cut leaves nothing of an object. */
  isCutAway(object: Object3D): boolean
  /** The box around what the cut leaves of an object, given its box; empty when nothing is left. */
  boxKeptBySection(object: Object3D, box: Box3): Box3

  // Workplane

  startWorkplanePick(mode: 'object' | 'three-point'): void
  /** Offers a tap to the running pick; true when it was used. */
  handleWorkplanePickTap(tap: PointerRecord): boolean
  /** Hides the panel and ends a running pick. */
  closeWorkplanePanel(): void
  /** Makes the world's XY plane the workplane, and drops a running pick. */
  restoreWorldWorkplane(): void
  /** Back to the world's XY plane, grid hidden. */
  resetWorkplane(): void

  // World grid

  rebuildWorldGrid(): void
  setWorldGridEnabled(enabled: boolean, options?: { announce?: boolean }): void
  /** Shows the plane that a view looks at; default the single view's preset. */
  showWorldGridPlaneForView(view?: ViewKey): void
  syncWorldGridControls(): void
  /** One line object in the look of the grids. */
  createGridLine(points: readonly Point3[], color: number | string, opacity: number): LineSegments
}
