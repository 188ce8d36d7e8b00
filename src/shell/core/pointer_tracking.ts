/**
 * The same finger navigates and taps. The tracker follows the pointers of one surface and tells a tap from a drag and from
 * a gesture with several fingers.
 */

/** The pointers on a view since the first one went down. Every change makes a new record. */
export interface PointerTrackingState {
  readonly activePointerIds: readonly number[]
  /** Two or more pointers were down together at some time of the gesture. */
  readonly hadMultiplePointers: boolean
  /** Where each pointer went down, in client pixels, by pointer id. */
  readonly pointerStarts: Readonly<Record<string, { readonly x: number; readonly y: number }>>
  /** Pointers that moved farther than a tap may. */
  readonly navigationPointerIds: readonly number[]
}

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
