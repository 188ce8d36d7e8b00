/** This subsystem's slice of the session state. */
export type ModelLoadingState = {}

export function createModelLoadingState(): ModelLoadingState {
  return {}
}
