/** Whether a frame is due. Times in milliseconds. */
export function shouldRenderQuadFrame(frame: {
  readonly time: number
  readonly lastRenderTime: number
  readonly interactionActive: boolean
  readonly interactionJustEnded: boolean
  readonly frameInitialized: boolean
  readonly viewsDirty: boolean
  readonly markupDirty: boolean
  readonly minimumInterval: number
}): boolean {
  // Asked before the dirty flags, so that the first frame is drawn even with nothing marked dirty.
  if (!frame.frameInitialized) return true
  if (!frame.viewsDirty && !frame.markupDirty) return false
  // Only an ongoing interaction is held to the interval; dirty views are otherwise drawn at once.
  if (!frame.interactionActive || frame.interactionJustEnded) return true
  return frame.time - frame.lastRenderTime >= frame.minimumInterval
}
