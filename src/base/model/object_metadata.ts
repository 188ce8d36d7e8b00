import type { BrepNakedEdgeRecord, CurveSegmentGroup } from './file_records.ts'

const isCount = (value: number) => Number.isInteger(value) && value >= 0
const wholeNumber = (value: number) => Math.max(0, Math.floor(value) || 0)

export type NakedEdgeData = Omit<BrepNakedEdgeRecord, 'positions'> & { positions: Float32Array }

/** Edges without a partner as measuring reads them; groups that don't fit the positions are all left out. */
export function normalizeNakedEdges(record: BrepNakedEdgeRecord): NakedEdgeData {
  const positions = Float32Array.from(record.positions ?? [])
  const pointCount = Math.floor(positions.length / 3)
  const groups = record.groups ?? []
  const groupsFit = groups.every(
    ({ edgeIndex, start, count }) =>
      isCount(edgeIndex) &&
      isCount(start) &&
      isCount(count) &&
      count >= 2 &&
      count % 2 === 0 &&
      start + count <= pointCount,
  )
  return {
    version: 1,
    samplingSkipped: record.samplingSkipped === true,
    skipReason: record.skipReason ?? '',
    edgeCount: wholeNumber(record.edgeCount),
    displayedEdgeCount: wholeNumber(record.displayedEdgeCount),
    nonManifoldEdgeCount: wholeNumber(record.nonManifoldEdgeCount),
    truncated: record.truncated === true,
    positions,
    groups: groupsFit ? groups : [],
  }
}

/**
 * The authored segments of a curve by their points, or null when they don't cover the curve from end to end, each
 * beginning at the point where the one before ends.
 */
export function curveSegmentsInOrder(
  groups: readonly CurveSegmentGroup[] | null,
  pointCount: number,
): CurveSegmentGroup[] | null {
  if (!groups || groups.length < 2) return null
  const ordered = [...groups].sort((a, b) => a.start - b.start || a.segmentIndex - b.segmentIndex)
  let joint = 0
  for (const { segmentIndex, start, count } of ordered) {
    if (!isCount(segmentIndex) || !isCount(count) || count < 2 || start !== joint) return null
    joint = start + count - 1
  }
  const segmentCount = new Set(ordered.map(({ segmentIndex }) => segmentIndex)).size
  return joint === pointCount - 1 && segmentCount === ordered.length ? ordered : null
}
