import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'

/** A finger misses what it means by up to so many pixels. */
const mostMissPx = 9

/** How far away another line may be that a finger means as well, when it came down so far from one. In pixels. */
export const reachBeside = (distancePx: number) => Math.hypot(distancePx, mostMissPx)

/** Nobody aims at what shows smaller, if there is anything else. In pixels. */
export const leastSeenPx = 8

/** So far from where a finger came down, in eight directions. */
export const placesAround = (tap: PointerRecord, radiusPx: number): PointerRecord[] =>
  Array.from({ length: 8 }, (_, part) => ({
    ...tap,
    clientX: tap.clientX + radiusPx * Math.cos((part * Math.PI) / 4),
    clientY: tap.clientY + radiusPx * Math.sin((part * Math.PI) / 4),
  }))
