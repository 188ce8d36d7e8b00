import { Vector3 } from 'three'
import type { NamedViewRecord } from '../records.ts'
import { fieldsOf, numberOr, numbersOr, textWithin } from './stored_values.ts'

/** A view from the file, the session or storage, with a sound value in every field. `position` is its place in the list. */
export function normalizeNamedView(record: unknown, position = 0): NamedViewRecord {
  const fields = fieldsOf(record)
  const isParallel = fields['projection'] === 'orthographic'
  return {
    id: textWithin(fields['id'], 100, `view-${position + 1}`),
    name: textWithin(fields['name'], 60, `视图 ${position + 1}`),
    source: fields['source'] === 'rhino' ? 'rhino' : 'session',
    projection: isParallel ? 'orthographic' : 'perspective',
    position: numbersOr(fields['position'], [0, 0, 0]),
    target: numbersOr(fields['target'], [0, 0, 0]),
    up: numbersOr(fields['up'], [0, 0, 1]),
    fov: Math.min(100, Math.max(10, numberOr(fields['fov'], 45))),
    orthographicVisibleHeight: isParallel
      ? Math.max(1e-9, numberOr(fields['orthographicVisibleHeight'], 2))
      : null,
    displayMode: textWithin(fields['displayMode'], 24),
  }
}

/** A camera that stands on what it looks at shows nothing. */
export function hasViewDirection({ position, target }: NamedViewRecord): boolean {
  return new Vector3(...position).distanceToSquared(new Vector3(...target)) > 1e-16
}
