/** This subsystem's slice of the session state. */
export type ShellState = {}

export function createShellState(): ShellState {
  return {}
}
