/** This subsystem's slice of the session state. */
export type SessionEditState = {}

export function createSessionEditState(): SessionEditState {
  return {}
}
