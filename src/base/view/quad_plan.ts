import { isViewKey, VIEW_KEYS, type ViewKey } from './view_keys.ts'

/**
 * Four views on one canvas: which rectangle each gets, which of them a frame draws, and when a frame is due at all. While a
 * finger moves one view the others wait, so that the phone keeps up with the finger.
 */

/** One view's part of the quad overlay, in overlay pixels. */
export interface QuadViewCell {
  readonly view: ViewKey
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

const wholePixels = (length: number) => Math.max(1, Math.floor(length) || 1)

/** Two rows of two, in the order of the view keys. Odd pixels go to the right column and the lower row. */
export function layoutQuadViews(width: number, height: number): QuadViewCell[] {
  const [fullWidth, fullHeight] = [wholePixels(width), wholePixels(height)]
  const leftWidth = Math.floor(fullWidth / 2)
  const upperHeight = Math.floor(fullHeight / 2)
  return VIEW_KEYS.map((view, index) => {
    const isRight = index % 2 === 1
    const isLower = index >= 2
    return {
      view,
      x: isRight ? leftWidth : 0,
      y: isLower ? upperHeight : 0,
      width: isRight ? fullWidth - leftWidth : leftWidth,
      height: isLower ? fullHeight - upperHeight : upperHeight,
    }
  })
}

type Rectangle = Pick<DOMRectReadOnly, 'top' | 'bottom' | 'width' | 'height'>

const isVisible = (rectangle: Rectangle | null): rectangle is Rectangle =>
  rectangle !== null && rectangle.width > 0 && rectangle.height > 0

/** How far the four views keep from the edges of the viewport, to stay clear of the bars above and below. */
export interface OverlayInsets {
  readonly top: number
  readonly right: number
  readonly bottom: number
  readonly left: number
}

/** In client pixels. Null while the viewport has no size. At least one pixel is left, however low the viewport. */
export function computeQuadOverlayInsets(page: {
  readonly viewport: Rectangle
  readonly topbar: Rectangle | null
  /** Where the lowest control of the top bar ends; the bar itself may reach farther down. */
  readonly topbarContentBottom: number | null
  readonly toolbar: Rectangle | null
  readonly gap: number
  readonly leftGap: number
  readonly rightGap: number
}): OverlayInsets | null {
  const { viewport, topbar, topbarContentBottom, toolbar, gap } = page
  if (!isVisible(viewport)) return null
  let upperEdge = viewport.top
  if (isVisible(topbar)) {
    upperEdge = Math.min(topbar.bottom, Math.max(topbar.top, topbarContentBottom ?? topbar.bottom))
  }
  const lowerEdge = isVisible(toolbar) ? toolbar.top : viewport.bottom
  const within = (length: number, available: number) =>
    Math.max(0, Math.min(available - 1, Math.ceil(length)))

  const top = within(upperEdge - viewport.top + gap, viewport.height)
  const bottom = within(viewport.bottom - lowerEdge + gap, viewport.height - top)
  const left = within(page.leftGap, viewport.width)
  const right = within(page.rightGap, viewport.width - left)
  return { top, right, bottom, left }
}

export interface QuadFramePlan {
  readonly views: readonly ViewKey[]
  /** The first frame also clears the gaps between the cells. */
  readonly clearWholeCanvas: boolean
  /** The markups on top are placed anew when the view has come to rest. */
  readonly deferMarkupProjection: boolean
}

/** The views that a frame draws. While navigating: the active one and, with linked views, one of the others in turn. */
export function planQuadViewFrame(frame: {
  readonly interactionActive: boolean
  /** An object is being dragged, which shows in all four views. */
  readonly sceneInteractionActive: boolean
  readonly activeView: ViewKey
  readonly viewsLinked: boolean
  readonly followerTurn: number
  readonly dirtyViews: ReadonlySet<ViewKey>
  readonly frameInitialized: boolean
}): QuadFramePlan {
  const { interactionActive, activeView, dirtyViews } = frame
  const deferMarkupProjection = interactionActive
  if (!frame.frameInitialized) return { views: VIEW_KEYS, clearWholeCanvas: true, deferMarkupProjection }

  let views = VIEW_KEYS.filter((view) => dirtyViews.has(view))
  if (interactionActive && !frame.sceneInteractionActive) {
    const others = VIEW_KEYS.filter((view) => view !== activeView)
    const follower = frame.viewsLinked ? others[frame.followerTurn % others.length] : null
    views = views.filter((view) => view === activeView || view === follower)
  }
  return { views, clearWholeCanvas: false, deferMarkupProjection }
}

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
  if (!frame.frameInitialized) return true
  if (!frame.viewsDirty && !frame.markupDirty) return false
  if (!frame.interactionActive || frame.interactionJustEnded) return true
  return frame.time - frame.lastRenderTime >= frame.minimumInterval
}

export interface QuadPointerDecision {
  /** False: another view's gesture is in progress, or the press belongs to no view. */
  readonly accepted: boolean
  /** The view must become the active one first. */
  readonly activate: boolean
}

const refused: QuadPointerDecision = Object.freeze({ accepted: false, activate: false })

/** One gesture belongs to one view: while a finger is down in one of the four, a finger in another is refused. */
export function resolveQuadViewPointerOwner(press: {
  readonly quadViewActive: boolean
  readonly activeView: ViewKey
  readonly candidateView: unknown
  readonly activePointerViews: readonly ViewKey[]
}): QuadPointerDecision {
  const { candidateView, activePointerViews } = press
  if (!press.quadViewActive || !isViewKey(candidateView)) return refused
  const owner = activePointerViews[0] ?? candidateView
  if (owner !== candidateView) return refused
  return { accepted: true, activate: press.activeView !== candidateView }
}
