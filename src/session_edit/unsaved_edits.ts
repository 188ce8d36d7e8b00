import type { App } from './app.ts'
import type { SessionStructure } from './structure/session_structure.ts'

/** What was done to the model and goes with it. Of groups, and of what was joined or taken apart, the undo history knows nothing. */
export function createUnsavedEdits({ session }: App, structure: SessionStructure) {
  function hasEdits(): boolean {
    const isStructureChanged = Object.values(structure).some((part) => part.isChanged())
    return isStructureChanged || session.edit.sessionHistory.snapshot().changesModel
  }

  return { hasEdits }
}
