import { doubleTapMs } from '../../shell/core/pointer_samples.ts'
import type { FirstTap, FramingTarget, PointerTrackingState, ViewportKey } from '../records.ts'

/**
 * The same finger navigates and taps. The tracker follows the pointers of one surface and tells a tap from a drag and from
 * a gesture with several fingers; the double-tap test turns two quick taps on one spot into a wish to focus.
 */

export interface TrackedPointerEvent {
  readonly type: string
  readonly pointerId?: number
  readonly clientX?: number
  readonly clientY?: number
}

/** No pointer is down on a surface. */
export const noPointers: PointerTrackingState = Object.freeze({
  activePointerIds: [],
  hadMultiplePointers: false,
  pointerStarts: {},
  navigationPointerIds: [],
})

/** The state after one event. A pointer that moves farther than the threshold from its press navigates. */
export function reduceViewportPointerState(
  state: PointerTrackingState | null | undefined,
  event: TrackedPointerEvent,
  { dragThresholdPx = Number.POSITIVE_INFINITY } = {},
): PointerTrackingState {
  const { activePointerIds, hadMultiplePointers, pointerStarts, navigationPointerIds } = state ?? noPointers
  const { type, pointerId, clientX, clientY } = event
  if (type === 'reset') return noPointers
  if (pointerId === undefined) return state ?? noPointers

  const position =
    Number.isFinite(clientX) && Number.isFinite(clientY) ? { x: clientX!, y: clientY! } : undefined
  const isActive = activePointerIds.includes(pointerId)
  let active = activePointerIds
  let starts = pointerStarts
  let navigating = navigationPointerIds

  if (type === 'pointerdown' && !isActive) {
    active = [...active, pointerId]
    if (position) starts = { ...starts, [pointerId]: position }
  }
  if (type === 'pointermove' && isActive && position && !navigating.includes(pointerId)) {
    const start = starts[pointerId]
    const moved = start ? Math.hypot(position.x - start.x, position.y - start.y) : 0
    if (moved > Math.max(0, dragThresholdPx)) navigating = [...navigating, pointerId]
  }
  const hadMultiple = hadMultiplePointers || active.length > 1
  if (type === 'pointerup' || type === 'pointercancel') {
    active = active.filter((id) => id !== pointerId)
    const { [pointerId]: _released, ...remaining } = starts
    starts = remaining
  }
  if (active.length === 0) return noPointers
  return {
    activePointerIds: active,
    hadMultiplePointers: hadMultiple,
    pointerStarts: starts,
    navigationPointerIds: navigating,
  }
}

export function isNavigationPointer(state: PointerTrackingState, pointerId: number): boolean {
  return state.navigationPointerIds.includes(pointerId)
}

/** The pointer is the only one of its gesture and has not moved. Ask before the release is reduced. */
export function isSinglePointerTap(state: PointerTrackingState, pointerId: number): boolean {
  return (
    !state.hadMultiplePointers &&
    !isNavigationPointer(state, pointerId) &&
    state.activePointerIds.length === 1 &&
    state.activePointerIds[0] === pointerId
  )
}

const doubleTapDistancePx = 28

export interface FramingTap {
  /** Milliseconds on the page's monotonic clock. */
  readonly time: number
  /** Client pixels. */
  readonly x: number
  readonly y: number
  readonly viewportKey?: ViewportKey
  readonly activeViewportKey?: ViewportKey
  readonly interactionMode?: string
  readonly hasSelection?: boolean
  readonly selectionKey?: string
  readonly modelAvailable: boolean
}

export interface FramingDecision {
  readonly shouldFrame: boolean
  readonly target: FramingTarget | ''
  /** The first tap to keep for the next one. */
  readonly state: FirstTap | null
}

const ignoredTap: FramingDecision = Object.freeze({ shouldFrame: false, target: '', state: null })

/** A second tap soon after the first on the same spot frames what the first one found; any other tap is a first one. */
export function decideDoubleTapFraming(first: FirstTap | null, tap: FramingTap): FramingDecision {
  const { time, x, y, viewportKey = 'single', interactionMode = 'select' } = tap
  const usable =
    tap.modelAvailable &&
    viewportKey === (tap.activeViewportKey ?? viewportKey) &&
    (interactionMode === 'select' || interactionMode === 'zoom-selected') &&
    [time, x, y].every(Number.isFinite)
  if (!usable) return ignoredTap

  if (first?.frameViewportKey === viewportKey && isSecondTap(first, tap)) {
    return { shouldFrame: true, target: first.frameTarget, state: null }
  }
  const frameTarget = tap.hasSelection ? 'selection' : 'all'
  const selectionKey = tap.hasSelection ? tap.selectionKey || 'current-selection' : 'visible-model'
  return {
    shouldFrame: false,
    target: '',
    state: {
      time,
      x,
      y,
      selectionKey: `${viewportKey}:${frameTarget}:${selectionKey}`,
      frameTarget,
      frameViewportKey: viewportKey,
    },
  }
}

function isSecondTap(first: FirstTap, tap: FramingTap): boolean {
  const delay = tap.time - first.time
  const distance = Math.hypot(tap.x - first.x, tap.y - first.y)
  return delay >= 0 && delay <= doubleTapMs && distance <= doubleTapDistancePx
}
