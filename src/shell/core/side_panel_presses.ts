import { eventTimestamp } from '../../base/interaction/pointer_samples.ts'

export type SidePanelKind = 'layers' | 'field' | 'settings'

export interface SidePanelPress {
  readonly kind: SidePanelKind
  readonly button?: number
  readonly isPrimary?: boolean
  readonly isInsidePanel: boolean
  readonly isInsideViewport: boolean
  /** The press landed on the shade, which lies over the viewport while the settings are open. */
  readonly isScrim: boolean
  /** The point lies within the viewport's rectangle, edges included. */
  readonly isOverViewport: boolean
}

/** Whether a press beside an open side panel closes it. */
export function shouldDismissSidePanel(press: SidePanelPress): boolean {
  if (press.isPrimary === false || press.button || press.isInsidePanel || !press.isOverViewport) return false
  return press.isInsideViewport || (press.kind === 'settings' && press.isScrim)
}

export interface GhostClickGuard {
  readonly x: number
  readonly y: number
  /** Milliseconds on the page's monotonic clock. */
  readonly expiresAt: number
}

/** How long the click that follows a press is expected. */
const ghostClickMs = 700

/** Against the click that the browser sends after a press, for when something else lies under the finger by then. */
export function guardAgainstClickOf(press: {
  readonly clientX: number
  readonly clientY: number
  readonly timeStamp: number
}): GhostClickGuard {
  return { x: press.clientX, y: press.clientY, expiresAt: eventTimestamp(press) + ghostClickMs }
}

/** The click comes to the same spot as its press a little later. */
export function isGuardedClick(
  guard: GhostClickGuard,
  click: { readonly clientX: number; readonly clientY: number },
  now: number,
  radiusPx = 12,
): boolean {
  return now <= guard.expiresAt && Math.hypot(click.clientX - guard.x, click.clientY - guard.y) <= radiusPx
}
