import { heightAfterReshape } from '../../base/view/camera_math.ts'
import type { MarkedView } from '../../base/view/named_view_record.ts'

type Triple = readonly [number, number, number]

/** A share of the picture that nobody sees a mark move by. */
const unseen = 0.01

/** The view after the screen got another shape, when nobody moved it. */
export function reshapeView(view: MarkedView, aspect: number): MarkedView {
  return withShape(view, aspect, heightAfterReshape(view.aspect, aspect))
}

/** One of the four views after it was enlarged: all that it showed is in the larger picture. */
export function enlargeView(view: MarkedView, aspect: number): MarkedView {
  return withShape(view, aspect, Math.max(1, view.aspect / aspect))
}

/** Back to what it was before `enlargeView` with the same shapes. */
export function returnView(view: MarkedView, cellAspect: number): MarkedView {
  return withShape(view, cellAspect, 1 / Math.max(1, cellAspect / view.aspect))
}

function withShape(view: MarkedView, aspect: number, growth: number): MarkedView {
  const { position, target, orthographicVisibleHeight: height } = view
  if (height !== null) return { ...view, aspect, orthographicVisibleHeight: height * growth }
  const [x, y, z] = position.map((place, axis) => target[axis]! + (place - target[axis]!) * growth)
  return { ...view, aspect, position: [x!, y!, z!] }
}

/** Whether a mark on the screen points at the same in both. */
export function isSameView(one: MarkedView, other: MarkedView): boolean {
  const { position, target, up, fov, view, orthographicVisibleHeight: height } = one
  const size = height ?? distance(position, target)
  return (
    view === other.view &&
    fov === other.fov &&
    distance(up, other.up) < unseen &&
    distance(position, other.position) + distance(target, other.target) < unseen * size &&
    Math.abs((height ?? 0) - (other.orthographicVisibleHeight ?? 0)) < unseen * size
  )
}

const distance = (one: Triple, other: Triple) => Math.hypot(...one.map((place, axis) => place - other[axis]!))
