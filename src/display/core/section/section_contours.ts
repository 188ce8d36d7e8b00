import { distance, type Edge, type Node, type Point2, type SegmentGraph } from './section_graph.ts'

/** Closed; the last point is joined to the first. */
export type Loop = readonly Point2[]

/** A closed way around a solid, or around a hollow in it. */
export interface Contour {
  readonly loop: Loop
  /** It has points in common with another solid. */
  readonly touches: boolean
  /** Which mesh it goes around; null for several surfaces that close it together. */
  readonly source: number | null
}

/**
 * The contours of each solid, found among its own edges: where it touches others or a surface ends at it, any other way leads
 * astray. Last come those that open surfaces form with each other.
 */
export function* traceContours({ edges, edgesOfMeshes }: SegmentGraph): Generator<void, Contour[][]> {
  const loose = new Set(edges)
  const solids = new Map<number | null, ReadonlySet<Edge>>()
  for (const [source, own] of edgesOfMeshes) {
    const rim = yield* withoutDeadEnds(own)
    for (const edge of rim) loose.delete(edge)
    if (rim.size > 0) solids.set(source, rim)
  }
  solids.set(null, yield* withoutDeadEnds(loose))
  const solidsAt = new Map<Node, number>()
  for (const rim of solids.values()) {
    for (const node of nodesOf(rim)) solidsAt.set(node, (solidsAt.get(node) ?? 0) + 1)
    yield
  }
  const contours: Contour[][] = []
  for (const [source, rim] of solids) {
    const loops = yield* traceLoops(rim)
    contours.push(
      loops.map((nodes) => ({
        loop: nodes.map(({ point }) => point),
        touches: nodes.some((node) => solidsAt.get(node)! > 1),
        source,
      })),
    )
  }
  return contours
}

const nodesOf = (edges: ReadonlySet<Edge>) => new Set([...edges].flatMap(({ left, right }) => [left, right]))

/** Follows edges, turning left as sharply as possible, until the way comes back to its start. */
function* traceLoops(edges: ReadonlySet<Edge>): Generator<void, Node[][]> {
  const unused = new Set(edges)
  const loops: Node[][] = []
  for (const first of unused) {
    unused.delete(first)
    const path = [first.left, first.right]
    while (path.at(-1) !== first.left) {
      const current = path.at(-1)!
      const edge = sharpestLeft(path.at(-2)!, current, unused)
      if (!edge) break
      unused.delete(edge)
      path.push(otherEnd(edge, current))
    }
    if (path.length > 3 && path.at(-1) === first.left) loops.push(path.slice(1))
    yield
  }
  return loops
}

const otherEnd = ({ left, right }: Edge, node: Node) => (left === node ? right : left)

/** What remains when edges that lead nowhere are dropped, until none is left. */
function* withoutDeadEnds(edges: ReadonlySet<Edge>): Generator<void, Set<Edge>> {
  const unused = new Set(edges)
  for (const { left, right } of edges) {
    for (const end of [left, right]) {
      let node = end
      for (let edge = onlyEdge(node, unused); edge; edge = onlyEdge(node, unused)) {
        unused.delete(edge)
        node = otherEnd(edge, node)
      }
    }
    yield
  }
  return unused
}

function onlyEdge({ edges }: Node, among: ReadonlySet<Edge>): Edge | null {
  let only: Edge | null = null
  for (const edge of edges) {
    if (!among.has(edge)) continue
    if (only) return null
    only = edge
  }
  return only
}

function sharpestLeft(previous: Node, current: Node, unused: ReadonlySet<Edge>): Edge | null {
  const candidates = current.edges.filter((edge) => unused.has(edge))
  if (candidates.length < 2) return candidates[0] ?? null
  const [inX, inY] = direction(previous, current)
  const turns = candidates.map((edge) => {
    const [outX, outY] = direction(current, otherEnd(edge, current))
    return Math.atan2(inX * outY - inY * outX, inX * outX + inY * outY)
  })
  return candidates[turns.indexOf(Math.max(...turns))]!
}

const direction = (from: Node, to: Node) =>
  [to.point[0] - from.point[0], to.point[1] - from.point[1]] as const

/** Drops points that add nothing to the shape: each lies within the tolerance of the line between its neighbours. */
export function cleanLoop(loop: Loop, tolerance: number): Loop {
  const points = [...loop]
  for (let i = 0, kept = 0; points.length > 3 && kept < points.length; ) {
    const at = i % points.length
    const before = points[(at + points.length - 1) % points.length]!
    const after = points[(at + 1) % points.length]!
    if (isBetween(points[at]!, before, after, tolerance)) {
      points.splice(at, 1)
      kept = 0
      i = at
    } else {
      kept++
      i = at + 1
    }
  }
  return points
}

function isBetween(point: Point2, before: Point2, after: Point2, tolerance: number): boolean {
  const [inX, inY] = [point[0] - before[0], point[1] - before[1]]
  const [outX, outY] = [after[0] - point[0], after[1] - point[1]]
  const length = distance(before, after)
  if (Math.min(Math.hypot(inX, inY), Math.hypot(outX, outY)) <= tolerance) return true
  return Math.abs(inX * outY - inY * outX) <= tolerance * length
}

/** Positive when the loop runs against the clock. */
export function polygonArea(loop: Loop): number {
  let doubled = 0
  loop.forEach(([x, y], index) => {
    const [nextX, nextY] = loop[(index + 1) % loop.length]!
    doubled += x * nextY - nextX * y
  })
  return doubled / 2
}
