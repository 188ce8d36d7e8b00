/*
 * Checks which candidate `resolveSnap` picks and what `resolveSnapWithFallback` takes when nothing
 * is in reach. The candidates lie on one screen row with the pointer at its origin, so x is the
 * pixel distance that the tolerance is compared with. The cases go through reach, ranking, depth,
 * the hold on an earlier choice, and the texts and feedback of preview and commit.
 */
import { Object3D } from 'three'
import { describe, expect, test } from 'vitest'
import { type SnapType, snapTypeLabel, snapTypes } from '../../base/view/snap_types.ts'
import type { SnapCandidate } from '../records.ts'
import { resolveSnap, resolveSnapWithFallback } from './snap_choice.ts'

const candidate = (type: SnapType, x: number, depth = 10): SnapCandidate => ({
  type,
  worldPoint: [x, depth, 0],
  screenPoint: { x, y: 0 },
  depth,
  object: new Object3D(),
  ...snapTypes[type],
})
const pointer = { x: 0, y: 0 }
const preview = { pointer, phase: 'preview' } as const
const chosenOf = (result: ReturnType<typeof resolveSnap>) => result.candidate ?? null

// A missing pointer type counts as touch, and the limit itself is still in reach: a mouse takes 14
// but not 15.
test.each([
  ['touch', 30, 31],
  [undefined, 30, 31],
  ['pen', 20, 21],
  ['mouse', 14, 15],
])('%s reaches %i pixels far', (pointerType, near, far) => {
  const snapAt = (x: number) =>
    resolveSnap({ ...preview, pointerType, candidates: [candidate('vertex', x)] }).ok
  expect([snapAt(near), snapAt(far)]).toEqual([true, false])
})

describe('the choice', () => {
  // In the last case 5 and 5 + 1e-10 are within 0.001 pixels of each other, so depth decides and
  // 20 beats 40. The point at 5.01 is outside that margin, and its depth of 10 doesn't count.
  test.each([
    [
      'an end before the curve below the finger',
      [candidate('curve-nearest', 0), candidate('endpoint', 10)],
      1,
    ],
    ['a curve before a face', [candidate('surface-intersection', 0), candidate('curve-nearest', 20)], 1],
    ['the nearer of two corners', [candidate('vertex', 12, 1), candidate('endpoint', 9, 99)], 1],
    [
      'on one pixel the nearer to the eye, whatever the rounding',
      [candidate('vertex', 5, 40), candidate('vertex', 5 + 1e-10, 20), candidate('vertex', 5.01, 10)],
      1,
    ],
  ])('%s', (_case, candidates, expected) => {
    expect(chosenOf(resolveSnap({ ...preview, candidates }))).toBe(candidates[expected])
  })
})

test('what was chosen stays until the finger is a third farther away than it may reach', () => {
  const nearer = candidate('vertex', 1)
  // The hold ends at 30 * 1.35 = 40.5 pixels. Until then the previous point wins even though it is
  // not among the candidates and another lies one pixel away.
  const held = (x: number) =>
    chosenOf(resolveSnap({ ...preview, candidates: [nearer], previous: candidate('endpoint', x) }))
  expect(held(40.4)?.type).toBe('endpoint')
  expect(held(40.6)).toBe(nearer)
})

test('a tap that reaches nothing takes the face or the curve below it, but no corner', () => {
  const far = [
    candidate('vertex', 50),
    candidate('surface-intersection', 200, 1),
    candidate('curve-nearest', 90),
  ]
  const commit = { pointer, phase: 'commit', pointerType: 'mouse', candidates: far } as const
  expect(resolveSnap(commit)).toMatchObject({ ok: false, reason: 'no_candidate' })
  // The fallback goes by screen distance alone: the curve at 90 beats the face at 200, which is
  // nearer to the eye. It passes its own 18 ms, where a mouse commit otherwise gets 0.
  const taken = resolveSnapWithFallback(commit)
  expect(taken).toMatchObject({ ok: true, type: 'curve-nearest', feedback: { hapticDurationMs: 18 } })
  expect(resolveSnapWithFallback({ ...commit, candidates: far.slice(0, 1) }).ok).toBe(false)
})

test('a preview says what it found, a commit that it was taken', () => {
  const candidates = [candidate('endpoint', 3)]
  expect(resolveSnap({ ...preview, candidates })).toMatchObject({
    preview: {
      visible: true,
      x: 3,
      y: 0,
      label: '端点',
      marker: 'square',
      radiusPx: 7,
      toleranceRadiusPx: 30,
    },
    feedback: null,
  })
  expect(resolveSnap({ pointer, phase: 'commit', pointerType: 'mouse', candidates })).toMatchObject({
    preview: { label: '已捕捉端点', color: '#35d07f', radiusPx: 8 },
    feedback: { message: '已捕捉端点', hapticDurationMs: 0 },
  })
  expect([snapTypeLabel('vertex'), snapTypeLabel('')]).toEqual(['顶点', '指定位置'])
})
