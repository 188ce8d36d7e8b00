/** A menu or panel whose rows go on below its edge says so, also when the edge happens to lie between two rows. */

const scrollers = '.tool-submenu > :is(.command-grid, div:not(.tabs)), .tool-panel > .panel-body'

/** Less than this is air below the last row, in pixels. */
const smallestRest = 12

export function installScrollHints() {
  for (const scroller of document.querySelectorAll(scrollers)) {
    const refresh = () => {
      const rest = scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop
      scroller.classList.toggle('goes-on', rest > smallestRest)
    }
    scroller.addEventListener('scroll', refresh, { passive: true })
    // Also told when it is shown and when it is hidden.
    new ResizeObserver(refresh).observe(scroller)
  }
}
