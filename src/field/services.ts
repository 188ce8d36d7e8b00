import type { Camera, Object3D } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type {
  MarkupAnchorMode,
  MarkupPlane,
  MarkupRecord,
  PlaneFrame,
  TextMarkupType,
} from '../base/markup/markup_record.ts'
import type { QuadViewCell } from '../base/view/quad_layout.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { WorkplaneRecord } from '../display/records.ts'
import type { WorldPlaneKind } from './core/markup_plane.ts'
import type {
  CaptureContext,
  CaptureSession,
  CaptureSettings,
  MarkupHolder,
  MarkupPlanePick,
} from './records.ts'

/** What the neighbours may call. */
export interface FieldServices {
  // Start-up

  /** Makes the scene group of the plane-anchored markups. */
  createPlanarMarkupGroup(): void
  /** Makes the dialog that finds and replaces texts. */
  createTextFindReplace(): void

  // When the model goes

  /** Closes the panels that show something of it, and drops markups, issues and the search index. */
  forgetModel(): void

  // Drawing

  /** Draws all markups anew and asks for a redraw of the view. Not to be called while a frame is drawn. */
  redrawMarkupLayer(): void
  /** The same in the next animation frame, once for many calls. */
  scheduleMarkupRedraw(): void
  /** Whether a running tool shows points that it has taken. */
  hasDraftPoints(): boolean
  /** Rebuilds the markup overlay of the quad views after they were drawn. */
  redrawQuadViewMarkups(views: readonly { readonly camera: Camera; readonly cell: QuadViewCell }[]): void

  // Which markups there are; the caller asks for a redraw

  /** Puts markups into the list that are not there yet. */
  addMarkups(markups: readonly MarkupRecord[]): void
  /** Takes markups out of the list, and out of the selection. */
  removeMarkups(markups: readonly MarkupRecord[]): void
  /** Stored markups take the place of all others; `savedAspect`: width by height of the view that they were stored with. */
  restoreMarkups(stored: readonly MarkupRecord[], savedAspect: number, holder: MarkupHolder): void
  /** Copies of them all, to be stored together with the view that is worked in. */
  copyMarkupsWithView(): MarkupRecord[]
  /** Markups whose view is back, seen in the single view with this width by height, point again at what they pointed at. */
  fitMarkups(markups: readonly MarkupRecord[], savedAspect: number): void
  /** Runs a change of places that is none of the user's: what lies in storage is known to do so afterwards. */
  keepStored(move: () => void): void
  /** One of the four views fills the screen: what was drawn over it goes on pointing at the same. */
  enlargeMarkups(view: ViewKey, cellAspect: number): void
  /** The four views are back, and with them what was drawn over each. */
  returnEnlargedMarkups(): void
  /** When the single view, or one of the four, gets another width by height: what points at a panel goes on pointing at it. */
  moveMarkupsWithView(formerAspect: number, aspect: number, quadView?: ViewKey): void
  /** These lie in storage now, as they are. */
  noteStoredMarkups(markups: readonly Pick<MarkupRecord, 'id'>[], holder: MarkupHolder): void
  /** It does so, with this holder or any, and was not changed since. */
  isMarkupStored(markup: MarkupRecord, holder?: MarkupHolder): boolean
  /** Of a new mark that does not stand yet. */
  textBeingWritten(): string
  /** A markup or measurement that neither holds, or the text of one that is being written. */
  hasUnsavedMarks(): boolean

  // Selection of markups

  /** The markup of this id. */
  findMarkup(id: string): MarkupRecord | null
  /** That markup becomes the whole markup selection; an empty id clears it. */
  selectMarkup(id: string): void
  /** These markups become the selection, the first one the primary. */
  selectMarkups(ids: readonly string[]): void
  /** The selected markups in the order of the list. */
  selectedMarkups(): MarkupRecord[]
  /** Empties the markup selection. */
  clearMarkupSelection(): void
  /** Selects the measurement label under a tap in "select"; true when there was one. */
  selectMeasurementLabelAtTap(tap: PointerRecord): boolean
  /** Selects the plane-anchored text or dot under a tap in "select"; true when there was one. */
  selectPlanarMarkupAt(tap: PointerRecord): boolean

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
  /** Deletes the selected markups. */
  deleteSelectedMarkups(): void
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
  /** Places the pending text, dot or leader at a tap; true when the tap was taken. */
  placeMarkupAtTap(tap: PointerRecord): boolean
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

  // Facts of a markup

  /** The record ready for drawing or storing; the same one when nothing changes. Copy deep before, not after. */
  normalizeMarkupAnchor<T extends MarkupRecord>(markup: T): T
  /** The device's safe area on one side, in CSS pixels. */
  safeAreaInsetPx(side: 'left' | 'right' | 'top' | 'bottom'): number

  // Text dialog

  /** Opens the dialog for an existing markup, or for the text of a new one that has its place. */
  openMarkupTextDialog(options: {
    markup?: MarkupRecord
    point?: Partial<MarkupRecord>
    type?: TextMarkupType
  }): void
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

  // Panel-number search

  /** Opens the field panel and closes what would lie over it. */
  openFieldPanel(): void
  /** Runs the search of the search box. */
  runFieldSearch(): void
  /** Builds the search index: at once, or in idle time for a large model. */
  scheduleSearchIndexBuild(): void
  /** After objects were moved: a text names the panel on which it lies now. */
  renumberMoved(roots: readonly Object3D[]): void
  /** Gives up an index build that is still to come. */
  cancelSearchIndexBuild(): void
  /** The floor, area and elevation filters as last applied, trimmed and in lower case. */
  fieldFilterValues(): string[]
  /** Shows only what passes the filters. */
  applyFilters(): void
  /** Empties the filters; true when they had hidden anything. */
  clearFilters(): boolean
  /** Empties the panel's inputs and results. */
  resetFieldPanel(): void

  // Find and replace

  /** Shows the dialog, and what it finds for a text. */
  openTextFindReplace(query?: string): void
  /** Hides the dialog. */
  closeTextFindReplace(): void
  /** True while the dialog is shown. */
  isTextFindReplaceOpen(): boolean
  /** Texts of the model were replaced and not all put back. */
  hasReplacedTexts(): boolean

  // Site issues

  /** Reads the issues of the open file and lists them. */
  loadSiteIssues(): void
  /** Stores the current view as an issue. */
  saveSiteIssue(): void
  /** The phone may end a hidden page: until it is seen again, unsaved marks and notes stand among the stored issues. */
  keepUnsavedWhileHidden(isHidden: boolean): void
  /**
   * After drawing, and before a picture or an issue: what stands on the screen is about one component, and points at it in this
   * view.
   */
  claimMarks(): void
  /** The same after typing a note, which says nothing about the view. */
  claimNote(): void
  /** The same after a snapshot of the view: a note about another component than its marks goes into the list. */
  claimRestoredMarks(): void
  /**
   * After another component was selected, or shown: what was marked and noted for the last one goes. What was for this one comes
   * back where it points at it.
   */
  followSelection(): void
  /** With each frame: marks on the screen leave with the view that they were drawn in, and come back with it. */
  followView(): void
  /** Before one of the four views takes the place of the single one: what was drawn over that goes, and waits in the list. */
  putAsideSingleView(): void
  /** Brings deleted markups back, and if need be shows the component and the view that they belong to. */
  returnMarkups(markups: readonly MarkupRecord[]): void
  /** Redraws the list. */
  renderSiteIssueList(): void
  /** A note in the field that belongs to no issue yet. */
  hasUnsavedNote(): boolean

  // Images

  /** Shows the screenshot panel. */
  showScreenshotPanel(): void
  /** Hides the screenshot panel. */
  hideScreenshotPanel(options?: { restoreFocus?: boolean }): void
  /** Makes the site screenshot and saves or shares it. */
  runSiteScreenshotOutput(action: 'save' | 'share'): Promise<void>
  /** Opens the high-resolution capture for a view. */
  openCaptureDialog(view: ViewKey, context: CaptureContext): void
  /** Hides the capture dialog and drops its session. */
  closeCaptureDialog(options?: { restoreFocus?: boolean }): void
  /** Takes the chosen preset into the size fields. */
  applyCapturePreset(): void
  /** Keeps the aspect while a side is typed, and shows the size or why it is refused. */
  updateCaptureSize(edited?: 'width' | 'height'): { ok: boolean; reason?: string }
  /** Renders the small preview. */
  refreshCapturePreview(): Promise<void>
  /** The dialog's settings. */
  readCaptureSettings(): CaptureSettings
  /** The open capture session with its chosen view, while model, view and layout still match. */
  activeCaptureSession(): (CaptureSession & { readonly view: ViewKey }) | null
  /** Makes a capture of a view and saves it, one at a time. */
  saveHighResolutionCapture(view: ViewKey, context: CaptureContext, settings: CaptureSettings): Promise<void>
}
