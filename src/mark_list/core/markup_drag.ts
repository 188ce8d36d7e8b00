import { MathUtils } from 'three'
import type { ScreenPoint } from '../../base/geometry/points.ts'
import {
  isModelAnchored,
  isStroke,
  type MarkupRecord,
  offsetFromAnchor,
} from '../../base/markup/markup_record.ts'

/** The part of a markup that a finger holds. */
export type MarkupDragRole = 'move' | 'start' | 'end' | 'rotate'

export interface MarkupDragStep {
  /** The markup as it was when it was pressed. */
  readonly pressed: MarkupRecord
  readonly role: MarkupDragRole
  /** Where the finger went down and where it is now, as fractions of the view. */
  readonly from: ScreenPoint
  readonly to: ScreenPoint
  /** Where the pressed markup's anchor, or the origin of its text, stands now. */
  readonly origin: ScreenPoint
  /** Width by height of the view. */
  readonly aspect: number
}

/** A text bound to the model keeps this close to its point, as a fraction of the view. */
const farthestOffset = 0.85

const clampOffset = (x: number, y: number) => ({
  offsetX: MathUtils.clamp(x, -farthestOffset, farthestOffset),
  offsetY: MathUtils.clamp(y, -farthestOffset, farthestOffset),
})

/** The fields that a drag changes. */
export function draggedFields(step: MarkupDragStep): Partial<MarkupRecord> {
  const { pressed, role, from, to, origin, aspect } = step
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  if (role === 'rotate') {
    const degrees = Math.atan2(to.y - origin.y, (to.x - origin.x) * aspect) * (180 / Math.PI)
    // The handle stands above the text.
    return { rotation: degrees + 90 }
  }
  if (isModelAnchored(pressed)) {
    // The point of the model stays; only what is written beside it moves.
    if (role === 'start' || pressed.type === 'dot') return {}
    if (role === 'end') return clampOffset(to.x - origin.x, to.y - origin.y)
    const offset = offsetFromAnchor(pressed)
    return clampOffset(offset.x + dx, offset.y + dy)
  }
  if (!isStroke(pressed)) {
    const { x = 0, y = 0 } = pressed
    return { x: MathUtils.clamp(x + dx, 0, 1), y: MathUtils.clamp(y + dy, 0, 1) }
  }
  if (role === 'start') return { x1: to.x, y1: to.y }
  if (role === 'end') return { x2: to.x, y2: to.y }
  return movedLine(pressed, dx, dy)
}

/** The line stops at the edge of the view, without changing its length or direction. */
function movedLine({ x1 = 0, y1 = 0, x2 = 0, y2 = 0 }: MarkupRecord, dx: number, dy: number) {
  const moveX = MathUtils.clamp(dx, -Math.min(x1, x2), 1 - Math.max(x1, x2))
  const moveY = MathUtils.clamp(dy, -Math.min(y1, y2), 1 - Math.max(y1, y2))
  return { x1: x1 + moveX, y1: y1 + moveY, x2: x2 + moveX, y2: y2 + moveY }
}
