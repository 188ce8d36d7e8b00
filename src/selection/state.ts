/** This subsystem's slice of the session state. */
export type SelectionState = {}

export function createSelectionState(): SelectionState {
  return {}
}
