/*
 * Replaces, extends or empties the selection in session.opened, then brings passes, camera and
 * details in line with it. A tap enters through selectObject, which resolves it to an item, checks
 * lock and filter, and then replaces, adds or toggles. Whole lists enter through selectItems,
 * where an empty list becomes a clear. Both paths write through writeSelection, which derives
 * roots, kind and name from the items. The order matters: the former selection is remembered
 * before the write, and passes and details are refreshed after it.
 */
import type { Object3D } from 'three'
import type { FieldComponentRecord } from '../base/model/component_record.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import type { ChangeSteps } from './change_steps.ts'
import { selectionFilterLabels } from './core/categories.ts'
import type { SelectableObjects } from './selectable_objects.ts'

/** The selection and its three entry points. Every change runs inside a transition, which keeps the passes small. */
export function createSelectionChanges(
  { ui, session, shell, selection, display, opened, navigation, notices }: App,
  { itemBelow }: SelectableObjects,
  steps: ChangeSteps,
) {
  // Filter, pending command and previous selection are kept here; the selected items themselves
  // are in session.opened.
  const state = session.selection
  function selectObject(
    object: Object3D,
    displayName = '',
    componentRecord: FieldComponentRecord | null = null,
    { additiveOnly = false }: { additiveOnly?: boolean } = {},
  ) {
    // Told before any check, so listeners also hear of a tap that is then refused.
    notices.tell('selectionChanges')
    if (!opened.isDescendantOf(object, session.opened.currentModel)) return
    const item = itemBelow(object, componentRecord)
    if (!item) return
    // The lock is tested on the object that was hit, not on the rest of its group. It comes before
    // the filter, so a locked object of an excluded type gets the lock message.
    if (opened.isEffectivelyLocked(item.hitObject)) {
      shell.showToast('该对象或所在图层已锁定，请先解锁')
      return
    }
    if (isRefusedByFilter(item)) return
    // A command that needs two or more objects turns taps into toggles, even when additiveOnly is
    // set. Without a command the minimum counts as 0, and 0 or 1 lets the tap replace or add.
    const waitsForSeveral = (session.selection.pendingCommand?.minimum ?? 0) > 1
    if (waitsForSeveral) selection.toggleInSelection(object, componentRecord)
    else if (additiveOnly) selection.addItemContinuously(item)
    else replaceWith(item, displayName)
    // Reached only by a tap that was accepted: the returns above leave a pending command waiting.
    selection.finishPendingCommand()
  }

  function isRefusedByFilter(item: SelectionItem): boolean {
    // Taps made with another tool, such as zoom-selected, pass whatever the filter says.
    if (!state.selectionFilter.enabled || session.shell.toolMode !== 'select') return false
    const { allowed, category } = selection.evaluateSelectionFilter(item.hitObject)
    if (allowed) return false
    shell.showToast(
      category
        ? `选取过滤器已排除${selectionFilterLabels[category] ?? '该物件'}`
        : '选取过滤器已排除无法识别类型的物件',
    )
    return true
  }

  function replaceWith(item: SelectionItem, displayName: string) {
    steps.dropMarkupSelection()
    // Has to come before writeSelection, while session.opened still holds the former items.
    steps.rememberPreviousSelection([item])
    display.setSectionPlaneSelected(false)
    writeSelection([item], '', displayName)
    navigation.updateCameraClipRange()
    steps.refreshAfterChange()
    // This tool is good for one tap: it zooms to what was just written and gives way to the select
    // tool.
    if (session.shell.toolMode === 'zoom-selected') {
      selection.zoomToSelection()
      shell.setToolMode('select')
    }
  }

  function selectItems(
    candidates: readonly (SelectionItem | null)[],
    kind = 'mixed',
    { focus = false, preserveView = false }: { focus?: boolean; preserveView?: boolean } = {},
  ) {
    notices.tell('selectionChanges')
    // Callers may pass null for objects that resolved to nothing. A list of nulls alone ends up
    // empty and clears the selection.
    const items = withoutParts(candidates.filter((item) => item !== null))
    steps.rememberPreviousSelection(items)
    if (items.length === 0) {
      // The former selection was remembered two lines up, so the clear must not do it a second
      // time.
      clearSelection({ rememberPrevious: false })
      return
    }
    // The clear that an empty tap left pending would wipe this selection.
    shell.dropDeferredWork()
    steps.dropMarkupSelection()
    display.setSectionPlaneSelected(false)
    // Taken before the write for the comparison below, which depends on opened.select putting a
    // new set in place instead of changing this one.
    const { selectedMembers, primarySelectedObject } = session.opened
    writeSelection(items, kind, '')
    // Edits and undo mostly select again what is selected: nothing looks different then.
    const looksAsBefore =
      primarySelectedObject === session.opened.primarySelectedObject &&
      selectedMembers.size === session.opened.selectedMembers.size &&
      [...selectedMembers].every((member) => session.opened.selectedMembers.has(member))
    // The working bounds are taken from the selection just written; if its items give none, those
    // of the primary object stand in.
    if (preserveView)
      display.setWorkingBounds(selection.selectionItemsBounds() ?? selection.primarySelectionBounds())
    if (focus) selection.zoomToSelection()
    else navigation.updateCameraClipRange()
    // With the same primary and the same members the texts are still renewed, since kind, name or
    // record may differ.
    if (looksAsBefore) steps.refreshDetails()
    else steps.refreshAfterChange()
  }

  function writeSelection(items: SelectionItem[], kind: string, displayName: string) {
    const single = items.length === 1 ? items[0]! : null
    const isGroup = Boolean(single?.sessionGroup ?? single?.surfaceLogicalGroup)
    // A single plain object is stored without roots and with an empty kind, whatever kind was
    // passed. Two items of kind 'layer' keep the roots of both and 'layer'; a single group keeps
    // its roots but takes its kind from groupKind.
    const keepsRoots = !single || isGroup || kind === 'text' || kind === 'textdot'
    opened.select({
      items,
      roots: keepsRoots ? items.flatMap((item) => item.roots) : [],
      kind: !keepsRoots ? '' : isGroup ? groupKind(single!) : kind,
      displayName: displayName || (single ? ownNameOf(single) : ''),
      componentRecord: single?.componentRecord ?? null,
    })
  }

  // A surface group counts as joined by itself, a session group only when joinedAs is set.
  function groupKind({ surfaceLogicalGroup, sessionGroup }: SelectionItem): string {
    const joined = surfaceLogicalGroup || sessionGroup?.joinedAs
    return joined ? 'session-join' : 'session-group'
  }

  function ownNameOf({ annotation, root, componentRecord }: SelectionItem): string {
    return annotation ? opened.findAnnotationText(root) : (componentRecord?.number ?? '')
  }

  // Several items are named after the last one: with three items, the last numbered A-12, the
  // result is "A-12 等 3 个". Without a number or text of its own, the last item gives the display
  // name of its root.
  function nameSelection(): string {
    const { selectionItems: items, primarySelectedObject: primary } = session.opened
    const last = items.at(-1)
    if (!last || items.length === 1) return primary ? opened.objectDisplayName(primary) : ''
    return `${ownNameOf(last) || opened.objectDisplayName(last.root)} 等 ${items.length} 个`
  }

  /** A single annotation is named by its text; a component is described by its layers. */
  function refreshSelectedNames() {
    // Looks the layer names up again and passes on copies of the items and records; which objects
    // are selected does not change.
    const { selectionItems: items, primarySelectedObject: primary, selectedComponentRecord } = session.opened
    const isAnnotation = items.length === 1 && primary && opened.isAnnotationObject(primary)
    opened.describeSelection({
      items: items.map((item) => ({ ...item, componentRecord: withLayerNames(item.componentRecord) })),
      displayName: isAnnotation ? opened.findAnnotationText(primary) : session.opened.selectionDisplayName,
      componentRecord: withLayerNames(selectedComponentRecord),
    })
  }

  /** The one that was tapped last gives the selection its name. */
  function refreshSelectedComponent() {
    const { selectionItems: items, selectedComponentRecord, selectionDisplayName: name } = session.opened
    const item = items.at(-1)
    if (!item) return
    const described = selection.resolveSelectionItem(item.hitObject)
    // A different key means that the object now stands for something else, such as a group made
    // since. Its record would then describe another item than the stored one.
    if (!described?.componentRecord || described.key !== item.key) return
    const { componentRecord } = described
    const isSingle = items.length === 1
    // A search may have given it another one.
    const isOwnName = name === '' || name === selectedComponentRecord?.number
    // Only the last item gets the new record. Among several, the name and record of the whole
    // selection stay as they are.
    opened.describeSelection({
      items: [...items.slice(0, -1), { ...item, componentRecord }],
      displayName: isSingle && isOwnName ? componentRecord.number : name,
      componentRecord: isSingle ? componentRecord : selectedComponentRecord,
    })
    selection.renderSelectionDetails()
  }

  function withLayerNames(component: FieldComponentRecord | null): FieldComponentRecord | null {
    if (!component) return null
    // Different indices may give the same name, which is listed once. The first name becomes
    // layerPath, and a component without layers gets an empty one.
    const layerPaths = [...new Set(component.layerIndices.map(opened.layerDisplayName))]
    return { ...component, layerPaths, layerPath: layerPaths[0] ?? '' }
  }

  function clearSelection({
    preserveSectionPlane = false,
    rememberPrevious = true,
  }: {
    preserveSectionPlane?: boolean
    rememberPrevious?: boolean
  } = {}) {
    if (rememberPrevious) steps.rememberPreviousSelection()
    notices.tell('selectionChanges')
    shell.dropDeferredWork()
    shell.endDoubleTap()
    // Emptied before the passes below, so that they run on a selection without items.
    opened.select({ items: [] })
    steps.endMovingTool()
    if (!preserveSectionPlane) display.setSectionPlaneSelected(false)
    opened.endGhosting()
    display.runMaterialPass()
    display.runVisibilityPass()
    // While isolation hides objects, the working bounds stay as they are instead of growing back
    // to the whole model.
    if (session.opened.isolationMode !== 'hide') display.setWorkingBounds(session.display.modelBounds)
    navigation.updateCameraClipRange()
    setShown(ui.objectInfo, false)
    ui.objectInfo.classList.remove('is-multi')
    steps.refreshDetails()
  }

  /** For a model change, without passes or messages. */
  function resetSelection() {
    opened.select({ items: [] })
    // The remembered items point to objects of the model that is going away.
    state.previousSelection = null
    state.continuousAddSelection = false
    state.pickRejectionNotified = false
    shell.dropDeferredWork()
  }

  return {
    // The inner functions call each other bare, so an empty selectItems clears within the
    // transition that is already running.
    selectObject: (...given: Parameters<typeof selectObject>) =>
      display.runSelectionTransition(() => selectObject(...given)),
    selectItems: (...given: Parameters<typeof selectItems>) =>
      display.runSelectionTransition(() => opened.withPassCache(() => selectItems(...given))),
    clearSelection: (...given: Parameters<typeof clearSelection>) =>
      display.runSelectionTransition(() => clearSelection(...given)),
    nameSelection,
    refreshSelectedNames,
    refreshSelectedComponent,
    resetSelection,
    // A new array each time, so callers can reorder or filter it without touching the stored one.
    // The items in it are shared and may be compared by identity.
    currentSelectionItems: () => [...session.opened.selectionItems],
  } satisfies Module
}

/** What was selected by itself may be in a group that was made since: that stands for it. */
function withoutParts(items: SelectionItem[]): SelectionItem[] {
  // Judged by allRoots: a group with one member in reach has a single entry in roots but is still
  // a group.
  const isGroup = ({ allRoots }: SelectionItem) => allRoots.length > 1
  const grouped = new Set(items.filter(isGroup).flatMap(({ roots }) => roots))
  // With panel A and a group of A and B in the list, A is dropped and the group stays. Groups
  // themselves are never dropped here.
  return grouped.size === 0 ? items : items.filter((item) => isGroup(item) || !grouped.has(item.root))
}
