import type { Box3, Object3D, Quaternion, Vector3 } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { FramingTarget } from '../base/interaction/double_tap.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import type { VersionOffer } from '../base/storage/version_offers.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import type { NamedViewRecord } from '../base/view/named_view_record.ts'
import type { PicturePart } from '../base/view/picture_parts.ts'
import type { ViewKey, ViewportKey } from '../base/view/view_keys.ts'
import type { ViewSessionRecord } from './core/view_session_format.ts'
import type { ViewCamera } from './records.ts'

/** What the neighbours may call. Cameras, controls and boxes are read from `session.navigation`. */
export interface NavigationServices {
  // Start-up

  /** Binds the single view's controls to the canvas. */
  createMainControls(): void
  /** Binds each quad view's controls to its input element, disabled. */
  createQuadControls(): void
  /** Zooming goes toward what two fingers hold, or the mouse points at. */
  installZoomHold(): void

  // When the model goes

  /** Once it is gone: closes the panels of views, and shows that there is no model. */
  forgetModel(): void

  // The single view

  /** Width by height of the viewport element. */
  viewportAspect(): number
  /** Canvas pixels that one model unit covers at a distance from the camera; 0 when unknown. */
  mainPixelsPerWorldUnit(distance: number, pixelHeight?: number): number
  /** Applies a preset and the current tool's finger and mouse mapping; without a preset only the mapping. */
  applyViewPreset(preset?: ViewKey, options?: { recoverOrbitInput?: boolean }): void
  /** Puts the camera of a fixed preset back onto its axis. */
  keepFixedViewAligned(): void
  /**
   * The single view gets this size, in pixels. The shorter side of the picture goes on showing the same; when the phone was turned,
   * what was framed is so again.
   */
  followViewport(width: number, height: number): void
  /** No gizmo drag, quad view or dialog stands against navigating in the single view. */
  canEnableMainOrbitControls(): boolean
  /** Binds the controls to the element that takes the current tool's pointers. */
  routeOrbitInputForTool(options?: { recoverOrbitInput?: boolean }): void
  /** Drops what rotation, panning and zooming are still to come. */
  stopMainOrbitMotion(): void
  /** The controls of the single view hold no gesture. */
  isOrbitIdle(): boolean
  /** Takes the camera of the file's "Perspective" view; false when the file has no usable one. */
  applyFilePerspectiveView(): boolean

  // Orbit controls of any view

  /** Frees controls from pointers that they lost track of. */
  resetOrbitPointerState(
    controls: OrbitControls,
    options?: { element?: HTMLElement | SVGElement | null },
  ): { clearedPointerCount: number }
  /** Ids of the pointers that the controls hold. */
  heldPointerIds(controls: OrbitControls): readonly number[]

  // Scene boxes and framing

  /** Recomputes the scene's boxes after objects came, went, moved or changed. */
  updateSceneBounds(): void
  /** What the user works on from now on: views, tools and picks take their measure from it. An empty box changes nothing. */
  setWorkingBounds(box: Box3 | null): void
  invalidateVisibleBounds(): void
  /**
   * A box of its own around what is visible and a section leaves of it, without a few small things that strayed far away.
   * `withCutAway`: as without a section.
   */
  currentVisibleBounds(options?: { withCutAway?: boolean }): Box3
  /** Near and far for what is visible; wrapped by `shell.runClipRangePass`. */
  updateCameraClipRange(): void
  /** Fills the single view with a box, from a direction (target to camera) or the current one. */
  frameCameraToBox(box: Box3 | null, direction?: Vector3 | null): void
  /** Shows a preset that fills the view with a box; by default with what is visible. */
  frameViewPreset(preset?: ViewKey, box?: Box3): void
  /** Parallel views show all that is switched on again. */
  coverFocus(): void
  /**
   * After something was hidden or shown: a view in which nothing is left shows what is visible, and one that has only a speck of it
   * and nothing of what was `shown`.
   */
  keepModelInSight(shown?: readonly Object3D[]): void
  /** The parts of a view that no bar or panel lies over. */
  freeViewParts(view: ViewportKey): readonly PicturePart[]
  /**
   * Moves the single view until these points stand where no bar or panel lies over them. False, and nothing moves, when they
   * find no room there; four views stay as they are.
   */
  slideIntoFreeView(points: readonly Readonly<Vector3>[]): boolean
  /** Shows what the single view shows of the model beside the panel that has just been opened, until the room is taken back. */
  makeRoomForPanel(): void
  takeRoomBack(): void
  /** What the single view was just brought to takes its middle once the open panel closes. */
  awaitRoom(): void

  // Double tap and focus

  /** Frames the earlier selection, or everything, when the tap completes a double tap; true when it did. */
  handleDoubleTapFraming(tap: PointerRecord, view?: ViewportKey): boolean
  /** The selected measurement marks whose objects still exist. */
  selectedMeasurementMarkups(): MeasurementMark[]
  /** The box that a focus on the selection frames; null without one. */
  focusTargetBox(): Box3 | null
  /** Frames the single view; empty when there was nothing to frame. */
  frameForDoubleTap(target?: FramingTarget | ''): FramingTarget | ''
  /** Frames one quad view; empty when there was nothing to frame. */
  frameQuadView(view: ViewKey, options?: { selectionOnly?: boolean; allOnly?: boolean }): FramingTarget | ''
  /** Frames a box from a side, the way from it to the eye: in the free one of four views, or in the single one, which becomes free. */
  frameFreeView(box: Box3, side: Vector3): void

  // Axis gizmo

  setAxisGizmoActive(active: boolean): void
  updateAxisGizmoVisibility(): void
  /** Draws the single view's axis gizmo when it changed, or always with `force`. */
  redrawAxisGizmo(force?: boolean): void
  /** Applies length, line width and corner of the settings. */
  applyAxisGizmoSettings(): void
  /** Draws axes for a camera rotation into a canvas; false when it is too small. */
  drawAxisGizmo(
    canvas: HTMLCanvasElement,
    rotation: Quaternion,
    options?: { lineWidth?: number; compact?: boolean },
  ): boolean

  // Turntable

  /** False when it could not start. */
  setAutoOrbitRunning(on: boolean, options?: { announce?: boolean }): boolean
  stopAutoOrbit(options?: { closePanel?: boolean }): void
  /** Lets the single view follow the fingers, in the same time however long a frame takes. */
  stepOrbit(frameTime: number): void
  /** Turns the view by the time since the last frame. */
  stepAutoOrbit(frameTime: number): void
  /** Degrees per second, kept within 1 to 60. */
  setAutoOrbitSpeed(speed: number): void
  setAutoOrbitDirection(direction: 'clockwise' | 'counterclockwise'): void
  updateAutoOrbitPanel(): void
  openAutoOrbitPanel(): void
  closeAutoOrbitPanel(): void

  // Named views and view snapshots

  openNamedViewsPanel(): void
  closeNamedViewsPanel(options?: { restoreFocus?: boolean }): void
  /** Saves the current camera under the name typed in the panel. */
  saveNamedView(): void
  applyNamedView(view: NamedViewRecord, options?: { announce?: boolean; applyMode?: boolean }): boolean
  /** Of the view that is worked in, or of one of the four; empty for the single one. */
  currentCameraAsNamedView(name?: string, id?: string, view?: ViewKey | ''): NamedViewRecord
  /** A named view of this viewing that no snapshot holds. */
  hasUnsavedViews(views?: readonly NamedViewRecord[]): boolean
  /** Asks first when the oldest one would go. */
  saveViewSnapshot(): Promise<void>
  openViewSessionHistoryPanel(): void
  closeViewSessionHistoryPanel(options?: { restoreFocus?: boolean }): void
  updateViewSessionButtons(): void
  /** Of other versions of the open file, which this one may take over. */
  offeredSnapshots(): readonly VersionOffer<ViewSessionRecord>[]
  /** The canvas as a small picture; call it through `shell.captureViewSessionThumbnailSafely`. */
  captureViewSessionThumbnail(): string

  // Quad views

  /** The single view comes back as it was, or goes on where the active one of the four is. */
  setQuadViewEnabled(on: boolean, options?: { carryActiveView?: boolean }): void
  activateQuadView(view: ViewKey, options?: { announce?: boolean }): void
  /** Of all four views, or of some of them. */
  setQuadDisplayMode(mode: DisplayMode, views?: readonly ViewKey[]): void
  /** The four views start as the open file says, and for the rest as usual. The caller sees to the edges. */
  takeQuadDisplayModes(modes: Partial<Record<ViewKey, DisplayMode>>): void
  /** Gives the transform gizmos the active view's camera and input element. */
  bindGizmosToActiveView(): boolean
  /**
   * One step of the main loop while quad view is on: the turntable, then the active view's controls, then those views that
   * changed, at a pace that leaves the finger its time.
   */
  runQuadFrame(frameTime: number): void
  layoutQuadViewOverlay(options?: { force?: boolean }): boolean
  /** The element that takes a quad view's pointer input. */
  quadViewInputElement(view: ViewKey): HTMLElement | null
  configureQuadViewControls(view: ViewKey): void
  /** The view's camera, sized for a cell of that many pixels. */
  resizeQuadViewCamera(view: ViewKey, width: number, height: number): ViewCamera
  fitQuadViewToBounds(view: ViewKey, box?: Box3): boolean
  /** Moves the linked views after the given one. */
  syncLinkedQuadViews(view: ViewKey): void
  setQuadViewsLinked(on: boolean, options?: { announce?: boolean }): void
  updateQuadViewLinkToggle(): void
  /** Draws the axis gizmos of the quad views that changed. */
  drawQuadViewAxisGizmos(force?: boolean): void

  // View titles and quick settings

  updateSingleViewTitle(): void
  handleQuadTitleClick(view: ViewKey): void
  cancelQuadTitleClick(): void
  maximizeQuadView(view: ViewKey): void
  /** Gives the single view its own display mode back, if it still wears that of one of the four. */
  leaveEnlargedView(): void
  openQuadViewModePicker(view: ViewKey, options?: { context?: 'single' | 'quad' }): void
  closeQuadViewModePicker(options?: { restoreFocus?: boolean }): void
  setPickerDisplayMode(mode: DisplayMode): void
  runQuadViewPrimaryAction(action: string): void
  toggleQuadViewQuickOption(toggle: string): void
  runQuadViewQuickAction(action: string): void
}
