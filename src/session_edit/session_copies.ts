import type { Object3D } from 'three'
import type { App } from '../app.ts'
import type { AttributeRecord } from './core/attribute_records.ts'
import { createSessionCopy, type SessionCopy } from './core/session_copy.ts'
import { dropSessionFlags, passOnSessionFlags } from './core/session_flags.ts'

/** Copies of model objects for this session: they come and go with undo and redo, always the same ones. */
export function createSessionCopies({ session, loading, display }: App) {
  /** Makes copies without putting them into the scene. */
  function copyObjects(
    roots: readonly Object3D[],
    attributesOf?: (object: Object3D) => AttributeRecord,
  ): SessionCopy[] {
    // A selected label is drawn larger; its copy would keep that size.
    display.restoreBaseMaterials()
    return roots.map((root) => createSessionCopy(root, attributesOf))
  }

  const canAttach = (copies: readonly SessionCopy[]) =>
    copies.every(({ parent }) => loading.isDescendantOf(parent, session.loading.currentModel))

  function attachCopies(copies: readonly SessionCopy[]) {
    for (const { parent, copy, copies: pairs } of copies) {
      for (const [original, copied] of pairs) passOnSessionFlags(session.loading, original, copied)
      parent.add(copy)
    }
  }

  function detachCopies(copies: readonly SessionCopy[]) {
    for (const { copy } of copies) {
      copy.removeFromParent()
      copy.traverse((copied) => {
        display.disposeSessionObjectMaterials(copied)
        dropSessionFlags(session.loading, copied)
      })
    }
  }

  return { copyObjects, canAttach, attachCopies, detachCopies }
}

export type SessionCopies = ReturnType<typeof createSessionCopies>
