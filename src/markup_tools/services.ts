import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type {
  MarkupAnchorMode,
  MarkupPlane,
  MarkupRecord,
  MeasurementMark,
  PlaneFrame,
  TextMarkupType,
} from '../base/markup/markup_record.ts'
import type { WorkplaneRecord } from '../display/records.ts'
import type { WorldPlaneKind } from '../mark_list/core/markup_plane.ts'
import type { MarkupPlanePick } from '../mark_list/records.ts'
import type { MarkedViews } from './marked_views.ts'
import type { MarkupPlans } from './markup_plan.ts'
import type { MeasurementMarkPlans } from './measurement_mark_plan.ts'

/** What the folders above may call. */
export interface MarkupToolsServices {
  // Start-up

  /** Makes the scene group of the plane-anchored markups. */
  createPlanarMarkupGroup(): void

  // Drawing

  /** Draws all markups anew and asks for a redraw of the view. Not to be called while a frame is drawn. */
  redrawMarkupLayer(): void

  /** The same in the next animation frame, once for many calls. */
  scheduleMarkupRedraw(): void

  /** Copies of them all, to be stored together with the view that is worked in. */
  copyMarkupsWithView(): MarkupRecord[]

  // Editing and dragging

  /** Starts dragging the markup under a press in "select"; true when the press was taken. */
  beginMarkupDrag(event: PointerEvent): boolean

  /** Moves the dragged markup; true when this pointer drags one. */
  moveMarkupDrag(event: PointerEvent): boolean

  /** Ends the drag; true when this pointer dragged a markup. */
  endMarkupDrag(pointerId: number): boolean

  /** Puts a dragged markup back where it was pressed; answers the last event of its pointer, null when there was none. */
  giveUpMarkupDrag(): PointerEvent | null

  /** Opens the text dialog for the selected markup. */
  editSelectedMarkup(): void

  /** Turns a text into a dot and back, or a measurement label into the other style. */
  convertSelectedMarkup(): void

  /** Deletes every markup. */
  clearAllMarkups(): void

  // Placing

  /** Asks where a new markup is anchored. */
  openMarkupAnchorDialog(type: TextMarkupType, options?: { returnFocus?: HTMLElement | null }): void

  /** Asks for the plane of a new markup. */
  openMarkupPlaneDialog(): void

  /** Goes back from the planes to the anchors. */
  returnToMarkupAnchorDialog(): void

  /** Starts placing the pending markup with the chosen anchor. */
  startMarkupPlacement(anchorMode: MarkupAnchorMode, plane?: MarkupPlane | null): void

  /** Ends the placement and says so. */
  cancelMarkupPlacement(): void

  /** Clears the pending markup and hides its dialogs. */
  resetMarkupPlacement(): void

  // Arrows and screen leaders, drawn with one stroke

  /** Starts the tool that draws an arrow. */
  startArrowTool(): void

  /** Starts a stroke at a press. */
  startMarkupStroke(pointer: PointerRecord): void

  /** Moves the stroke's end; false for another finger than the one that draws. */
  extendMarkupStroke(pointer: PointerRecord): boolean

  /** Drops the stroke being drawn. */
  cancelMarkupStroke(): void

  // Planes

  /** The plane of a world axis pair. */
  worldMarkupPlane(kind: WorldPlaneKind): MarkupPlane

  /** The plane through the view's target that faces the camera. */
  currentViewMarkupPlane(): MarkupPlane | null

  /** The workplane as a markup plane. */
  workplaneMarkupPlane(workplane: WorkplaneRecord): MarkupPlane | null

  /** What people draw and arrange on: the workplane, or the plane of a fixed view that shows only its edge. */
  drawingPlane(): MarkupPlane

  /** Where the ray through the pointer meets a plane. */
  pickMarkupPlanePoint(pointer: PointerRecord, plane: PlaneFrame | null): MarkupPlanePick

  // Text dialog

  /** Applies the dialog. */
  confirmMarkupTextDialog(): void

  /** Hides the dialog and returns to "select". */
  closeMarkupTextDialog(): void

  /** Checks the typed text size; null when it is none. */
  readMarkupTextSize(options?: { announce?: boolean }): number | null

  /** Writes a text size into the dialog's controls. */
  setMarkupTextSize(level: number, options?: { writeNumber?: boolean }): void

  /** Takes the typed maximum of the size slider. */
  applyMarkupSliderMaximum(options?: { announce?: boolean }): void

  /** The arrow size of a slider, 1 to 5, written back beside it. */
  readArrowSizeLevel(input: HTMLInputElement, output: HTMLElement): number

  // What the markups show, and where

  /** A tap on a mark that is part of something selects that. */
  selectInstead(selectOwner: (mark: MeasurementMark) => boolean): void

  readonly markedViews: MarkedViews

  /** What is drawn of a mark, the same on the page and in pictures. */
  readonly plans: MarkupPlans & MeasurementMarkPlans
}
