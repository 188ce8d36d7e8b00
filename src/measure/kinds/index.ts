import type { App } from '../../app.ts'
import type { LengthPicks } from '../length_picks.ts'
import type { PointTaps } from '../point_taps.ts'
import type { MeasurementKind, MeasurementKindRecord, MeasurementMark } from '../records.ts'
import type { SelectionMarking } from '../selection_marking.ts'
import { createDistance } from './distance.ts'
import { createLength } from './length.ts'
import { createPointCoordinate } from './point_coordinate.ts'

export type MeasurementKinds = Readonly<Partial<Record<MeasurementKind, MeasurementKindRecord>>>

/** What the kinds of measurement share. */
export interface MeasurementParts {
  readonly pointTaps: PointTaps
  readonly lengthPicks: LengthPicks
  readonly selectionMarking: SelectionMarking
}

/** To add a kind, add its record. */
export function createMeasurementKinds(app: App, parts: MeasurementParts): MeasurementKinds {
  return {
    'point-coordinate': createPointCoordinate(app, parts),
    distance: createDistance(app, parts),
    length: createLength(app, parts),
  }
}

/** Null for a stored mark that can't be measured any more: it keeps its text and its last point. */
export function kindOfMark(
  kinds: MeasurementKinds,
  { kind, points }: MeasurementMark,
): MeasurementKindRecord | null {
  const record = kinds[kind]
  return record && points.length >= record.steps.length ? record : null
}
