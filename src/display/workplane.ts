import type { App } from '../app.ts'

/** The plane on which points are placed and drawings start. */
export function createWorkplane(_app: App) {
  return {
    createWorkplaneGrid() {},
    startWorkplanePick() {},
    handleWorkplanePickTap: () => false,
    closeWorkplanePanel() {},
    applyWorkplane: () => false,
    restoreWorldWorkplane() {},
    resetWorkplane() {},
  }
}
