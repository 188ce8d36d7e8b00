import type { Box3, Intersection, Line, Object3D, Ray } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerLike, PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { FieldComponentRecord } from '../base/model/component_record.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { ViewKey, ViewportKey } from '../base/view/view_keys.ts'
import type {
  CurveHit,
  CutEdge,
  CutFaceHit,
  CutSide,
  EdgeStep,
  NoToolPoint,
  SnapCandidate,
  SnapResult,
  ToolPoint,
  WorkplanePickMode,
} from './records.ts'

export interface SelectionCommandOptions {
  /** What must be selected: so many objects, 1 when not given, or whatever passes the command's own test. */
  needs?: number | (() => boolean)
  /** With a test: it takes several objects, too, and the user says when it is enough. */
  takesSeveral?: boolean
  /** Said when the user forces the command with a selection that does not do. */
  notReadyMessage?: string
  /** The command's button stands in the select menu; else in the output menu. */
  inSelectMenu?: boolean
}

/** What the folders above may call. */
export interface SelectionServices {
  // Commands that wait for a selection

  /** Runs the command when the selection qualifies, else waits for it. False without a model. */
  startSelectionCommand(label: string, execute: () => void, options?: SelectionCommandOptions): boolean

  /** After a pick: runs the waiting command when it is ready. False when none waits. */
  finishPendingCommand(options?: { force?: boolean }): boolean

  cancelPendingCommand(options?: { announce?: boolean }): boolean

  // Taps in "select"

  /** The select tool's answer to a tap in the single view or the active quad view. */
  handleSelectTap(tap: PointerRecord, view?: ViewportKey): void

  /** What lies over the model gets a tap in "select" first, the latest of those who ask for it before the others. */
  takeTapsBefore(take: (tap: PointerRecord) => boolean): void

  /** Whether this tap would be the second of a double tap that frames the view. Changes nothing. */
  isSecondTap(event: PointerLike, view?: ViewKey | 'single'): boolean

  /** Frames the earlier selection, or everything, when the tap completes a double tap; true when it did. */
  handleDoubleTapFraming(tap: PointerRecord, view?: ViewportKey): boolean

  /** Menu command: selects the placed section plane. */
  quickSelectSectionPlane(): boolean

  // The selection

  /** What a hit object stands for: itself, its block instance, what is seen and free of its group. */
  resolveSelectionItem(object: Object3D, componentRecord?: FieldComponentRecord | null): SelectionItem | null

  /** The same, with what is hidden or locked in its group. */
  resolveWhole(object: Object3D): SelectionItem | null

  /** The same, but of a group only the one that was hit. */
  resolveWithoutGroup(object: Object3D): SelectionItem | null

  /** Makes one picked object the selection, or says why not. */
  selectObject(
    object: Object3D,
    displayName?: string,
    componentRecord?: FieldComponentRecord | null,
    options?: { additiveOnly?: boolean },
  ): void

  /** Replaces the selection. */
  selectItems(
    items: readonly (SelectionItem | null)[],
    kind?: string,
    options?: { focus?: boolean; preserveView?: boolean },
  ): void

  clearSelection(options?: { preserveSectionPlane?: boolean; rememberPrevious?: boolean }): void

  /** Selected groups let go of what was hidden or locked since, and take back what is seen and free again. */
  keepWithinReach(): void

  /** A copy of the selected items. */
  currentSelectionItems(): SelectionItem[]

  /** The outermost movable roots of the selection; none when anything in it is locked. */
  transformableRoots(): Object3D[]

  selectionHasLocked(items?: readonly SelectionItem[]): boolean

  /** Which object is locked, and by what; empty when none is. */
  describeLocked(items?: readonly SelectionItem[]): string

  /** The object lies in the open model and was not removed. */
  isAttachedToModel(object: Object3D | null | undefined): boolean

  /** Stored items that still stand for exactly these objects; empty when they don't. */
  restorableSelectionItems(items: readonly SelectionItem[], objects: readonly Object3D[]): SelectionItem[]

  /** After the index of components was built: what was selected before is described by its component as well. */
  refreshSelectedComponent(): void

  // Selection commands

  selectAllVisible(): boolean

  invertSelection(): boolean

  selectPrevious(): boolean

  /** Selects every object of a category. */
  selectByType(category: string): void

  setContinuousAdd(on: boolean, options?: { announce?: boolean; closeMenu?: boolean }): void

  updateContinuousAddButton(): void

  openSelectByColorDialog(): void

  closeSelectByColorDialog(options?: { restoreFocus?: boolean }): void

  /** Submit of the colour dialog. */
  selectByColor(event: Event): void

  // Filter and categories

  /** Reads the filter dialog and drops what it refuses from the selection. */
  applySelectionFilter(): void

  /** Inverts every checkbox of a container. */
  invertCheckboxes(container: HTMLElement): void

  /** A long press on an option leaves only that one checked. */
  installExclusiveLongPress(container: HTMLElement): void

  // Rectangles and the long press

  startSelectionLongPress(pointer: PointerRecord): void

  startZoomWindow(pointer: PointerRecord): boolean

  /** The rubber band follows the finger that draws it. */
  updateRectangleGestureBox(pointer: PointerRecord): void

  finishWindowSelection(): void

  finishZoomWindow(): void

  endRectangleGesture(options?: { restoreInteraction?: boolean }): void

  // Snapping

  /** The point of the model that a pointer snaps to; kept as `currentSnap`. */
  evaluateSnap(pointer: PointerRecord, phase?: 'preview' | 'commit'): SnapResult

  /** A snapped point, else the place that the finger means beside the model, on the line where the tool gives one. */
  pickToolPoint(pointer: PointerRecord, line?: Ray): ToolPoint | NoToolPoint

  /** The place that the finger would mean if there were nothing to snap to. */
  freePlaceAt(pointer: PointerRecord): ToolPoint | NoToolPoint

  /** What to say after a tap that snapped to nothing: `otherwise`, unless the snap settings are the reason. */
  describeNoSnap(otherwise: string): string

  /** Previews the snap on the next frame while a tool takes points. */
  onSnapPointerMove(pointer: PointerRecord): void

  dropSnapPreview(): void

  /** Reads the snap dialog. */
  readObjectSnapOptions(): void

  // Picking a workplane

  /** Taps choose a workplane from now on; the empty mode ends that. */
  pickWorkplane(mode: WorkplanePickMode): void

  /** A point of the workplane that is being picked was tapped. */
  keepWorkplanePoint(point: Point3): void

  // What of the model lies near a pointer

  /** The first mesh face under a pointer. */
  meshHitAt(pointer: PointerRecord): Intersection | null

  /** The corners and edges of all solids that a finger may mean; some are hidden, or cut away. */
  solidPointsNear(pointer: PointerRecord): SnapCandidate[]

  /** Nothing stands between the eye and a point of an object. */
  isInSight(point: Pick<SnapCandidate, 'worldPoint' | 'object'>, pointer: PointerRecord): boolean

  /**
   * The visible edges of solids that a finger may mean, step by step, the nearest first. Looks at the next one only when it is asked
   * for, and passes over what isn't wanted.
   */
  seenEdgesNear(pointer: PointerRecord, isWanted?: (step: EdgeStep) => boolean): Iterable<EdgeStep>

  /**
   * The curves near a pointer, each with the steps of it that pass there, the nearest first; some are hidden. The lines of texts and
   * dimensions are no curves.
   */
  curveHitsNear(pointer: PointerRecord): [Line, CurveHit[]][]

  /** Of each of them that no surface hides the nearest place; the nearest curve first. */
  seenCurvesNear(pointer: PointerRecord): CurveHit[]

  /** What a pointer touches of the filled cut of the section plane. */
  cutFaceAt(pointer: PointerRecord): CutFaceHit | null

  /** The lines around that cut which pass a pointer, where the cut is seen from this side. */
  cutEdgesNear(pointer: PointerRecord, side: CutSide): CutEdge[]

  /** Sorts parts into things that hold together: what touches is one, and so is what `groupOf` gives the same answer for. */
  joinParts(
    objects: readonly Object3D[],
    groupOf: (object: Object3D) => Object3D,
  ): Map<Object3D, readonly Object3D[]>

  /** Starts building the picking trees of a new model in idle time. */
  scheduleBoundsTreeBuild(root: Object3D, options?: { maximumTriangles?: number }): void

  // Boxes and framing

  /** World box of an object; texts that only have a size on the screen count as a small box. */
  selectionBoundsWithLabels(object: Object3D): Box3

  /** World box of the selection. */
  primarySelectionBounds(): Box3 | null

  /** Frames the selection, or waits for a tap on what to frame. */
  zoomToSelection(): void

  /**
   * The same for what was found: a view that hides it, or shows only its edge, turns in quarters until it is seen. False when
   * it is hidden from all sides.
   */
  showSelection(): boolean

  /**
   * Before the view goes to objects that can't be selected: nothing speaks of what was selected any more. Answers what became of
   * the selection.
   */
  leaveSelectionFor(roots: readonly Object3D[]): string

  /** The same for objects that can't be selected: a frame shows them for a moment. */
  showLocked(roots: readonly Object3D[]): boolean

  /** Fills the active view with a box. */
  zoomToBox(box: Box3): void

  // What the page shows of it

  /** Refreshes card, details and buttons; after every selection change. */
  renderSelectionDetails(): void

  /** More lines about what is selected, for the list in the field panel. */
  describeWith(describe: (objects: readonly Object3D[]) => string[]): void

  /** After a text or a layer was given another name: what is selected is described with it. */
  refreshSelectedNames(): void

  /** What is selected, in a few words: of several things the one that was tapped last, and how many there are. */
  nameSelection(): string

  /** As the card counts: a group is as many objects as it has, a placed block is one. */
  selectedObjectCount(): number

  /** The one kind of all that is selected, else how many there are of each. */
  selectedKinds(): string

  updateSelectionToolButtons(): { selectedMembers: Object3D[]; selectionLocked: boolean }
}
