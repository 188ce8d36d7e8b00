import type { SelectionItem } from '../../base/model/selection_item.ts'
import type { GroupFailure } from '../../open_model/core/group_registry.ts'
import { joinFamilyWord } from '../../selection/core/join_words.ts'
import type { App, Module } from '../app.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { SessionStructure } from './session_structure.ts'

const groupRefusals: Readonly<Record<GroupFailure, string>> = {
  'no-selection': '请先选择需要成组的物件',
  'multiple-objects-required': '临时群组至少需要两个独立物件',
  'immutable-object': '当前选择中有锁定物件，不能成组',
  'already-grouped': '这些物件已经属于同一个临时群组',
  'temporary-group-conflict': '请先解散现有临时群组，再重新成组',
}

type SelectedGrouping = Pick<
  SelectionItem,
  'importedOwner' | 'groupingKind' | 'key' | 'hitObject' | 'members'
>

const fileStaysAsItIs = '原3DM文件不变'

/**
 * Groups decide what one tap selects. Making and dissolving one changes no object, so neither is an edit to undo: each is
 * taken back by the other.
 */
export function createGroupCommands(
  { session, shell, opened, selection, edit, notices }: App,
  { groups, surfaceGroups }: SessionStructure,
  { canGroup }: SelectionQueries,
) {
  function groupSelectionTemporarily() {
    const result = groups.createTemporaryGroup(selection.currentSelectionItems(), {
      canGroup,
      stopAt: session.opened.currentModel,
    })
    shell.closeFloatingMenus()
    if (!result.ok) {
      shell.showToast(groupRefusals[result.reason])
      return
    }
    const { roots, itemCount } = result.group
    edit.reselectObjects(roots, 'session-group')
    shell.vibrate(22)
    shell.showToast(`已将 ${itemCount} 个物件设为临时群组；${fileStaysAsItIs}`, 4200)
  }

  function isGroup(item: SelectionItem): boolean {
    return Boolean(item.sessionGroup ?? item.surfaceLogicalGroup ?? item.importedOwner)
  }

  function isGroupSelection(): boolean {
    const items = selection.currentSelectionItems()
    return items.length === 1 && isGroup(items[0]!)
  }

  function dissolveSelectedGroup() {
    const items = selection.currentSelectionItems()
    shell.closeFloatingMenus()
    if (items.length === 1) dissolveGroup(items[0]!, '解散')
    else shell.showToast('请先选择需要解散的群组')
  }

  /** The verb names the command that the user chose. */
  function dissolveGroup(
    { sessionGroup, surfaceLogicalGroup, ...item }: SelectionItem,
    verb: '解散' | '炸开',
  ) {
    if (sessionGroup) {
      groups.dissolveTemporaryGroup(sessionGroup.id)
      edit.reselectObjects(item.roots)
      const { joinedAs } = sessionGroup
      const done = joinedAs ? `已${verb}本次组合的${joinFamilyWord(joinedAs)}` : '临时群组已解散'
      shell.showToast(`${done}；物件仍保留，${fileStaysAsItIs}`, 4200)
    } else if (surfaceLogicalGroup) {
      surfaceGroups.dissolveLogicalGroupsOf(surfaceLogicalGroup.roots)
      edit.reselectObjects(item.roots, 'surface')
      shell.showToast(`已解散本次查看中的组合曲面；${fileStaysAsItIs}`, 4200)
    } else if (item.importedOwner) {
      takeApart([item])
      shell.showToast('已在本次查看中解散原始群组；关闭文件后自动恢复，源文件不变', 4800)
    } else {
      shell.showToast('当前选中项不是可解散的群组')
      return
    }
    shell.vibrate(22)
  }

  const seenIn = ({ members }: Pick<SelectionItem, 'members'>) => members.filter(opened.isVisibleInModel)

  /**
   * Blocks and groups of the file. What is in them counts by itself from now on, also in the search. Of a single one the part that
   * was tapped stays selected, of several all that is seen: mostly nobody tapped them.
   */
  function takeApart(items: readonly SelectedGrouping[]) {
    for (const { importedOwner, groupingKind: kind, key } of items)
      groups.ignoreImportedGrouping({ owner: importedOwner!, kind, key })
    notices.tell('componentsChanged')
    const [{ hitObject, importedOwner }] = items as [SelectedGrouping]
    const isTapped = items.length === 1 && hitObject !== importedOwner
    edit.reselectObjects(isTapped ? [hitObject] : items.flatMap(seenIn))
  }

  return {
    isGroup,
    dissolveGroup,
    takeApart,
    groupSelectionTemporarily,
    isGroupSelection,
    dissolveSelectedGroup,
  } satisfies Module
}

export type GroupCommands = ReturnType<typeof createGroupCommands>
