/*
 * Labels the gizmo's panel and decides whether it may be seen. `state.gizmoSpace` is shared with
 * the gizmo: the toggle writes it and attaches again, which turns the pivot and then refreshes the
 * labels here. `state.transformPanelClosed` keeps the panel away until the gizmo is switched
 * again.
 */
import { isShown, setPressed, setShown } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import type { SelectionQueries } from '../selection_queries.ts'

/** The panel below the model while the gizmo stands on something. */
export function createTransformPanel(
  { ui, session, shell, edit }: App,
  { transformTargets }: SelectionQueries,
) {
  const state = session.edit

  function toggleTransformSpace() {
    const toLocal = state.gizmoSpace === 'world'
    // Only the way to local needs exactly one root; going back to world is open to any selection.
    if (toLocal && transformTargets().roots.length !== 1) {
      shell.showToast('多个物件使用统一世界坐标；请选择单个物件后再切换局部坐标')
      return
    }
    state.gizmoSpace = toLocal ? 'local' : 'world'
    edit.attachTransformGizmo()
  }

  function refreshTransformPanel() {
    const { ok, roots, sectionPlane } = { sectionPlane: false, ...transformTargets() }
    const isSingle = ok && roots.length === 1
    // This changes the state and not just the label: after a selection of several objects, a
    // single one starts in world space again.
    if (!isSingle) state.gizmoSpace = 'world'
    const isLocal = state.gizmoSpace === 'local'
    const space = isLocal ? '局部坐标' : '世界坐标'
    ui.transformSpace.textContent = space
    ui.transformSpace.disabled = !isSingle
    setPressed(ui.transformSpace, isLocal)
    ui.transformPanelTitle.textContent = sectionPlane ? '剖切面操作轴' : '物件操作轴'
    const snap = session.shell.displaySettings.orthogonalRotationSnapEnabled ? ' · 正交 90°' : ''
    ui.transformPanelStatus.textContent = `移动 · 旋转 · 缩放 · ${space}${snap}`
    edit.refreshEditMenuState()
  }

  function setTransformPanelVisible(visible: boolean) {
    const sidePanels = [ui.layersPanel, ui.fieldPanel, ui.settingsPanel]
    // `visible` is only a wish. An open menu or panel, or an earlier closing by the user,
    // overrules it.
    const somethingElseIsOpen =
      shell.anyFloatingMenuOpen() ||
      [ui.sectionClippingPanel, ui.workplanePanel].some(isShown) ||
      sidePanels.some((panel) => panel.classList.contains('open'))
    const shown = visible && !somethingElseIsOpen && !state.transformPanelClosed
    setShown(ui.transformPanel, shown)
    ui.viewport.classList.toggle('transform-open', shown)
  }

  function closeTransformPanel() {
    // Set before hiding, so that later attachments asking for the panel do not bring it back.
    state.transformPanelClosed = true
    setTransformPanelVisible(false)
    shell.showToast('面板已收起，操作轴仍可用；用“选物→操作轴”关闭')
  }

  return {
    toggleTransformSpace,
    refreshTransformPanel,
    setTransformPanelVisible,
    closeTransformPanel,
  } satisfies Module
}
