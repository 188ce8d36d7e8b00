/** This subsystem's slice of the session state. */
export type FieldState = {}

export function createFieldState(): FieldState {
  return {}
}
