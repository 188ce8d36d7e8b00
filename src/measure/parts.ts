import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import type { MeasurementMarkOptions } from './records.ts'
import type { MeasureServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface MeasureParts extends MeasureServices {
  /** Hides the style dialog and forgets the waiting tool. */
  closeMeasurementStyleDialog(): void

  /** Refills the step guide of the running measurement. */
  showMeasurementGuide(): void

  /** Drops the batch of areas and hides its dialog. */
  closeAreaBatchDialog(): void

  /** Rebuilds the overlays when the analysed objects or the mode changed; cheap otherwise. */
  refreshEdgeAnalysis(): void

  /**
   * The same for the running measurement, which goes on with an empty group. Answers how the message ends that says what was
   * measured: with the value, whose label may lie outside of the view, and the number of marks so far.
   */
  addMeasurementResult(
    points: readonly Point3[],
    value: number | null,
    options: MeasurementMarkOptions,
  ): string

  /** The mark's points where their objects are now. */
  resolveMeasurementPoints(mark: MeasurementMark): Point3[]

  /** Offers a tap to the running measurement; true when it was taken, also when it was refused with a message. */
  handleMeasurementTap(tap: PointerRecord): boolean

  /** Drops the last point or face of the group being taken. */
  undoMeasurementStep(): void

  /** Ends the running measurement and keeps its finished marks; false without one. */
  endMeasurementSession(outcome?: 'finish' | 'cancel'): boolean

  /** Offers a tap to the segment-length tools; true when it was taken. */
  handleSegmentLengthTap(tap: PointerRecord): boolean

  /** Ends the segment-length tools; false when neither runs. */
  finishSegmentLengthTool(outcome?: 'finish' | 'cancel'): boolean
}
