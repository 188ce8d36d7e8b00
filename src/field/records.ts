import type { Object3D } from 'three'
import type { MarkupRecord } from '../base/markup/markup_record.ts'
import type { MarkedView } from '../base/view/named_view_record.ts'
import type { SectionSnapshot } from '../base/view/section_snapshot.ts'
import type { ViewKey } from '../base/view/view_keys.ts'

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
