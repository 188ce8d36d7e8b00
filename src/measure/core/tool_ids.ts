/** A press that moves further than this, in pixels, is a drag. */
const tapDragTolerancePx: Readonly<Record<string, number>> = { touch: 12, pen: 8, mouse: 6 }

export function tapDragThresholdPx(pointerType = 'touch'): number {
  return tapDragTolerancePx[pointerType.toLowerCase()] ?? tapDragTolerancePx['touch']!
}
