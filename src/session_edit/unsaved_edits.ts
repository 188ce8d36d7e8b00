import type { Object3D } from 'three'
import type { App } from './app.ts'
import type { SessionStructure } from './structure/session_structure.ts'

/** What was done to the model and goes with it. Of groups, and of what was joined or taken apart, the undo history knows nothing. */
export function countEditsAsWork({ session, opened, shell }: App, structure: SessionStructure) {
  const hasEdits = () => {
    // A copy that was taken back has left with all that was done to it.
    const isThere = (object: Object3D) => opened.isDescendantOf(object, session.opened.currentModel)
    const isStructureChanged = Object.values(structure).some((part) => part.isChanged(isThere))
    return isStructureChanged || session.edit.sessionHistory.snapshot().changesModel
  }

  shell.countAsWork({ 模型修改: hasEdits })
}
