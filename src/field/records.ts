import type { Object3D } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { MarkupRecord } from '../base/markup/markup_record.ts'
import type { ObjectAttributes } from '../base/model/object_data.ts'
import type { MarkedView } from '../base/view/named_view_record.ts'
import type { SectionSnapshot } from '../base/view/section_snapshot.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { MarkupDragRole } from './core/markup_drag.ts'

/** An arrow or screen leader that a pointer is drawing. */
export interface MarkupStroke extends MarkupRecord {
  x1: number
  y1: number
  x2: number
  y2: number
  readonly pointerId: number
}

/** A markup that a pointer drags. */
export interface MarkupDrag {
  readonly pointerId: number
  readonly role: MarkupDragRole
  /** A copy from when it was pressed. */
  readonly pressed: MarkupRecord
  /** Where the pointer went down, as fractions of the view. */
  readonly from: { readonly x: number; readonly y: number }
  /** Where the pointer is now. */
  last: PointerEvent
}

export type MarkupPlanePick =
  | { ok: true; point: Point3; local: readonly [number, number] }
  | { ok: false; reason: 'plane_unavailable' | 'parallel' | 'behind_camera' }

/** What markups are stored with: a site issue, or a snapshot of the view. */
export type MarkupHolder = 'issue' | 'snapshot'

/** A note about the open model, stored on the phone. */
export interface SiteIssue {
  schemaVersion: 2
  id: string
  fileName: string
  objectName: string
  objectId: string
  layer: string
  note: string
  markups: MarkupRecord[]
  camera: MarkedView
  /** ISO 8601, in UTC. */
  createdAt: string
  /** The cut through the model; null when there was none. Earlier versions didn't say. */
  section?: SectionSnapshot | null
}

/**
 * One component of the model, as search, the selection and site issues know it: a placed block with all that is in it, a file
 * group or a single object.
 */
export interface FieldComponentRecord {
  readonly key: string
  /** Place in the index. */
  readonly index: number
  readonly objects: readonly Object3D[]
  /** Of each object, its own or those of the nearest node above it; then of the block around them. */
  readonly attributes: readonly (ObjectAttributes | undefined)[]
  /** Not empty for a group of the file. */
  readonly groupIds: readonly string[]
  /** What people call it: the number in its own texts and names, else in a text beside it. Empty for what has none. */
  number: string
  readonly names: readonly string[]
  readonly types: readonly string[]
  readonly layerIndices: readonly number[]
  /** Distinct layer paths. */
  readonly layerPaths: readonly string[]
  readonly layerPath: string
  boardNumbers: readonly string[]
  labels: readonly BoardLabelMatch[]
  /** Everything that a search compares with, in the form of `normalizeBoardNumberKey`. */
  searchText: string
}

/** A text of the model that stands for a component. */
export interface BoardLabelMatch {
  /** The node of the annotation. */
  readonly owner: Object3D
  readonly text: string
  readonly boardNumber: string
  /** In the same group as the component, or only close to it. */
  readonly method: 'group' | 'nearest'
  /** Medium: another component is about as close. */
  readonly confidence: 'high' | 'medium'
  /** Model units. */
  readonly distance: number
}

/** The settings of a high-resolution capture; the sizes as typed. */
export interface CaptureSettings {
  width: string
  height: string
  multiplier: string
  grid: boolean
  worldAxes: boolean
  planeAxes: boolean
  transparent: boolean
}

/** Whether the one view or the four are shown. */
export type CaptureContext = 'single' | 'quad'

/** An open capture dialog. */
export interface CaptureSession {
  /** The model root when the dialog was opened. */
  readonly owner: Object3D
  readonly context: CaptureContext
  /** To choose from. */
  readonly views: readonly ViewKey[]
}
