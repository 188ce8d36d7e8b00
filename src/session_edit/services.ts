import type { Object3D, Vector3 } from 'three'
import type { TextChange, TextHostAnswer, TextRecord } from './labels/text_replace_host.ts'
import type { EditRefusal, HistoryEntry, StepOutcome, TransformTargets } from './records.ts'

interface Announced {
  announce?: boolean
}

/** What the folders above may call. */
export interface SessionEditServices {
  // Font size of several marks

  /** Opens the batch font-size dialog; false when there is nothing to size or a tool runs. */
  openBatchMeasurementSizeDialog(): boolean

  /** Shows a size level on the dialog's marks without keeping it. */
  previewBatchMeasurementSize(level: number | string, options?: { writeNumber?: boolean }): void

  /** Takes the typed maximum of the dialog's slider. */
  applyBatchSizeSliderMaximum(): void

  /** Keeps the previewed size as one undo entry. */
  applyBatchMeasurementSize(): void

  /** Hides the dialog; the marks get their former sizes back. */
  closeBatchMeasurementSizeDialog(options?: { render?: boolean; restoreFocus?: boolean }): void

  /** Asks, then deletes the selection for this session. */
  deleteSelectionForSession(): Promise<void>

  /** True when the selection could be deleted: something is selected and nothing in it is locked. */
  canDeleteSelection(): boolean

  /** Brings back what the delete command removed; the number of objects. */
  restoreSessionDeletedObjects(options?: Announced): number

  // Undo and redo

  /**
   * The one way to edit the model: does the edit, and makes it a step of the history. Empty, or why it was not done; one that went
   * wrong is taken back, and the user told. `first`: what is done now, where that is more than a redo does.
   */
  performEdit(entry: HistoryEntry, first?: () => StepOutcome): '' | EditRefusal

  /** Undoes or redoes one edit and says which; false when it was not done. */
  runHistoryStep(direction: 'undo' | 'redo'): boolean

  // Menus and panels

  /** Enables and presses the edit commands' buttons for the current selection. */
  refreshEditMenuState(): void

  /** Applies the text panel as one undo entry. */
  commitTextEdit(): void

  /** The selected texts and text dots that can be styled together. */
  collectBatchAnnotationTargets(): { items: readonly object[]; stats: Readonly<Record<string, number>> }

  /** Applies the style panel of several labels as one undo entry. */
  commitBatchAnnotationStyle(): void

  /** The colour that the style panel shows is meant. */
  noteBatchColorPicked(): void

  // What find and replace asks of the model

  /** The texts and text dots of the open model. */
  listTextRecords(): TextRecord[]

  /** Frames a text, and selects it when it is neither hidden nor locked. */
  locateTextRecord(id: string): TextHostAnswer

  /** Selects the texts of these ids, and says which were left out. */
  selectTextRecords(ids: readonly string[]): TextHostAnswer

  /** Changes all these texts or none, without an undo entry. */
  replaceTexts(changes: readonly TextChange[]): TextHostAnswer

  /** Asks before many texts are replaced; the message says how many. */
  confirmTextReplacement(message: string): boolean

  // Groups, explosions, joins

  /** True when the single selected item is a group that can be dissolved. */
  isGroupSelection(): boolean

  /** Groups the selection for this session. */
  groupSelectionTemporarily(): void

  /** Dissolves the selected group for this session. */
  dissolveSelectedGroup(): void

  /** Takes surfaces, joined curves and blocks apart. */
  explodeSelection(): void

  /** Joins objects of one family. Any part of an object that came apart stands for all of them. */
  joinSelection(): void

  /** Several objects are selected, or such a part. */
  canJoinSelection(): boolean

  /** The object that came apart into this and others; null for what is no such part. */
  wholeOf(part: Object3D): Object3D | null

  // Layers and properties

  /** Moves the selection to the layer, or copies of it. */
  assignSelectionToLayer(layerIndex: number, copy: boolean): void

  /** Enables the layer sheet's move and copy for its layer; the text that ends the sheet's summary. */
  refreshLayerAssignmentActions(layerIndex: number): string

  /** Opens the properties of the selection. */
  openObjectPropertiesDialog(): void

  /** Hides the properties. */
  closeObjectPropertiesDialog(options?: { restoreFocus?: boolean }): void

  /** Applies the properties as one undo entry. */
  submitObjectProperties(event: Event): void

  // Transform gizmo

  /** Makes the gizmos and puts their handles into the scene. */
  createTransformGizmo(): void

  /** Installs the gizmo's window listeners; they must come before those of the views. */
  installGizmoListeners(): void

  /** Switches the gizmo on or off. */
  setTransformGizmoEnabled(on: boolean, options?: Announced): void

  /** The section plane was selected. A gizmo that was off leaves with it: nothing that is tapped next gets the handles. */
  bringGizmoToSectionPlane(): void

  /** Switches the gizmo and its panel off. */
  disableTransformGizmo(options?: Announced): void

  /** Puts the gizmo on the selection or the section plane; true when it is attached. */
  attachTransformGizmo(options?: {
    fallbackCenter?: { x: number; y: number; z: number }
    detachOnInvalid?: boolean
  }): boolean

  /** Takes the gizmo off and undoes a drag in progress. */
  detachTransformGizmo(): void

  /** Where the gizmo's handles can be taken hold of, in the world; nowhere while it is off. */
  gizmoHandlePlaces(): Vector3[]

  /** Ends a drag in progress and puts the objects back; `resync`: then the gizmo is placed anew. Both by default. */
  cancelGizmoGesture(options?: { pointerId?: number; restoreSelection?: boolean; resync?: boolean }): void

  /** Fits the scale handles to the selection's box, once for each place of the gizmo. */
  syncScaleHandleBounds(): void

  /** Shows the transform panel when nothing else is open and the user has not closed it, or hides it. */
  setTransformPanelVisible(visible: boolean): void

  /** Closes the panel until the gizmo is switched on again. The gizmo stays. */
  closeTransformPanel(): void

  /** World or local axes. */
  toggleTransformSpace(): void

  /** The section plane's handle while it is selected, else the selection's movable roots. */
  transformTargets(): TransformTargets

  /** True when some of these objects were moved in the session. */
  hasSessionTransforms(roots: readonly Object3D[]): boolean

  /** Puts the selection back to where the file had it. */
  resetSessionAdjustments(): void

  // Typed transforms

  /** Applies the typed value as one undo entry. */
  applyPrecisionInput(event: Event): void

  /** The sign of the typed value. */
  setPrecisionDirection(direction: number): void

  /** Hides the dialog. */
  closeTransformPrecisionDialog(options?: { restoreFocus?: boolean }): void

  // Tools that take points. While one runs, `session.shell.runningTool` says what it is asked.

  /** Starts the tool of this name, whichever it is: the list of them stands in `tools/index.ts`. */
  startDrawingTool(name: string): void

  /** Turns by the typed angle as one undo entry. */
  applyRotate3dAngle(event: Event): void

  /** Hides the angle dialog; cancelled also ends the tool. */
  hideRotate3dDialog(options?: { cancelled?: boolean }): void

  /** Reads the picture of a picture surface. */
  loadPictureSurfaceImage(file: File): Promise<void>

  // Commands on the selection

  /** True when the selection holds curves to be edited: none as soon as any of it is locked. */
  hasSelectedCurves(): boolean

  /** True when the selection holds lines or meshes to be looked at, locked ones too. */
  hasSelectedCurvesOrMeshes(): boolean

  /** Shows or hides the direction arrows of the selection. */
  toggleDirectionAnalysis(): void

  /** Reverses the selected curves and surfaces. */
  reverseSelectionDirection(): void

  /** Draws the smallest box around the selection, with its dimensions. */
  createMinimumBoundingBox(): void

  /** Handles a click among the advanced commands. */
  handleAdvancedCommandClick(event: Event): void

  /** Offsets the selected curves by a distance as it was typed. False when nothing came of it; the user is told why. */
  offsetSelectedCurves(typedDistance: string): boolean

  /** The same with the selected surfaces. */
  offsetSelectedSurfaces(typedDistance: string): boolean

  /** Rebuilds the selection with a number of points, as it was typed. False as above. */
  rebuildSelectedGeometry(typedCount: string): boolean

  /** Hides the dialog for typed distances and counts. */
  closeGeometryParameterDialog(): void

  // When the model goes

  /** Quarter-turn snap of the rotation handles. */
  toggleOrthogonalRotationSnap(): void
}
