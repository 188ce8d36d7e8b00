import { isPickTool, type RunningTool, type SelectingMode } from '../base/interaction/running_tool.ts'
import type { App, Module } from './app.ts'

/** The switch from one tool to another: the only writer of `toolMode` and `runningTool`. */
export function createToolModes({ ui, session, shell, notices }: App) {
  const state = session.shell

  function startTool(tool: RunningTool) {
    switchTo(tool.mode, tool)
    tool.showGuide?.()
  }

  function setToolMode(mode: SelectingMode) {
    switchTo(mode, null)
  }

  function switchTo(mode: string, tool: RunningTool | null) {
    const { toolMode: leftMode, runningTool: left } = state
    left?.drop?.()
    state.toolMode = mode
    state.runningTool = tool
    if (left || leftMode !== mode) {
      shell.endPress()
      shell.endDoubleTap()
      notices.tell('pressDropped')
    }
    showMode()
    // The new tool fills the guide itself; a command that waits for its selection goes on waiting.
    shell.hideToolGuide()
    notices.tell('toolChanged', { left, leftMode, tool, mode })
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
  }

  return { startTool, setToolMode } satisfies Module
}
