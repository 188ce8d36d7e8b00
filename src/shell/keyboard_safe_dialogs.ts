import { visualViewportBand } from '../base/interaction/visible_band.ts'

const CONFINED_CLASS = 'tavik-keyboard-safe-dialog'
const TOP = '--tavik-dialog-visual-top'
const HEIGHT = '--tavik-dialog-visual-height'

/** Fields that bring up no keyboard. */
const QUIET_INPUT_TYPES = ['checkbox', 'radio', 'range', 'color']

/**
 * The on-screen keyboard covers the lower part of the page. The dialog or panel whose text field has the focus is kept to
 * the part that stays visible, and its field is scrolled into view.
 */
export function installKeyboardSafeDialogs() {
  let confined: HTMLElement | null = null
  let pendingFrame = 0

  function release() {
    confined?.classList.remove(CONFINED_CLASS)
    confined?.style.removeProperty(TOP)
    confined?.style.removeProperty(HEIGHT)
    confined = null
  }

  function confine() {
    pendingFrame = 0
    const field = document.activeElement
    const container = raisesKeyboard(field) ? field.closest<HTMLElement>('[role="dialog"], .panel') : null
    if (container !== confined) release()
    if (!field || !container) return
    confined = container
    const band = visualViewportBand({
      layoutHeight: window.innerHeight,
      visualHeight: window.visualViewport?.height,
      visualOffsetTop: window.visualViewport?.offsetTop,
    })
    container.classList.add(CONFINED_CLASS)
    container.style.setProperty(TOP, `${band.top}px`)
    container.style.setProperty(HEIGHT, `${band.height}px`)
    requestAnimationFrame(() => field.scrollIntoView({ block: 'nearest', inline: 'nearest' }))
  }

  function schedule() {
    if (pendingFrame === 0) pendingFrame = requestAnimationFrame(confine)
  }

  document.addEventListener('focusin', schedule, true)
  // The next field has the focus only after this event.
  document.addEventListener('focusout', () => setTimeout(schedule), true)
  window.addEventListener('resize', schedule)
  window.visualViewport?.addEventListener('resize', schedule)
  window.visualViewport?.addEventListener('scroll', schedule)
}

function raisesKeyboard(element: Element | null): element is HTMLElement {
  if (element instanceof HTMLInputElement) return !QUIET_INPUT_TYPES.includes(element.type)
  return element instanceof HTMLTextAreaElement || element instanceof HTMLSelectElement
}
