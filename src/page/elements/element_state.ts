/**
 * How the page shows the state of an element: by its classes and attributes alone. The styles and the assistive technology
 * read the same marks.
 */

/** Shows or hides an element that the class "hidden" takes off the page. */
export function setShown(element: Element, shown: boolean): void {
  element.classList.toggle('hidden', !shown)
}

export function isShown(element: Element): boolean {
  return !element.classList.contains('hidden')
}

/** Marks a toggle, or the button of the current tool, as pressed. */
export function setPressed(button: Element, pressed: boolean): void {
  button.classList.toggle('active', pressed)
  button.setAttribute('aria-pressed', String(pressed))
}

/** Says on a menu's or panel's button whether that is open. */
export function setExpanded(button: Element, expanded: boolean): void {
  button.setAttribute('aria-expanded', String(expanded))
}

/**
 * Gives the focus back to the button that opened a dialog or panel. In a menu that has closed meanwhile nothing can take the
 * focus; there the button of that menu gets it.
 */
export function focusOpener(button: HTMLElement): void {
  const menu = button.closest('.menu.hidden')
  const menuButton = menu && document.querySelector<HTMLElement>(`[aria-controls="${menu.id}"]`)
  const target = menuButton ?? button
  target.focus()
}

/** What is typed from now on can be told from this text. */
export function openWithText(field: HTMLInputElement | HTMLTextAreaElement, text: string) {
  field.defaultValue = text
  field.value = text
}

/** What stands in a number field. Of what is no number, as "1-2", the browser hands over nothing, as if the field were empty. */
export function typedIn({ value, validity }: HTMLInputElement): string {
  return validity?.badInput ? '?' : value.trim()
}
