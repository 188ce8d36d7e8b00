import type { Point3 } from '../base/geometry/points.ts'
import type { MarkupRecord } from '../base/markup/markup_record.ts'

/** An arrow or screen leader that a pointer is drawing. */
export interface MarkupStroke extends MarkupRecord {
  x1: number
  y1: number
  x2: number
  y2: number
  readonly pointerId: number
}

export type MarkupPlanePick =
  | { ok: true; point: Point3; local: readonly [number, number] }
  | { ok: false; reason: 'plane_unavailable' | 'parallel' | 'behind_camera' }

/** What markups are stored with: a site issue, or a snapshot of the view. */
export type MarkupHolder = 'issue' | 'snapshot'
