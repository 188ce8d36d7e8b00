import { Vector3 } from 'three'
import { fieldsOf, numberOr, numbersOr, textWithin } from '../storage/stored_values.ts'
import { standardFov, visibleHeightAtDistance } from './camera_math.ts'

/** A view that the user can go back to. */
export interface NamedViewRecord {
  id: string
  name: string
  /** From the file, or saved by the user. */
  source: 'rhino' | 'session'
  projection: 'orthographic' | 'perspective'
  position: [number, number, number]
  target: [number, number, number]
  up: [number, number, number]
  /** Vertical, in degrees. */
  fov: number
  /** Null for a perspective view. */
  orthographicVisibleHeight: number | null
  /** Width by height of the picture that was saved; 0 when not known. */
  aspect: number
  /** Of a parallel view: what stands before the camera is left out. */
  isFocusUncovered: boolean
  displayMode: string
}

/** Where a picture of the model was seen from; `view` is the preset, or the one of the four views, that it was seen in. */
export type MarkedView = Readonly<
  Pick<NamedViewRecord, 'fov' | 'projection' | 'orthographicVisibleHeight' | 'aspect'> &
    Record<'position' | 'target' | 'up', Readonly<Triple>> & { view: string }
>

type Triple = [number, number, number]

/** A view from the file, the session or storage, with a sound value in every field. `position` is its place in the list. */
export function normalizeNamedView(record: unknown, position = 0): NamedViewRecord {
  const fields = fieldsOf(record)
  const isParallel = fields['projection'] === 'orthographic'
  const source = fields['source'] === 'rhino' ? 'rhino' : 'session'
  const view = {
    position: numbersOr<Triple>(fields['position'], [0, 0, 0]),
    target: numbersOr<Triple>(fields['target'], [0, 0, 0]),
    up: numbersOr<Triple>(fields['up'], [0, 0, 1]),
    fov: Math.min(100, Math.max(10, numberOr(fields['fov'], standardFov))),
  }
  const height = numberOr(fields['orthographicVisibleHeight'], 0)
  return {
    ...view,
    id: textWithin(fields['id'], 100, `view-${position + 1}`),
    name: textWithin(fields['name'], 60, `视图 ${position + 1}`),
    source,
    projection: isParallel ? 'orthographic' : 'perspective',
    orthographicVisibleHeight: isParallel ? (height > 0 ? height : heightThroughLens(view)) : null,
    aspect: Math.max(0, numberOr(fields['aspect'], 0)),
    // Earlier versions always left it out, and did not say so.
    isFocusUncovered: isParallel && source === 'session' && fields['isFocusUncovered'] !== false,
    displayMode: textWithin(fields['displayMode'], 24),
  }
}

/** What a perspective view from the same place shows of its target. */
function heightThroughLens({ position, target, fov }: Pick<NamedViewRecord, 'position' | 'target' | 'fov'>) {
  return visibleHeightAtDistance(new Vector3(...position).distanceTo(new Vector3(...target)), fov) ?? 2
}

/** A camera that stands on what it looks at shows nothing. */
export function hasViewDirection({ position, target }: NamedViewRecord): boolean {
  return new Vector3(...position).distanceToSquared(new Vector3(...target)) > 1e-16
}
