import { createBackdropTaps } from '../core/backdrop_tap.ts'

/** Runs the same on a click of each of these. */
export function onClick(elements: readonly Element[], run: () => void) {
  for (const element of elements) element.addEventListener('click', run)
}

/** Runs on a click on, or inside, an element that carries the data attribute, with its value. */
export function onDataClick(container: Element, attribute: string, run: (value: string) => void) {
  container.addEventListener('click', (event) => {
    const value = (event.target as Element).closest(`[data-${attribute}]`)?.getAttribute(`data-${attribute}`)
    if (value) run(value)
  })
}

/**
 * Runs on a tap beside a dialog's card that was made there from beginning to end. Where a tap on the model opens the dialog,
 * that tap's own click lands on the backdrop that has just appeared; and were the press alone enough to close the dialog, its
 * click would land on the button that lies behind.
 */
export function onBackdropTap(backdrop: HTMLElement, run: () => void) {
  const taps = createBackdropTaps()
  const isBeside = ({ target }: Event) => target === backdrop
  // Nor may it take the focus from the dialog's field.
  backdrop.addEventListener('mousedown', (event) => {
    if (isBeside(event)) event.preventDefault()
  })
  for (const type of ['pointerdown', 'pointerup', 'pointercancel', 'click'] as const) {
    backdrop.addEventListener(type, (event) => {
      if (isBeside(event) && taps.closes(event)) run()
    })
  }
}

/** Runs on the key unless it ends a word of the input method. */
export function onKey(element: HTMLElement, key: string, run: (event: KeyboardEvent) => void) {
  element.addEventListener('keydown', (event) => {
    if (event.key === key && !event.isComposing) run(event)
  })
}

/** Escape closes a panel that does not keep the focus inside. */
export function onEscape(panel: HTMLElement, close: () => void) {
  onKey(panel, 'Escape', (event) => {
    event.preventDefault()
    close()
  })
}
