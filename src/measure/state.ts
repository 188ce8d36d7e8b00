/** This subsystem's slice of the session state. */
export type MeasureState = {}

export function createMeasureState(): MeasureState {
  return {}
}
