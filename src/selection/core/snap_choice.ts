import { snapTypes } from '../../base/view/snap_types.ts'
import type { SnapCandidate, SnapResult } from '../records.ts'

/**
 * Which of the points near a pointer a tool takes. A corner goes before a point on a curve, that before a point on a face;
 * among equals the nearest on the screen wins, and of those on one pixel the nearest to the eye.
 */

/** How far from the pointer a point may lie, in pixels. A finger hides what it points at. */
export function snapTolerancePx(pointerType = 'touch'): number {
  return pointerType === 'mouse' ? 14 : pointerType === 'pen' ? 20 : 30
}

/** A previewed point is let go at this many times the tolerance, so that it does not flicker. */
const releaseFactor = 1.35

/** Points of one ray lie on one pixel, apart from rounding. */
const samePixelPx = 0.001

const hapticMs = 18

interface SnapRequest {
  /** In pixels of the view, as the candidates' screen points. */
  readonly pointer: { readonly x: number; readonly y: number }
  readonly pointerType?: string
  readonly phase: 'preview' | 'commit'
  readonly candidates: readonly SnapCandidate[]
  /** Stays chosen while the pointer is near it. */
  readonly previous?: SnapCandidate | null
}

export function resolveSnap(request: SnapRequest): SnapResult {
  const { pointer, pointerType, candidates, previous = null } = request
  const tolerance = snapTolerancePx(pointerType)
  if (!Number.isFinite(pointer.x) || !Number.isFinite(pointer.y)) {
    return { ok: false, reason: 'invalid_pointer', preview: { visible: false, toleranceRadiusPx: tolerance } }
  }
  if (previous && distanceTo(pointer, previous) <= tolerance * releaseFactor) return snapTo(previous, request)
  const inReach = candidates.filter((candidate) => distanceTo(pointer, candidate) <= tolerance)
  const best = Math.min(...inReach.map(({ type }) => snapTypes[type].priority))
  const chosen = nearest(
    pointer,
    inReach.filter(({ type }) => snapTypes[type].priority === best),
  )
  if (chosen) return snapTo(chosen, request)
  return {
    ok: false,
    reason: 'no_candidate',
    point: null,
    candidate: null,
    preview: { visible: false, toleranceRadiusPx: tolerance },
    feedback: null,
  }
}

/** For the tap that takes a point: with nothing in reach, what lies below the pointer is good enough. */
export function resolveSnapWithFallback(request: SnapRequest): SnapResult {
  const result = resolveSnap(request)
  if (result.ok) return result
  const below = request.candidates.filter(({ type }) => snapTypes[type].priority > 0)
  const chosen = nearest(request.pointer, below)
  return chosen ? snapTo(chosen, request, hapticMs) : result
}

/** Not a comparison with a tolerance: that would not sort. */
function nearest(
  pointer: SnapRequest['pointer'],
  candidates: readonly SnapCandidate[],
): SnapCandidate | null {
  const closest = Math.min(...candidates.map((candidate) => distanceTo(pointer, candidate)))
  const onPixel = candidates.filter((candidate) => distanceTo(pointer, candidate) <= closest + samePixelPx)
  const depth = Math.min(...onPixel.map((candidate) => candidate.depth))
  return onPixel.find((candidate) => candidate.depth === depth) ?? null
}

function distanceTo(pointer: SnapRequest['pointer'], { screenPoint }: SnapCandidate): number {
  return Math.hypot(screenPoint.x - pointer.x, screenPoint.y - pointer.y)
}

function snapTo(
  candidate: SnapCandidate,
  { pointerType, phase }: SnapRequest,
  hapticDurationMs = pointerType === 'mouse' ? 0 : hapticMs,
): SnapResult {
  const committed = phase === 'commit'
  const tolerancePx = snapTolerancePx(pointerType)
  const label = committed ? `已捕捉${candidate.label}` : candidate.label
  return {
    ok: true,
    type: candidate.type,
    point: candidate.worldPoint,
    candidate,
    tolerancePx,
    preview: { ...previewOf(candidate, committed), label, toleranceRadiusPx: tolerancePx },
    feedback: committed ? { message: label, hapticDurationMs } : null,
  }
}

function previewOf({ screenPoint, marker }: SnapCandidate, committed: boolean) {
  const colors = committed
    ? { color: '#35d07f', haloColor: 'rgba(53,208,127,.28)' }
    : { color: '#ff8a24', haloColor: 'rgba(255,138,36,.24)' }
  return { visible: true, x: screenPoint.x, y: screenPoint.y, marker, ...colors, radiusPx: committed ? 8 : 7 }
}
