import { type Plane, Vector3 } from 'three'
import type { SectionSegment } from './section_segments.ts'

/** Coordinates in the cut's plane, seen against its normal. */
export interface PlaneFrame {
  readonly origin: Vector3
  readonly x: Vector3
  readonly y: Vector3
  readonly normal: Vector3
}

export type Point2 = readonly [x: number, y: number]

/** `near`: a point by the cut. Coordinates count from there, since models may lie kilometres from the origin. */
export function planeFrame({ normal, constant }: Plane, near: Vector3): PlaneFrame {
  const reference = Math.abs(normal.z) < 0.82 ? new Vector3(0, 0, 1) : new Vector3(0, 1, 0)
  const x = reference.cross(normal).normalize()
  const origin = near.clone().addScaledVector(normal, -(normal.dot(near) + constant))
  return { origin, x, y: normal.clone().cross(x).normalize(), normal }
}

export interface Node {
  readonly index: number
  /** The average of the ends that meet here. */
  point: Point2
  ends: number
  readonly edges: Edge[]
}

export interface Edge {
  readonly left: Node
  readonly right: Node
}

export interface SegmentGraph {
  readonly nodes: readonly Node[]
  readonly edges: readonly Edge[]
  /** The edges of each mesh that the plane cuts. Where meshes touch they have edges in common. */
  readonly edgesOfMeshes: ReadonlyMap<number, ReadonlySet<Edge>>
}

/** Two numbers below it make one key. */
const keyBase = 2 ** 26

/** Cells whose keys are the same lie far apart, and hardly ever are both in use. */
const cellKey = (column: number, row: number) => (column % keyBase) * keyBase + (row % keyBase)

/**
 * So many cells may lie between two ends of a mesh that belong together. Its faces have corners of their own, and where one corner
 * counts as lying in the plane and its twin does not, the cut goes on beside its end.
 */
const widestGap = 16

/** Ends closer to each other than a cell meet in one node. */
export function* segmentGraph(
  segments: readonly SectionSegment[],
  frame: PlaneFrame,
  cellSize: number,
): Generator<void, SegmentGraph> {
  const nodes: Node[] = []
  const nodeAt = nodeFinder(nodes, frame, cellSize)
  const edges = new Map<number, Edge>()
  const edgesOfMeshes = new Map<number, Set<Edge>>()
  const join = (from: Node, to: Node, source: number) => {
    if (from === to) return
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
  for (const { start, end, source } of segments) {
    join(nodeAt(start), nodeAt(end), source)
    yield
  }
  for (const [source, own] of edgesOfMeshes) {
    for (const [from, to] of gapsBetween(looseEnds(own), widestGap * cellSize)) join(from, to, source)
    yield
  }
  return { nodes, edges: [...edges.values()], edgesOfMeshes }
}

function looseEnds(edges: ReadonlySet<Edge>): Node[] {
  const ends = new Set<Node>()
  for (const { left, right } of edges) {
    for (const node of [left, right]) if (!ends.delete(node)) ends.add(node)
  }
  return [...ends]
}

/** Pairs of nodes, each the nearest that is left for the one before it. */
function gapsBetween(ends: readonly Node[], widest: number): [Node, Node][] {
  const gaps: [Node, Node][] = []
  // The partner is near: from left to right it is among the next few.
  const waiting = [...ends].sort((one, other) => one.point[0] - other.point[0])
  while (waiting.length > 1) {
    const from = waiting.shift()!
    let nearest = -1
    let least = widest
    for (let at = 0; at < waiting.length && waiting[at]!.point[0] - from.point[0] <= least; at++) {
      const gap = distance(from.point, waiting[at]!.point)
      if (gap > least) continue
      nearest = at
      least = gap
    }
    if (nearest >= 0) gaps.push([from, ...waiting.splice(nearest, 1)] as [Node, Node])
  }
  return gaps
}

function nodeFinder(nodes: Node[], { origin, x, y }: PlaneFrame, cellSize: number) {
  const byCell = new Map<number, Node>()
  const fromOrigin = new Vector3()

  function nodeAt(place: Vector3): Node {
    fromOrigin.copy(place).sub(origin)
    const point: Point2 = [fromOrigin.dot(x), fromOrigin.dot(y)]
    const [column, row] = [Math.round(point[0] / cellSize), Math.round(point[1] / cellSize)]
    const key = cellKey(column, row)
    let node = byCell.get(key) ?? neighbour(point, column, row)
    if (!node) {
      node = { index: nodes.length, point, ends: 0, edges: [] }
      nodes.push(node)
    }
    // Also for one that lies beyond the border: what else ends in this cell must come to the same node.
    byCell.set(key, node)
    node.ends += 1
    const [u, v] = node.point
    node.point = [u + (point[0] - u) / node.ends, v + (point[1] - v) / node.ends]
    return node
  }

  /** Two ends a hair apart may lie on either side of a cell's border. */
  function neighbour(point: Point2, column: number, row: number): Node | null {
    let nearest: Node | null = null
    let least = cellSize
    for (let x = column - 1; x <= column + 1; x++) {
      for (let y = row - 1; y <= row + 1; y++) {
        const node = byCell.get(cellKey(x, y))
        if (!node || distance(node.point, point) > least) continue
        nearest = node
        least = distance(node.point, point)
      }
    }
    return nearest
  }

  return nodeAt
}

export const distance = (one: Point2, other: Point2) => Math.hypot(one[0] - other[0], one[1] - other[1])
