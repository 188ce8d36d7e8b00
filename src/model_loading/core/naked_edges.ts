/*
 * Brings a decoded record of naked edges into a dependable form: positions become a Float32Array,
 * missing values get defaults and counts become whole numbers.
 */
import type { BrepNakedEdgeRecord } from '../../base/model/decoded_objects.ts'
import type { NakedEdgeData } from '../../base/model/object_data.ts'

const isCount = (value: number) => Number.isInteger(value) && value >= 0
/**
 * 2.7 becomes 2 and -3 becomes 0. A missing count gives NaN, which the "|| 0" turns into 0.
 */
const wholeNumber = (value: number) => Math.max(0, Math.floor(value) || 0)

/** Edges without a partner as measuring reads them; groups that don't fit the positions are all left out. */
export function normalizeNakedEdges(record: BrepNakedEdgeRecord): NakedEdgeData {
  const positions = Float32Array.from(record.positions ?? [])
  const pointCount = Math.floor(positions.length / 3)
  const groups = record.groups ?? []
  // Start and count are in points, not in numbers. Twelve numbers make 4 points, so start 2 with
  // count 2 just fits, while count 4 would end at 6.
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
