import type { Object3D } from 'three'
import type { SelectionItem } from '../../base/model/selection_item.ts'

/**
 * An item with what is said of it; the rest is as for a single plain object. Thousands are made at a time, and field by field that
 * is far quicker than by merging records.
 */
export function createSelectionItem(
  hitObject: Object3D,
  annotation: boolean,
  parts: Partial<SelectionItem> & Pick<SelectionItem, 'root'>,
): SelectionItem {
  const { root, roots = [root], members } = parts
  return {
    key: parts.key ?? root.uuid,
    root,
    roots,
    allRoots: parts.allRoots ?? roots,
    members: members?.length ? members : roots,
    componentRecord: parts.componentRecord ?? null,
    annotation,
    groupingKind: parts.groupingKind ?? 'object',
    sessionGroup: parts.sessionGroup ?? null,
    surfaceLogicalGroup: parts.surfaceLogicalGroup ?? null,
    importedOwner: parts.importedOwner ?? null,
    hitObject,
  }
}
