import type { Object3D } from 'three'
import type { Point3, ScreenPoint } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../base/interaction/running_tool.ts'
import type { MeasurementMark, ObjectBinding } from '../base/markup/markup_record.ts'
import type { MarkupView } from '../base/view/view_projection.ts'
import type { MeasurementKinds } from './kinds/index.ts'

/** Each kind is the mode of its tool. */
export type MeasurementKind = keyof MeasurementKinds

/** What a change of its size level writes into a mark. */
export type MeasurementSizeFields = Required<
  Pick<MeasurementMark, 'sizeLevel' | 'fontSize' | 'labelWorldHeight' | 'labelWorldHeightFontSize'>
>

export interface MeasurementMarkOptions {
  /** The value in words. */
  text: string
  /** Goes before the text. */
  prefix?: string
  approximate?: boolean
  details?: Record<string, unknown> | null
  /** One object for all points, or one for each. */
  pointObjects?: Object3D | readonly (Object3D | null)[]
  paths?: readonly (readonly Point3[])[] | null
  /** One object for all paths, or one for each. */
  pathObjects?: Object3D | readonly (Object3D | null)[]
  /** Without any of them the mark is hidden. */
  sourceObjects?: readonly Object3D[]
  normalBindings?: (ObjectBinding | null)[] | null
  /** The style that the running tool was started with when not given. */
  displayStyle?: string
}

/** What was tapped so far for the next result of a measurement. */
export interface MeasurementGroup {
  /** World points, in tap order. */
  readonly points: Point3[]
  /** The object that each point was taken on. */
  readonly pointObjects: (Object3D | null)[]
  /** The faces that the points were taken on; empty unless faces are what is measured. */
  readonly faces: TappedFace[]
}

export interface TappedFace {
  readonly object: Object3D
  /** Of the triangle in its mesh; null for a cut through it. */
  readonly faceIndex: number | null | undefined
  readonly point: Point3
  readonly normal: Point3
}

/** What one step of a measurement takes, and how the user is asked for it. */
export interface MeasurementStep {
  readonly tip: string
  /** What the point or face becomes. */
  readonly role?: string
}

/** How the style dialog presents a tool. */
export interface StyleTexts {
  readonly title: string
  readonly sample: string
  /** Where a label in a capsule lies. */
  readonly place: string
}

/**
 * What is drawn of a mark beside its label: dashed lines, the solid arc of an angle (between faces with a border around the
 * label), or only a leader that points at what was measured.
 */
export type MarkFigure = 'lines' | 'arc' | 'face-arc' | 'pointer'

/** One kind of measurement: what its tool says, what it does with a tap, and what its marks show. */
export interface MeasurementKindRecord {
  /** The tool's name in the step guide. */
  readonly title: string
  /** Said before the number of marks; "已完成" when not given. */
  readonly doneWord?: string
  /** Labels of coordinates look different from all others, and are asked for in a dialog that shows it. */
  readonly style: StyleTexts | 'coordinates'
  /** The steps of one group. */
  readonly steps: readonly MeasurementStep[]
  /** What is drawn of its marks; "lines" when not given. */
  readonly figure?: MarkFigure
  /** Measures the selection when the tool starts, and says what it did. */
  measureSelection?(): void
  /** While the finger is still in its place, the point is shown that a tap would snap to. */
  readonly previewsSnap?: true
  /** As of the running tool. */
  readonly measures?: RunningTool['measures']
  /** Adds a tap to the group, or says why it can't be used. */
  takeTap(tap: PointerRecord, group: MeasurementGroup): void
  /** Where the label belongs, from the points as they are now. */
  labelAnchor(points: readonly Point3[], mark: MeasurementMark): Point3 | null
  labelLines(points: readonly Point3[], mark: MeasurementMark): string[]
  /** The lines drawn for the mark; without it those of the measured objects, else one through the points. */
  drawnPaths?(points: readonly Point3[], mark: MeasurementMark): Point3[][]
  /** What the information strip shows of a selected mark; its label when there is nothing more to say. */
  describe?(points: readonly Point3[], mark: MeasurementMark): { title?: string; line: string } | null
}

export type SegmentLengthTool = 'segment-length' | 'joined-total-length'

/** The tools that share the choice of a label style. */
export type MeasuringTool = MeasurementKind | SegmentLengthTool

export type MeshFaceSample =
  { ok: true; worldPoint: Point3; worldNormal: Point3 } | { ok: false; reason: string }

/** What a label shows and how its box is padded, in CSS pixels. */
export interface MeasurementLabelSpec {
  /** The lines as one text. */
  text: string
  lines: string[]
  /** Where labels are crowded: only the number. */
  shortLines: string[]
  /** Drawn in a dark capsule. */
  capsule: boolean
  figure: MarkFigure
  /** Lies on its anchor; other labels stand beside it. */
  centered: boolean
  /** Between the label and its anchor. */
  gapPx: number
  fontWeight: number
  paddingX: number
  paddingY: number
}

export interface LabelTextMetrics {
  width: number
  ascent: number
  /** Includes the lines after the first. */
  descent: number
  lineHeight: number
  lineCount: number
}

/** Paddings, gaps and strokes of a label, in pixels. */
export interface CapsuleMetrics {
  /** How much larger than the user chose the camera shows the label. */
  readonly cameraScale: number
  readonly paddingX: number
  readonly paddingY: number
  /** Between the label and its anchor. */
  readonly gapPx: number
  /** Between the label and the edge of the view. */
  readonly edgePaddingPx: number
  readonly textStrokeWidthPx: number
  readonly capsuleBorderWidthPx: number
  readonly leaderStrokeWidthPx: number
  readonly anchorRadiusPx: number
  /** Between the label and the buttons of the selection. */
  readonly selectionGapPx: number
  readonly shadowOffsetYPx: number
  readonly shadowBlurPx: number
}

/** Pixels of a view, y downwards. */
export interface LabelBox {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** What labels are laid out in: a view, or a picture of it with more pixels. */
export interface LabelSurface extends MarkupView {
  /** Output pixels for each CSS pixel. */
  readonly pixelScale: number
  /** The part that no bar and no cut-out of the display covers. */
  readonly safe: LabelBox
  /** What labels keep clear of, like the step guide. */
  readonly taken: readonly LabelBox[]
  /** Not given for a picture. */
  readonly resting?: RestingLabels
}

/** Where the labels of a view stood when it was last at rest, by the ids of their marks. */
export interface RestingLabels {
  /** A label that found its place anew in every frame would jump about: until the view rests it keeps the old one. */
  readonly isMoving: boolean
  readonly places: Map<string, RestingPlace>
}

/** Labels say everything, or only the number; what finds no room even so is folded up to a dot. */
export type LabelForm = 'full' | 'short' | 'folded'

/** From the anchor to the middle of the label, in pixels. */
export interface RestingPlace extends ScreenPoint {
  readonly besideFigure: boolean
  readonly isLedBack: boolean
  readonly form: LabelForm
}

export interface LabelToPlace {
  /** Of its mark. */
  readonly id: string
  readonly lines: readonly string[]
  readonly shortLines: readonly string[]
  /** The only selected one, which is always shown in full. */
  readonly isSelected: boolean
  readonly fontSize: number
  readonly fontWeight: number
  readonly metrics: CapsuleMetrics
  /** Pixels of the surface. */
  readonly anchor: { readonly x: number; readonly y: number }
  /** The label lies on its anchor, not beside it. */
  readonly centered: boolean
  /** Around what is drawn of the mark; a label that would cover all of it stands beside it. */
  readonly figure: LabelBox | null
  /** What is drawn of the mark, in pixels. */
  readonly paths: readonly (readonly ScreenPoint[])[]
}

/** A label with a place in a view. */
export interface LabelPlacement extends LabelBox {
  /** It makes way for its mark, which is so small that nothing of it would be seen. */
  readonly besideFigure: boolean
  /** It found its place farther away: a line leads back to what it measures. */
  readonly isLedBack: boolean
  /** What is folded is drawn as a dot that fills the box. */
  readonly form: LabelForm
  readonly lines: readonly string[]
  /** Where the first line begins, on its baseline. */
  readonly textX: number
  readonly baseline: number
  readonly lineHeight: number
  readonly fontSize: number
  readonly fontWeight: number
  /** Made smaller like the font where the label found no room. */
  readonly metrics: CapsuleMetrics
}
