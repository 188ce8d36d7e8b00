/** This subsystem's slice of the session state. */
export type DisplayState = {}

export function createDisplayState(): DisplayState {
  return {}
}
