import type { Page } from 'playwright-core'
import type { Point } from './page_driver.ts'

/** The tip of an arrow of the gizmo on the screen, null while none is drawn: the red one points to the right, the blue one up. */
export function findArrowTip(page: Page, axis: 'X' | 'Z'): Promise<Point | null> {
  return page.evaluate(findTip, {
    color: axis === 'X' ? [240, 53, 47] : [47, 118, 255],
    toRight: axis === 'X',
  })
}

async function findTip({ color, toRight }: { color: number[]; toRight: boolean }): Promise<Point | null> {
  // What was done last must have been drawn.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  const source = document.getElementById('canvas') as HTMLCanvasElement
  const { left, top, width, height } = source.getBoundingClientRect()
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
  context.drawImage(source, 0, 0, width, height)
  const { data } = context.getImageData(0, 0, width, height)
  let tip: Point | null = null
  for (let at = 0; at < data.length; at += 4) {
    if (color.some((value, channel) => data[at + channel] !== value)) continue
    const [x, y] = [(at / 4) % width, Math.floor(at / 4 / width)]
    if (!tip || (toRight ? x > tip.x : y < tip.y)) tip = { x, y }
  }
  return tip && { x: left + tip.x, y: top + tip.y }
}
