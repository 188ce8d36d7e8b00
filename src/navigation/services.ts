import type { Box3, Intersection, Object3D, Quaternion, Vector3 } from 'three'
import type { FramingTarget } from '../base/interaction/double_tap.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import type { NamedViewRecord } from '../base/view/named_view_record.ts'
import type { PicturePart } from '../base/view/picture_parts.ts'
import type { ViewKey, ViewportKey } from '../base/view/view_keys.ts'
import type { PickRay } from './pick_ray.ts'
import type { MarkFocus } from './records.ts'

/** What the folders above may call. */
export interface NavigationServices {
  // Start-up

  /** Binds the single view's controls to the canvas. */
  createMainControls(): void

  /** Binds each quad view's controls to its input element, disabled. */
  createQuadControls(): void

  /** Zooming goes toward what two fingers hold, or the mouse points at. */
  installZoomHold(): void

  // The single view

  /** Width by height of the viewport element. */
  viewportAspect(): number

  /** Puts the camera of a fixed preset back onto its axis. */
  keepFixedViewAligned(): void

  /**
   * The single view gets this size, in pixels. The shorter side of the picture goes on showing the same; when the phone was turned,
   * what was framed is so again.
   */
  followViewport(width: number, height: number): void

  /** Lets the single view follow the fingers, in the same time however long a frame takes. */
  stepOrbit(frameTime: number): void

  /** Drops what rotation, panning and zooming are still to come. */
  stopMainOrbitMotion(): void

  /** To be called when something else takes the fingers, or gives them back: then they move the view again that is worked in. */
  refreshViewControls(): void

  /** Binds the controls to the element that takes the current tool's pointers. */
  routeOrbitInputForTool(options?: { recoverOrbitInput?: boolean }): void

  /** Near and far for what is visible. */
  updateCameraClipRange(): void

  /** Takes the camera of the file's "Perspective" view; false when the file has no usable one. */
  applyFilePerspectiveView(): boolean

  // Framing

  /** Fills the single view with a box, from a direction (target to camera) or the current one. */
  frameCameraToBox(box: Box3 | null, direction?: Vector3 | null): void

  /** Shows a preset that fills the view with a box; by default with what is visible. */
  frameViewPreset(preset?: ViewKey, box?: Box3): void

  /** Frames a box from a side, the way from it to the eye: in the free one of four views, or in the single one, which becomes free. */
  frameFreeView(box: Box3, side: Vector3): void

  /** A view is not fitted anew for as long as this says that something is drawn over it. */
  leaveWhileDrawnOver(isDrawnOver: (quadView: ViewKey | '') => boolean): void

  // Double tap and focus

  /** The box that a focus on the selection frames; null without one. */
  focusTargetBox(): Box3 | null

  /** Frames the single view; empty when there was nothing to frame. */
  frameForDoubleTap(target?: FramingTarget | ''): FramingTarget | ''

  /** Frames one quad view; empty when there was nothing to frame. */
  frameQuadView(view: ViewKey, options?: { selectionOnly?: boolean; allOnly?: boolean }): FramingTarget | ''

  /** What views are framed to while marks are selected. */
  focusOnMarks(focus: MarkFocus): void

  /** The same for selected objects; null for none. */
  focusOnSelection(bounds: () => Box3 | null): void

  // Beside bars and panels

  /** The parts of a view that no bar or panel lies over. */
  freeViewParts(view: ViewportKey): readonly PicturePart[]

  /**
   * Moves the single view until these points stand where no bar or panel lies over them. False, and nothing moves, when they
   * find no room there; four views stay as they are.
   */
  slideIntoFreeView(points: readonly Readonly<Vector3>[]): boolean

  /**
   * Shows what the single view shows of the model beside the panel that has just been opened, until the room is taken back.
   * `worksOn`: the places of what else the panel must not cover.
   */
  makeRoomForPanel(worksOn?: () => readonly Readonly<Vector3>[]): void

  takeRoomBack(): void

  /** What the single view was just brought to takes its middle once the open panel closes. */
  awaitRoom(): void

  // What lies below a finger

  /** The ray through a finger, and what it hits of the model. */
  readonly ray: PickRay

  /**
   * What a pointer hits in the model, nearest first: visible and on the kept side of a cut. Lines count within a radius.
   * Fine curves take long: who wants only surfaces says so.
   */
  modelHitsAt(
    pointer: PointerRecord,
    radiusPx: number,
    isWanted?: (object: Object3D) => boolean,
  ): Intersection[]

  /** Makes ready, with pauses, what the first tap on a new model would wait for. */
  lookThroughModel(): Generator<void, void>

  // Pointing out

  /** Shows a box of the model for a moment. */
  pointOut(box: Box3): void

  endPointingOut(): void

  // Axis gizmo

  setAxisGizmoActive(active: boolean): void

  /** Draws the single view's axis gizmo when it changed, or always with `force`. */
  redrawAxisGizmo(force?: boolean): void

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

  /** Turns the view by the time since the last frame. */
  stepAutoOrbit(frameTime: number): void

  /** Degrees per second, kept within 1 to 60. */
  setAutoOrbitSpeed(speed: number): void

  setAutoOrbitDirection(direction: 'clockwise' | 'counterclockwise'): void

  updateAutoOrbitPanel(): void

  openAutoOrbitPanel(): void

  closeAutoOrbitPanel(): void

  // Named views

  /** The named views that the file brings. */
  readFileNamedViews(): NamedViewRecord[]

  /** Of the view that is worked in, or of one of the four; empty for the single one. */
  currentCameraAsNamedView(name?: string, id?: string, view?: ViewKey | ''): NamedViewRecord

  applyNamedView(view: NamedViewRecord, options?: { announce?: boolean; applyMode?: boolean }): boolean

  // The four views

  /** The single view comes back as it was, or goes on where the active one of the four is. */
  setQuadViewEnabled(on: boolean, options?: { carryActiveView?: boolean }): void

  activateQuadView(view: ViewKey, options?: { announce?: boolean }): void

  /** Of all four views, or of some of them. */
  setQuadDisplayMode(mode: DisplayMode, views?: readonly ViewKey[]): void

  /** Gives the transform gizmos the active view's camera and input element. */
  bindGizmosToActiveView(): boolean

  /**
   * One step of the main loop while quad view is on: the turntable, then the active view's controls, then those views that
   * changed, at a pace that leaves the finger its time.
   */
  runQuadFrame(frameTime: number): void

  layoutQuadViewOverlay(options?: { force?: boolean }): boolean

  fitQuadViewToBounds(view: ViewKey, box?: Box3): boolean

  setQuadViewsLinked(on: boolean, options?: { announce?: boolean }): void

  /** Moves the linked views after the given one. */
  syncLinkedQuadViews(view: ViewKey): void

  updateQuadViewLinkToggle(): void

  // Their titles

  handleQuadTitleClick(view: ViewKey): void

  cancelQuadTitleClick(): void

  maximizeQuadView(view: ViewKey): void
}
