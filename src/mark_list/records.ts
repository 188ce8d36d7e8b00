import type { Point3 } from '../base/geometry/points.ts'
import type { MarkupRecord } from '../base/markup/markup_record.ts'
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
