import type { Object3D } from 'three'
import type { MarkupRecord, MarkupView } from '../field/records.ts'
import type { measurementKinds } from './core/tool_ids.ts'

export type Point3 = readonly [number, number, number]

export type MeasurementKind = (typeof measurementKinds)[number]

/** A point or a normal of a mark in the local space of the object it was taken on, so that it follows the object. */
export interface ObjectBinding {
  /** The object's id in the file, else its scene uuid. */
  objectKey: string
  localPoint?: Point3
  localNormal?: Point3
  /** The resolved object. Not enumerable: stored copies leave it out. */
  runtimeObject?: Object3D
}

/** A finished measurement. Lengths and areas are in model units, angles in degrees. */
export interface MeasurementMark extends MarkupRecord {
  type: 'measurement'
  kind: MeasurementKind
  points: Point3[]
  pointBindings: (ObjectBinding | null)[]
  /** The measured objects of an area, the box lines of a minimum bounding box. */
  sourceBindings: ObjectBinding[]
  /** World polylines that are drawn instead of the points. */
  paths: Point3[][] | null
  pathBindings: (ObjectBinding | null)[][] | null
  normalBindings: (ObjectBinding | null)[] | null
  value: number | null
  approximate: boolean
  labelPrefix: string
  text: string
  displayStyle: string
  details: Record<string, unknown> | null
  labelWorldHeight: number | null
  labelWorldHeightFontSize: number
  /** A text typed by the user; it wins over every generated one. */
  labelOverride?: string
}

/** What a change of its size level writes into a mark. */
export type MeasurementSizeFields = Required<
  Pick<MeasurementMark, 'sizeLevel' | 'fontSize' | 'labelWorldHeight' | 'labelWorldHeightFontSize'>
>

export interface MeasurementMarkOptions {
  approximate?: boolean
  prefix?: string
  text?: string
  paths?: readonly (readonly Point3[])[] | null
  details?: Record<string, unknown> | null
  /** One object for all points, or one per point. */
  pointObjects?: Object3D | readonly (Object3D | null)[] | null
  sourceObjects?: Object3D | readonly Object3D[] | null
  pathObjects?: Object3D | readonly (Object3D | readonly (Object3D | null)[] | null)[] | null
  normalBindings?: (ObjectBinding | null)[] | null
  displayStyle?: string
  sizeLevel?: number
  /** The tool goes on with the next group of taps. */
  continueMeasurement?: boolean
  deferRender?: boolean
}

/** The measurement being taken. */
export interface MeasurementSession {
  kind: MeasurementKind
  session: {
    active: boolean
    outcome: 'active' | 'finish' | 'cancel'
    preserveCompleted: true
    completedCount: number
  }
  /** World points of the current group, in tap order; missing for length, radius, area and face angle. */
  points?: Point3[]
  /** The object each point was snapped on; always as long as `points`. */
  pointObjects?: (Object3D | null)[]
  faceSamples?: MeshFaceSample[]
  lastStepFeedback?: { message: string; instruction: string; step: number; total: number } | null
}

export type MeshFaceSample =
  | { ok: true; worldPoint: Point3; worldNormal: Point3; objectKey?: string; object?: Object3D }
  | { ok: false; reason: string }

/** What a label shows and how its box is padded, in CSS pixels. */
export interface MeasurementLabelSpec {
  ok: boolean
  kind: string
  text: string
  lines: string[]
  /** Drawn in a dark capsule. */
  capsule: boolean
  compact: boolean
  displayStyle: 'annotation' | 'text'
  fontWeight: number
  paddingX: number
  paddingY: number
  gapPx: number
  approximate: boolean
  reason: string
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
}

export interface LabelToPlace {
  readonly lines: readonly string[]
  readonly fontSize: number
  readonly fontWeight: number
  readonly metrics: CapsuleMetrics
  /** Pixels of the surface. */
  readonly anchor: { readonly x: number; readonly y: number }
  /** The label lies on its anchor, not beside it. */
  readonly centered: boolean
}

/** A label with a place in a view. */
export interface LabelPlacement extends LabelBox {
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
