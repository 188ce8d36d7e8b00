/** A press on the backdrop that lasts longer, in milliseconds, closes nothing. */
const longestPressMs = 900

interface BackdropEvent {
  readonly type: string
  readonly timeStamp: number
  readonly pointerId?: number
  readonly isPrimary?: boolean
  readonly button?: number
  /** A click's count of presses; 0 when it came from the keyboard. */
  readonly detail?: number
}

/**
 * Tells whether a click on a dialog's backdrop is meant to close it: only when its press was made there too. The tap that
 * opened the dialog also ends in a click, which lands on the backdrop that has just appeared.
 */
export function createBackdropTaps() {
  let press: { readonly pointerId: number; readonly at: number; released: boolean } | null = null

  /** Takes every pointer event and click of the backdrop; true for a click that closes. */
  function closes({ type, timeStamp, pointerId = -1, isPrimary, button, detail }: BackdropEvent): boolean {
    const known = press
    const isOwn = known?.pointerId === pointerId
    if (type === 'pointerdown') {
      press = isPrimary && button === 0 ? { pointerId, at: timeStamp, released: false } : null
    } else if (type === 'pointerup' && known && isOwn) {
      known.released = true
    } else if (type === 'pointercancel' && isOwn) {
      press = null
    } else if (type === 'click') {
      press = null
      return detail === 0 || (known?.released === true && timeStamp - known.at <= longestPressMs)
    }
    return false
  }

  return { closes }
}
