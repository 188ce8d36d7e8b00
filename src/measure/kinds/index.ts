import type { MeasurementMark } from '../../base/markup/markup_record.ts'
import type { MarkBindings } from '../../mark_list/bindings.ts'
import type { App } from '../app.ts'
import type { AreaBatch } from '../area_batch.ts'
import type { FlatLooks } from '../flat_looks.ts'
import type { LengthPicks } from '../length_picks.ts'
import type { ObjectAreas } from '../object_areas.ts'
import type { PointTaps } from '../point_taps.ts'
import type { MeasurementKindRecord } from '../records.ts'
import type { SelectionMarking } from '../selection_marking.ts'
import { createAngle } from './angle.ts'
import { createArea } from './area.ts'
import { createDistance } from './distance.ts'
import { createFaceAngle } from './face_angle.ts'
import { createLength } from './length.ts'
import { createPointCoordinate } from './point_coordinate.ts'
import { createRadius } from './radius.ts'

export type MeasurementKinds = ReturnType<typeof createMeasurementKinds>

/** What the kinds of measurement share. */
export interface MeasurementParts {
  readonly pointTaps: PointTaps
  readonly flatLooks: FlatLooks
  readonly lengthPicks: LengthPicks
  readonly selectionMarking: SelectionMarking
  readonly objectAreas: ObjectAreas
  readonly areaBatch: AreaBatch
  readonly bindings: MarkBindings
}

/** To add a kind, add its record; its name is the mode of its tool. */
export function createMeasurementKinds(app: App, parts: MeasurementParts) {
  return {
    'point-coordinate': createPointCoordinate(app, parts),
    distance: createDistance(app, parts),
    length: createLength(app, parts),
    radius: createRadius(app, parts),
    area: createArea(app, parts),
    angle: createAngle(app, parts),
    'face-angle': createFaceAngle(app, parts),
  }
}

/** Null for a stored mark that can't be measured any more: it keeps its text and its last point. */
export function kindOfMark(
  kinds: MeasurementKinds,
  { kind, points }: MeasurementMark,
): MeasurementKindRecord | null {
  const record: MeasurementKindRecord | undefined = kinds[kind as keyof MeasurementKinds]
  return record && points.length >= record.steps.length ? record : null
}
