/*
 * Keeps the panel and the state of the section plane in step. Commands and fields change the state
 * held by the display, syncSectionPanel writes it back to the fields and decides whether the plane
 * is drawn, and the display then cuts again. Drawing, recentring, restoring and deleting pass
 * through replaceSectionPlane, which keeps snapshots for undo and redo; resetSectionPlane is the
 * bare removal they build on or that runs without history. What the scopes "selected" and "layer"
 * mean is kept in the session, because opening the panel clears the selection.
 */
import { lengthUnit } from '../base/geometry/units.ts'
import { readTypedNumber } from '../base/interaction/typed_number.ts'
import { copyAsJson } from '../base/storage/stored_values.ts'
import type { SectionSnapshot } from '../base/view/section_snapshot.ts'
import type { SectionPlaneState, SectionScope } from '../display/records.ts'
import { diagonalOf } from '../display/scene_bounds.ts'
import type { SectionCaps } from '../display/section/section_caps.ts'
import { sectionKeyOf } from '../display/section/section_clipping.ts'
import type { SectionScene } from '../display/section/section_scene.ts'
import { isShown, openWithText, setExpanded, setPressed, setShown } from '../page/elements/element_state.ts'
import type { HistoryEntry } from '../session_edit/records.ts'
import type { App, Module } from './app.ts'

/** What the depth field offers while no depth is set. Of a model that is hardly larger itself, it is this share of its size. */
const suggestedDepthMm = 100
const suggestedShare = 0.1

/** The panel of the section plane and its commands. */
export function createSectionPanel(
  { ui, session, shell, opened, planeTools, display, navigation, selection, edit, notices }: App,
  { updateSectionStatusText }: SectionCaps,
  {
    showSectionPlane,
    updateSectionPlaneMarker,
    resetSectionPlaneHandle,
    sectionPlaneCorners,
    isNewCutFlipped,
  }: SectionScene,
) {
  const state = session.display

  function openSectionPlaneFeature() {
    if (!opened.requireOpenModel('剖切')) return
    notices.tell('sheetOpened', 'plane')
    if (state.sectionPlanePlaced) openSectionPanel()
    else planeTools.openSectionPlaneCreateDialog()
  }

  function openSectionPanel() {
    if (!state.sectionPlanePlaced || !opened.requireOpenModel('剖切')) return
    // The panel's scopes mean what is selected now; the plane takes the selection's place.
    session.planeTools.sectionScope = currentScope(state.sectionPlaneState)
    // Must follow the line above, which reads the selection that is emptied here.
    if (session.opened.selectedMembers.size > 0) selection.clearSelection({ preserveSectionPlane: true })
    display.setSectionPlaneSelected(true)
    setShown(ui.sectionClippingPanel, true)
    ui.sectionClippingPanel.querySelector('.panel-body')?.scrollTo(0, 0)
    setExpanded(ui.sectionPreviewButton, true)
    // Needs the panel to be shown already: the sync counts a shown panel as use, and so draws the
    // plane even when its cut is off.
    syncSectionPanel()
    display.applySectionClipping()
    edit.bringGizmoToSectionPlane()
    navigation.makeRoomForPanel(planeAndHandles)
  }

  // A function rather than a list, so that each use gets the places as they are at that moment,
  // also after the view or the plane has moved.
  const planeAndHandles = () => [...edit.gizmoHandlePlaces(), ...sectionPlaneCorners()]

  /** A plane that went elsewhere is looked for: the view makes room for it, and shows less large what is too large. */
  function bringPlaneIntoView() {
    if (navigation.slideIntoFreeView(planeAndHandles())) return
    navigation.frameForDoubleTap('selection')
    // If plane and handles together still find no place after the framing, the handles alone are
    // brought into view, since the plane is moved by them.
    if (!navigation.slideIntoFreeView(planeAndHandles()))
      navigation.slideIntoFreeView(edit.gizmoHandlePlaces())
  }

  /** What the scopes "selected" and "layer" stand for: the selection, or without one what they stood for before. */
  function currentScope({
    selectedKeys,
    layerIndex,
  }: typeof session.planeTools.sectionScope): typeof session.planeTools.sectionScope {
    // Keys and layer fall back separately: a selection whose layer cannot be told brings new keys
    // but keeps the former layer. The layer uses ?? because index 0 is a real layer.
    const keys = selectedSectionKeys()
    return {
      selectedKeys: keys.length > 0 ? keys : selectedKeys,
      layerIndex: selectedSectionLayerIndex() ?? layerIndex,
    }
  }

  function selectedSectionKeys(): string[] {
    const { selectionItems, selectedMembers } = session.opened
    const selected = [...selectionItems.flatMap(({ roots }) => roots), ...selectedMembers]
    // A part for which a block is found counts as that block, so several selected parts of the
    // same block give one key once the Set has dropped the repeats.
    const keys = selected.map((object) => sectionKeyOf(opened.componentBlockOf(object) ?? object))
    return [...new Set(keys)]
  }

  function selectedSectionLayerIndex(): number | null {
    const { primarySelectedObject, selectionItems } = session.opened
    const [item] = selectionItems
    // The order is the preference: primary object, then what was hit, then its root. A missing
    // object gives -1 and is passed over, so [-1, 4, 2] answers 4, and three times -1 answers
    // null.
    const layers = [primarySelectedObject, item?.hitObject, item?.root].map((object) =>
      object ? opened.layerIndexOf(object) : -1,
    )
    return layers.find((layer) => layer >= 0) ?? null
  }

  function syncSectionPanel() {
    const section = state.sectionPlaneState
    const { sectionPlanePlaced: placed, sectionPlaneSelected: selected } = state
    ui.sectionClippingName.value = section.label
    ui.sectionClippingEnabled.checked = section.enabled
    ui.sectionClippingFlip.checked = section.flipped
    ui.sectionClippingCustomDepth.checked = section.customDepth
    // A depth of 0 counts as not set and gives way to the suggestion.
    openWithText(ui.sectionClippingDepth, String(section.depthMillimeters || suggestedDepth()))
    ui.sectionClippingDepth.disabled = !section.customDepth
    ui.sectionClippingDepthUnit.textContent = lengthUnit(opened.millimetersPerModelUnit())
    ui.sectionClippingShowPlane.checked = section.viewportEnabled
    ui.sectionClippingCap.checked = section.capEnabled
    ui.sectionClippingEdges.checked = section.edgeEnabled
    ui.sectionClippingScope.value = section.scope
    const commands = [
      ui.selectSectionPlaneTool,
      ui.sectionClippingDisableButton,
      ui.sectionClippingDeleteButton,
    ]
    for (const command of commands) command.disabled = !placed
    ui.sectionClippingDisableLabel.textContent = section.enabled ? '停用剖切面' : '启用剖切面'
    // Pressed means that the cut is off, while the label then offers to switch it on.
    setPressed(ui.sectionClippingDisableButton, placed && !section.enabled)

    // A placed plane whose cut is off disappears once it is neither selected nor has its panel
    // open, and comes back with either of them. Switching off its visibility hides it in all
    // cases.
    const isInUse = section.enabled || selected || isShown(ui.sectionClippingPanel)
    showSectionPlane(placed && section.viewportEnabled && isInUse)
    updateSectionPlaneMarker()
    updateSectionStatusText()
    display.overlayChanged()
  }

  function applySectionPanelInputs({ rebuildMaterials = true }: { rebuildMaterials?: boolean } = {}) {
    const { selectedKeys, layerIndex } = currentScope(session.planeTools.sectionScope)
    let scope = ui.sectionClippingScope.value as SectionScope
    // A scope that stands for nothing would cut nothing, so it becomes "all"; the sync below then
    // shows that choice in the field. The layer is compared with null because index 0 is valid.
    if ((scope === 'selected' && selectedKeys.length === 0) || (scope === 'layer' && layerIndex === null)) {
      scope = 'all'
      shell.showToast('当前没有可用选择，剖切范围已改为全部物件')
    }
    display.changeSectionPlane({
      label: ui.sectionClippingName.value,
      enabled: ui.sectionClippingEnabled.checked,
      flipped: ui.sectionClippingFlip.checked,
      customDepth: ui.sectionClippingCustomDepth.checked,
      depthMillimeters: takeDepth(),
      viewportEnabled: ui.sectionClippingShowPlane.checked,
      capEnabled: ui.sectionClippingCap.checked,
      edgeEnabled: ui.sectionClippingEdges.checked,
      scope,
      selectedKeys,
      layerIndex,
    })
    // Writes the state back into the fields, which also enables or locks the depth field after its
    // checkbox has changed.
    syncSectionPanel()
    if (rebuildMaterials) display.applySectionClipping()
    else display.scheduleSectionRefresh()
    edit.attachTransformGizmo()
  }

  function suggestedDepth(): number {
    // Millimetres; an unknown unit counts as 1 mm. A diagonal of 437 mm gives 43.7, which
    // toPrecision(1) turns into "4e+1" and Number into 40. A diagonal of 3000 mm gives 300 and is
    // held at 100.
    const size = diagonalOf(state.modelBounds) * (opened.millimetersPerModelUnit() ?? 1)
    return Math.min(suggestedDepthMm, Number((suggestedShare * size).toPrecision(1)))
  }

  const depthRange = () => display.lengthRange('剖切深度')

  /** Where what was typed makes no sense, the depth stays as it was before. */
  function takeDepth(): number {
    // An untouched field is not parsed, so it is not measured against the range either. As the
    // field may be showing the suggestion, that number enters the state with the next change of
    // any input, even while the custom depth is off.
    const { value, defaultValue } = ui.sectionClippingDepth
    const typed = value === defaultValue ? null : shell.takeNumber(value, depthRange())
    return typed ?? Number(defaultValue)
  }

  /** The cut follows the typing. */
  function previewTypedDepth() {
    const typed = readTypedNumber(ui.sectionClippingDepth.value, depthRange())
    // Text that gives no number so far leaves the cut as it is, and the field is not rewritten
    // under the user's typing.
    if ('value' in typed) display.previewSectionDepth(typed.value)
  }

  // The state comes first, because both the sync and the cut read it.
  function changeSection(change: Partial<SectionPlaneState>) {
    display.changeSectionPlane(change)
    syncSectionPanel()
    display.applySectionClipping()
  }

  function toggleSectionPlane() {
    if (!state.sectionPlanePlaced) return
    const enabled = !state.sectionPlaneState.enabled
    changeSection({ enabled })
    shell.closeFloatingMenus()
    shell.showToast(enabled ? '剖切面已启用' : '剖切面已停用；位置与方向已保留')
  }

  function recenterSectionPlane() {
    const refusal = replaceSectionPlane('重置剖切面', () => {
      // The handle moves before the next line asks isNewCutFlipped, which has just the shared
      // state to go by.
      resetSectionPlaneHandle()
      // The depth number stays in the state; switching off customDepth merely stops its use.
      changeSection({ enabled: true, flipped: isNewCutFlipped(), customDepth: false })
    })
    if (refusal === 'failed') return
    edit.attachTransformGizmo()
    bringPlaneIntoView()
    shell.showToast('剖切面已恢复到模型中心')
  }

  function closeSectionPanel() {
    // Hidden before the sync, which would otherwise still count the panel as use and keep a
    // switched-off plane on screen.
    setShown(ui.sectionClippingPanel, false)
    setExpanded(ui.sectionPreviewButton, false)
    syncSectionPanel()
    edit.attachTransformGizmo()
    navigation.takeRoomBack()
  }

  // Leaves no history entry itself; callers that want the plane back on undo wrap it in
  // replaceSectionPlane. The plane goes first, so that the sync at the end finds it gone. A
  // drawing in progress is dropped silently.
  function resetSectionPlane() {
    display.removeSectionPlane()
    session.planeTools.sectionScope = { selectedKeys: [], layerIndex: null }
    planeTools.closeSectionPlaneCreateDialog()
    planeTools.cancelSectionPlaneDrawing({ announce: false })
    closeSectionPanel()
  }

  function sectionSnapshot(): SectionSnapshot {
    const { sectionPlaneHandle: handle, sectionPlanePlaced, sectionPlaneState } = state
    // An index is a place in the current list of layers, so the id is stored beside it and used to
    // find the layer again.
    const layer = opened.layerStates().find(({ index }) => index === sectionPlaneState.layerIndex)
    return {
      created: sectionPlanePlaced,
      state: sectionPlaneState,
      layerId: layer?.id ?? '',
      position: handle.position.toArray(),
      quaternion: handle.quaternion.toArray() as SectionSnapshot['quaternion'],
      scale: handle.scale.toArray(),
    }
  }

  /** As it was stored, also when there was none. */
  function restoreSectionPlane(stored: SectionSnapshot): string {
    let missed = ''
    // missed is filled inside the callback and read below, which relies on the edit running its
    // callback before it returns.
    const refusal = replaceSectionPlane('更换剖切面', () => {
      resetSectionPlane()
      if (stored.created) missed = placeSectionPlane(stored)
    })
    if (refusal === 'failed') return '剖切面未能恢复'
    // Empty text and false are filtered out, so the answer is one remark, both joined, or an empty
    // string when there is nothing to say. The hint about undo appears just when the edit gave no
    // refusal.
    return [missed, !refusal && '原剖切面可撤销找回'].filter(Boolean).join('；')
  }

  function placeSectionPlane(stored: SectionSnapshot): string {
    const { state: section, layerId } = stored
    const layer = opened.layerStates().find(({ id }) => id === layerId)
    // With a layer id, the index is looked up anew among the present layers. Without one, an empty
    // string is spread, which adds nothing, and the stored index stands.
    display.placeSectionPlane(stored, { ...section, ...(layerId && { layerIndex: layer?.index }) })
    updateSectionPlaneMarker()
    display.applySectionClipping()
    syncSectionPanel()
    // It may have been limited to a copy of that time, or to what another version of the file has no more.
    const isMissed = state.sectionPlaneState.enabled && state.sectionCutObjects.size === 0
    return isMissed ? '当时剖切的物件已不在模型中，未剖切' : ''
  }

  /** The plane that goes may have been placed with care: undoing brings it back. */
  function replaceSectionPlane(label: string, replace: () => void) {
    // Has to be read before the edit, since replacing changes it.
    const hadPlane = state.sectionPlanePlaced
    /** What undo and redo bring back. */
    const planes: Record<'undo' | 'redo', SectionSnapshot | null> = { undo: null, redo: null }
    // The snapshot is looked up when undo or redo runs, not when the entry is made, because
    // keepFor fills it in later. A snapshot without a created plane leads to the bare reset.
    const bringBack = (direction: 'undo' | 'redo') => () => {
      const plane = planes[direction]
      resetSectionPlane()
      if (plane?.created) placeSectionPlane(plane)
      return true
    }
    const entry: HistoryEntry = {
      label,
      undo: bringBack('undo'),
      redo: bringBack('redo'),
      // The copy matters: sectionSnapshot hands out the state object itself. The comparison below
      // counts on the undo side having been kept before replace ran.
      keepFor(wayBack) {
        planes[wayBack] = copyAsJson(sectionSnapshot(), null)
      },
      sparesModel: true,
    }
    return edit.performEdit(entry, () => {
      replace()
      // True if there was a plane before and it now differs; a first plane therefore answers
      // false. Numbers are compared at 12 digits, so 0.7071067811865475 and 0.7071067811865476
      // count as equal.
      return hadPlane && placeText(planes.undo) !== placeText(sectionSnapshot())
    })
  }

  function deleteSectionPlane({ announce = true }: { announce?: boolean } = {}): boolean {
    if (!state.sectionPlanePlaced) {
      if (announce) shell.showToast('当前没有可删除的剖切面')
      return false
    }
    // A drag in progress is ended and the gizmo let go before the plane is removed, so that
    // neither goes on acting on it.
    edit.cancelGizmoGesture({ restoreSelection: false })
    edit.detachTransformGizmo()
    if (replaceSectionPlane('删除剖切面', resetSectionPlane) === 'failed') return false
    edit.refreshEditMenuState()
    shell.vibrate(20)
    if (announce) shell.showToast('已删除剖切面（模型物件不受影响）')
    return true
  }

  return {
    openSectionPlaneFeature,
    openSectionPanel,
    closeSectionPanel,
    syncSectionPanel,
    applySectionPanelInputs,
    previewTypedDepth,
    toggleSectionPlane,
    recenterSectionPlane,
    sectionSnapshot,
    restoreSectionPlane,
    replaceSectionPlane,
    resetSectionPlane,
    deleteSectionPlane,
  } satisfies Module
}

/** A direction that was stored and comes back differs in its last digits. */
const placeText = (section: SectionSnapshot | null) =>
  JSON.stringify(section, (_, value) => (typeof value === 'number' ? Number(value.toPrecision(12)) : value))
