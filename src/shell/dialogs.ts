import { focusOpener, setShown } from '../page/elements/element_state.ts'

/** What Tab reaches in a dialog: its buttons, fields and select boxes, but not its backdrop or a part that is hidden. */
function focusStops(dialog: HTMLElement): HTMLElement[] {
  const controls = dialog.querySelectorAll<HTMLButtonElement | HTMLInputElement | HTMLSelectElement>(
    'button, input, select',
  )
  return [...controls].filter(
    (control) => !control.disabled && control.tabIndex >= 0 && !control.closest('.hidden'),
  )
}

/** Tab goes round inside the dialog. */
export function trapDialogFocus(event: KeyboardEvent, dialog: HTMLElement) {
  if (event.key !== 'Tab') return
  const stops = focusStops(dialog)
  const [first, last] = [stops[0], stops.at(-1)]
  const leaves = document.activeElement === (event.shiftKey ? first : last)
  const target = event.shiftKey ? last : first
  if (!leaves || !target) return
  event.preventDefault()
  target.focus()
}

/** The event goes on to the page, whose own Escape leaves a suppressed one alone. */
export function wireDialogKeys(dialog: HTMLElement, close: () => void) {
  dialog.addEventListener('keydown', (event) => {
    trapDialogFocus(event, dialog)
    // The input method uses Escape to give up a word.
    if (event.key !== 'Escape' || event.isComposing) return
    event.preventDefault()
    close()
  })
}

export function setDialogOpen(dialog: HTMLElement, open: boolean, returnFocus?: HTMLElement | null) {
  setShown(dialog, open)
  dialog.setAttribute('aria-hidden', String(!open))
  if (!open) {
    if (returnFocus) focusOpener(returnFocus)
    return
  }
  requestAnimationFrame(() => {
    dialog.querySelector<HTMLElement>('input, button:not(.dialog-backdrop)')?.focus()
  })
}
