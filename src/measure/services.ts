import type { Intersection, Object3D } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { MarkupRecord, MeasurementMark } from '../base/markup/markup_record.ts'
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

/** What the folders above may call. */
export interface MeasureServices {
  // Tools and their dialogs

  /** Asks for the label style and then starts the tool; false when it is none that measures. */
  startMeasuringTool(tool: string): boolean

  /** Takes the label style of the style dialog and starts the waiting tool. */
  chooseMeasurementStyle(style: 'annotation' | 'text'): void

  /** Gives the waiting tool up and says so. */
  cancelMeasurementStyle(): void

  // Areas of a selection

  /** One area mark for each object of the batch dialog. */
  createSeparateAreaMarks(): void

  /** One mark with the total area of the batch dialog's objects. */
  createTotalAreaMark(): void

  /** Closes the batch dialog, says so and leaves the area tool running. */
  cancelAreaBatchChoice(): void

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

  /** The distinct roots of the selection that could be analysed. */
  selectedAnalysisRoots(): Object3D[]

  // Marks and what they are bound to

  /** Makes a mark and puts it into the markup list. The caller asks for a redraw of the markup layer. */
  createMeasurementMark(
    kind: MeasurementKind,
    points: readonly Point3[],
    value: number | null,
    options: MeasurementMarkOptions,
  ): MeasurementMark

  /** Shows the facts of one selected mark in the information strip, or hides the strip. */
  showMeasurementInfo(selected: readonly MarkupRecord[]): void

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
