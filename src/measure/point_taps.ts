import { Vector3 } from 'three'
import { formatLength } from '../base/geometry/formats.ts'
import type { Point3 } from '../base/geometry/points.ts'
import { distanceBetween } from '../base/geometry/polyline.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { SnapCandidate, TapMeaning } from '../selection/records.ts'
import type { App } from './app.ts'
import type { MeasurementGroup, MeasurementStep } from './records.ts'

/** A measurement whose points are snapped to the model one after the other. */
export interface PointMeasurement {
  readonly steps: readonly MeasurementStep[]
  /** Said when there is nothing to snap to. */
  readonly nothingHere: string
  /** Why the newest point can't be used; null when it can. */
  refusal?(points: readonly Point3[]): string | null
  /** Whether the taps may have meant another value; without it, whether they may have meant points farther away. */
  isUnsure?(meaning: Pick<TapMeaning, 'doubt' | 'turn'>): boolean
  /**
   * Makes the mark of a full group. What it answers is said to the user; `accepted` confirms the last point, or says that the taps
   * may have meant others.
   */
  complete(points: readonly Point3[], last: SnapCandidate, accepted: string, isUnsure: boolean): string
}

/** In millimetres. Readings of two taps that are no farther apart are one. */
const leastDoubt = 0.5

/** In characters: it takes longer to read. */
const longText = 30

/** Collects the points of a measurement and leads the user through its steps. */
export function createPointTaps({ session, shell, selection, opened }: App) {
  function takePoint(
    tap: PointerRecord,
    { points, pointObjects }: MeasurementGroup,
    measurement: PointMeasurement,
  ) {
    const snap = selection.evaluateSnap(tap, 'commit')
    if (!snap.ok) {
      shell.showToast(selection.describeNoSnap(measurement.nothingHere))
      return
    }
    for (const [at, meant] of [
      [-1, snap.last],
      [0, snap.first],
    ] as const) {
      if (!meant) continue
      points.splice(at, 1, meant.worldPoint)
      pointObjects.splice(at, 1, meant.object)
    }
    const refusal = measurement.refusal?.([...points, snap.point])
    if (refusal) {
      shell.showToast(refusal)
      return
    }
    points.push(snap.point)
    pointObjects.push(snap.candidate.object)
    const { steps } = measurement
    const step = steps[points.length - 1]!
    const { doubt = 0, turn, isLoose } = snap
    const mayBeFarther = doubt * (opened.millimetersPerModelUnit() ?? 1) > leastDoubt
    const { label } = snap.candidate
    // Who means the way from one panel to the next reads it here.
    const ofPanel =
      snap.withJoint && `同一板块，含缝 ${formatLength(snap.withJoint, opened.millimetersPerModelUnit())}`
    const accepted = confirmStep(tap, step, ofPanel || label)
    if (points.length < steps.length) {
      shell.showToast(mayBeFarther ? `${step.role}暂定（${label}），点下一点后确定` : accepted)
      return
    }
    const isUnsure = measurement.isUnsure?.({ doubt, turn }) ?? mayBeFarther
    const reason = isLoose ? '没有点在角上，只是约数' : '附近还有别的角或边，请放大确认'
    const told = isUnsure ? reason : accepted
    const text = measurement.complete(points, snap.candidate, told, isUnsure)
    shell.showToast(text, isUnsure || text.length > longText ? 4300 : undefined)
  }

  /** Tells the user what the newest point has become: with words, and under the finger. The guide asks for the next one. */
  function confirmStep(tap: PointerRecord, { role }: MeasurementStep, snapLabel: string): string {
    if (tap.pointerType !== 'mouse') shell.vibrate(18)
    return `${role}已锁定（${snapLabel}）`
  }

  /** In a small detail two points may be close; only the same point taken twice is refused. */
  function areSamePoint(one: Point3, other: Point3): boolean {
    const size = session.display.workingBounds.getSize(new Vector3()).length()
    return distanceBetween(one, other) <= Math.max(size * 1e-9, 1e-9)
  }

  return { takePoint, confirmStep, areSamePoint }
}

export type PointTaps = ReturnType<typeof createPointTaps>
