import { Vector3 } from 'three'
import { heightAfterReshape } from '../../base/view/camera_math.ts'
import type { MarkedView } from '../../base/view/named_view_record.ts'

/** A share of the picture that nobody sees a mark move by. */
const unseen = 0.005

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

/**
 * Whether a mark on the screen points at the same in both, when they have the same shape. How far back a parallel camera stands, and
 * how far ahead the point lies that another one turns about, makes no difference.
 */
export function isSameView(one: MarkedView, other: MarkedView): boolean {
  const [sight, otherSight] = [sightOf(one), sightOf(other)]
  return (
    one.projection === other.projection &&
    Math.abs(sight.breadth - otherSight.breadth) < unseen * sight.breadth &&
    sight.up.distanceTo(otherSight.up) < unseen &&
    sight.way.distanceTo(otherSight.way) + sight.place.distanceTo(otherSight.place) / sight.reach < unseen
  )
}

function sightOf({ position, target, up, fov, orthographicVisibleHeight: height }: MarkedView) {
  const place = new Vector3(...position)
  const way = new Vector3(...target).sub(place)
  const reach = height ?? way.length()
  way.normalize()
  return {
    way,
    up: new Vector3(...up).projectOnPlane(way).normalize(),
    place: height === null ? place : place.projectOnPlane(way),
    breadth: height ?? fov,
    reach,
  }
}
