import { isViewKey, type ViewKey } from '../../base/view/view_keys.ts'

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
