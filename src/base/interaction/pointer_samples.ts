import type { ViewKey } from '../view/view_keys.ts'

/** What picking reads of a pointer: a pointer event, or a plain copy that a tool kept. */
export interface PointerRecord {
  readonly clientX: number
  readonly clientY: number
  readonly pointerId: number
  /** Missing counts as "touch". */
  readonly pointerType?: string
  /** The quad view that the event belongs to. */
  readonly quadView?: ViewKey | '' | null
  readonly target?: EventTarget | null
  readonly timeStamp?: number
}

/** A plain copy of a pointer event, kept by tools after the event is gone. */
export interface PointerSample {
  /** Milliseconds on the page's monotonic clock. */
  timeStamp: number
  clientX: number
  clientY: number
  pointerId: number
  pointerType: string
  button: number
  isPrimary: boolean
  /** The quad view that was pressed; none for the single view. */
  quadView: ViewKey | null
}

/** What tap handlers take: a pointer event of the single view, or the sample of one in a quad view. */
export type PointerLike = Omit<PointerSample, 'quadView'> & { readonly quadView?: ViewKey | null }

export function toPointerSample(event: PointerLike, quadView: ViewKey | null = null): PointerSample {
  return {
    timeStamp: event.timeStamp,
    clientX: event.clientX,
    clientY: event.clientY,
    pointerId: event.pointerId,
    pointerType: event.pointerType || 'touch',
    button: event.button,
    isPrimary: event.isPrimary,
    quadView,
  }
}

/** The event's time stamp, or the present when it has none that can be compared. */
export function eventTimestamp(event: { readonly timeStamp?: number }): number {
  const time = event.timeStamp
  return typeof time === 'number' && Number.isFinite(time) && time >= 0 ? time : performance.now()
}

/**
 * When the finger did what the page is answering just now; outside of that the present. A busy page hears of a finger late, and of two
 * taps at once: whatever is judged by how long the finger took goes by this.
 */
export function inputTime(): number {
  return eventTimestamp(globalThis.event ?? {})
}

/** Hides an event from every later listener, from the elements below and from the orbit controls. */
export function swallow(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** A press that moves farther than this, in pixels, is a drag. */
const tapDragTolerancePx: Readonly<Record<string, number>> = { touch: 12, pen: 8, mouse: 6 }

/** Where a tool takes points. */
export function tapDragThresholdPx(pointerType = 'touch'): number {
  return tapDragTolerancePx[pointerType.toLowerCase()] ?? tapDragTolerancePx['touch']!
}

/** While no tool takes points. A pen counts as a finger here: its tap only selects. */
export function selectTapTolerancePx(pointerType = 'touch'): number {
  return tapDragThresholdPx(pointerType === 'mouse' ? 'mouse' : 'touch')
}

/** The second of two taps begins at most this long after the first. */
export const doubleTapMs = 320
/** Who does not see at once what a tap has done repeats it within this time. */
export const repeatedTapMs = 800
/** A press that is held this long is a long one and no tap any more. */
export const longPressMs = 520
/** The same on the title of one of the four views. */
export const quadTitleLongPressMs = 560

/** Straight distance between two client positions. */
export function pointerDistance(
  from: { readonly x: number; readonly y: number },
  to: { readonly clientX: number; readonly clientY: number },
): number {
  return Math.hypot(to.clientX - from.x, to.clientY - from.y)
}
