import { isPickTool } from '../measure/core/tool_ids.ts'
import { VIEW_KEYS } from '../navigation/core/view_keys.ts'
import { setPressed, setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'
import type { RunningTool } from './core/running_tool.ts'
import { type ToolMode, type ToolName, toolOfMode, toolRecordOf } from './core/tool_mode_sets.ts'
import { noPointers } from './state.ts'

/** The switch from one tool to another: the only writer of `toolMode`. */
export function createToolModes({ ui, session, shell, display, navigation, selection, field, edit }: App) {
  const state = session.shell

  /**
   * What a tool holds while it runs. It goes whenever the mode changes, so no tool has to clean up after being interrupted
   * by another.
   */
  const dropToolSession: Record<ToolName, (mode: ToolMode) => void> = {
    selecting() {},
    unlocking() {
      session.loading.unlockToolSession = null
    },
    arrow() {},
    markup() {
      session.field.markupAnchorMode = ''
    },
    pointMeasurement() {},
    objectMeasurement() {},
    segmentLength() {
      session.measure.segmentLengthSession = null
    },
    pointToPoint() {
      session.edit.pointTransformSession = null
    },
    duplicateEdge() {},
    sectionDrawing() {
      session.display.sectionPlaneDraft = null
    },
    trimSplit() {
      session.edit.trimSplitSession = null
    },
    rotateOrient(mode) {
      session.edit.rotateSession = null
      // Its dialog would stay open without an owner.
      if (mode === 'rotate3d') setShown(ui.rotate3dDialog, false)
    },
    curveDrawing() {},
    surface() {
      edit.disposeSurfaceCommandPicture()
      session.edit.surfaceCommandSession = null
    },
  }

  function startTool(tool: RunningTool) {
    switchTo(tool.mode, tool)
    tool.showGuide()
  }

  function setToolMode(mode: ToolMode) {
    switchTo(mode, null)
  }

  function switchTo(mode: ToolMode, runningTool: RunningTool | null) {
    const left = state.toolMode
    const leftTool = state.runningTool
    // Waiting for a selection is done in "select".
    if (mode !== 'select') shell.cancelPendingCommand({ announce: false })
    state.toolMode = mode
    state.runningTool = runningTool
    leftTool?.drop?.()
    if (left !== mode) leaveMode(left)
    const tool = toolRecordOf(mode)
    // The pick of a workplane would take the taps that are meant for the tool or the waiting command.
    if (session.display.workplanePickMode && (tool.takesMarkupLayer || state.pendingCommand))
      display.closeWorkplanePanel()

    state.markupPointerTracker = noPointers
    if (!tool.measures) session.measure.measurementDraft = null
    if (!tool.keepsSnap) selection.dropSnapPreview()

    navigation.applyViewPreset(undefined, { recoverOrbitInput: isPickTool(left) && !isPickTool(mode) })
    for (const view of VIEW_KEYS) navigation.configureQuadViewControls(view)
    showMode(mode)
    // The new tool fills the guide itself; a command that waits for its selection goes on waiting.
    shell.hideToolGuide()
    shell.showCommandPrompt()
    bindGizmo(mode)
    if (mode !== 'zoom-window') {
      session.selection.zoomWindowGesture = null
      setShown(ui.zoomWindowRect, false)
    }
    if (left === 'unlock-object' && left !== mode) selection.updateSelectionToolButtons()
  }

  function leaveMode(left: ToolMode) {
    dropToolSession[toolOfMode(left)](left)
    if (toolRecordOf(left).measures) session.measure.measurementLabelStyle = ''
    session.navigation.doubleTapState = null
    // The points that it had taken are still drawn.
    field.scheduleMarkupRedraw()
  }

  function showMode(mode: ToolMode) {
    const { takesMarkupLayer } = toolRecordOf(mode)
    ui.markupLayer.classList.toggle('drawing', takesMarkupLayer)
    ui.markupLayer.classList.toggle('editable', mode === 'select')

    const modeButtons = ui.toolbar.querySelectorAll<HTMLElement>(
      '.toolbar-primary, [data-action="zoom-window"], [data-action="zoom-selected"]',
    )
    for (const button of modeButtons) button.classList.toggle('active', button.dataset.action === mode)
    ui.addArrow.classList.toggle('active', mode === 'arrow')
    ui.addText.classList.toggle('active', mode === 'text')
    setPressed(ui.moveSelectionPointToPoint, mode === 'move-point')
    setPressed(ui.copySelectionPointToPoint, mode === 'copy-point')
    setPressed(ui.duplicateSurfaceEdgeTool, mode === 'duplicate-edge')
    shell.refreshToolPressedStates()
  }

  function bindGizmo(mode: ToolMode) {
    if (!session.edit.transformGizmoEnabled) return
    if (isSelecting(mode)) {
      edit.attachTransformGizmo()
    } else {
      edit.detachTransformGizmo()
      edit.setTransformPanelVisible(false)
    }
  }

  return { startTool, setToolMode }
}

function isSelecting(mode: ToolMode): boolean {
  return mode === 'select' || mode === 'zoom-selected'
}
