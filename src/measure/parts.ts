import type { Point3 } from '../base/geometry/points.ts'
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
}
