import type { Object3D } from 'three'
import type { SelectionItem } from '../records.ts'

/** An item with what is said of it; the rest is as for a single plain object. */
export function createSelectionItem(
  hitObject: Object3D,
  parts: Partial<SelectionItem> & Pick<SelectionItem, 'root' | 'annotation'>,
): SelectionItem {
  const roots = parts.roots ?? [parts.root]
  return {
    key: parts.root.uuid,
    componentRecord: null,
    groupingKind: 'object',
    sessionGroup: null,
    surfaceLogicalGroup: null,
    importedOwner: null,
    hitObject,
    ...parts,
    roots,
    members: parts.members?.length ? parts.members : roots,
  }
}
