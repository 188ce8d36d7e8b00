import type { Camera, Object3D } from 'three'
import type { ObjectAttributes } from '../display/core/user_data_keys.ts'
import type { ObjectBinding, Point3 } from '../measure/records.ts'
import type { ViewKey } from '../navigation/core/view_keys.ts'
import type { NamedViewRecord } from '../navigation/records.ts'
import type { MarkupDragRole } from './core/markup_drag.ts'

export type MarkupType = 'arrow' | 'leader' | 'text' | 'dot' | 'measurement'

/** Fixed on the screen, bound to a point of the model, or lying in a plane. */
export type MarkupAnchorMode = 'screen' | 'model' | 'plane'

/**
 * One entry of the session's markup list. Plain data, copied as JSON into site issues and view snapshots.
 * Screen places are fractions of the markup layer, or of one quad view when `screenQuadView` names it.
 * The fields of a measurement: `MeasurementMark`.
 */
export interface MarkupRecord {
  id: string
  type: MarkupType
  color: string
  /** Text size, 1 to 2000; 30 is the default. */
  sizeLevel?: number
  /** In pixels; read only from records without `sizeLevel`. */
  fontSize?: number
  /** Size of the arrow head, 1 to 5. */
  arrowSizeLevel?: number
  screenQuadView?: string

  /** Arrow: tail. Leader: tip with the arrow head. */
  x1?: number
  y1?: number
  /** Arrow: head. Leader: the end with the caption. */
  x2?: number
  y2?: number

  /** Text origin, or a dot's centre. */
  x?: number
  y?: number
  /** Degrees, clockwise on the screen. */
  rotation?: number
  text?: string

  anchorMode?: MarkupAnchorMode
  worldPoint?: Point3
  worldBinding?: ObjectBinding | null
  /** Text or label end minus the projected anchor. */
  offsetX?: number
  offsetY?: number

  plane?: MarkupPlane
  /** The anchor along the plane's axes. */
  planeLocal?: readonly [number, number]
  /** World units per screen pixel where the mark was placed; 0 until first drawn. */
  planeWorldUnitsPerPixel?: number
}

/** An arrow or screen leader that a pointer is drawing. */
export interface MarkupStroke extends MarkupRecord {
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

/** A view that markups are drawn over. The camera's matrices are up to date. */
export interface MarkupView {
  readonly camera: Camera
  /** In pixels. */
  readonly width: number
  readonly height: number
}

/** A point of a plane and a right-handed frame of unit vectors; z is the normal. */
export interface PlaneFrame {
  readonly origin: Point3
  readonly xAxis: Point3
  readonly yAxis: Point3
  readonly zAxis: Point3
}

/** The plane that a markup lies in, its text along the x axis. */
export interface MarkupPlane extends PlaneFrame {
  source: 'world-xy' | 'world-xz' | 'world-yz' | 'viewport' | 'workplane'
  /** The plane's name as the user sees it. */
  sourceLabel: string
  viewport: string
  sourceObjectKey: string
}

export type MarkupPlanePick =
  | { ok: true; point: Point3; local: readonly [number, number] }
  | { ok: false; reason: 'plane_unavailable' | 'parallel' | 'behind_camera' }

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
  camera: Pick<
    NamedViewRecord,
    'position' | 'target' | 'up' | 'fov' | 'projection' | 'orthographicVisibleHeight' | 'aspect'
  > & { view: string }
  /** ISO 8601, in UTC. */
  createdAt: string
}

/** One component of the model as the panel-number search knows it: a file group, a numbered block or a single object. */
export interface FieldComponentRecord {
  readonly key: string
  /** Place in the index. */
  readonly index: number
  readonly objects: readonly Object3D[]
  /** Of each object, its own or those of the nearest node above it; then of the numbered block around them. */
  readonly attributes: readonly (ObjectAttributes | undefined)[]
  /** Not empty for a group of the file. */
  readonly groupIds: readonly string[]
  readonly names: readonly string[]
  readonly types: readonly string[]
  readonly layerIndices: readonly number[]
  /** Distinct layer paths. */
  readonly layerPaths: readonly string[]
  readonly layerPath: string
  /** The first one becomes the name of the selection. */
  boardNumbers: readonly string[]
  labels: readonly BoardLabelMatch[]
  /** Everything that a search compares with, in the form of `normalizeBoardNumberKey`. */
  searchText: string
}

/** A text of the model that stands for a component. */
export interface BoardLabelMatch {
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
