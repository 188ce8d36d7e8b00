/*
 * Checks that fitting groups survive normalizing and that one unfit group empties the list.
 */
import { expect, test } from 'vitest'
import type { BrepNakedEdgeRecord } from '../../base/model/decoded_objects.ts'
import { normalizeNakedEdges } from './naked_edges.ts'

test('groups of naked edges that do not fit the positions are all left out, the rest is kept', () => {
  // Twelve numbers are four points, which the two groups share out as points 0 to 1 and 2 to 3.
  const record: BrepNakedEdgeRecord = {
    version: 1,
    samplingSkipped: false,
    skipReason: '',
    edgeCount: 7,
    displayedEdgeCount: 2,
    nonManifoldEdgeCount: 0,
    truncated: true,
    positions: Array(12).fill(0.5),
    groups: [
      { edgeIndex: 0, start: 0, count: 2 },
      { edgeIndex: 3, start: 2, count: 2 },
    ],
  }
  expect(normalizeNakedEdges(record)).toEqual({ ...record, positions: new Float32Array(12).fill(0.5) })
  // 1 + 3 = 4 still lies within the four points, so it is the odd count that fails.
  const odd = { ...record, groups: [record.groups[0]!, { edgeIndex: 1, start: 1, count: 3 }] }
  expect(normalizeNakedEdges(odd)).toMatchObject({ groups: [], edgeCount: 7, truncated: true })
})
