/**
 * On a phone panels and dialogs lie over the middle of the view. When a search has something to show there, they sink, and
 * come up again for a field that is typed in. What is `inSight` stays so.
 */
export function lowerCover(
  cover: HTMLElement,
  inSight?: HTMLElement,
  block: ScrollLogicalPosition = 'start',
) {
  cover.classList.add('lowered')
  const show = () => inSight?.scrollIntoView({ block })
  show()
  // A cover that the keyboard had confined gets its own height only some frames after its field was left.
  setTimeout(() => requestAnimationFrame(() => requestAnimationFrame(show)))
  cover.addEventListener('focusin', raiseForTyping)
}

export function raiseCover(cover: HTMLElement) {
  cover.classList.remove('lowered')
}

/** Not when the field is left: a button would move away from under the finger that presses it. */
function raiseForTyping({ target, currentTarget }: FocusEvent) {
  if ((target as Element).matches('textarea, [type="search"], [type="text"], [type="number"]')) {
    raiseCover(currentTarget as HTMLElement)
  }
}
