/** This subsystem's slice of the session state. */
export type NavigationState = {}

export function createNavigationState(): NavigationState {
  return {}
}
