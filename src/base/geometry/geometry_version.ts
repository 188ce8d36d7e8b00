/*
 * Takes a snapshot of a geometry and later tells whether it still holds, so that results made from
 * it can be kept. Objects are compared by identity, and edits in place by the sum of the version
 * counters.
 */
import type { BufferAttribute, BufferGeometry } from 'three'

/** What was made from a geometry holds as long as this is the same. */
export interface GeometryVersion {
  readonly geometry: BufferGeometry
  readonly position: unknown
  readonly index: unknown
  /** Grows with every change that was made in place. */
  readonly changes: number
  readonly start: number
  readonly count: number
}

export function versionOf(geometry: BufferGeometry): GeometryVersion {
  const { attributes, index, drawRange } = geometry
  return {
    geometry,
    position: attributes['position'],
    index,
    changes: countChanges(geometry),
    start: drawRange.start,
    count: drawRange.count,
  }
}

export function isCurrentVersion(version: GeometryVersion, geometry: BufferGeometry): boolean {
  return (
    version.geometry === geometry &&
    version.position === geometry.attributes['position'] &&
    version.index === geometry.index &&
    version.changes === countChanges(geometry) &&
    version.start === geometry.drawRange.start &&
    version.count === geometry.drawRange.count
  )
}

/**
 * three.js raises a counter when `needsUpdate` is set to true, so a write to an array without that
 * goes unnoticed. Without an index its part is zero.
 */
function countChanges({ attributes, index }: BufferGeometry): number {
  let changes = index?.version ?? 0
  for (const name in attributes) changes += (attributes[name] as BufferAttribute).version ?? 0
  return changes
}
