/**
 * A finger that scrolls a panel begins on a slider as often as not, and has moved it before the browser sees that it scrolls.
 * The slider goes back to where it was.
 */
export function installScrolledSliders() {
  let pressed: { readonly slider: HTMLInputElement; readonly value: string } | null = null
  const remember = ({ target }: Event) => {
    const isSlider = target instanceof HTMLInputElement && target.type === 'range'
    pressed = isSlider ? { slider: target, value: target.value } : null
  }
  const putBack = ({ target }: Event) => {
    if (!pressed || target !== pressed.slider || pressed.slider.value === pressed.value) return
    pressed.slider.value = pressed.value
    for (const type of ['input', 'change']) target.dispatchEvent(new Event(type, { bubbles: true }))
  }
  document.addEventListener('pointerdown', remember, true)
  document.addEventListener('pointercancel', putBack, true)
}
