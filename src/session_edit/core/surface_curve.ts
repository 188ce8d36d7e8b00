import { CatmullRomCurve3, MathUtils, type Vector3 } from 'three'

/** A place on a surface, and the direction away from it on the side that is seen; that has a length of 1. */
export interface SurfacePlace {
  readonly point: Vector3
  readonly normal: Vector3
}

/** The place of the surface above or below a point, within a distance; null where there is none. */
export type FindSurface = (near: SurfacePlace, reach: number) => SurfacePlace | null

/** With the direction in which the curve runs there. */
interface Knot extends SurfacePlace {
  readonly along: Vector3
}

/** The curve is drawn with about so many steps, however many taps it goes through, and more where it goes over edges. */
const usualSteps = 256
/** How many times the way between two taps is halved. */
const [fewestHalvings, mostHalvings] = [3, 6]
/** Of a step: what rises less is flat. */
const leastRise = 1e-6

/**
 * A smooth curve through places on surfaces that lies on them all the way. Halfway between two of its places it is brought onto the
 * surface, then halfway between these, and so on: the closer they are, the less can be mistaken for the surface. Over a hole it goes on
 * as before.
 */
export function curveOnSurface(taps: readonly SurfacePlace[], find: FindSurface): Vector3[] {
  const points = taps.map(({ point }) => point)
  const isClosed = points.length > 3 && points[0]!.equals(points.at(-1)!)
  const free = new CatmullRomCurve3(isClosed ? points.slice(0, -1) : points, isClosed, 'chordal')
  const knots = taps.map((tap, index) => knotAt(tap, free.getTangent(index / (taps.length - 1))))
  const wanted = Math.round(Math.log2(usualSteps / taps.length))
  const halvings = MathUtils.clamp(wanted, fewestHalvings, mostHalvings)
  const places = knots.slice(1).flatMap((knot, index) => placesBetween(knots[index]!, knot, find, halvings))
  return overEdges([...places, taps.at(-1)!])
}

const knotAt = ({ point, normal }: SurfacePlace, way: Vector3): Knot => ({
  point,
  normal,
  along: way.clone().projectOnPlane(normal).normalize(),
})

/** From the first knot on; the second one is not among them. */
function placesBetween(from: Knot, to: Knot, find: FindSurface, times: number): SurfacePlace[] {
  if (times === 0) return [from]
  const way = to.point.clone().sub(from.point)
  const length = way.length()
  // The middle of the smooth curve that leaves and arrives along the surface.
  const turn = from.along.clone().sub(to.along)
  const point = from.point
    .clone()
    .lerp(to.point, 0.5)
    .addScaledVector(turn, length / 8)
  const middle = { point, normal: from.normal.clone().add(to.normal).normalize() }
  const place = onSurface(middle, way.clone().divideScalar(8), find, length / 2)
  const ahead = way.multiplyScalar(6).addScaledVector(from.along, -length).addScaledVector(to.along, -length)
  const knot = knotAt(place, ahead)
  return [...placesBetween(from, knot, find, times - 1), ...placesBetween(knot, to, find, times - 1)]
}

/** In the joint between two panels lies the wall behind them: a place beside it is taken, and the curve steps over the joint. */
function onSurface(near: SurfacePlace, aside: Vector3, find: FindSurface, reach: number): SurfacePlace {
  const placeAt = (side: number) => {
    const point = near.point.clone().addScaledVector(aside, side)
    const place = find({ ...near, point }, reach)
    return place && { ...place, depth: point.sub(place.point).dot(near.normal) }
  }
  const below = placeAt(0)
  if (!below || below.depth <= leastRise * reach) return below ?? near
  const beside = [placeAt(-1), placeAt(1)]
  const isJoint = beside.every((place) => place && place.depth < below.depth / 2)
  return isJoint ? beside[0]! : below
}

/** Straight from one face to the next the curve would run below the edge between them. */
function overEdges(places: readonly SurfacePlace[]): Vector3[] {
  return places.flatMap((place, index) => {
    const next = places[index + 1]
    const edge = next && edgeBetween(place, next)
    return edge ? [place.point, edge] : [place.point]
  })
}

/** Where the planes of two faces meet on the way from one to the other; null where that is no higher than the straight way. */
function edgeBetween(from: SurfacePlace, to: SurfacePlace): Vector3 | null {
  const way = to.point.clone().sub(from.point)
  const upwards = from.normal.clone().add(to.normal).normalize()
  const uphill = way.clone().cross(upwards).cross(from.normal)
  const rise = uphill.multiplyScalar(to.normal.dot(way) / to.normal.dot(uphill))
  const part = rise.dot(way) / way.lengthSq()
  const isBetween = part > 0 && part < 1 && rise.dot(upwards) > leastRise * way.length()
  return isBetween ? rise.add(from.point) : null
}
