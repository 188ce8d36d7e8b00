import type { BrepNakedEdgeRecord, PointTuple } from '../../base/model/decoded_objects.ts'
import { type CurveSamplingProfile, curveToPoints } from '../objects/curve_sampling.ts'
import { using } from '../reading/core_adapter.ts'
import type { CoreBrep, CoreBrepFace, CoreBrepTrim, CoreList } from '../reading/core_types.ts'

/**
 * A naked edge is used by one face only; it shows where a polysurface isn't closed. The page draws a sample of them. The
 * budget holds for the whole document: once it is spent, later Breps go without.
 */
export interface NakedEdgeBudget {
  /** Uses of edges that may still be counted. */
  remainingTopologyEdges: number
  remainingCurvePoints: number
}

const budgets: Record<string, [topologyEdges: number, curvePoints: number]> = {
  performance: [40000, 8000],
  balanced: [80000, 16000],
  high: [120000, 24000],
}

export function nakedEdgeBudget(displayQuality: string): NakedEdgeBudget {
  const [remainingTopologyEdges, remainingCurvePoints] = budgets[displayQuality] ?? [160000, 32000]
  return { remainingTopologyEdges, remainingCurvePoints }
}

/** Uses by edge index; null when the budget doesn't allow counting them. */
export type EdgeUses = Uint32Array | null

export function startEdgeUses(brep: CoreBrep, budget: NakedEdgeBudget): EdgeUses {
  // A closed Brep has no edge worth counting, and the core knows that at once.
  if (brep.isSolid) return new Uint32Array(0)
  if (budget.remainingTopologyEdges <= 0) return null
  const edgeCount = using(brep.edges(), (edges) => edges.count)
  return edgeCount <= budget.remainingTopologyEdges ? new Uint32Array(edgeCount) : null
}

/** Adds a face's uses; gives null when the budget runs out on the way. */
export function countEdgeUses(uses: EdgeUses, face: CoreBrepFace, budget: NakedEdgeBudget): EdgeUses {
  if (!uses?.length) return uses
  return using(face.loops, (loops) => {
    for (let index = 0; index < loops.count; index++) {
      const counted = using(loops.get(index)!, (loop) =>
        using(loop.trims, (trims) => countTrims(uses, trims, budget)),
      )
      if (!counted) return null
    }
    return uses
  })
}

function countTrims(uses: Uint32Array, trims: CoreList<CoreBrepTrim>, budget: NakedEdgeBudget): boolean {
  for (let index = 0; index < trims.count; index++) {
    if (budget.remainingTopologyEdges <= 0) return false
    budget.remainingTopologyEdges--
    const trim = trims.get(index)!
    const edge = trim.edgeIndex
    trim.delete()
    if (edge >= 0) uses[edge]!++
  }
  return true
}

const MINIMUM_EDGE_POINTS = 8
const MAXIMUM_EDGE_POINTS = 64

export function sampleNakedEdges(
  brep: CoreBrep,
  uses: EdgeUses,
  budget: NakedEdgeBudget,
): BrepNakedEdgeRecord {
  const nakedEdges = edgesWhere(uses, (count) => count === 1)
  const available = Math.max(0, Math.floor(budget.remainingCurvePoints))
  const possible = uses !== null && (nakedEdges.length === 0 || available >= MINIMUM_EDGE_POINTS)
  const record: BrepNakedEdgeRecord = {
    version: 1,
    samplingSkipped: !possible,
    skipReason: possible ? '' : uses ? 'file-global-curve-budget' : 'file-global-topology-budget',
    edgeCount: nakedEdges.length,
    displayedEdgeCount: 0,
    nonManifoldEdgeCount: edgesWhere(uses, (count) => count > 2).length,
    truncated: !possible,
    positions: [],
    groups: [],
  }
  if (!possible || nakedEdges.length === 0) return record

  const sampled = nakedEdges.slice(0, Math.floor(available / MINIMUM_EDGE_POINTS))
  const pointsPerEdge = Math.min(MAXIMUM_EDGE_POINTS, Math.floor(available / sampled.length))
  const profile = nakedCurveProfile(pointsPerEdge)
  using(brep.edges(), (edges) => {
    for (const edgeIndex of sampled) {
      const samples = using(edges.get(edgeIndex)!, (edge) => curveToPoints(edge, profile))
      const kept = spread(samples, Math.min(pointsPerEdge, budget.remainingCurvePoints))
      budget.remainingCurvePoints -= kept.length
      if (kept.length < samples.length) record.truncated = true
      appendEdge(record, edgeIndex, kept)
    }
  })
  record.displayedEdgeCount = record.groups.length
  if (record.displayedEdgeCount < record.edgeCount) record.truncated = true
  return record
}

function edgesWhere(uses: EdgeUses, matches: (count: number) => boolean): number[] {
  const edges: number[] = []
  uses?.forEach((count, edge) => {
    if (matches(count)) edges.push(edge)
  })
  return edges
}

function nakedCurveProfile(points: number): CurveSamplingProfile {
  return {
    baseCurvePoints: points,
    arcDegrees: Math.max(0.5, 360 / (points - 1)),
    arcMaxPoints: points,
    nurbsPointsPerSpan: Math.max(2, Math.floor(points / 8)),
    nurbsMaxPoints: points,
  }
}

/** At most `limit` of the points, evenly spread, with the first and the last among them. */
function spread(points: PointTuple[], limit: number): PointTuple[] {
  if (points.length <= limit) return points
  const step = (points.length - 1) / Math.max(1, limit - 1)
  return Array.from({ length: limit }, (_, index) => points[Math.round(index * step)]!)
}

function appendEdge(record: BrepNakedEdgeRecord, edgeIndex: number, samples: PointTuple[]): void {
  const { positions, groups } = record
  const start = positions.length / 3
  const points = samples.filter((point) => point.every(Number.isFinite))
  for (let index = 1; index < points.length; index++) {
    const from = points[index - 1]!
    const to = points[index]!
    if (from.some((coordinate, axis) => coordinate !== to[axis])) positions.push(...from, ...to)
  }
  const count = positions.length / 3 - start
  if (count > 0) groups.push({ edgeIndex, start, count })
}
