import type { ViewportKey } from '../view/view_keys.ts'
import { doubleTapMs } from './pointer_samples.ts'

export type FramingTarget = 'selection' | 'all'

const doubleTapDistancePx = 28
/** Quick taps that are farther apart are points of their own. */
const samePointPx = 20

export interface TapPlace {
  /** Milliseconds on the page's monotonic clock. */
  readonly time: number
  /** Client pixels. */
  readonly x: number
  readonly y: number
}

/** The first tap of a possible double tap. */
export interface TapToRepeat extends TapPlace {
  readonly selectionKey: string
  readonly frameTarget: FramingTarget
  readonly frameViewportKey: ViewportKey
}

export interface FramingTap extends TapPlace {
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
  readonly state: TapToRepeat | null
}

const ignoredTap: FramingDecision = Object.freeze({ shouldFrame: false, target: '', state: null })

/** A second tap soon after the first on the same spot frames what the first one found; any other tap is a first one. */
export function decideDoubleTapFraming(first: TapToRepeat | null, tap: FramingTap): FramingDecision {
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

export function isSecondTap(first: TapPlace, tap: TapPlace, withinPx = doubleTapDistancePx): boolean {
  const delay = tap.time - first.time
  const distance = Math.hypot(tap.x - first.x, tap.y - first.y)
  return delay >= 0 && delay <= doubleTapMs && distance <= withinPx
}

/** A double tap means one point: its second one would lie across a joint, or on whatever else is near. */
export const isSamePoint = (first: TapPlace, tap: TapPlace) => isSecondTap(first, tap, samePointPx)
