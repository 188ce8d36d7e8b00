/**
 * A finger that is lifted in full swing counts as a flick for the browser, also where nothing scrolls, and the next tap gets
 * no click then: the first press on a button after turning the model would do nothing. To be called for every element that
 * takes drags of its own, which are those with `touch-action: none`.
 */
export function keepClicksAfterFlicks(element: Element) {
  element.addEventListener('touchmove', preventScrolling, { passive: false })
  // A markup is drawn anew at the press: its moves go to the old drawing, which no longer stands in the element.
  element.addEventListener(
    'pointerdown',
    ({ target }) => target?.addEventListener('touchmove', preventScrolling, { passive: false }),
    { capture: true },
  )
}

function preventScrolling(event: Event) {
  if (event.cancelable) event.preventDefault()
}
