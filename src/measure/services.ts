import type { Intersection, Object3D } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { MarkupRecord, MeasurementMark, ObjectBinding } from '../base/markup/markup_record.ts'
import type {
  CapsuleMetrics,
  LabelBox,
  LabelPlacement,
  LabelSurface,
  LabelTextMetrics,
  LabelToPlace,
  MeasurementKind,
  MeasurementLabelSpec,
  MeasurementMarkOptions,
  MeasurementSizeFields,
  MeshFaceSample,
} from './records.ts'

/** What the neighbours may call. */
export interface MeasureServices {
  // When the model goes

  /** Closes the dialogs of measuring and ends the edge analysis. */
  forgetModel(): void

  // Tools and their dialogs

  /** Asks for the label style and then starts the tool; false when it is none that measures. */
  startMeasuringTool(tool: string): boolean
  /** Takes the label style of the style dialog and starts the waiting tool. */
  chooseMeasurementStyle(style: 'annotation' | 'text'): void
  /** Gives the waiting tool up and says so. */
  cancelMeasurementStyle(): void
  /** Hides the style dialog and forgets the waiting tool. */
  closeMeasurementStyleDialog(): void
  /** Refills the step guide of the running measurement. */
  showMeasurementGuide(): void
  /** Offers a tap to the running measurement; true when it was taken, also when it was refused with a message. */
  handleMeasurementTap(tap: PointerRecord): boolean
  /** Drops the last point or face of the group being taken. */
  undoMeasurementStep(): void
  /** Ends the running measurement and keeps its finished marks; false without one. */
  endMeasurementSession(outcome?: 'finish' | 'cancel'): boolean
  /** Offers a tap to the segment-length tools; true when it was taken. */
  handleSegmentLengthTap(tap: PointerRecord): boolean
  /** Ends the segment-length tools; false when neither runs. */
  finishSegmentLengthTool(outcome?: 'finish' | 'cancel'): boolean

  // Areas of a selection

  /** One area mark for each object of the batch dialog. */
  createSeparateAreaMarks(): void
  /** One mark with the total area of the batch dialog's objects. */
  createTotalAreaMark(): void
  /** Closes the batch dialog, says so and leaves the area tool running. */
  cancelAreaBatchChoice(): void
  /** Drops the batch of areas and hides its dialog. */
  closeAreaBatchDialog(): void
  /** Area of the objects' display meshes in square model units; `sampled` when not every triangle was measured. */
  objectsAreaSummary(objects: readonly Object3D[]): { name: string; area: number; sampled: boolean }

  // Font size of several marks

  /** Enables and titles the batch font-size button for the current selection. */
  updateBatchMeasurementSizeTool(): void
  /** Opens the batch font-size dialog; false when there is nothing to size or a tool runs. */
  openBatchMeasurementSizeDialog(): boolean
  /** Shows a size level on the dialog's marks without keeping it. */
  previewBatchMeasurementSize(level: number | string, options?: { writeNumber?: boolean }): void
  /** Takes the typed maximum of the dialog's slider. */
  applyBatchSizeSliderMaximum(): void
  /** Keeps the previewed size as one undo entry. */
  applyBatchMeasurementSize(): void
  /** Hides the dialog; without `commit` the marks get their former sizes back. */
  closeBatchMeasurementSizeDialog(options?: {
    commit?: boolean
    render?: boolean
    restoreFocus?: boolean
  }): void

  // Edge analysis

  /** Analyses the selection's edges and shows the panel; false without a selection. */
  startEdgeAnalysis(): boolean
  /** Ends the analysis; true when something was shown. */
  stopEdgeAnalysis(options?: { announce?: boolean }): boolean
  /** Shows all, the naked or the non-manifold edges; any other mode counts as "naked". */
  setEdgeAnalysisMode(mode: string): void
  /** Adds the selected objects to the analysis. */
  addEdgeAnalysisObjects(): void
  /** Takes the selected objects out of the analysis. */
  removeEdgeAnalysisObjects(): void
  /** Frames the analysed objects. */
  zoomEdgeAnalysis(): void
  /** Rebuilds the overlays when the analysed objects or the mode changed; cheap otherwise. */
  refreshEdgeAnalysis(): void
  /** The distinct roots of the selection that could be analysed. */
  selectedAnalysisRoots(): Object3D[]

  // Units

  /** Millimetres per unit of the open model; null when its unit is unknown. */
  millimetersPerModelUnit(): number | null

  // Marks and what they are bound to

  /** Makes a mark and puts it into the markup list. The caller asks for a redraw of the markup layer. */
  createMeasurementMark(
    kind: MeasurementKind,
    points: readonly Point3[],
    value: number | null,
    options: MeasurementMarkOptions,
  ): MeasurementMark
  /**
   * The same for the running measurement, which goes on with an empty group. Answers how the message ends that says what was
   * measured: with the value, whose label may lie outside of the view, and the number of marks so far.
   */
  addMeasurementResult(
    points: readonly Point3[],
    value: number | null,
    options: MeasurementMarkOptions,
  ): string
  /** Shows the facts of one selected mark in the information strip, or hides the strip. */
  showMeasurementInfo(selected: readonly MarkupRecord[]): void
  /** The object's id in the file, else its scene uuid, else an empty text. */
  bindingObjectKey(object: Object3D | null | undefined): string
  /** Ties a world point to an object; null when the object's matrix cannot be inverted. */
  bindPointToObject(object: Object3D, point: Point3): ObjectBinding | null
  /** The current world place of a bound point, else the fallback. */
  bindingWorldPoint(binding: ObjectBinding | null | undefined, fallback: Point3): Point3
  /** True when the markup is bound to an object that was removed in the session, or tells the radius of what is no circle any more. */
  isMarkupOnRemovedObject(markup: MarkupRecord): boolean
  /** The mark's points where their objects are now. */
  resolveMeasurementPoints(mark: MeasurementMark): Point3[]
  /** The world polylines that are drawn for the mark. */
  measurementPaths(mark: MeasurementMark): Point3[][]
  /** World point that the mark's label belongs to. */
  measurementLabelAnchor(mark: MeasurementMark): Point3 | null
  /** Point and normal of the tapped face of a mesh, in world space. */
  sampleMeshFace(hit: Intersection): MeshFaceSample

  // Labels

  /** What the mark's label shows. */
  measurementLabelSpec(mark: MeasurementMark): MeasurementLabelSpec
  /** Paddings and strokes of the mark's label at a font size in pixels. */
  measurementCapsuleMetrics(
    mark: MeasurementMark,
    drawnFontSize: number,
    options?: Partial<CapsuleMetrics> & { outputScale?: number },
  ): CapsuleMetrics
  /** Font size in CSS pixels of the mark's label in a view. Gives a mark without a size in the model one. */
  measurementFontSize(mark: MeasurementMark, anchor: Point3, surface: LabelSurface): number
  /** What a new size level changes in a mark. */
  measurementSizeFields(mark: MeasurementMark, level: number): MeasurementSizeFields
  /** Size of a text in pixels, in the font of the labels. */
  measureLabelText(text: string | readonly string[], fontSize: number, fontWeight?: number): LabelTextMetrics
  /** The part of the markup layer that no bar covers. Reads the page's layout: ask once for a whole drawing. */
  labelSafeArea(pixelScale?: number): LabelBox
  /** Where the step guide lies on the markup layer; a box without a size when it is hidden. */
  stepGuideArea(): LabelBox
  /** Finds places where no label covers another one. The first ones choose first. */
  placeLabels(labels: readonly LabelToPlace[], surface: LabelSurface): LabelPlacement[]
}
