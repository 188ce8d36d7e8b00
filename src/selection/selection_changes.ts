import type { Object3D } from 'three'
import { cameraPose } from '../base/view/camera_math.ts'
import type { FieldComponentRecord } from '../field/records.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'
import type { ChangeSteps } from './change_steps.ts'
import { selectionFilterLabels } from './core/categories.ts'
import type { SelectionItem, SelectionTransition } from './records.ts'
import type { SelectableObjects } from './selectable_objects.ts'

/** The selection and its three entry points. Every change runs inside a transition, which keeps the passes small. */
export function createSelectionChanges(
  { ui, session, shell, loading, display, navigation, selection, edit }: App,
  { itemBelow }: SelectableObjects,
  steps: ChangeSteps,
) {
  const state = session.selection
  /** Members among which there is no annotation: each change asks about the former and the new ones, and asks twice. */
  const plainMembers = new WeakSet<Iterable<Object3D>>()

  function runSelectionTransition<T>(change: () => T): T {
    const outer = state.selectionTransition
    const camera = session.navigation.activeCamera
    state.selectionTransition = {
      model: session.loading.currentModel,
      mode: session.loading.isolationMode,
      previous: presentMembers(),
      camera,
      pose: cameraPose(camera),
    }
    try {
      return change()
    } finally {
      state.selectionTransition = outer
    }
  }

  /** Undo may have taken some of them out of the scene: how they look is nothing to anybody. */
  function presentMembers(): Object3D[] {
    const { currentModel } = session.loading
    const present = [...state.selectedMembers].filter((member) =>
      loading.isDescendantOf(member, currentModel),
    )
    if (plainMembers.has(state.selectedMembers)) plainMembers.add(present)
    return present
  }

  function canRefreshChangedMembersOnly(transition: SelectionTransition | null): boolean {
    return (
      transition !== null &&
      transition.model === session.loading.currentModel &&
      transition.mode === 'normal' &&
      session.loading.isolationMode === 'normal' &&
      !session.navigation.quadViewActive &&
      !session.display.sectionPlaneSelected &&
      !display.isModelCut() &&
      !hasAnnotation(transition.previous) &&
      !hasAnnotation(state.selectedMembers)
    )
  }

  function hasAnnotation(objects: Iterable<Object3D>): boolean {
    if (session.loading.logicalAnnotations.length === 0 || plainMembers.has(objects)) return false
    for (const object of objects) if (loading.isAnnotationObject(object)) return true
    plainMembers.add(objects)
    return false
  }

  function selectObject(
    object: Object3D,
    displayName = '',
    componentRecord: FieldComponentRecord | null = null,
    { additiveOnly = false }: { additiveOnly?: boolean } = {},
  ) {
    edit.clearDirectionArrows()
    if (!loading.isDescendantOf(object, session.loading.currentModel)) return
    if (loading.isEffectivelyLocked(object)) {
      shell.showToast('该对象或所在图层已锁定，请先解锁')
      return
    }
    const item = itemBelow(object, componentRecord)
    if (!item || isRefusedByFilter(item)) return
    const waitsForSeveral = (session.shell.pendingCommand?.minimum ?? 0) > 1
    if (waitsForSeveral) selection.toggleInSelection(object, componentRecord)
    else if (additiveOnly) selection.addItemContinuously(item)
    else replaceWith(item, displayName)
    shell.finishPendingCommand()
  }

  function isRefusedByFilter(item: SelectionItem): boolean {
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
    steps.rememberPreviousSelection([item])
    display.setSectionPlaneSelected(false)
    writeSelection([item], '', displayName)
    shell.runClipRangePass()
    steps.refreshAfterChange()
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
    edit.clearDirectionArrows()
    const items = candidates.filter((item) => item !== null)
    steps.rememberPreviousSelection(items)
    if (items.length === 0) {
      clearSelection({ rememberPrevious: false })
      return
    }
    // The clear that an empty tap left pending would wipe this selection.
    shell.cancelDeferredSelectionClear()
    steps.dropMarkupSelection()
    display.setSectionPlaneSelected(false)
    const { selectedMembers, primarySelectedObject } = state
    writeSelection(items, kind, '')
    // Edits and undo mostly select again what is selected: nothing looks different then.
    const looksAsBefore =
      primarySelectedObject === state.primarySelectedObject &&
      selectedMembers.size === state.selectedMembers.size &&
      [...selectedMembers].every((member) => state.selectedMembers.has(member))
    if (preserveView)
      navigation.setWorkingBounds(selection.selectionItemsBounds() ?? selection.primarySelectionBounds())
    if (focus) selection.zoomToSelection()
    else shell.runClipRangePass()
    if (looksAsBefore) steps.refreshDetails()
    else steps.refreshAfterChange()
  }

  function writeSelection(items: SelectionItem[], kind: string, displayName: string) {
    const [first] = items
    const single = items.length === 1 ? first! : null
    const isGroup = Boolean(single?.sessionGroup ?? single?.surfaceLogicalGroup)
    const keepsRoots = !single || isGroup || kind === 'text' || kind === 'textdot'
    state.selectionItems = items
    state.primarySelectedObject = first!.root
    state.selectedComponentRecord = single?.componentRecord ?? null
    state.selectedMembers = new Set()
    for (const { members } of items) for (const member of members) state.selectedMembers.add(member)
    state.selectionRoots = keepsRoots ? items.flatMap((item) => item.roots) : []
    state.selectionKind = !keepsRoots ? '' : isGroup ? groupKind(single!) : kind
    state.selectionDisplayName = displayName || (single ? ownNameOf(single) : '')
  }

  function groupKind({ surfaceLogicalGroup, sessionGroup }: SelectionItem): string {
    const joined = surfaceLogicalGroup || session.edit.sessionJoinKinds.has(sessionGroup?.id ?? '')
    return joined ? 'session-join' : 'session-group'
  }

  function ownNameOf({ annotation, root, componentRecord }: SelectionItem): string {
    return annotation ? loading.findAnnotationText(root) : (componentRecord?.number ?? '')
  }

  function nameSelection(): string {
    const { selectionItems: items, primarySelectedObject: primary } = state
    const last = items.at(-1)
    if (!last || items.length === 1) return primary ? loading.objectDisplayName(primary) : ''
    return `${ownNameOf(last) || loading.objectDisplayName(last.root)} 等 ${items.length} 个`
  }

  /** A single annotation is named by its text; a component is described by its layers. */
  function refreshSelectedNames() {
    const primary = state.primarySelectedObject
    if (state.selectionItems.length === 1 && primary && loading.isAnnotationObject(primary))
      state.selectionDisplayName = loading.findAnnotationText(primary)
    state.selectionItems = state.selectionItems.map((item) => ({
      ...item,
      componentRecord: withLayerNames(item.componentRecord),
    }))
    state.selectedComponentRecord = withLayerNames(state.selectedComponentRecord)
  }

  /** In a large model the index of components stands only some time after an edit. */
  function refreshSelectedComponent() {
    const [item, ...others] = state.selectionItems
    if (!item || state.selectedComponentRecord || others.length > 0) return
    const described = selection.resolveSelectionItem(item.hitObject)
    if (!described?.componentRecord || described.key !== item.key) return
    state.selectedComponentRecord = described.componentRecord
    state.selectionDisplayName ||= ownNameOf(described)
    selection.renderSelectionDetails()
  }

  function withLayerNames(component: FieldComponentRecord | null): FieldComponentRecord | null {
    if (!component) return null
    const layerPaths = [...new Set(component.layerIndices.map(loading.layerDisplayName))]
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
    edit.clearDirectionArrows()
    shell.cancelDeferredSelectionClear()
    shell.endDoubleTap()
    emptyFields()
    steps.endMovingTool()
    if (!preserveSectionPlane) display.setSectionPlaneSelected(false)
    loading.endGhosting()
    shell.runMaterialPass()
    shell.runVisibilityPass()
    if (session.loading.isolationMode !== 'hide') navigation.setWorkingBounds(session.navigation.modelBounds)
    shell.runClipRangePass()
    setShown(ui.objectInfo, false)
    ui.objectInfo.classList.remove('is-multi')
    selection.renderSelectionDetails()
    edit.attachTransformGizmo()
    shell.showCommandPrompt()
  }

  function emptyFields() {
    state.selectionItems = []
    state.primarySelectedObject = null
    state.selectedMembers = new Set()
    state.selectionRoots = []
    state.selectionKind = ''
    state.selectionDisplayName = ''
    state.selectedComponentRecord = null
  }

  /** For a model change, without passes or messages. */
  function resetSelection() {
    emptyFields()
    state.previousSelection = null
    state.continuousAddSelection = false
    state.pickRejectionNotified = false
    shell.cancelDeferredSelectionClear()
  }

  return {
    canRefreshChangedMembersOnly,
    selectObject: (...given: Parameters<typeof selectObject>) =>
      runSelectionTransition(() => selectObject(...given)),
    selectItems: (...given: Parameters<typeof selectItems>) =>
      runSelectionTransition(() => shell.withPassCache(() => selectItems(...given))),
    clearSelection: (...given: Parameters<typeof clearSelection>) =>
      runSelectionTransition(() => clearSelection(...given)),
    nameSelection,
    refreshSelectedNames,
    refreshSelectedComponent,
    resetSelection,
    currentSelectionItems: () => [...state.selectionItems],
  }
}
