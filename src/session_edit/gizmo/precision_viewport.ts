import { visualViewportBand } from '../../base/interaction/visible_band.ts'

/** What covers less of the page's bottom, in pixels, is no keyboard. */
const lowestKeyboardPx = 48

const properties = {
  top: '--tavik-visual-viewport-top',
  height: '--tavik-visual-viewport-height',
  keyboard: '--tavik-keyboard-bottom-inset',
}

/** Tells the style sheet, while the dialog is open, which part of the page the keyboard leaves free. */
export function createPrecisionViewport() {
  let stop: (() => void) | null = null

  function currentBand() {
    const { visualViewport, innerHeight: layoutHeight } = window
    return visualViewportBand({
      layoutHeight,
      visualHeight: visualViewport?.height,
      visualOffsetTop: visualViewport?.offsetTop,
    })
  }

  function watch() {
    stopWatching()
    // A bar of the browser that was there before is none of the keyboard.
    const { bottom: barPx } = currentBand()
    const page = document.documentElement.style
    const write = () => {
      const { top, height, bottom } = currentBand()
      const keyboard = bottom - barPx >= lowestKeyboardPx ? bottom - barPx : 0
      page.setProperty(properties.top, `${Math.round(top)}px`)
      page.setProperty(properties.height, `${Math.round(height)}px`)
      page.setProperty(properties.keyboard, `${Math.round(keyboard)}px`)
    }
    const listening = new AbortController()
    const { signal } = listening
    window.addEventListener('resize', write, { signal })
    window.visualViewport?.addEventListener('resize', write, { signal })
    window.visualViewport?.addEventListener('scroll', write, { signal })
    write()
    stop = () => {
      listening.abort()
      for (const property of Object.values(properties)) page.removeProperty(property)
    }
  }

  function stopWatching() {
    stop?.()
    stop = null
  }

  return { watch, stopWatching }
}
