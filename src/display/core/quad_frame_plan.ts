import { VIEW_KEYS, type ViewKey } from '../../base/view/view_keys.ts'

export interface QuadFramePlan {
  readonly views: readonly ViewKey[]
  /** The first frame also clears the gaps between the cells. */
  readonly clearWholeCanvas: boolean
  /** The markups on top are placed anew when the view has come to rest. */
  readonly deferMarkupProjection: boolean
}

/**
 * The views that a frame draws. While navigating: the active one and, with linked views, one of the others in turn, so that
 * the phone keeps up with the finger.
 */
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
