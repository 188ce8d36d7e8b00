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
  readonly index: number
  /** The average of the ends that meet here. */
  point: Point2
  ends: number
  readonly edges: Edge[]
  /** On the rims of so many solids. */
  solids: number
}

interface Edge {
  readonly left: Node
  readonly right: Node
}

export interface SegmentGraph {
  readonly nodes: readonly Node[]
  readonly edges: readonly Edge[]
  /** The edges of each mesh that the plane cuts. Where meshes touch they have edges in common. */
  readonly edgesOfMeshes: readonly ReadonlySet<Edge>[]
}

/** Two numbers below it make one key. */
const keyBase = 2 ** 26

/** Ends closer to each other than a cell meet in one node. */
export function segmentGraph(
  segments: readonly SectionSegment[],
  frame: PlaneFrame,
  cellSize: number,
): SegmentGraph {
  const nodes: Node[] = []
  const nodeAt = nodeFinder(nodes, frame, cellSize)
  const edges = new Map<number, Edge>()
  const edgesOfMeshes = new Map<number, Set<Edge>>()
  for (const { start, end, source } of segments) {
    const [from, to] = [nodeAt(start), nodeAt(end)]
    if (from === to) continue
    const key = Math.min(from.index, to.index) * keyBase + Math.max(from.index, to.index)
    let edge = edges.get(key)
    if (!edge) {
      edge = { left: from, right: to }
      edges.set(key, edge)
      from.edges.push(edge)
      to.edges.push(edge)
    }
    const ofMesh = edgesOfMeshes.get(source)
    if (ofMesh) ofMesh.add(edge)
    else edgesOfMeshes.set(source, new Set([edge]))
  }
  return { nodes, edges: [...edges.values()], edgesOfMeshes: [...edgesOfMeshes.values()] }
}

function nodeFinder(nodes: Node[], { origin, x, y }: PlaneFrame, cellSize: number) {
  const byCell = new Map<number, Node>()
  const fromOrigin = new Vector3()

  function nodeAt(place: Vector3): Node {
    fromOrigin.copy(place).sub(origin)
    const point: Point2 = [fromOrigin.dot(x), fromOrigin.dot(y)]
    const [column, row] = [Math.round(point[0] / cellSize), Math.round(point[1] / cellSize)]
    let node = byCell.get(column * keyBase + row) ?? neighbour(point, column, row)
    if (!node) {
      node = { index: nodes.length, point, ends: 0, edges: [], solids: 0 }
      nodes.push(node)
      byCell.set(column * keyBase + row, node)
    }
    node.ends += 1
    const [u, v] = node.point
    node.point = [u + (point[0] - u) / node.ends, v + (point[1] - v) / node.ends]
    return node
  }

  /** Two ends a hair apart may lie on either side of a cell's border. */
  function neighbour(point: Point2, column: number, row: number): Node | null {
    const sideways = column + (point[0] / cellSize > column ? 1 : -1)
    const upwards = row + (point[1] / cellSize > row ? 1 : -1)
    for (const cell of [sideways * keyBase + row, column * keyBase + upwards, sideways * keyBase + upwards]) {
      const node = byCell.get(cell)
      if (node && distance(node.point, point) <= cellSize) return node
    }
    return null
  }

  return nodeAt
}

const distance = (one: Point2, other: Point2) => Math.hypot(one[0] - other[0], one[1] - other[1])

/** A closed way around a solid, or around a hollow in it. */
export interface Contour {
  readonly loop: Loop
  /** It has points in common with another solid. */
  readonly touches: boolean
}

/**
 * The contours of each solid, found among its own edges: where it touches others or a surface ends at it, any other way leads
 * astray. Last come those that open surfaces form with each other.
 */
export function traceContours({ edges, edgesOfMeshes }: SegmentGraph): Contour[][] {
  const loose = new Set(edges)
  const rims = edgesOfMeshes.map(withoutDeadEnds)
  for (const rim of rims) for (const edge of rim) loose.delete(edge)
  const solids = [...rims, withoutDeadEnds(loose)]
  for (const rim of solids) for (const node of nodesOf(rim)) node.solids += 1
  return solids.map((rim) =>
    traceLoops(rim).map((nodes) => ({
      loop: nodes.map(({ point }) => point),
      touches: nodes.some((node) => node.solids > 1),
    })),
  )
}

const nodesOf = (edges: ReadonlySet<Edge>) => new Set([...edges].flatMap(({ left, right }) => [left, right]))

/** Follows edges, turning left as sharply as possible, until the way comes back to its start. */
function traceLoops(edges: ReadonlySet<Edge>): Node[][] {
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
  }
  return loops
}

const otherEnd = ({ left, right }: Edge, node: Node) => (left === node ? right : left)

/** What remains when edges that lead nowhere are dropped, until none is left. */
function withoutDeadEnds(edges: ReadonlySet<Edge>): Set<Edge> {
  const unused = new Set(edges)
  const waiting = [...unused].flatMap(({ left, right }) => [left, right])
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    const [edge, ...others] = node.edges.filter((candidate) => unused.has(candidate))
    if (!edge || others.length > 0) continue
    unused.delete(edge)
    waiting.push(otherEnd(edge, node))
  }
  return unused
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

interface NestedLoop extends Contour {
  readonly size: number
  readonly box: readonly [left: number, bottom: number, right: number, top: number]
  readonly inside: Point2
  /** For the way around a hollow: the one around its solid. */
  solid: NestedLoop | null
  isHole: boolean
  /** Of the area that it surrounds. */
  holes: Loop[]
  /** The same loop once more: two solids stand in one place. */
  isRepeated: boolean
}

/**
 * A solid that stands free inside another one is a hole of it; what is inside a hole is an area again. Solids that touch or
 * run through each other are areas of their own: rooms fill a house without emptying it. Takes the contours of each solid.
 */
export function nestContours(solids: readonly (readonly Contour[])[], tolerance: number): SectionArea[] {
  const nested = solids.flatMap((contours) => nestInSolid(contours, tolerance)).sort(byLargest)
  const surrounding = findParents(nested, tolerance)
  for (const inner of nested) {
    const { solid } = inner
    const outer = solid ?? surrounding.get(inner)
    if (!outer) continue
    inner.isRepeated = solid ? solid.isRepeated : !outer.solid && isSameSize(outer, inner, tolerance)
    if (inner.isRepeated && !solid) {
      inner.isHole = outer.isHole
      inner.holes = outer.holes
    } else if (!outer.isHole && (solid || !inner.touches)) {
      inner.isHole = true
      if (!inner.isRepeated) outer.holes.push(inner.loop)
    }
  }
  return nested
    .filter(({ isHole, isRepeated }) => !isHole && !isRepeated)
    .map(({ loop, holes }) => ({ outline: loop, holes }))
}

const byLargest = (one: NestedLoop, other: NestedLoop) => other.size - one.size

function nestInSolid(contours: readonly Contour[], tolerance: number): NestedLoop[] {
  const nested: NestedLoop[] = contours.map((contour) => ({
    ...contour,
    size: Math.abs(polygonArea(contour.loop)),
    box: boxOf(contour.loop),
    inside: innerPoint(contour.loop),
    solid: null,
    isHole: false,
    holes: [],
    isRepeated: false,
  }))
  const surrounding = findParents(nested.sort(byLargest), tolerance)
  for (const inner of nested) {
    const outer = surrounding.get(inner)
    if (outer && !outer.solid) inner.solid = outer
  }
  return nested
}

/**
 * For each loop the smallest of the larger ones around it. Goes from left to right and looks only at the loops that are
 * just being crossed: a cut through a façade has thousands of them.
 */
function findParents(largestFirst: readonly NestedLoop[], tolerance: number): Map<NestedLoop, NestedLoop> {
  const parents = new Map<NestedLoop, NestedLoop>()
  if (largestFirst.length < 2) return parents
  const ranks = new Map(largestFirst.map((loop, rank) => [loop, rank]))
  const waiting = [...largestFirst].sort((one, other) => other.box[0] - one.box[0])
  let crossed: NestedLoop[] = []
  for (const inner of [...largestFirst].sort((one, other) => one.inside[0] - other.inside[0])) {
    const x = inner.inside[0]
    while (waiting.length > 0 && waiting.at(-1)!.box[0] <= x) crossed.push(waiting.pop()!)
    crossed = crossed.filter(({ box }) => box[2] >= x)
    const rank = ranks.get(inner)!
    for (const outer of crossed) {
      const parent = parents.get(inner)
      const isNearer = ranks.get(outer)! > (parent ? ranks.get(parent)! : -1)
      if (isNearer && ranks.get(outer)! < rank && holds(outer, inner, tolerance)) parents.set(inner, outer)
    }
  }
  return parents
}

function isSameSize(outer: NestedLoop, inner: NestedLoop, tolerance: number): boolean {
  const [left, bottom, right, top] = outer.box
  return outer.size - inner.size <= 2 * (right - left + top - bottom) * tolerance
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
  const [a, b, c] = best as [Point2, Point2, Point2]
  return [(a[0] + b[0] + c[0]) / 3, (a[1] + b[1] + c[1]) / 3]
}

/** Touching loops have points in common. */
function holds(outer: NestedLoop, { inside, loop }: NestedLoop, tolerance: number): boolean {
  return (
    surrounds(outer, inside) &&
    loop.every((point) => surrounds(outer, point) || liesOn(outer.loop, point, tolerance))
  )
}

function liesOn(loop: Loop, [x, y]: Point2, tolerance: number): boolean {
  return loop.some(([x1, y1], index) => {
    const [x2, y2] = loop[(index + 1) % loop.length]!
    const [alongX, alongY] = [x2 - x1, y2 - y1]
    const share = ((x - x1) * alongX + (y - y1) * alongY) / (alongX ** 2 + alongY ** 2)
    const nearest = Math.min(1, Math.max(0, share))
    return Math.hypot(x1 + nearest * alongX - x, y1 + nearest * alongY - y) <= tolerance
  })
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
