import type { Point3, ScreenPoint } from './points.ts'

/** A tap in pixels of its view, and how points of the model get there: null for one that the view can't show. */
export interface TapInView {
  readonly place: ScreenPoint
  project(point: Point3): ScreenPoint | null
}

/** A straight step of a curve or an edge. */
export interface StraightEdge {
  readonly from: Point3
  readonly to: Point3
}

/** A line farther from the tap, in pixels, is not meant. */
const farthestEdge = 36

/** The edge that a tap means, the first of equally near ones. */
export function pickNearestEdge<Edge extends StraightEdge>(
  edges: Iterable<Edge>,
  tap: TapInView,
): Edge | null {
  let nearest: Edge | null = null
  let shortest = Number.POSITIVE_INFINITY
  for (const edge of edges) {
    const distance = distanceToEdge(edge, tap)
    if (distance >= shortest) continue
    shortest = distance
    nearest = edge
  }
  return shortest <= farthestEdge ? nearest : null
}

export const stepsOf = (path: Point3[]) =>
  path.slice(1).map((to, index) => ({ from: path[index]!, to, path }))

/** How far from the tap a polyline passes, in pixels. */
export function distanceToPath(path: Point3[], tap: TapInView): number {
  return stepsOf(path).reduce((least, step) => Math.min(least, distanceToEdge(step, tap)), Infinity)
}

function distanceToEdge({ from, to }: StraightEdge, { place, project }: TapInView): number {
  const [start, end] = [project(from), project(to)]
  return start && end ? distanceToSegment(place, start, end) : Infinity
}

/** In pixels. */
export function distanceToSegment(point: ScreenPoint, from: ScreenPoint, to: ScreenPoint): number {
  const { x, y } = nearestOnSegment(point, from, to)
  return Math.hypot(x - point.x, y - point.y)
}

function nearestOnSegment(point: ScreenPoint, from: ScreenPoint, to: ScreenPoint): ScreenPoint {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const squared = dx * dx + dy * dy
  const along = squared > 0 ? ((point.x - from.x) * dx + (point.y - from.y) * dy) / squared : 0
  const part = Math.min(1, Math.max(0, along))
  return { x: from.x + dx * part, y: from.y + dy * part }
}
