import type { Object3D } from 'three'
import type { FieldComponentRecord } from '../base/model/component_record.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import { setPressed } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import type { SelectableObjects } from './selectable_objects.ts'

/** Commands that change the selection as a whole or one object at a time. */
export function createSelectionCommands(
  { ui, session, shell, opened, selection }: App,
  { itemBelow }: SelectableObjects,
) {
  const state = session.selection

  function setContinuousAdd(
    on: boolean,
    { announce = true, closeMenu = true }: { announce?: boolean; closeMenu?: boolean } = {},
  ) {
    state.continuousAddSelection = on
    updateContinuousAddButton()
    if (closeMenu) shell.closeFloatingMenus()
    if (session.shell.toolMode !== 'select') shell.setToolMode('select')
    if (!announce) return
    shell.showToast(
      on
        ? '持续单击加选已开启：逐个单击追加物件，点空白不会清空；长按加减选仍可用'
        : '持续单击加选已关闭：单击恢复为普通单选',
    )
  }

  function updateContinuousAddButton() {
    const on = state.continuousAddSelection
    const button = ui.continuousAddSelectionTool
    setPressed(button, on)
    button.setAttribute(
      'aria-label',
      on
        ? '持续单击加选已开启；单击只追加物件，点击空白不清空；点击关闭'
        : '持续单击加选；开启后单击只追加物件，点击空白不清空',
    )
    ui.continuousAddSelectionToolLabel.textContent = on ? '连续加选：开' : '连续加选'
  }

  function addItemContinuously(item: SelectionItem) {
    if (isSelected(item)) {
      const own = session.opened.selectionItems.find(({ key }) => key === item.key)
      // What is noted next is about the one that was tapped last.
      if (own) selection.selectItems([...selectedBeside(own), own], 'continuous-add')
      shell.showToast(`该物件已在选择中，当前 ${selection.selectedObjectCount()} 项`)
      return
    }
    const items = [...selectedBeside(item), item]
    selection.selectItems(items, 'continuous-add')
    shell.vibrate(14)
    shell.showToast(`已加选，当前 ${selection.selectedObjectCount()} 项`)
  }

  /** Locks and filter are the callers' business. */
  function toggleInSelection(object: Object3D, componentRecord: FieldComponentRecord | null = null) {
    const item = itemBelow(object, componentRecord)
    if (!item) return
    const removed = isSelected(item)
    const items = removed ? selectedBeside(item) : [...selectedBeside(item), item]
    selection.selectItems(items, 'layer')
    shell.vibrate(22)
    shell.showToast(`${removed ? '已减选' : '已加选'}，当前 ${selection.selectedObjectCount()} 项`)
  }

  /** Of a group only some objects may be selected: what counts is the one under the finger. */
  const isSelected = ({ hitObject }: SelectionItem) =>
    opened.collectDrawableObjects(hitObject).some((object) => session.opened.selectedMembers.has(object))

  /** Without the objects of the item, in whatever way they were selected. */
  function selectedBeside({ members }: SelectionItem): SelectionItem[] {
    const own = new Set(members)
    return selection.currentSelectionItems().filter((item) => !item.members.some((object) => own.has(object)))
  }

  return {
    setContinuousAdd,
    updateContinuousAddButton,
    addItemContinuously,
    toggleInSelection,
  } satisfies Module
}
