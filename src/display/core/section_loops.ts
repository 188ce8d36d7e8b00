import earcut from 'earcut'
import { type Plane, Vector3 } from 'three'
import type { SectionSegment } from './section_segments.ts'

/**
 * From loose lines in a plane to areas. The lines are joined to a graph where their ends meet, closed loops are traced in it,
 * and loops inside others are their holes.
 */

/** Coordinates in the cut's plane, seen against its normal. */
export interface PlaneFrame {
  readonly origin: Vector3
  readonly x: Vector3
  readonly y: Vector3
  readonly normal: Vector3
}

export type Point2 = readonly [x: number, y: number]
export type Loop = readonly Point2[]

/** `near`: a point by the cut. Coordinates count from there, since models may lie kilometres from the origin. */
export function planeFrame({ normal, constant }: Plane, near: Vector3): PlaneFrame {
  const reference = Math.abs(normal.z) < 0.82 ? new Vector3(0, 0, 1) : new Vector3(0, 1, 0)
  const x = reference.cross(normal).normalize()
  const origin = near.clone().addScaledVector(normal, -(normal.dot(near) + constant))
  return { origin, x, y: normal.clone().cross(x).normalize(), normal }
}

interface Node {
  /** The average of the ends that meet here. */
  point: Point2
  readonly sum: [x: number, y: number, count: number]
  readonly edges: Edge[]
}

interface Edge {
  readonly left: Node
  readonly right: Node
  /** For each mesh with a line here, on which side of the way from left to right it is solid: +1 left, -1 right. */
  readonly sides: Map<number, 1 | -1>
}

export interface SegmentGraph {
  readonly nodes: readonly Node[]
  readonly edges: readonly Edge[]
}

/** Ends closer to each other than a cell meet in one node. */
export function segmentGraph(
  segments: readonly SectionSegment[],
  frame: PlaneFrame,
  cellSize: number,
): SegmentGraph {
  const nodes = createNodes(frame, cellSize)
  const edges = new Map<string, Edge>()
  for (const { start, end, source, forward } of segments) {
    const [from, to] = [nodes.at(start), nodes.at(end)]
    if (from === to) continue
    const [first, second] = [nodes.numberOf(from), nodes.numberOf(to)]
    const key = first < second ? `${first} ${second}` : `${second} ${first}`
    let edge = edges.get(key)
    if (!edge) {
      edge = { left: from, right: to, sides: new Map() }
      edges.set(key, edge)
      from.edges.push(edge)
      to.edges.push(edge)
    }
    if (!edge.sides.has(source)) edge.sides.set(source, (from === edge.left) === forward ? 1 : -1)
  }
  return { nodes: nodes.all, edges: [...edges.values()] }
}

function createNodes({ origin, x, y }: PlaneFrame, cellSize: number) {
  const all: Node[] = []
  const numbers = new Map<Node, number>()
  const byCell = new Map<string, Node>()
  const fromOrigin = new Vector3()

  function at(place: Vector3): Node {
    fromOrigin.copy(place).sub(origin)
    const point: Point2 = [fromOrigin.dot(x), fromOrigin.dot(y)]
    const [column, row] = [Math.round(point[0] / cellSize), Math.round(point[1] / cellSize)]
    const node = byCell.get(`${column} ${row}`) ?? neighbour(point, column, row) ?? add(point, column, row)
    node.sum[0] += point[0]
    node.sum[1] += point[1]
    node.sum[2] += 1
    node.point = [node.sum[0] / node.sum[2], node.sum[1] / node.sum[2]]
    return node
  }

  /** Two ends a hair apart may lie on either side of a cell's border. */
  function neighbour(point: Point2, column: number, row: number): Node | undefined {
    const sideways = column + (point[0] / cellSize > column ? 1 : -1)
    const upwards = row + (point[1] / cellSize > row ? 1 : -1)
    return [`${sideways} ${row}`, `${column} ${upwards}`, `${sideways} ${upwards}`]
      .map((cell) => byCell.get(cell))
      .find((node) => node && distance(node.point, point) <= cellSize)
  }

  function add(point: Point2, column: number, row: number): Node {
    const node: Node = { point, sum: [0, 0, 0], edges: [] }
    numbers.set(node, all.length)
    all.push(node)
    byCell.set(`${column} ${row}`, node)
    return node
  }

  return { all, at, numberOf: (node: Node) => numbers.get(node)! }
}

const distance = (one: Point2, other: Point2) => Math.hypot(one[0] - other[0], one[1] - other[1])

/**
 * Follows the edges, turning left as sharply as possible, until the way comes back to its start. Where two solids touch, the
 * line between them is a rim of neither: both sides of it are solid.
 */
export function traceLoops({ edges }: SegmentGraph): Loop[] {
  const unused = new Set(edges.filter(({ sides }) => sum(sides.values()) !== 0))
  dropDeadEnds(unused)
  const loops: Loop[] = []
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
    if (path.length > 3 && path.at(-1) === first.left) loops.push(path.slice(1).map(({ point }) => point))
  }
  return loops
}

const sum = (numbers: Iterable<number>) => [...numbers].reduce((total, number) => total + number, 0)

const otherEnd = ({ left, right }: Edge, node: Node) => (left === node ? right : left)

/** An open surface that ends at a solid would lead the way round the solid astray. */
function dropDeadEnds(unused: Set<Edge>) {
  const waiting = [...unused].flatMap(({ left, right }) => [left, right])
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    const [edge, ...others] = node.edges.filter((candidate) => unused.has(candidate))
    if (!edge || others.length > 0) continue
    unused.delete(edge)
    waiting.push(otherEnd(edge, node))
  }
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

/** An area to be filled: the loop around it and the loops around its holes. */
export interface SectionArea {
  readonly outline: Loop
  readonly holes: readonly Loop[]
}

interface NestedLoop {
  readonly loop: Loop
  readonly area: number
  readonly box: readonly [left: number, bottom: number, right: number, top: number]
  readonly holes: Loop[]
  isHole: boolean
}

/** A loop inside an area is a hole of it, a loop inside a hole an area again. */
export function nestLoops(loops: readonly Loop[]): SectionArea[] {
  const nested: NestedLoop[] = loops
    .map((loop) => ({
      loop,
      area: Math.abs(polygonArea(loop)),
      box: boxOf(loop),
      holes: [],
      isHole: false,
    }))
    .sort((one, other) => other.area - one.area)
  nested.forEach((inner, index) => {
    const inside = innerPoint(inner.loop)
    let next = index - 1
    while (next >= 0 && !surrounds(nested[next]!, inside)) next--
    const parent = nested[next]
    if (!parent || parent.isHole) return
    inner.isHole = true
    parent.holes.push(inner.loop)
  })
  return nested.filter(({ isHole }) => !isHole).map(({ loop, holes }) => ({ outline: loop, holes }))
}

function boxOf(loop: Loop): NestedLoop['box'] {
  const box: [number, number, number, number] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const [x, y] of loop) {
    box[0] = Math.min(box[0], x)
    box[1] = Math.min(box[1], y)
    box[2] = Math.max(box[2], x)
    box[3] = Math.max(box[3], y)
  }
  return box
}

/** The middle of the largest triangle: where solids touch, a loop's own points lie on other loops as well. */
function innerPoint(loop: Loop): Point2 {
  const triangles = earcut(loop.flat(), [], 2)
  let best: Loop = [loop[0]!, loop[0]!, loop[0]!]
  let largest = 0
  for (let i = 0; i < triangles.length; i += 3) {
    const triangle = [0, 1, 2].map((corner) => loop[triangles[i + corner]!]!)
    const area = Math.abs(polygonArea(triangle))
    if (area <= largest) continue
    best = triangle
    largest = area
  }
  return [sum(best.map(([x]) => x)) / 3, sum(best.map(([, y]) => y)) / 3]
}

/** Counts how often a way to the right crosses the loop. */
function surrounds({ loop, box: [left, bottom, right, top] }: NestedLoop, [x, y]: Point2): boolean {
  if (x < left || x > right || y < bottom || y > top) return false
  let inside = false
  loop.forEach(([x1, y1], index) => {
    const [x2, y2] = loop[(index + 1) % loop.length]!
    if (y1 > y !== y2 > y && x < x1 + ((x2 - x1) * (y - y1)) / (y2 - y1)) inside = !inside
  })
  return inside
}
