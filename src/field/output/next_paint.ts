/** Lets the page show what has just been written on it, before work begins that holds it up. */
export function nextPaint(): Promise<void> {
  // Animation frames are asked for before the page is drawn.
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
}
