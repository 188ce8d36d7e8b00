import { isPickTool, type RunningTool, type SelectingMode } from '../base/interaction/running_tool.ts'
import { VIEW_KEYS } from '../base/view/view_keys.ts'
import type { App } from './app.ts'

/** The switch from one tool to another: the only writer of `toolMode` and `runningTool`. */
export function createToolModes({ ui, session, shell, display, navigation, selection, field, edit }: App) {
  const state = session.shell

  function startTool(tool: RunningTool) {
    // Nobody hits a point of a model that turns.
    navigation.stopAutoOrbit({ closePanel: true })
    switchTo(tool.mode, tool)
    tool.showGuide?.()
    if (tool.previewsSnap) selection.preparePicking()
  }

  function setToolMode(mode: SelectingMode) {
    switchTo(mode, null)
  }

  function switchTo(mode: string, tool: RunningTool | null) {
    const { toolMode: leftMode, runningTool: leftTool } = state
    // Waiting for a selection is done in "select".
    if (mode !== 'select') shell.cancelPendingCommand({ announce: false })
    leftTool?.drop?.()
    state.toolMode = mode
    state.runningTool = tool
    if (leftTool || leftMode !== mode) {
      shell.endPress()
      shell.endDoubleTap()
      if (session.selection.rectangleGesture) selection.endRectangleGesture({ restoreInteraction: false })
    }
    selection.dropSnapPreview()
    // The pick of a workplane would take the taps that are meant for the tool or the waiting command.
    if (session.display.workplanePickMode && (isPickTool(tool) || state.pendingCommand))
      display.closeWorkplanePanel()

    navigation.applyViewPreset(undefined, { recoverOrbitInput: isPickTool(leftTool) && !isPickTool(tool) })
    for (const view of VIEW_KEYS) navigation.configureQuadViewControls(view)
    showMode()
    // The new tool fills the guide itself; a command that waits for its selection goes on waiting.
    shell.hideToolGuide()
    shell.showCommandPrompt()
    // The points that it had taken are still drawn, and labels made way for the guide.
    if (leftTool) field.redrawMarkupLayer()
    bindGizmo(mode)
  }

  function showMode() {
    const { toolMode, runningTool } = state
    ui.markupLayer.classList.toggle('drawing', isPickTool(runningTool))
    ui.markupLayer.classList.toggle('editable', toolMode === 'select')

    const modeButtons = ui.toolbar.querySelectorAll<HTMLElement>(
      '.toolbar-primary, [data-action="zoom-window"], [data-action="zoom-selected"]',
    )
    for (const button of modeButtons) button.classList.toggle('active', button.dataset.action === toolMode)
    ui.addArrow.classList.toggle('active', toolMode === 'arrow')
    ui.addText.classList.toggle('active', toolMode === 'text')
    shell.refreshToolPressedStates()
    selection.updateSelectionToolButtons()
  }

  function bindGizmo(mode: string) {
    if (!session.edit.transformGizmoEnabled) return
    if (mode === 'select' || mode === 'zoom-selected') {
      edit.attachTransformGizmo()
    } else {
      edit.detachTransformGizmo()
      edit.setTransformPanelVisible(false)
    }
  }

  return { startTool, setToolMode }
}
